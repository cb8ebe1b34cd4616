global type shapes from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

event long Open (string commandline)
   Shape shapes[]
   Circle circle
   Square square
   long i, round
   double total
   for i = 1 to 1000
      if Mod(i, 2) = 0 then
         circle = create Circle
         circle.Radius = i
         shapes[i] = circle
      else
         square = create Square
         square.Side = i
         shapes[i] = square
      end if
   end for
   for round = 1 to 1000
      for i = 1 to UpperBound(shapes)
         total += shapes[i].Area()
      end for
   end for
   print(String(total, "0"))
   return 0
end event
