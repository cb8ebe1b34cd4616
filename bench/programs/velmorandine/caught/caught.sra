global type caught from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

forward prototypes
public:
   function long Share (long total, long parts)
end prototypes

public function long Share (long total, long parts)
   return Int(total / parts)
end function

event long Open (string commandline)
   long i, failed, total
   for i = 1 to 200000
      try
         total = Mod(total + Share(i, Mod(i, 4)), 1000000)
      catch (RuntimeError problem)
         failed++
      end try
   end for
   print(String(total) + " " + String(failed))
   return 0
end event
