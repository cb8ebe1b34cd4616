// Two hundred sessions on twenty threads work with one database, through eight connections of a pool.

global type sessions from Application
   event long Open (string commandline)
end type
external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes
event long Open (string commandline)
   long round, i, rows, total
   Worker workers[20]
   string failures
   print("pool " + String(SetTransPool(2, 8, 60)) + ", again " + String(SetTransPool(2, 8, 60)))
   sqlca.DBMS = "ODBC"
   sqlca.DBParm = "ConnectString='" + commandline + "'"
   connect;
   execute immediate "create table work (worker integer, round integer)";
   commit;
   disconnect;
   for round = 1 to 10
      for i = 1 to 20
         SharedObjectRegister("Worker", "worker " + String(i))
         SharedObjectGet("worker " + String(i), workers[i])
         post workers[i].Work(sqlca.DBParm, i, round)
      end for
      for i = 1 to 20
         failures += workers[i].Failures()   // waits for the posted call
         SetNull(workers[i])
         SharedObjectUnregister("worker " + String(i))
      end for
   end for
   connect;
   select count(*), sum(worker * round) into :rows, :total from work;
   print(String(rows) + " rows, " + String(total) + failures)
   disconnect;
   return 0
end event
