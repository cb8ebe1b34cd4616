global type closed_orders from orders
   string Title = "Closed orders"
end type

type find within closed_orders   // changes an inherited control
   string Text = "Find c&losed"
end type

type reopen from PushButton within closed_orders
   string Text = "&Reopen"
end type

event find.Clicked ()
   event super.Clicked()
   reopen.Enabled = name.Text <> ""
end event
