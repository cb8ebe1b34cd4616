global type Square from Shape
end type

forward prototypes
public:
   subroutine Accept (Visitor v)
end prototypes

public subroutine Accept (Visitor v)
   v.VisitSquare(this)
end subroutine
