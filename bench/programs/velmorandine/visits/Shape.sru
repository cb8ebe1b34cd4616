global type Shape from NonVisualObject
public:
   long Size = 2
end type

forward prototypes
public:
   subroutine Accept (Visitor v)
end prototypes

public subroutine Accept (Visitor v)
end subroutine
