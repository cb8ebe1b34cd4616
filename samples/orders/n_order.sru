
global type n_order from NonVisualObject
public:
   string Customer
   long Pieces
   double Price
end type

forward prototypes
   function double Total (n_discount discount)
   subroutine Tell (n_discount discount)
end prototypes

public function double Total (n_discount discount)
   return discount.PriceOf(Pieces, Price)
end function

public subroutine Tell (n_discount discount)
   print(Customer + " pays " + String(Total(discount), "0.00"))
end subroutine
