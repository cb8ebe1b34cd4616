global type letter from Window
end type

type receiver from address within letter
end type

type orders from PushButton within letter   // not the window of this name
   string Text = "Orders"
end type

event orders.Clicked ()
   orders.Text += " by letter"
end event

type find from PushButton within letter
   string Text = "Find the letter"
end type

type sender from address within letter
   string Text = "Sender"
end type

type account from Transaction within letter  // nobody sees it, so it is no control
end type

event sender.Constructor ()
end event
