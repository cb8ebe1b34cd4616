global type Partner from NonVisualObject
public:
   Partner Other
   long Asked
   long Answers
   long Reports
   long Written
end type
forward prototypes
public:
   function long Answer ()
   subroutine Ask ()
   subroutine Report (Inbox box)
   subroutine ReportAll (long count)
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
   long number = Reports + 1
   box.Last = number
   Reports = number               // right as long as nobody else's call has come in between
   Written++
end subroutine
public subroutine ReportAll (long count)
   Inbox box
   long i
   box = create Inbox
   for i = 1 to count
      post Other.Report(box)
      Other.Report(box)
   end for
end subroutine
