// Somebody at a computer: connected all day, and each call is an event of its own.

global type Person from NonVisualObject
   Transaction database
   boolean Finished
   long Gained[]
   string Problems
end type
forward prototypes
public:
   subroutine Arrive (string options)
   function long Look (long account)
   function string Save (long account, long balance)
   function string Repeat (long account)
   function string Seek (long account)
   subroutine Work (long times)
   function boolean HasFinished ()
   function long Gain (long account)
   function string Leave ()
end prototypes
public subroutine Arrive (string options)
   database = create Transaction
   database.DBMS = "ODBC"
   database.DBParm = options
   connect using database;
   if database.StatusCode <> 0 then Problems += database.ErrorText
end subroutine
public function long Look (long account)
   long balance
   select balance into :balance from account where id = :account using database;
   return balance
end function
public function string Save (long account, long balance)
   update account set balance = :balance where id = :account using database;
   if database.StatusCode <> 0 then return database.ErrorText
   commit using database;
   return String(database.StatusCode)
end function
// Who makes a mistake and goes away without a rollback. What was saved before by itself doesn't count.
public function string Repeat (long account)
   database.AutoCommit = true
   update account set balance = balance where id = :account using database;
   database.AutoCommit = false
   insert into account values (:account, 0) using database;
   if database.StatusCode = 0 then return "taken"
   return "refused"
end function
// Who wants to change an account that isn't there, and goes away.
public function string Seek (long account)
   long balance
   select balance into :balance from account where id = :account for update using database;
   return String(database.StatusCode)
end function
// Takes from one account and gives to another. What fails does nothing, and the rest counts with its commit.
public subroutine Work (long times)
   long i, k, accounts[2], amounts[2], done[2], balance
   for i = 1 to times
      accounts[1] = Rand(4)
      accounts[2] = Rand(4)
      amounts[1] = -Rand(9)
      amounts[2] = -amounts[1]
      for k = 1 to 2
         long id, amount
         id = accounts[k]
         amount = amounts[k]
         done[k] = 0
         select balance into :balance from account where id = :id for update using database;
         if database.StatusCode <> 0 then continue
         balance += amount
         update account set balance = :balance where id = :id using database;
         if database.StatusCode = 0 then done[k] = amount
      end for
      commit using database;
      if database.StatusCode = 0 then
         Gained[accounts[1]] += done[1]
         Gained[accounts[2]] += done[2]
      else
         rollback using database;
      end if
   end for
   Finished = true
end subroutine
public function boolean HasFinished ()
   return Finished
end function
public function long Gain (long account)
   if account > UpperBound(Gained) then return 0
   return Gained[account]
end function
public function string Leave ()
   disconnect using database;
   return Problems
end function
