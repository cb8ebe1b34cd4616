global type Shape from NonVisualObject
end type

forward prototypes
public:
   function double Area ()
end prototypes

public function double Area ()
   return 0
end function
