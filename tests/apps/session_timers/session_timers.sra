// Timers tick in a loop around Yield, and in the session of a shared object while it has nothing else to do.

global type session_timers from Application
   event long Open (string commandline)
end type
external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes
event long Open (string commandline)
   Ticker ticker
   ticker = create Ticker
   ticker.Start(0.01)
   while ticker.Ticks < 5
      Yield()
   end while
   ticker.Stop()
   print("here")
   Clock clock
   SharedObjectRegister("Clock", "clock")
   SharedObjectGet("clock", clock)
   clock.Begin()
   while clock.Ticks() < 5
      Sleep(0)
   end while
   print("there")
   return 0
end event
