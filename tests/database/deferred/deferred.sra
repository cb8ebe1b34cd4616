// A key that is checked when its transaction ends. SQLite and PostgreSQL have such keys.

global type deferred from Application
   event long Open (string commandline)
end type
external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes
event long Open (string commandline)
   sqlca.DBMS = "ODBC"
   sqlca.DBParm = "ConnectString='" + commandline + "'"
   connect;
   execute immediate "create table parent (id integer primary key)";
   execute immediate "create table child (id integer references parent (id) deferrable initially deferred)";
   commit;
   // What can't be committed keeps the transaction, or all that follows would be lost with it.
   insert into child values (99);
   sqlca.AutoCommit = true
   print("a child without a parent " + String(sqlca.StatusCode) + ", commits by itself " + String(sqlca.AutoCommit))
   rollback;
   insert into child values (null);
   commit;
   print("commit " + String(sqlca.StatusCode))
   disconnect;
   return 0
end event
