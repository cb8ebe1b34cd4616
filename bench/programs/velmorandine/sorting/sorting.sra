global type sorting from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

forward prototypes
public:
   subroutine Sort (ref long items[], long first, long last)
end prototypes

public subroutine Sort (ref long items[], long first, long last)
   long i, j, pivot, item
   i = first
   j = last
   pivot = items[(first + last) / 2]
   while i <= j
      while items[i] < pivot
         i++
      end while
      while items[j] > pivot
         j --
      end while
      if i <= j then
         item = items[i]
         items[i] = items[j]
         items[j] = item
         i++
         j --
      end if
   end while
   if first < j then Sort(items, first, j)
   if i < last then Sort(items, i, last)
end subroutine

event long Open (string commandline)
   long items[], i, seed = 42
   for i = 1 to 200000
      seed = Mod(seed * 1309 + 13849, 65536)
      items[i] = seed
   end for
   Sort(items, 1, 200000)
   print(String(items[1]) + " " + String(items[100000]) + " " + String(items[200000]))
   return 0
end event
