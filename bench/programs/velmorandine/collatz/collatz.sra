global type collatz from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

event long Open (string commandline)
   long start, n, steps, best, beststart
   for start = 1 to 30000
      n = start
      steps = 0
      while n <> 1
         if Mod(n, 2) = 0 then
            n = n / 2
         else
            n = 3 * n + 1
         end if
         steps++
      end while
      if steps > best then
         best = steps
         beststart = start
      end if
   end for
   print(String(beststart) + " " + String(best))
   return 0
end event
