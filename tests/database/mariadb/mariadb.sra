// What MariaDB does in ways of its own.

global type mariadb from Application
   event long Open (string commandline)
end type
external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes
forward prototypes
   subroutine Run (string sql)
   subroutine Tell (string what)
   subroutine Values ()
   subroutine Rows ()
   subroutine Procedures ()
   subroutine Lost ()
   subroutine Keys ()
   subroutine Refused ()
   subroutine All ()
end prototypes
public subroutine Run (string sql)
   execute immediate :sql;
   if sqlca.StatusCode <> 0 then print(sql + ": " + sqlca.ErrorText)
end subroutine
public subroutine Tell (string what)
   if IsNull(what) then what = "null"
   print(what + ": " + String(sqlca.StatusCode) + " " + String(sqlca.RowCount) + " " + sqlca.ErrorText)
end subroutine

public subroutine Values ()
   time t
   integer b
   long n
   string isolation, word
   select @@tx_isolation into :isolation;
   print(isolation)
   Run("create table kinds (id integer, t time(6), b bit(1))")
   t = Time("10:11:12.345")
   insert into kinds values (1, :t, 1);
   Tell("time")
   select t, b into :t, :b from kinds where t = :t;
   Tell(String(t, "hh:mm:ss.fff") + " " + String(b))
   select b into :word from kinds;
   Tell("bit " + word)
   b = 0
   insert into kinds values (2, null, :b);
   Tell("bit")
   select b into :b from kinds where id = 2;
   Tell("bit " + String(b))
end subroutine

// Names that only quotes make names, and a value that is typed anew and back again.
public subroutine Rows ()
   DataStore store
   string error
   Run("create table `Order` (id integer primary key, `Group by` varchar(20))")
   Run("insert into `Order` values (1, 'all')")
   store = create DataStore
   store.Create("retrieve(statement='select id, `Group by` from `Order`') update(table='Order')" +
      "column(name=id type=long key=yes) column(name=word dbname='Group by')", error)
   store.SetTransObject(sqlca)
   print("rows " + error + String(store.Retrieve()))
   store.SetItem(1, "word", "other")
   store.SetItem(1, "word", "all")
   Tell("typed back " + String(store.Update()))
   store.SetItem(1, "word", "new")
   Tell("changed " + String(store.Update()))
   commit;
   // A new table, though another database of the server has one of its name.
   Pipeline copying
   constant string columns = "COLUMN(type=long,name=id,dbtype=integer,nulls_allowed=yes))"
   Run("create database other")
   Run("create table other.copies (id integer)")
   copying = create Pipeline
   copying.Syntax = "PIPELINE(type=create)SOURCE(name=`Order`," + columns + &
      "RETRIEVE(statement=~"select id from `Order`~")DESTINATION(name=copies," + columns
   print("copied " + String(copying.Start(sqlca, sqlca, store)) + " " + String(copying.RowsWritten))
end subroutine

