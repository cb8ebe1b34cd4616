global type Node from NonVisualObject
   Node Next
   Point Place
   event long Moved (long by)
end type

public function long Weigh (long factor)
   return factor * Place.X
end function

public function Point Copied ()
   Point own
   own = Place
   own.X += 1
   return own
end function

event long Moved (long by)
   Place.X += by
   return Place.X
end event

event long Constructor ()
   Place.Name = "made"
end event

event long Destructor ()
   Place.Name = Upper("gone")
end event
