global type bodies from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

event long Open (string commandline)
   Body all[]
   long i, j, round
   double dx, dy, dz, distance, force
   for i = 1 to 5
      all[i] = create Body
      all[i].X = i * 1.5
      all[i].Y = i * i * 0.5
      all[i].Z = 3 - i
      all[i].Mass = 1.0 / i
   end for
   for round = 1 to 20000
      for i = 1 to 5
         for j = i + 1 to 5
            dx = all[i].X - all[j].X
            dy = all[i].Y - all[j].Y
            dz = all[i].Z - all[j].Z
            distance = dx * dx + dy * dy + dz * dz
            force = 0.001 / (distance * Sqrt(distance))
            all[i].Vx -= dx * all[j].Mass * force
            all[i].Vy -= dy * all[j].Mass * force
            all[i].Vz -= dz * all[j].Mass * force
            all[j].Vx += dx * all[i].Mass * force
            all[j].Vy += dy * all[i].Mass * force
            all[j].Vz += dz * all[i].Mass * force
         end for
      end for
      for i = 1 to 5
         all[i].X += 0.001 * all[i].Vx
         all[i].Y += 0.001 * all[i].Vy
         all[i].Z += 0.001 * all[i].Vz
      end for
   end for
   print(String(all[1].X, "0.000000"))
   return 0
end event
