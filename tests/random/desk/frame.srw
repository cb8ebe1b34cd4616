global type frame from Window
   string Title = "Office"
   string MenuName = "frame_menu"
   WindowType WindowType = WindowFrame
   integer Width = 4500
   integer Height = 3000
end type
