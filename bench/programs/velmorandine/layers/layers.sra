global type layers from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

event long Open (string commandline)
   long i, sum, codes
   Orders all
   all = create Orders
   all.Disk = create Files
   for i = 1 to 150000
      try
         sum = Mod(sum + all.Total(i, 4), 1000003)
      catch (StoreError problem)
         all.GivenUp++
         codes += problem.Code
      end try
   end for
   print(String(sum) + " " + String(all.Repaired) + " " + String(all.GivenUp) + " " + String(codes) + " " + String(all.Disk.Handles))
   return 0
end event
