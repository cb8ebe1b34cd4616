global type fib from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

forward prototypes
   function long Fib (long n)
end prototypes

public function long Fib (long n)
   if n < 2 then return n
   return Fib(n - 1) + Fib(n - 2)
end function

event long Open (string commandline)
   print(String(Fib(32)))
   return 0
end event
