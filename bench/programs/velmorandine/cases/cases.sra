global type cases from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

forward prototypes
public:
   function long Grade (double points)
   function long Days (integer month, integer year)
end prototypes

public function long Grade (double points)
   case points
   when >= 90
      return 1
   when >= 75
      return 2
   when 50 to 74.9999
      return 3
   else
      return 4
   end case
end function

public function long Days (integer month, integer year)
   case month
   when 2
      if (Mod(year, 4) = 0 and Mod(year, 100) <> 0) or Mod(year, 400) = 0 then return 29
      return 28
   when 4, 6, 9, 11
      return 30
   else
      return 31
   end case
end function

event long Open (string commandline)
   long i, sum, days, greens
   Color c
   for i = 1 to 400000
      sum += Grade(Mod(i, 101))
      days += Days(Mod(i, 12) + 1, 1900 + Mod(i, 200))
      case Mod(i, 3)
      when 0
         c = Red
      when 1
         c = Green
      when 2
         c = Blue
      end case
      if c = Green then greens++
   end for
   print(String(sum) + " " + String(days) + " " + String(greens))
   return 0
end event
