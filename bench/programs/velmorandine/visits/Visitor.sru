global type Visitor from NonVisualObject
public:
   long Count
end type

forward prototypes
public:
   subroutine VisitCircle (Shape s)
   subroutine VisitSquare (Shape s)
end prototypes

public subroutine VisitCircle (Shape s)
end subroutine

public subroutine VisitSquare (Shape s)
end subroutine
