// Two hundred sessions on twenty threads work with one database, through eight connections of a pool. Then two people write the same letter.

global type sessions from Application
   event long Open (string commandline)
end type
external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes
forward prototypes
   subroutine WriteLetters ()
   function string FailuresOf (Worker worker)
end prototypes
// Once it is through: a call without `post` comes before those that were posted.
public function string FailuresOf (Worker worker)
   while not worker.IsThrough
      Sleep(0)
   end while
   return worker.Problems
end function
// The second one waits until the first has committed, and hears of it then.
public subroutine WriteLetters ()
   DataStore letters
   Worker colleague
   string error, words = Fill("long ", 2000)
   execute immediate "create table letters (id integer primary key, words varchar(4000))";
   insert into letters values (1, :words);
   commit;
   letters = create DataStore
   letters.Create("retrieve(statement='select id, words from letters') update(table=letters)" +
      "column(name=id type=long key=yes) column(name=words)", error)
   letters.SetTransObject(sqlca)
   letters.Retrieve()
   commit;
   SharedObjectRegister("Worker", "colleague")
   SharedObjectGet("colleague", colleague)
   colleague.WriteLetter(sqlca.DBParm)
   post colleague.SendLetter()
   letters.SetItem(1, "words", "mine")
   print("letter " + String(letters.Update()) + ": " + sqlca.ErrorText + FailuresOf(colleague))
   rollback;
   select words into :words from letters;
   print(words)
   commit;
   colleague.LeaveLetter(sqlca.DBParm)
   update letters set words = 'ours';
   print("free " + String(sqlca.StatusCode) + FailuresOf(colleague))
end subroutine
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
         failures += FailuresOf(workers[i])
         SetNull(workers[i])
         SharedObjectUnregister("worker " + String(i))
      end for
   end for
   connect;
   select count(*), sum(worker * round) into :rows, :total from work;
   print(String(rows) + " rows, " + String(total) + failures)
   WriteLetters()
   disconnect;
   return 0
end event
