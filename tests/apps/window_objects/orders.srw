global type orders from Window
   string Title = "Orders"
   string MenuName = "order_menu"
end type

type name from TextField within orders
end type

type find from PushButton within orders
   string Text = "&Find"
   boolean DefaultButton = true
end type

event find.Clicked ()
   parent.Title = "Orders of " + name.Text
end event
