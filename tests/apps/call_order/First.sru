global type First from NonVisualObject
public:
   Second Other
   string Order
   long Disturbed
end type
forward prototypes
public:
   function string Work ()
   subroutine Note (string caller)
end prototypes
public function string Work ()
   Order = ""
   Other.Answer(this)
   Order += "A"
   return Order
end function
public subroutine Note (string caller)
   Order += caller
   if caller = "C" then Disturbed++
end subroutine
