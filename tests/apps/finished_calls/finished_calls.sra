// What was posted to a shared object is done also when the application has ended meanwhile, however long all of it takes.

global type finished_calls from Application
   event long Open (string commandline)
end type
external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
   subroutine usleep (long microseconds) library "libc.so.6"
end prototypes
event long Open (string commandline)
   Log log
   SharedObjectRegister("Log", "log")
   SharedObjectGet("log", log)
   post log.Write("first")
   post log.Write("second")
   post log.Write("third")
   return 0
end event
event Close ()
   print("closed")
end event
