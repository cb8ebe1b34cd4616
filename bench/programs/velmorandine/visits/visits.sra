global type visits from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

event long Open (string commandline)
   Shape shapes[]
   long i, round
   Visitor v
   v = create Counter
   for i = 1 to 100
      if Mod(i, 2) = 0 then shapes[i] = create Circle else shapes[i] = create Square
   end for
   for round = 1 to 10000
      for i = 1 to 100
         shapes[i].Accept(v)
      end for
   end for
   print(String(v.Count))
   return 0
end event
