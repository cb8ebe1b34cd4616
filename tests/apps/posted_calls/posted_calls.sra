global type posted_calls from Application
   long Kept = 1
   double Part = 0.5
   decimal Price = 12.25
   any Whatever
   event long Open (string commandline)
end type
external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes
event long Open (string commandline)
   long own = 5
   Whatever = Price
   post dynamic this.Change(Kept)
   post dynamic this.Show(own)
   Through(Kept)
   post Show(7)
   post Pay(1.5, 0.25, 2)
   post Read(Part, Price, Whatever)
   Part = 1
   Price = 1
   Whatever = "changed"
   try
      Through(own)
   catch (RuntimeError e)
      print(e.GetText())
   end try
   try
      post dynamic this.Change(own)
   catch (RuntimeError f)
      print(f.GetText())
   end try
   return 0
end event
public subroutine Through (ref long n)
   post Change(n)
end subroutine
public subroutine Change (ref long n)
   n += 1
   print("changed to " + String(n) + " " + String(Kept))
end subroutine
public subroutine Pay (decimal price, double part, long count)
   print(String(price * part * count))
end subroutine
// The fields may be others by then.
public subroutine Read (readonly double part, readonly decimal price, readonly any whatever)
   print(String(part) + " " + String(price) + " " + String(whatever))
end subroutine
public subroutine Show (long n)
   print(String(n))
end subroutine
