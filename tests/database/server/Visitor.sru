// Works with a connection of the pool, on a thread of its own.

global type Visitor from NonVisualObject
private:
   Transaction database
end type
public function long Come (string options)
   long process
   database = create Transaction
   database.DBMS = "ODBC"
   database.DBParm = options
   database.AutoCommit = true
   connect using database;
   select pg_backend_pid() into :process using database;
   return process
end function
public subroutine Leave ()
   disconnect using database;
end subroutine
public function long Left ()   // after the posted call
   return database.StatusCode
end function
public function long Look (boolean toChange)
   long id
   database.AutoCommit = false
   if toChange then
      select id into :id from room for update using database;
   else
      select id into :id from room using database;
      execute immediate "create table if not exists room (id integer)" using database;
   end if
   return id
end function
