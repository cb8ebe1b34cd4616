// Timers tick in a loop around Yield, all that are due in one call, and in the session of a shared object while it has nothing else to do.
// They end with it.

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
   print("here")
   Ticker other
   other = create Ticker
   other.Start(0.01)
   ticker.Ticks = 0
   Sleep(1)
   Yield()
   if ticker.Ticks > 0 and other.Ticks > 0 then print("both")
   ticker.Stop()
   other.Stop()
   Clock clock
   SharedObjectRegister("Clock", "clock")
   SharedObjectGet("clock", clock)
   clock.Begin()
   while clock.Ticks() < 5
      Sleep(0)
   end while
   print("there")
   SharedObjectUnregister("clock")
   Sleep(1)   // a tick would miss its owner now
   print("over")
   return 0
end event
