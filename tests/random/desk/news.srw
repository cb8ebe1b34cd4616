// Opened by a timer.
global type news from Window
   string Title = "News"
   WindowType WindowType = WindowPopup
   integer X = 2000
   integer Width = 900
   integer Height = 400
end type

type good from PushButton within news
   boolean DefaultButton = true
end type

event good.Clicked ()
   Close(news)
end event
