global type permute from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

forward prototypes
public:
   subroutine Permute (ref integer a[], integer k, ref long count, ref long check)
   function long Josephus (long n, long k)
end prototypes

public subroutine Permute (ref integer a[], integer k, ref long count, ref long check)
   integer i, t
   if k = 1 then
      count++
      check = Mod(check * 7 + a[1] * 10 + a[2], 1000003)
      return
   end if
   for i = 1 to k
      t = a[i]
      a[i] = a[k]
      a[k] = t
      Permute(a, k - 1, count, check)
      t = a[i]
      a[i] = a[k]
      a[k] = t
   end for
end subroutine

public function long Josephus (long n, long k)
   boolean gone[]
   long left, i, passed
   gone[n] = false
   left = n
   i = 0
   while left > 1
      passed = 0
      while passed < k
         i++
         if i > n then i = 1
         if not gone[i] then passed++
      end while
      gone[i] = true
      left--
   end while
   for i = 1 to n
      if not gone[i] then return i
   end for
   return 0
end function

event long Open (string commandline)
   integer a[]
   long count, check
   integer i
   for i = 1 to 9
      a[i] = i
   end for
   Permute(a, 9, count, check)
   print(String(count) + " " + String(check))
   print(String(Josephus(2000, 7)))
   return 0
end event
