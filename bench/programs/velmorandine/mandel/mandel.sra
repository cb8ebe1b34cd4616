global type mandel from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

event long Open (string commandline)
   constant long Size = 300
   long x, y, round, count
   double cr, ci, zr, zi, next
   for y = 0 to Size - 1
      ci = 2.0 * y / Size - 1
      for x = 0 to Size - 1
         cr = 2.0 * x / Size - 1.5
         zr = 0
         zi = 0
         round = 0
         while round < 50 and zr * zr + zi * zi < 4
            next = zr * zr - zi * zi + cr
            zi = 2 * zr * zi + ci
            zr = next
            round++
         end while
         if round = 50 then count++
      end for
   end for
   print(String(count))
   return 0
end event
