global type Second from NonVisualObject
end type
forward prototypes
public:
   subroutine Answer (First a)
end prototypes
public subroutine Answer (First a)
   a.Note("B")
end subroutine
