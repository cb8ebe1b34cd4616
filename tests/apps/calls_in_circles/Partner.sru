global type Partner from NonVisualObject
public:
   Partner Other
   long Asked
   long Answers
   long Reports
end type
forward prototypes
public:
   function long Answer ()
   subroutine Ask ()
   subroutine Report (Inbox box)
end prototypes
public function long Answer ()
   Asked++
   return Asked
end function
public subroutine Ask ()
   Other.Answer()
   Answers++
end subroutine
public subroutine Report (Inbox box)
   box.Last = Reports + 1
   Reports++
end subroutine
