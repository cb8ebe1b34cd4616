// Errors of alarms and of posted calls while a script waits are the application's: the script goes on, also with an error of its own.

global type errors_meanwhile from Application
   event long Open (string commandline)
end type
external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes
global variables
   alarm Alarm
end variables
event SystemError ()
   print("told: " + Error.Text)
end event
event long Open (string commandline)
   long none
   Alarm = create alarm
   Alarm.Start(0.01)
   try
      none = 1 / none
   catch (RuntimeError own)
      print("own: " + own.GetText())
   finally
      Await()
   end try
   try
      try
         none = 2 / none
      finally
         Await()
         post Divide(0)
         Yield()
      end try
   catch (RuntimeError kept)
      print("kept: " + kept.GetText())
   end try
   Alarm.Stop()
   return 0
end event
public subroutine Await ()
   Alarm.Ticks = 0
   while Alarm.Ticks < 3
      Yield()
   end while
   print("waited")
end subroutine
public subroutine Divide (long by)
   by = 1 / by
end subroutine
