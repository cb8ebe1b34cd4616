// Ten generations of ants share their food. Each generation is forgotten as a whole, and its memory comes back although
// its ants still hold each other.

global type colony from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine puts (readonly string line) library "libc.so.6"
end prototypes

event long Open (string commandline)
   constant long Size = 2000
   long generation, round, i, full
   for generation = 1 to 10
      Ant ants[]
      Ant none[]
      ants = none
      for i = 1 to Size
         ants[i] = create Ant
         if i > 1 then ants[i].Meet(ants[i - 1])
         if i > 10 then ants[i].Meet(ants[Mod(i * 7, i - 1) + 1])
      end for
      ants[1].Food = Size * 1000
      for round = 1 to 20
         for i = 1 to Size
            ants[i].Share()
         end for
      end for
      full = 0
      for i = 1 to Size
         if ants[i].Food > 0 then full++
      end for
      ants = none
      GarbageCollect()
   end for
   print(String(full) + " of " + String(Size) + " ants have eaten")
   return 0
end event
