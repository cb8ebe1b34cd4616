global type orders from base_window
   string Title = "Orders"
   string MenuName = "desk_menu"
end type
type more from UserObject within orders
   integer X = 20
   integer Y = 600
   integer Width = 800
   integer Height = 200
end type
type amount from TextField within more
   string Text = "5"
   article Kept
end type
type choice from DropDownList within orders
   integer X = 900
   integer Y = 200
end type
event more.Constructor ()
   parent.Title += "."
end event
event amount.Modified ()
   Kept.Name = amount.Text
   more.amount.Text = parent.Text + String(Kept.Pieces)
end event
event Open ()
   choice.AddItem("first")
   choice.AddItem("second")
   more.amount.Text = "7"
end event
event long Told (string text, ref article a)
   a.Pieces += 1
   return event super.Told(text + choice.Text, a)
end event
event keep.Clicked ()
   event super.Clicked()
   more.amount.TriggerEvent("Modified")
end event
public function string Read ()
   return super.Read() + more.amount.Text + String(choice.TotalItems())
end function
