// A key that is checked when its transaction ends. SQLite and PostgreSQL have such keys.

global type deferred from Application
   event long Open (string commandline)
end type
external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes
forward prototypes
   subroutine Repair ()
end prototypes
// What a repair can't commit isn't there with the next commit, and waits for the next repair.
public subroutine Repair ()
   constant string columns = "COLUMN(type=long,name=id,dbtype=integer))"
   Pipeline copying
   DataStore refused
   string line
   long rows
   execute immediate "create table found (id integer)";
   execute immediate "create table toy (id integer not null references parent (id) deferrable initially deferred)";
   insert into found values (null);
   commit;
   copying = create Pipeline
   refused = create DataStore
   copying.Syntax = "PIPELINE(type=append,errors=0)SOURCE(name=found," + columns + &
      "RETRIEVE(statement=~"select id from found~")DESTINATION(name=toy," + columns
   line = String(copying.Start(sqlca, sqlca, refused)) + " refused " + String(refused.RowCount())
   refused.SetItem(1, 2, "7")
   line += ", " + String(copying.Repair(sqlca)) + " refused " + String(refused.RowCount())
   insert into parent values (7);
   commit;
   select count(*) into :rows from toy;
   line += ", " + String(rows) + " rows"
   print(line + ", " + String(copying.Repair(sqlca)) + " refused " + String(refused.RowCount()))
end subroutine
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
   Repair()
   disconnect;
   return 0
end event
