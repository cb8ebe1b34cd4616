global type matrix from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

event long Open (string commandline)
   constant long Size = 120
   double a[120, 120], b[120, 120], c[120, 120], sum, trace
   long i, j, k
   for i = 1 to Size
      for j = 1 to Size
         a[i, j] = i + j
         b[i, j] = 2 * i - j
      end for
   end for
   for i = 1 to Size
      for j = 1 to Size
         sum = 0
         for k = 1 to Size
            sum += a[i, k] * b[k, j]
         end for
         c[i, j] = sum
      end for
   end for
   for i = 1 to Size
      trace += c[i, i]
   end for
   print(String(trace))
   return 0
end event
