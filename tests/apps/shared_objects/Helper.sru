global type Helper from NonVisualObject
   Wheel Front
end type
forward prototypes
public:
   function string Twice (long n)
   function string Mounted ()
end prototypes
public function string Twice (long n)
   return String(n * 2)
end function
public function string Mounted ()
   SharedObjectRegister("Wheel", "front")
   SharedObjectGet("front", Front)
   return Front.ClassName()
end function
