global type Point from NonVisualObject
public:
   long X, Y
end type

forward prototypes
public:
   subroutine Move (long dx, long dy)
end prototypes

public subroutine Move (long dx, long dy)
   X += dx
   Y += dy
end subroutine
