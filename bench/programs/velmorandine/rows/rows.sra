// A hundred thousand rows are entered, sorted, filtered and looked through.

global type rows from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

event long Open (string commandline)
   DataStore orders
   long row, i, sum
   orders = create DataStore
   orders.Create("column(name=id type=long) column(name=customer) column(name=total type=long) sort(by='customer, id desc')")
   for i = 1 to 100000
      row = orders.InsertRow(0)
      orders.SetItem(row, 1, i)
      orders.SetItem(row, 2, "customer " + String(Mod(i * 7919, 50000)))
      orders.SetItem(row, 3, Mod(i * 31, 1000))
   end for
   orders.Sort()
   for row = 1 to 5
      print(orders.GetItemString(row, 1) + " " + orders.GetItemString(row, 2))
   end for
   orders.SetFilter("total > 500 and id < 90000")
   orders.Filter()
   for row = 1 to orders.RowCount()
      sum = sum + orders.GetItemNumber(row, 3)
   end for
   print(String(orders.RowCount()) + " " + String(sum))
   print(String(orders.Find("customer = 'customer 22710'", 1, orders.RowCount())))
   return 0
end event
