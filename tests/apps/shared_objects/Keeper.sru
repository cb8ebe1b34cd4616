global type Keeper from NonVisualObject
public:
   Keeper Other
   event long Destructor ()
end type
external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes
event long Destructor ()
   print("destroyed")
   return 0
end event
