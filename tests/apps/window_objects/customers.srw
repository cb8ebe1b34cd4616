// Has another `find`, and uses those of other windows.
global type customers from closed_orders
   string Title = "Customers"
   string MenuName = "long_menu"
end type

event reopen.Clicked ()
   closed_orders = create closed_orders
   closed_orders.find.Text = find.Text + "!"
   Title = closed_orders.find.Text
   destroy closed_orders
end event
