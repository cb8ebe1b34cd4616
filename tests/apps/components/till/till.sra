// Calls components: components.sh starts both.

global type till from Application
end type
external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes
event long Open (string commandline)
   Connection server
   cart c, d
   carthome home
   item i
   string text = "left"
   long left__out = 99
   DataStore store
   server = create Connection
   server.DriverName = "Corvane"
   server.Location = commandline
   server.UserId = "till"
   server.Password = "till's secret"
   server.ApplicationName = "Sales"
   print("connected " + String(server.ConnectToRemote()))
   print("created " + String(server.CreateInstance(c)) + String(server.CreateInstance(d, "Sales/Cart")))
   c.Add(1.5, 12)
   print("total " + String(c.Add(0.25, 1)) + " " + String(c.Total) + " " + String(d.Total))
   print("home " + String(server.Lookup(home, "Sales/Cart")))
   d = home.Make()
   d.Total = 7
   print("set " + String(d.Total))

   i.Name = "bolts"
   i.Count = 3
   i.Code = 4294967295
   i.Made = DateTime(Date("2026-12-25"), Time("01:02:03"))
   i = c.Check(i, text, left__out)
   print(text + " " + String(left__out) + " " + i.Name + " " + String(i.Code) + " " + String(i.Made, "yyyy-mm-dd hh:mm:ss"))

   store = create DataStore
   store.Create("column(name=code type=ulong) column(name=name) column(name=made type=datetime)")
   store.CreateFrom(c.Rows())
   print("rows " + String(store.RowCount()) + " " + String(store.GetItemDecimal(1, 1)) + " " + store.GetItemString(1, 2) + &
      " " + String(store.GetItemDateTime(1, 3), "yyyy-mm-dd hh:mm:ss"))
   print("null " + String(IsNull(store.GetItemDecimal(2, 1))) + String(IsNull(store.GetItemString(2, 2))) + &
      String(IsNull(store.GetItemDateTime(2, 3))))
   print("last " + String(store.GetItemDecimal(3, 1)) + " " + String(store.GetItemDateTime(3, 3), "yyyy-mm-dd hh:mm:ss"))

   try
      c.Divide(1, 0)
   catch (DivideByZeroError zero)
      print("caught " + zero.GetText() + " " + String(zero.Line))
   end try
   try
      c.Refuse("closed")
   catch (sales_oops refused)
      print("refused " + refused.Reason)
   end try
   try
      c.Forbid()
   catch (CORBANoPermission forbidden)
      print("forbidden")
   end try
   try
      c.Stop()
   catch (CORBAInternal stopped)
      print("stopped")
   end try
   try
      c.Add(1, 1)
   catch (CORBAObjectNotExist gone)
      print("gone")
   end try
   print("others " + String(d.Add(1, 1)))
   try
      d.Die()
   catch (CORBACommFailure lost)
      print("lost")
   end try
   while server.ConnectToRemote() <> 0   // until it has been started again
      Sleep(0)
   end while
   print("again " + String(server.CreateInstance(c)) + String(c.Divide(6, 3)))
   print("within " + c.Ask(5))
   thing one
   server.CreateInstance(one)
   one.Name = "a thing"
   print(examinevalues(one))
   print("disconnected " + String(server.DisconnectRemote()))
   return 0
end event
