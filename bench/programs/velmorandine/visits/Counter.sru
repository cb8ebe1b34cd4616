global type Counter from Visitor
end type

forward prototypes
public:
   subroutine VisitCircle (Shape s)
   subroutine VisitSquare (Shape s)
end prototypes

public subroutine VisitCircle (Shape s)
   Count += s.Size
end subroutine

public subroutine VisitSquare (Shape s)
   Count += 1
end subroutine
