// People who share a database: each sees what the others have saved, and nothing of it is lost.

global type people from Application
   string Seen
   event long Open (string commandline)
end type
external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes
event long Open (string commandline)
   Person persons[4]
   boolean isOnServer
   long i, account, expected, balance
   string options
   isOnServer = Pos(commandline, "SQLite") = 0
   options = "ConnectString='" + commandline + "'"
   sqlca.DBMS = "ODBC"
   sqlca.DBParm = options
   connect;
   execute immediate "create table account (id integer primary key, balance integer)";
   insert into account values (1, 100), (2, 100), (3, 100), (4, 100);
   commit;
   disconnect;
   for i = 1 to 4
      SharedObjectRegister("Person", "person " + String(i))
      SharedObjectGet("person " + String(i), persons[i])
      persons[i].Arrive(options)
   end for
   print("look " + String(persons[1].Look(1)) + " " + String(persons[2].Look(2)))
   print("save " + persons[1].Save(1, 110) + " " + persons[2].Save(2, 120))
   print("repeat " + persons[1].Repeat(1) + ", save " + persons[2].Save(1, 110))
   print("seek " + persons[1].Seek(9) + ", save " + persons[2].Save(1, 110))
   print("look " + String(persons[1].Look(2)) + " " + String(persons[2].Look(1)))
   for i = 1 to 4
      post persons[i].Work(100)
   end for
   for i = 1 to 4
      while not persons[i].HasFinished()   // which may overtake what is posted
      end while
   end for
   connect;
   for account = 1 to 4
      expected = 100
      if account < 3 then expected += 10 * account
      for i = 1 to 4
         expected += persons[i].Gain(account)
      end for
      select balance into :balance from account where id = :account;
      if balance <> expected then print(String(account) + ": " + String(balance) + " for " + String(expected))
   end for
   rollback;
   // What only an event has read while this script waited, as behind a box, is over; what the script itself has read isn't.
   post Glance()
   Yield()
   print("meanwhile " + persons[2].Save(2, 1))
   update account set balance = 1 where id = 1;
   print("then " + String(sqlca.StatusCode))
   rollback;
   select balance into :balance from account where id = 1;
   post Glance()
   Yield()
   persons[2].Save(2, 2)
   update account set balance = 2 where id = 1;
   if (sqlca.StatusCode = 0) <> isOnServer then print("others were unseen")
   rollback;
   // An event that comes while a script waits sees what others have saved since that has read, and saves, too.
   select balance into :balance from account where id = 1;
   persons[2].Save(2, 3)
   post Watch()
   Yield()
   print("seen " + Seen)
   // An event has left a cursor open, and a statement failed.
   post Stop()
   Yield()
   print("free " + persons[2].Save(1, 5))
   post GoOn()
   Yield()
   print(Seen)
   disconnect;
   for i = 1 to 4
      print("left " + persons[i].Leave())
   end for
   return 0
end event
public subroutine Stop ()
   Read(false)
   insert into account values (1, 0);
end subroutine
public subroutine GoOn ()
   DataStore accounts
   string mistake
   commit;
   sqlca.AutoCommit = true
   Read(false)
   accounts = create DataStore
   accounts.Create("update(table=account) column(name=id type=long key=yes)", mistake)
   accounts.SetTransObject(sqlca)
   accounts.SetItem(accounts.InsertRow(0), "id", 1)
   Seen = "refused " + String(accounts.Update())
   Read(true)                          // goes on, or fails
   if sqlca.StatusCode = 100 then Seen += ", and the other rows are unseen"
end subroutine
public subroutine Read (boolean goesOn)
   long id
   declare accounts cursor for select id from account order by id;
   if not goesOn then open accounts;
   fetch accounts into :id;
end subroutine
public subroutine Watch ()
   long balance
   select balance into :balance from account where id = 2;
   update account set balance = 4 where id = 3;
   Seen = String(balance) + ", saved " + String(sqlca.StatusCode)
   commit;
end subroutine
public subroutine Glance ()
   long accounts
   select count(*) into :accounts from account;
end subroutine
