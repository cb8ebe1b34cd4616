// Writes 100,000 rows and reads them ten times.

global type rows from Application
   event long Open (string commandline)
end type

event long Open (string commandline)
   sqlca.DBMS = "ODBC"
   sqlca.DBParm = "ConnectString='" + commandline + "'"
   connect;
   string sql = "drop table if exists speed"
   execute immediate :sql;
   sql = "create table speed (id integer, name varchar(20), price decimal(18,2), day date)"
   execute immediate :sql;
   commit;
   long i
   string name
   decimal(2) price
   date day = Date(2024, 1, 1)
   for i = 1 to 100000
      name = "customer " + String(i)
      price = i
      insert into speed values (:i, :name, :price, :day);
   end for
   commit;
   declare c cursor for select id, name, price, day from speed;
   long n
   long round
   for round = 1 to 10
      open c;
      fetch c into :i, :name, :price, :day;
      while sqlca.StatusCode = 0
         n++
         fetch c into :i, :name, :price, :day;
      end while
      close c;
   end for
   disconnect;
   return 0
end event
