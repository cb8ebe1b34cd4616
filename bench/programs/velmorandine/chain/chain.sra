global type chain from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

event long Open (string commandline)
   long round, i
   long total
   Item head, one, before, after
   for round = 1 to 200
      SetNull(head)
      for i = 1 to 2000
         one = create Item
         one.Value = i
         one.Next = head
         head = one
      end for
      // reversed
      SetNull(before)
      one = head
      while IsValid(one)
         after = one.Next
         one.Next = before
         before = one
         one = after
      end while
      head = before
      one = head
      while IsValid(one)
         total += Mod(one.Value, 10)
         one = one.Next
      end while
   end for
   print(String(total))
   return 0
end event
