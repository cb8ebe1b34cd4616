global type Shape from NonVisualObject
   protected string Name = "shape"
   event long Moved (long x, long y)
end type

public function double Area ()
   return 0
end function

event long Moved (long x, long y)
   return 0
end event
