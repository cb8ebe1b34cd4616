global type test from Application
end type

event Open ()
   sqlca.DBMS = "ODBC"
   sqlca.DBParm = "ConnectString='Driver=SQLite3;Database=:memory:;BigInt=1'"
   connect;
   execute immediate "create table people (id integer primary key, name varchar(40), price decimal(18,2), body text)";
   execute immediate "insert into people values (1, 'Anna', 5.5, null)";
   execute immediate "insert into people values (2, 'Bert Ü', 6, null)";
   execute immediate "insert into people values (3, null, null, null)";
   commit;
   Open(main)
end event
