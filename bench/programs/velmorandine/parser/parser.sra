global type parser from Application
   string Source
   long Place
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

forward prototypes
public:
   function double Expression ()
   function double Term ()
   function double Factor ()
end prototypes

public function double Expression ()
   double value
   string operator
   value = Term()
   operator = Mid(Source, Place, 1)
   while operator = "+" or operator = "-"
      Place++
      if operator = "+" then value += Term() else value -= Term()
      operator = Mid(Source, Place, 1)
   end while
   return value
end function

public function double Term ()
   double value
   value = Factor()
   while Mid(Source, Place, 1) = "*"
      Place++
      value *= Factor()
   end while
   return value
end function

public function double Factor ()
   double value
   string letter
   letter = Mid(Source, Place, 1)
   if letter = "(" then
      Place++
      value = Expression()
      Place++
      return value
   end if
   while letter >= "0" and letter <= "9" and letter <> ""
      value = value * 10 + Asc(letter) - 48
      Place++
      letter = Mid(Source, Place, 1)
   end while
   return value
end function

event long Open (string commandline)
   long i
   double sum
   for i = 1 to 40000
      Source = "12*(" + String(Mod(i, 100)) + "+3)-4*5+(7-2)*3"
      Place = 1
      sum += Expression()
   end for
   print(String(sum))
   return 0
end event
