// Objects in sessions of their own: calls there and back, by reference, posted, and with errors.

global type shared_objects from Application
   event long Open (string commandline)
end type
external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes
event long Open (string commandline)
   Counter c, d
   print("register " + String(SharedObjectRegister("Counter", "c") = ResultSuccess))
   print("again " + String(SharedObjectRegister("Counter", "c") = ResultSuccess))
   print("get " + String(SharedObjectGet("c", c) = ResultSuccess))
   SharedObjectGet("c", d)
   print(String(c.Add(5)))
   print(String(d.Add(6)))
   print(String(c.Total))
   c.Total = 100
   print(String(d.Total))
   string s = "in"
   c.Change(s)
   print(s)
   string all[] = {"a", "b", "c"}
   print(c.Join(all))
   Helper h
   h = create Helper
   print(c.CallBack(h, 3))
   post c.Add(1000)   // happens some time
   while c.Total < 1100
      Sleep(0)
   end while
   print(String(c.Total))
   try
      c.Fail()
   catch (RuntimeError e)
      print("caught: " + e.GetText())
   end try
   long i, wrong
   for i = 1 to 2
      try
         print(c.Twice(h, i))
         print(c.Twice(create Counter, i))
      catch (RuntimeError other)
         print("caught: " + other.GetText())
      end try
   end for
   for i = 1 to 10000
      if c.CallBack(h, i) <> String(i * 2) + "!" then wrong++
   end for
   print(String(wrong) + " wrong answers")
   print("end " + String(SharedObjectUnregister("c") = ResultSuccess))
   Keeper first, second   // they know each other, and end with the application
   SharedObjectRegister("Keeper", "first")
   SharedObjectRegister("Keeper", "second")
   SharedObjectGet("first", first)
   SharedObjectGet("second", second)
   first.Other = second
   second.Other = first
   print(h.Mounted())
   return 0
end event
