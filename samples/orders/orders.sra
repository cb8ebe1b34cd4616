// Keeps the orders of a shop for furniture: a frame with its products, a list of orders, and a sheet for each one.
//
// The database lies in memory and is filled at each start. With another ConnectString the same program works on a server, and fills
// it once.

global type orders from Application
   string DefaultMicroHelp = "Ready"
end type

event Open (string commandline)
   sqlca.DBMS = "ODBC"
   sqlca.DBParm = "ConnectString='Driver=SQLite3;Database=:memory:;BigInt=1'"
   connect;
   if Failed("Orders") then return 0
   long count
   select count(*) into :count from orders;
   if sqlca.StatusCode < 0 then            // there are no tables yet
      rollback;
      if not fill() then return 0
   end if
   Open(desk)
end event
