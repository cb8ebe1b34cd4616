// Keeps the entries of a ledger: reads them from a database, corrects some, writes them back and prints a report.
//
// How they are read and shown stands in the presentation entries.srd. The database lies in memory; with another ConnectString the same
// program works on a server.

global type ledger from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine puts (readonly string line) library "libc.so.6"
end prototypes

forward prototypes
   subroutine Fill ()
end prototypes

public subroutine Fill ()
   string sql = "create table entries (id integer primary key autoincrement, account varchar(20), booked date, amount decimal(18,2))"
   execute immediate :sql;
   string accounts[] = {"Bücher", "Miete", "Reisen", "Löhne"}
   long id
   for id = 1 to 1000
      string account = accounts[Mod(id, 4) + 1]
      date booked = RelativeDate(Date(2026, 1, 1), Mod(id, 365))
      decimal(2) amount = id * 0.25
      insert into entries (id, account, booked, amount) values (:id, :account, :booked, :amount);
      if sqlca.StatusCode < 0 then exit
   end for
   if sqlca.StatusCode < 0 then print(sqlca.ErrorText)
end subroutine

event long Open (string commandline)
   sqlca.DBMS = "ODBC"
   sqlca.DBParm = "ConnectString='Driver=SQLite3;Database=:memory:;BigInt=1'"
   connect;
   if sqlca.StatusCode < 0 then
      print(sqlca.ErrorText)
      return 0
   end if
   Fill()

   Entries all
   all = create Entries
   print(String(all.Retrieve(Date(2026, 12, 31))) + " entries")
   all.SetItem(all.Find("id = 7", 1, all.RowCount()), "amount", 1000.5)
   long row = all.Find("id = 8", 1, all.RowCount())
   if row > 0 then all.DeleteRow(row)   // 0 would be the current one
   all.SetItem(all.InsertRow(0), "id", 2000)
   all.SetRow(all.RowCount())
   all.SetColumn("account")
   all.SetText("reisen")   // as if somebody had typed it
   all.AcceptText()
   all.SetColumn("amount")
   all.SetText("-1")
   print("accepted: " + String(all.AcceptText()) + ", " + all.Corrected)
   all.SetText("5")
   print("accepted: " + String(all.AcceptText()) + ", updated: " + String(all.Update(true, false)))
   if sqlca.StatusCode = 0 then commit;
   if sqlca.StatusCode = 0 then all.ResetUpdate() else print(sqlca.ErrorText)
   print(String(all.Retrieve(Date(2026, 12, 31))) + " entries")
   if commandline <> "" then print("printed: " + String(all.Print()))

   all.ObjectName = "accounts"   // another presentation in its place
   for row = 1 to all.Retrieve()
      print(all.GetItemString(row, "account") + ": " + String(all.GetItemDecimal(row, "total"), "#,##0.00"))
   end for
   return 0
end event
