// Values of every kind on their way to an object in another session and back, and what happens when that has gone.

global type remote_values from Application
   event long Open (string commandline)
end type
external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes
event long Open (string commandline)
   Server c, d
   Item i, own
   print("no class " + String(SharedObjectRegister("Nothing", "x") = ResultNotCreated))
   print("no name " + String(SharedObjectRegister("Server", "") = ResultNotCreated))
   print("not found " + String(SharedObjectGet("x", c) = ResultNotFound))
   print("not there " + String(SharedObjectUnregister("x") = ResultNotFound))
   print("one " + String(SharedObjectRegister("Server", "one") = ResultSuccess))
   print("taken " + String(SharedObjectRegister("Server", "one") = ResultNameTaken))
   print("two " + String(SharedObjectRegister("Server", "two") = ResultSuccess))
   SharedObjectGet("one", c)
   SharedObjectGet("two", d)
   string names[], classes[]
   SharedObjectDirectory(names)
   print("names " + String(UpperBound(names)))
   SharedObjectDirectory(names, classes)
   print("classes " + classes[1] + " " + classes[2])
   long n = 5
   c.SetToNull(n)
   print("null " + String(IsNull(n)))
   string three[3] = {"a", "b", "c"}
   print("bounds " + c.Bounds(three))
   long many[] = {1, 2, 3}
   print("sum " + String(c.Sum(many)))
   c.Grow(many)
   print("grown " + String(UpperBound(many)) + String(many[4]))
   Box b
   b.Name = "box"
   b.Parts[2] = 2
   print("box " + c.ReadBox(b) + String(b.X))
   c.ChangeBox(b)
   print("box " + b.Name + String(b.X) + String(UpperBound(b.Parts)))
   b = c.MakeBox()
   print("box " + b.Name + String(b.X))
   Box boxes[]
   boxes[1] = b
   c.AddBox(boxes)
   boxes[1] = c.MakeBox()       // those that came back are as good as others
   print("boxes " + boxes[1].Name + boxes[2].Name)
   c.Boxes[2] = b
   print("its own " + String(UpperBound(c.Boxes)) + c.Boxes[2].Name)
   decimal(2) prices[]
   c.Renew(prices)
   print("price " + String(prices[1]))
   any held = 5
   c.Hold(held)
   c.Hold(held)                 // also when it has a structure already
   print("held " + ClassName(held))
   i = c.Make("first")
   print(i.Tell())
   print("mine " + String(c.IsMine(i)))
   print(d.Use(i))
   print("count " + String(i.Count))
   own = create Item
   own.Label = "own"
   print(d.Use(own) + String(own.Count))
   Size sz = Small
   sz = c.Next(sz)
   if sz = Medium then print("enum")
   string nothing
   SetNull(nothing)
   print(c.Kinds(1.5, Date(2026, 12, 23), Time(10, 20, 0), DateTime(Date(2026, 1, 2), Time(3, 4, 5)), Blob("abc"), 1.5, true, "x", 12, nothing, 4000000000))
   string s
   decimal dec
   date day
   Size z
   any v
   double x
   boolean ok
   char ch
   blob bytes
   integer short
   c.SetAll(s, dec, day, z, v, i, x, ok, ch, bytes, short)
   print(s + String(dec) + String(day, "yyyy-mm-dd") + String(v) + String(x) + String(ok) + String(ch) + String(Len(bytes)) + String(short) + i.Tell())
   if z = Large then print("large")
   c.Word = "word"
   c.Big = Large
   c.Price = 1.005
   c.Day = Date(2026, 12, 23)
   c.Numbers = many
   c.Thing = "thing"
   print(c.Word + String(c.Price) + String(c.Day, "yyyy-mm-dd") + String(UpperBound(c.Numbers)) + String(c.Thing))
   if c.Big = Large then print("large")
   print(c.Kept.Tell())
   print("event " + String(event c.Asked(4)))
   any r
   r = dynamic c.Length("four")
   print("dynamic " + String(r))
   try
      r = dynamic c.Missing("four")
   catch (RuntimeError e)
      print("caught " + e.GetText())
   end try
   try
      c.Throw()
   catch (ApplicationException e2)
      print("application " + e2.GetText())
   catch (RuntimeError e3)
      print("runtime " + e3.GetText())
   end try
   c.Word += "s"
   c.Price += 1.25
   c.Numbers = many
   print(c.Word + String(c.Price) + String(UpperBound(c.Numbers)))
   n = 5
   try
      dynamic post c.SetToNull(n)
   catch (RuntimeError e5)
      print("caught " + e5.GetText())
   end try
   Window w
   w = create Window
   try
      print(String(c.Sees(w)))
   catch (RuntimeError e6)
      print("caught " + e6.GetText())
   end try
   string long-text = Fill("x", 100000)
   print(String(c.Length(long-text)))
   try
      d.GiveUp()
      print(d.Word)
   catch (RuntimeError e7)
      print("caught " + e7.GetText())
   end try
   print("gone " + String(SharedObjectGet("two", d) = ResultNotFound))
   SharedObjectUnregister("one")
   print("gone " + String(SharedObjectGet("one", d) = ResultNotFound))
   boolean ended
   while not ended      // it ends as soon as its own thread gets to it
      try
         c.Word = "late"
      catch (RuntimeError e4)
         print("caught " + e4.GetText())
         ended = true
      end try
   end while
   SharedObjectRegister("Server", "one")
   SharedObjectGet("one", c)
   try
      c.Leave()
   catch (RuntimeError e8)
      print("caught " + e8.GetText())
   end try
   print("valid " + String(IsValid(c)) + ", gone " + String(SharedObjectGet("one", c) = ResultNotFound))
   return 0
end event
