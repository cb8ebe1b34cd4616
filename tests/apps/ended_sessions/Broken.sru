global type Broken from NonVisualObject
   event long Constructor ()
end type
event long Constructor ()
   long none
   none = 1 / none
   return 0
end event
