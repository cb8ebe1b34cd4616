// Connects again and again, and leaves a row each time; every third one is taken back.

global type Worker from NonVisualObject
   string Problems
end type
forward prototypes
public:
   subroutine Work (string options, long worker, long round)
   function string Failures ()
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
end subroutine
public function string Failures ()
   return Problems
end function
