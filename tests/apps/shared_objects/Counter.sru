global type Counter from NonVisualObject
public:
   long Total
end type
forward prototypes
public:
   function long Add (long n)
   subroutine Change (ref string s)
   function string Join (string parts[])
   function string CallBack (Helper h, long n)
   subroutine Fail ()
   function string Twice (NonVisualObject o, long n)
end prototypes
public function long Add (long n)
   Total += n
   return Total
end function
public subroutine Change (ref string s)
   s = s + " and out"
end subroutine
public function string Join (string parts[])
   string all
   long i
   for i = 1 to UpperBound(parts)
      all += parts[i] + "-"
   end for
   return all
end function
public function string CallBack (Helper h, long n)
   return h.Twice(n) + "!"
end function
public subroutine Fail ()
   long z
   z = 5 / z
end subroutine
// Of the caller's objects only some are helpers.
public function string Twice (NonVisualObject o, long n)
   Helper h
   h = o
   return h.Twice(n)
end function
