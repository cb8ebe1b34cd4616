
global type n_discount from NonVisualObject
public:
   long LargeOrder = 100
end type

forward prototypes
   function double PriceOf (long pieces, double price)
end prototypes

public function double PriceOf (long pieces, double price)
   // Large orders cost less.
   if pieces >= LargeOrder then
      return pieces * price * 0.975
   end if
   return pieces * price
end function
