// Sessions that wait for each other: two that call each other at once, three in a ring, and one whose posted call sets a field
// of the session that waits for it. Whoever waits carries out the call that would close the circle. That is a shared object only
// where all of them are, and the call is for no other object there: others' calls wait until it is through.

global type calls_in_circles from Application
   event long Open (string commandline)
end type
external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes
event long Open (string commandline)
   Partner a, b, c
   SharedObjectRegister("Partner", "a")
   SharedObjectRegister("Partner", "b")
   SharedObjectRegister("Partner", "c")
   SharedObjectGet("a", a)
   SharedObjectGet("b", b)
   SharedObjectGet("c", c)
   long i
   a.Other = b
   b.Other = a
   for i = 1 to 3000
      post a.Ask()
      post b.Ask()
   end for
   while a.Answers < 3000 or b.Answers < 3000
      Sleep(0)
   end while
   print(String(a.Asked) + " and " + String(b.Asked))
   b.Other = c
   c.Other = a
   for i = 1 to 3000
      post a.Ask()
      post b.Ask()
      post c.Ask()
   end for
   while a.Answers < 6000 or b.Answers < 6000 or c.Answers < 3000
      Sleep(0)
   end while
   print(String(a.Asked) + ", " + String(b.Asked) + " and " + String(c.Asked))
   Inbox box
   box = create Inbox
   for i = 1 to 3000
      post a.Report(box)
      a.Report(box)
   end for
   while a.Written < 6000
      Sleep(0)
   end while
   print(String(a.Reports))
   c.ReportAll(3000)
   while a.Written < 12000
      Sleep(0)
   end while
   print(String(a.Reports))
   return 0
end event
