// Connects again and again, and leaves a row each time; every third one is taken back. Or writes a letter, and commits it later.

global type Worker from NonVisualObject
   string Problems
   boolean IsThrough
   Transaction Open
end type
external prototypes
   function long usleep (ulong microseconds) library "libc.so.6"
end prototypes
forward prototypes
public:
   subroutine Work (string options, long worker, long round)
   subroutine WriteLetter (string options)
   subroutine SendLetter ()
   subroutine LeaveLetter (string options)
end prototypes
public subroutine Work (string options, long worker, long round)
   Transaction database
   long i
   database = create Transaction
   database.DBMS = "ODBC"
   database.DBParm = options
   for i = 1 to 6
      connect using database;
      if database.StatusCode <> 0 then Problems += ", " + database.ErrorText
      insert into work values (:worker, :round) using database;
      if database.StatusCode <> 0 then Problems += ", " + database.ErrorText
      if Mod(i, 3) = 0 then
         rollback using database;
      else
         commit using database;
      end if
      disconnect using database;
   end for
   IsThrough = true
end subroutine
public subroutine WriteLetter (string options)
   Open = create Transaction
   Open.DBMS = "ODBC"
   Open.DBParm = options
   connect using Open;
   update letters set words = 'theirs' using Open;
   if Open.StatusCode <> 0 then Problems += ", " + Open.ErrorText
end subroutine
public subroutine SendLetter ()
   usleep(300000)
   commit using Open;
   disconnect using Open;
   IsThrough = true
end subroutine
// Two connections are left with what nobody can commit any more: the first one is destroyed, and nothing has the second one afterwards.
public subroutine LeaveLetter (string options)
   Transaction left
   long i
   for i = 1 to 2
      left = create Transaction
      left.DBMS = "ODBC"
      left.DBParm = options
      connect using left;
      update letters set words = 'left' using left;
      if left.StatusCode <> 0 then Problems += ", " + left.ErrorText
      if i = 1 then destroy left
   end for
end subroutine
