// An ant knows its friends, and they know it: objects that refer to each other in circles.

global type Ant from NonVisualObject
public:
   Ant Friends[]
   long Food
end type

forward prototypes
public:
   subroutine Meet (Ant other)
   subroutine Share ()
end prototypes

public subroutine Meet (Ant other)
   Friends[UpperBound(Friends) + 1] = other
   other.Friends[UpperBound(other.Friends) + 1] = this
end subroutine

// Gives every friend that has less a third of the difference.
public subroutine Share ()
   long i, gift
   for i = 1 to UpperBound(Friends)
      if Friends[i].Food < Food then
         gift = Truncate((Food - Friends[i].Food) / 3, 0)
         Friends[i].Food += gift
         Food -= gift
      end if
   end for
end subroutine
