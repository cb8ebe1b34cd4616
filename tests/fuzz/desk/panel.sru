global type panel from UserObject
   integer Width = 300
   integer Height = 200
end type
type caption from Label within panel
   string Text = "a label"
end type
event Constructor ()
   caption.Text = parent.ClassName()
end event
event Destructor ()
   Found = caption.Text
end event
