global type question from Window
   string Title = "Which one?"
   WindowType WindowType = WindowResponse
end type

type name from TextField within question
end type
type ok from PushButton within question
   boolean DefaultButton = true
end type
type no from PushButton within question
   boolean CancelButton = true
end type

event ok.Clicked ()
   CloseWithReturn(question, name.Text)
end event
event no.Clicked ()
   CloseWithReturn(question, "")
end event
