global type Third from NonVisualObject
public:
   First Other
end type
forward prototypes
public:
   subroutine Disturb ()
end prototypes
public subroutine Disturb ()
   Other.Note("C")
end subroutine
