global type counters from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

global variables
   long total
   double average
end variables

shared variables
   long Calls
   double Sum
end variables

forward prototypes
public:
   subroutine Note (long n)
end prototypes

public subroutine Note (long n)
   Calls++
   Sum += n
   total += n
   if total > 1000000 then total -= 1000000
   average = Sum / Calls
end subroutine

event long Open (string commandline)
   long i
   for i = 1 to 1500000
      Note(Mod(i, 1000))
   end for
   print(String(total) + " " + String(Calls) + " " + String(average, "0.00"))
   return 0
end event
