global type staff from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

event long Open (string commandline)
   long round, i
   double total
   Person people[], p
   for round = 1 to 300
      for i = 1 to 1000
         p = create Person
         if Mod(i, 2) = 0 then p.Fill("Person" + String(i), 20 + Mod(i, 40), 1500.5 + i)
         if i > 1 then p.Boss = people[i - 1]
         people[i] = p
      end for
      for i = 1 to 1000
         total += people[i].Yearly()
         if Mod(i, 3) = 0 then SetNull(people[i])
      end for
      for i = 1 to 1000
         if IsValid(people[i]) then total += people[i].Age
      end for
   end for
   print(String(total, "0.0"))
   return 0
end event
