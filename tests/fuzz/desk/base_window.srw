global type base_window from Window
   string Title = "Base"
   integer Width = 1500
   integer Height = 900
   event long Told (string text, ref article a)
public:
   article Shown
   string Log
   shade Tone = Dark
end type
type name from TextField within base_window
   string Text = "a name"
   integer X = 20
   integer Y = 20
end type
type list from TextList within base_window
   integer X = 20
   integer Y = 200
   string Items[] = {"one", "two"}
end type
type keep from PushButton within base_window
   string Text = "&Keep"
   integer X = 700
   integer Y = 20
end type
event long Told (string text, ref article a)
   Log += text
   a.Name += text
   Shown = a
   return Len(Log)
end event
event Open ()
   Log += "open"
   name.Text = Log
end event
event CloseQuery ()
   Log += "query"
end event
event keep.Clicked ()
   Log += "kept" + parent.Title
   Shown.Name = name.Text
end event
public function string Read ()
   return Title + name.Text + Shown.Name + keep.Text
end function
