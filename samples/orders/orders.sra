// Keeps the orders of a shop for furniture: a frame with its products, a list of orders, and a sheet for each one.
//
// The database lies in memory and is filled at each start. With another ConnectString the same program works on a server.

global type orders from Application
   string DefaultMicroHelp = "Ready"
end type

event Open (string commandline)
   sqlca.DBMS = "ODBC"
   sqlca.DBParm = "ConnectString='Driver=SQLite3;Database=:memory:;BigInt=1'"
   connect;
   if sqlca.StatusCode < 0 then
      MessageBox("Orders", sqlca.ErrorText, IconStop)
      return 0
   end if
   fill()
   Open(desk)
end event
