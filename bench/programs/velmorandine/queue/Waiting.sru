global type Waiting from NonVisualObject
public:
   Request First, Last
end type

forward prototypes
public:
   subroutine Add (Request r)
   function Request Take ()
end prototypes

public subroutine Add (Request r)
   if IsValid(Last) then Last.Next = r else First = r
   Last = r
end subroutine

public function Request Take ()
   Request r
   r = First
   First = r.Next
   if not IsValid(First) then SetNull(Last)
   return r
end function
