global type Server from NonVisualObject
public:
   string Word
   Item Kept
   Size Big
   decimal(2) Price
   date Day
   long Numbers[]
   Box Boxes[]
   any Thing
   event long Asked (long n)
end type
forward prototypes
public:
   subroutine SetToNull (ref long n)
   function string Bounds (string a[1 to 3])
   function long Sum (long a[])
   subroutine Grow (ref long a[])
   function string ReadBox (Box b)
   subroutine ChangeBox (ref Box b)
   subroutine AddBox (ref Box b[])
   subroutine Renew (ref decimal(2) prices[])
   subroutine Hold (ref any v)
   function Box MakeBox ()
   function Item Make (string label)
   function boolean IsMine (Item i)
   function string Use (Item i)
   function Size Next (Size s)
   function string Kinds (decimal d, date a, time t, datetime dt, blob b, double x, boolean ok, char c, any v, string s, ulong u)
   subroutine SetAll (ref string s, ref decimal d, ref date a, ref Size z, ref any v, ref Item i, ref double x, ref boolean ok, ref char c, ref blob b, ref integer n)
   subroutine Throw ()
   subroutine Leave ()
   function long Length (string s)
   subroutine GiveUp ()
   function boolean Sees (Window w)
end prototypes
public subroutine SetToNull (ref long n)
   SetNull(n)
end subroutine
public function string Bounds (string a[1 to 3])
   return a[1] + a[2] + a[3] + String(UpperBound(a)) + String(LowerBound(a))
end function
public function long Sum (long a[])
   long i, s
   for i = 1 to UpperBound(a)
      s += a[i]
   end for
   return s
end function
public subroutine Grow (ref long a[])
   a[UpperBound(a) + 1] = 7
end subroutine
public function string ReadBox (Box b)
   b.X = 99
   return b.Name + String(UpperBound(b.Parts))
end function
public subroutine ChangeBox (ref Box b)
   b.X = 99
   b.Name = "changed"
   b.Parts[5] = 5
end subroutine
public subroutine AddBox (ref Box b[])
   b[UpperBound(b) + 1].Name = "added"
end subroutine
public subroutine Renew (ref decimal(2) prices[])
   decimal(2) others[]
   prices = others
   prices[1] = 1.25
end subroutine
public subroutine Hold (ref any v)
   v = MakeBox()
end subroutine
public function Box MakeBox ()
   Box b
   b.X = 3
   b.Name = "made"
   return b
end function
public function Item Make (string label)
   Kept = create Item
   Kept.Label = label
   return Kept
end function
public function boolean IsMine (Item i)
   return i = Kept
end function
public function string Use (Item i)
   i.Count += 5
   return i.Tell() + String(i.Count)
end function
public function Size Next (Size s)
   if s = Small then return Medium
   return Large
end function
public function string Kinds (decimal d, date a, time t, datetime dt, blob b, double x, boolean ok, char c, any v, string s, ulong u)
   string n = "text"
   if IsNull(s) then n = "null"
   return String(d) + " " + String(a, "yyyy-mm-dd") + " " + String(t, "hh:mm") + " " + String(dt, "yyyy-mm-dd hh:mm") + " " + String(Len(b)) + " " + String(x) + " " + String(ok) + " " + String(c) + " " + String(v) + " " + n + " " + String(u)
end function
public subroutine SetAll (ref string s, ref decimal d, ref date a, ref Size z, ref any v, ref Item i, ref double x, ref boolean ok, ref char c, ref blob b, ref integer n)
   s = "new"
   d = 1.25
   a = Date(2026, 12, 24)
   z = Large
   v = "any"
   i = Kept
   x = 2.5
   ok = true
   c = "y"
   b = Blob("abcd")
   n = -5
end subroutine
public subroutine Throw ()
   throw create ApplicationException
end subroutine
public subroutine Leave ()
   halt now
end subroutine
public function long Length (string s)
   return Len(s)
end function
event long Asked (long n)
   return n + 1
end event
public subroutine GiveUp ()
   destroy this
end subroutine
public function boolean Sees (Window w)
   return not IsNull(w)
end function
