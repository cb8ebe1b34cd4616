global type Square from Shape
public:
   double Side
end type

forward prototypes
public:
   function double Area ()
end prototypes

public function double Area ()
   return Side * Side
end function
