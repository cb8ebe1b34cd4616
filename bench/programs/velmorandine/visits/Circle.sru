global type Circle from Shape
end type

forward prototypes
public:
   subroutine Accept (Visitor v)
end prototypes

public subroutine Accept (Visitor v)
   v.VisitCircle(this)
end subroutine
