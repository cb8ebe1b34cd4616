global type vectors from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

forward prototypes
public:
   function Point Add (Point a, Point b)
end prototypes

public function Point Add (Point a, Point b)
   Point c
   c.X = a.X + b.X
   c.Y = a.Y + b.Y
   return c
end function

event long Open (string commandline)
   long i
   Point p, v
   v.X = 0.5
   v.Y = 0.25
   for i = 1 to 300000
      p = Add(p, v)
   end for
   print(String(p.X + p.Y))
   return 0
end event
