global type points from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

event long Open (string commandline)
   Particle all[], one
   long i, round
   double sum
   for i = 1 to 1000
      one.X = i
      one.Y = 0
      one.Vx = 0.5
      one.Vy = 0.25
      all[i] = one
   end for
   for round = 1 to 300
      for i = 1 to 1000
         all[i].X += all[i].Vx
         all[i].Y += all[i].Vy
         if all[i].X > 500 then all[i].Vx = -0.5
      end for
   end for
   for i = 1 to 1000
      sum += all[i].X + all[i].Y
   end for
   print(String(sum))
   return 0
end event
