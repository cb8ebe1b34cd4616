global type frame from Window
   WindowType WindowType = WindowFrame
end type
