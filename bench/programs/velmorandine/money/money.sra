global type money from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

event long Open (string commandline)
   decimal price = 1.00, total
   long i
   for i = 1 to 1000000
      price += 0.01
      total += Round(price * 1.08, 2)
   end for
   print(String(total, "0.00"))
   return 0
end event
