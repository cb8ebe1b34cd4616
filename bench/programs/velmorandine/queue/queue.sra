global type queue from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

event long Open (string commandline)
   long round, i, sum
   Waiting q
   Request r
   q = create Waiting
   for round = 1 to 10000
      for i = 1 to 50
         r = create Request
         r.Id = i
         q.Add(r)
      end for
      for i = 1 to 50
         r = q.Take()
         sum += r.Id
      end for
   end for
   print(String(sum))
   return 0
end event
