global type Invoice from NonVisualObject
public:
   decimal(2) Sum
end type

forward prototypes
public:
   subroutine Add (long amount, decimal price)
   function decimal Tax ()
end prototypes

public subroutine Add (long amount, decimal price)
   Sum += amount * price
end subroutine

public function decimal Tax ()
   return Round(Sum * 0.19, 2)
end function
