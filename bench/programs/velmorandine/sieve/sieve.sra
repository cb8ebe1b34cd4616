global type sieve from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

event long Open (string commandline)
   constant long Size = 5000000
   boolean prime[]
   long i, j, count
   for i = 1 to Size
      prime[i] = true
   end for
   i = 2
   while i * i <= Size
      if prime[i] then
         for j = i * i to Size step i
            prime[j] = false
         end for
      end if
      i++
   end while
   for i = 2 to Size
      if prime[i] then count++
   end for
   print(String(count))
   return 0
end event
