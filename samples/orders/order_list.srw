// All orders. A double click opens one.

global type order_list from Window
   string Title = "Orders"
   integer Width = 4130
   integer Height = 900
   event Paper ()
end type

type list from Rowscape within order_list
   string ObjectName = "open_orders"
   integer X = 0
   integer Y = 0
   boolean Border = false
end type

event Open ()
   Move(1090, 0)
end event

event list.Constructor ()
   Retrieve()
end event

event list.DoubleClicked ()
   if row > 0 then desk.ShowOrder(GetItemNumber(row, "id"))
end event

event Resize ()
   list.Resize(newwidth, newheight)
end event

event Paper ()
   desk.TellPrinted(list.Print())
end event
