global type Helper from NonVisualObject
end type
forward prototypes
public:
   function string Twice (long n)
end prototypes
public function string Twice (long n)
   return String(n * 2)
end function
