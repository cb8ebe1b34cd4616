global type test from Application
end type

event Open ()
   sqlca.DBMS = "ODBC"
   sqlca.DBParm = "ConnectString='Driver=SQLite3;Database=:memory:;BigInt=1'"
   connect;
   execute immediate "create table names (code varchar(3), name varchar(20))";
   execute immediate "insert into names values ('A', 'Anna')";
   execute immediate "insert into names values ('B', 'Bert')";
   make_tables()
   commit;
   open_main()
end event