public subroutine Procedures ()
   maria_procedures calls
   long a = 30, b = 12, difference
   string word, half = "0"
   DataStore store
   calls = create maria_procedures
   calls.DBMS = sqlca.DBMS
   calls.DBParm = sqlca.DBParm
   Run("create procedure swap(inout a integer, inout b integer) begin declare c integer default a; set a = b; set b = c; end")
   Run("create procedure both_of(a integer, out twice integer, out word varchar(80), out half double) begin set twice = 2 * a; set word = concat(repeat('w', 40), a); set half = a / 8; end")
   Run("create procedure up_to(n integer, more integer) begin select 1 as i union select n union select n + more; select 'ä'; call nobody(); end")
   // Of another database; and rows that procedures select before they come to their outputs, or fail.
   Run("create procedure other.listed(a integer, out thrice integer) begin select 'é' as word; select a; set thrice = 3 * a; end")
   Run("create procedure breaks(a integer) begin select a; signal sqlstate '45000' set message_text = 'too late'; end")
   commit;
   connect using calls;
   print("minus " + String(calls.Minus(a, b)) + calls.ErrorText)
   calls.Swap(a, b)
   print("swapped " + String(a) + " " + String(b) + calls.ErrorText)
   calls.Both(a, b, word, half)
   print("both " + String(b) + " " + word + " " + half + calls.ErrorText)
   calls.Listed(a, b)
   print("listed " + String(b) + calls.ErrorText)
   b = 24
   calls.Breaks(a)
   print("breaks " + String(calls.StatusCode) + " " + Right(calls.ErrorText, 8))
   execute immediate "call breaks(1)";
   print("breaks, at once " + String(sqlca.StatusCode) + " " + Right(sqlca.ErrorText, 8))
   store = create DataStore
   store.Create("retrieve(statement='call breaks(1)') column(name=a type=long)", word)
   store.SetTransObject(sqlca)
   print("breaks, in a DataStore " + word + String(store.Retrieve()))
   disconnect using calls;
   declare difference_of procedure for minus @b = :b, @a = :a;
   execute difference_of;
   fetch difference_of into :difference;
   Tell("declared, by names " + String(difference))
   close difference_of;
   declare swapped procedure for swap :a, :b;
   execute swapped;
   fetch swapped into :a, :b;
   Tell("declared, in order " + String(a) + " " + String(b))
   close swapped;
   a = 5
   b = 7
   declare rows procedure for up_to @more = :b, @n = :a;
   execute rows;
   fetch rows into :difference;
   while sqlca.StatusCode = 0
      print("row " + String(difference))
      fetch rows into :difference;
   end while
   Tell("rows")
   fetch rows into :word;
   Tell("next result " + word)
   fetch rows into :word;
   print("what follows fails " + String(sqlca.StatusCode) + " " + Right(sqlca.ErrorText, 14))
   fetch rows into :word;
   Tell("over")
   close rows;
   Tell("closed")
   declare more procedure for up_to @n = :a, @more = :b, @other = 1;
   execute more;
   print("one argument too many " + String(sqlca.StatusCode))
end subroutine

// Nothing is left to undo then, and a new connection goes on.
public subroutine Lost ()
   long n
   insert into kinds values (9, null, 0);
   execute immediate "kill connection_id()";
   insert into kinds values (10, null, 0);
   print("lost " + String(sqlca.StatusCode))
   commit;
   print("commit " + String(sqlca.StatusCode))
   insert into kinds values (11, null, 0);
   rollback;
   Tell("rollback")
   disconnect;
   connect;
   select count(*) into :n from kinds where id > 8;
   Tell("new connection " + String(n))
end subroutine

// A key that a trigger gives stays unknown: the last number was counted for another table.
public subroutine Keys ()
   string table[] = {"numbered", "triggered"}, error
   long i
   DataStore store
   Run("create table numbered (id integer auto_increment primary key, name varchar(10))")
   Run("create table triggered (id integer primary key, name varchar(10))")
   Run("create trigger give before insert on triggered for each row set new.id = 500")
   for i = 1 to 2
      store = create DataStore
      store.Create("update(table=" + table[i] + ") column(name=id type=long key=yes identity=yes) column(name=name)", error)
      store.InsertRow(0)
      store.SetItem(1, "name", "new")
      print(table[i] + " " + String(store.Update()) + String(store.GetItemNumber(1, "id"), " 0;;0;' no key'"))
   end for
   commit;
end subroutine

// An insert that was refused holds nobody up once its event has ended, even where the database has functions that might have written something.
public subroutine Refused ()
   long n
   Run("create function minus(a integer, b integer) returns integer deterministic return a - b")
   Run("create table occupied (id integer primary key, n integer)")
   insert into occupied values (1, 0);
   commit;
   select count(*) into :n from occupied;
   insert into occupied values (1, 1);
   print("refused: " + String(sqlca.StatusCode))
end subroutine

public subroutine All ()
   Transaction other
   other = create Transaction
   other.DBMS = sqlca.DBMS
   other.DBParm = sqlca.DBParm
   other.UserId = sqlca.UserId
   connect using other;
   execute immediate "set innodb_lock_wait_timeout = 1" using other;
   update occupied set n = 2 using other;
   print("free: " + String(other.RowCount))
   disconnect using other;
   Values()
   Rows()
   Procedures()
   Keys()
   Lost()
   disconnect;
end subroutine

event long Open (string commandline)
   sqlca.DBMS = "ODBC"
   sqlca.DBParm = "ConnectString='" + commandline + "'"
   sqlca.UserId = "root"               // no schema has its name
   connect;
   Refused()
   post All()
   return 0
end event
