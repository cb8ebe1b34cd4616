global type errors from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

forward prototypes
public:
   function long Check (long n) throws Refused
end prototypes

public function long Check (long n) throws Refused
   if Mod(n, 3) = 0 then throw create Refused
   return n
end function

event long Open (string commandline)
   long i, refused, total
   for i = 1 to 300000
      try
         total += Check(Mod(i, 100))
      catch (Refused problem)
         refused++
      end try
   end for
   print(String(total) + " " + String(refused))
   return 0
end event
