global type Circle from Shape
public:
   double Radius
end type

forward prototypes
public:
   function double Area ()
end prototypes

public function double Area ()
   return 3 * Radius * Radius
end function
