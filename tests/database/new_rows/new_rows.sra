// New rows of a DataStore that are completed later, on every database alike.

global type new_rows from Application
   event long Open (string commandline)
end type
external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes
forward prototypes
   subroutine Run (string sql)
   subroutine Store (string title, string table, string rest)
   subroutine TakeBack ()
   subroutine TryAgain ()
   subroutine Stamp ()
   subroutine StampElsewhere ()
   subroutine KeyElsewhere ()
end prototypes
public subroutine Run (string sql)
   execute immediate :sql;
   if sqlca.StatusCode <> 0 then print(sql + ": " + sqlca.ErrorText)
end subroutine
// A new row, then a change of it, then another change of the same column.
public subroutine Store (string title, string table, string rest)
   DataStore rows
   string error, line
   rows = create DataStore
   rows.Create("retrieve(statement='select id, state from " + table + "') update(table='" + table + "')" +
      "column(name=id type=long key=yes " + rest + ") column(name=state)", error)
   rows.SetTransObject(sqlca)
   rows.InsertRow(0)
   if title = "default" then rows.SetItem(1, "id", 77)
   if title <> "default" then rows.SetItem(1, "state", "new")
   line = title + error + " " + String(rows.Update())
   long id
   id = rows.GetItemNumber(1, 1)
   if IsNull(id) then line += " no key" else line += " key " + String(id)
   commit;
   rows.SetItem(1, "state", "paid")
   line += " change " + String(rows.Update())
   if sqlca.StatusCode <> 0 then line += " " + sqlca.ErrorText
   rows.SetItem(1, "state", "sent")
   line += " again " + String(rows.Update())
   if sqlca.StatusCode <> 0 then line += " " + sqlca.ErrorText
   rollback;
   print(line)
end subroutine
// The database may have given its key to somebody else meanwhile.
public subroutine TakeBack ()
   DataStore rows
   string error
   long saved, id, own
   rows = create DataStore
   rows.Create("update(table=counted) column(name=id type=long key=yes) column(name=state)", error)
   rows.SetTransObject(sqlca)
   rows.ImportString("~tagain")
   saved = rows.Update(true, false)
   rollback;
   insert into counted (state) values ('other');
   print("taken back " + String(saved) + ", saved again " + String(rows.Update(true, false)) + " " + sqlca.ErrorText)
   id = rows.GetItemNumber(1, 1)
   select id into :own from counted where state = 'again';
   print("with its new key " + String(id = own))
   rollback;
end subroutine
// What the database has filled in is changed, taken back with what else couldn't be saved, and sent again.
public subroutine TryAgain ()
   DataStore rows
   string error
   long saved
   rows = create DataStore
   rows.Create("update(table=plain) column(name=id type=long key=yes) column(name=state)", error)
   rows.SetTransObject(sqlca)
   rows.ImportString("88")
   rows.Update()
   commit;
   rows.SetItem(1, "state", "paid")
   saved = rows.Update(true, false)
   rollback;
   print("changed " + String(saved) + ", again " + String(rows.Update(true, false)) + " " + sqlca.ErrorText)
   rows.ResetUpdate()
   rows.SetItem(1, "state", "sent")
   print("and anew " + String(rows.Update()) + " " + sqlca.ErrorText)
   rollback;
end subroutine
// A column for whole seconds gets the present moment, again and again; what a colleague writes there is still noticed.
public subroutine Stamp ()
   DataStore rows
   string error, line
   long i
   rows = create DataStore
   rows.Create("update(table=stamped) column(name=id type=long key=yes) column(name=seen type=datetime)", error)
   rows.SetTransObject(sqlca)
   rows.ImportString("1")
   for i = 1 to 5
      rows.SetItem(1, "seen", DateTime(Date(2026, 12, 31), Time("23:59:5" + String(Mod(i + 6, 10)) + ".7")))
      if i = 5 then execute immediate "update stamped set seen = '2026-12-31 12:00:00'";
      line += String(rows.Update()) + " "
      if i < 5 then commit;
   end for
   print("stamped " + line + sqlca.ErrorText)
   rollback;
end subroutine
// The same when a server saves the rows and a client has them.
public subroutine StampElsewhere ()
   DataStore client, server
   string error, line
   blob changes
   long i
   client = create DataStore
   server = create DataStore
   client.Create("update(table=stamped) column(name=id type=long key=yes) column(name=seen type=datetime)", error)
   server.Create(client.Describe("rowscape.syntax"), error)
   server.SetTransObject(sqlca)
   client.ImportString("2")
   for i = 1 to 3
      client.SetItem(1, "seen", DateTime(Date(2026, 12, 31), Time("23:59:5" + String(i) + ".7")))
      client.GetChanges(changes)
      server.Reset()
      server.SetChanges(changes)
      line += String(server.Update()) + " "
      client.ResetUpdate()
   end for
   print("from a client " + line + sqlca.ErrorText)
   rollback;
end subroutine
// Rows that one database has saved go to another one with their keys, which further rows name.
public subroutine KeyElsewhere ()
   DataStore here, there
   string error
   blob changes
   long saved, found
   here = create DataStore
   there = create DataStore
   here.Create("update(table=counted) column(name=id type=long key=yes) column(name=state)", error)
   there.Create("update(table=plain) column(name=id type=long key=yes) column(name=state)", error)
   here.SetTransObject(sqlca)
   there.SetTransObject(sqlca)
   here.ImportString("~telsewhere")
   saved = here.Update(true, false)
   here.GetChanges(changes)
   there.SetChanges(changes)
   saved += there.Update()
   select count(*) into :found from plain p join counted c on c.id = p.id and c.state = p.state where p.state = 'elsewhere';
   print("with its key elsewhere " + String(saved) + " " + String(found) + sqlca.ErrorText)
   rollback;
end subroutine
event long Open (string commandline)
   string text, error
   sqlca.DBMS = "ODBC"
   sqlca.DBParm = "ConnectString='" + commandline + "'"
   connect;
   Run("create table plain (id integer primary key, state varchar(10) default 'open')")
   string counts = ""
   if Pos(commandline, "MariaDB") > 0 then counts = "auto_increment"
   if Pos(commandline, "PostgreSQL") > 0 then
      Run("create table counted (id integer generated always as identity primary key, state varchar(10))")
   else
      Run("create table counted (id integer primary key " + counts + ", state varchar(10))")
   end if
   Run("create table stamped (id integer primary key, seen timestamp(0) null)")
   Run("create table large (id integer, n decimal(30,0))")
   Run("insert into large values (1, 5), (2, 123456789012345678901234)")
   commit;
   Store("default", "plain", "")
   Store("counted", "counted", "")
   TakeBack()
   TryAgain()
   Stamp()
   StampElsewhere()
   KeyElsewhere()
   DataStore large
   large = create DataStore
   large.Create("retrieve(statement='select id, n from large order by id') column(name=id type=long) column(name=n type=decimal)", error)
   large.SetTransObject(sqlca)
   print(String(large.Retrieve()) + " " + sqlca.ErrorText)
   disconnect;
   return 0
end event
