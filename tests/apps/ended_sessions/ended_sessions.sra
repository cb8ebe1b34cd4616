// An application ends although a shared object is busy for ever, and one whose constructor fails isn't there.

global type ended_sessions from Application
   event long Open (string commandline)
end type
external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes
event long Open (string commandline)
   Broken broken
   Busy busy
   Keeper keeper
   print("not created " + String(SharedObjectRegister("Broken", "broken") = ResultNotCreated))
   print("not found " + String(SharedObjectGet("broken", broken) = ResultNotFound))
   keeper = create Keeper
   SharedObjectRegister("Busy", "busy")
   SharedObjectGet("busy", busy)
   post busy.Run(keeper)
   while not keeper.Runs
      Yield()
   end while
   print("ends")
   return 0
end event
