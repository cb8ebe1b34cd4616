// Sessions that call each other all the time, within each other and posted, none of which may wait for ever.

global type calls_at_random from Application
   event long Open (string commandline)
end type
external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes
event long Open (string commandline)
   Worker w[5], v
   long i, j, rounds = 200, sum
   for i = 1 to 5
      SharedObjectRegister("Worker", String(i))
      SharedObjectGet(String(i), w[i])
      w[i].Id = i
   end for
   v = create Worker
   for i = 1 to 5
      for j = 1 to 5
         w[i].Know(w[j])
      end for
      w[i].Know(v)
      v.Know(w[i])
   end for
   for i = 1 to rounds
      for j = 1 to 5
         post w[j].Work(i * 7 + j, 3)
      end for
      sum += v.Ask(i, 2)
      if Mod(i, 10) = 0 then Yield()
   end for
   boolean more = true
   while more
      more = false
      for j = 1 to 5
         if w[j].Done < rounds then more = true
      end for
      Yield()
   end while
   print("done")
   return 0
end event
