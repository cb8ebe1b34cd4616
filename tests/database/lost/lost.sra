// A server that ends while rows are copied and corrected: nothing is told as written, and the corrections are kept.

global type lost from Application
   event long Open (string commandline)
end type
external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
   subroutine system (readonly string command) library "libc.so.6"
end prototypes
event long Open (string commandline)
   constant string columns = "COLUMN(type=long,name=id,dbtype=integer,key=yes,nulls_allowed=no))"
   Transaction server
   Dying corrected, copied
   long i, result
   string rows
   sqlca.DBMS = "ODBC"
   sqlca.DBParm = "ConnectString='Driver=SQLite3;Database=:memory:;BigInt=1'"
   connect;
   server = create Transaction
   server.DBMS = "ODBC"
   server.DBParm = "ConnectString='" + commandline + "'"
   connect using server;
   execute immediate "create table stock (id integer)";
   execute immediate "create table later (id integer)";
   for i = 1 to 500
      insert into stock values (:i);
      insert into later select :i + 2000;
   end for
   execute immediate "create table numbers (id integer primary key)" using server;
   insert into numbers values (1) using server;
   insert into numbers values (2) using server;
   insert into numbers values (3) using server;
   commit using server;
   corrected = create Dying
   corrected.Refused = create DataStore
   corrected.Syntax = "PIPELINE(type=append,commit=0,errors=0)SOURCE(name=stock," + columns + &
      "RETRIEVE(statement=~"select id from stock~")DESTINATION(name=numbers," + columns
   print(String(corrected.Start(sqlca, server, corrected.Refused)) + " refused " + String(corrected.Refused.RowCount()))
   for i = 1 to 3
      corrected.Refused.SetItem(i, 2, String(i + 1000))
   end for
   copied = create Dying
   copied.Refused = create DataStore
   copied.Destination = server
   copied.Syntax = corrected.Syntax
   copied.Syntax = Replace(copied.Syntax, Pos(copied.Syntax, "from stock"), 10, "from later")
   corrected.Other = copied
   result = corrected.Repair(server)
   for i = 1 to corrected.Refused.RowCount()
      rows += " " + corrected.Refused.GetItemString(i, 2)
   end for
   print("corrected " + String(result) + " " + String(server.ErrorText <> "") + rows + " changed " + String(corrected.Refused.ModifiedCount()))
   return 0
end event
