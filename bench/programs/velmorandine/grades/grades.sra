global type grades from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

forward prototypes
public:
   function string Grade (integer points)
   function integer Quarter (integer month)
end prototypes

public function string Grade (integer points)
   case Int(points / 10)
   when 9, 10
      return "A"
   when 8
      return "B"
   when 7
      return "C"
   when 6
      return "D"
   else
      return "F"
   end case
end function

public function integer Quarter (integer month)
   case month
   when 1 to 3
      return 1
   when 4 to 6
      return 2
   when 7 to 9
      return 3
   when > 9
      return 4
   end case
   return 0
end function

event long Open (string commandline)
   long i, counts[4], a, f
   string grade
   for i = 1 to 500000
      counts[Quarter(Mod(i, 12) + 1)]++
      grade = Grade(Mod(i, 101))
      case grade
      when "A"
         a++
      when "F"
         f++
      end case
   end for
   print(String(counts[1]) + " " + String(counts[4]) + " " + String(a) + " " + String(f))
   return 0
end event
