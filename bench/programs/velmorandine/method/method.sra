global type method from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

event long Open (string commandline)
   Point p
   long i
   p = create Point
   for i = 1 to 5000000
      p.Move(1, 2)
   end for
   print(String(p.X) + " " + String(p.Y))
   return 0
end event
