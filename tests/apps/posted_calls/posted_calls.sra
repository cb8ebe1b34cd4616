global type posted_calls from Application
   long Kept = 1
   event long Open (string commandline)
end type
external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes
event long Open (string commandline)
   long own = 5
   post dynamic this.Change(Kept)
   post dynamic this.Show(own)
   Through(Kept)
   post Show(7)
   post Pay(1.5, 0.25, 2)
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
public subroutine Show (long n)
   print(String(n))
end subroutine
