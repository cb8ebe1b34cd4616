global type hashmap from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

event long Open (string commandline)
   Map m
   long i, sum
   m = create Map
   for i = 1 to 40000
      m.Put("key" + String(Mod(i, 500)), i)
   end for
   for i = 1 to 40000
      sum += m.Get("key" + String(Mod(i * 7, 600)))
   end for
   print(String(Mod(sum, 1000003)))
   return 0
end event
