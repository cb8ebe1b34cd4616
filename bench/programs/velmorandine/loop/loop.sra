global type loop from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

event long Open (string commandline)
   long sum, i
   for i = 1 to 50000000
      sum += Mod(i, 7)
   end for
   print(String(sum))
   return 0
end event
