// This session calls the first object, which calls the second, which calls back. Meanwhile a third one calls the first:
// it must wait until the whole call is done.

global type call_order from Application
   event long Open (string commandline)
end type
external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes
event long Open (string commandline)
   First a
   Second b
   Third c
   SharedObjectRegister("First", "a")
   SharedObjectRegister("Second", "b")
   SharedObjectRegister("Third", "c")
   SharedObjectGet("a", a)
   SharedObjectGet("b", b)
   SharedObjectGet("c", c)
   a.Other = b
   c.Other = a
   long i, wrong
   string order
   for i = 1 to 10000
      post c.Disturb()
      order = a.Work()
      if order <> "BA" then
         wrong++
         if wrong < 5 then print(order)
      end if
   end for
   while a.Disturbed < 10000
      Sleep(0)
   end while
   print(String(wrong) + " times in another order")
   return 0
end event
