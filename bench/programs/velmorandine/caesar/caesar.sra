global type caesar from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

forward prototypes
public:
   function string Shifted (string text, integer by)
end prototypes

public function string Shifted (string text, integer by)
   string result
   long i, code
   for i = 1 to Len(text)
      code = Asc(Mid(text, i, 1))
      if code >= 97 and code <= 122 then
         code = 97 + Mod(code - 97 + by, 26)
      elseif code >= 65 and code <= 90 then
         code = 65 + Mod(code - 65 + by, 26)
      end if
      result += Char(code)
   end for
   return result
end function

event long Open (string commandline)
   long i
   string s = "The Quick Brown Fox Jumps Over The Lazy Dog, and runs."
   for i = 1 to 20000
      s = Shifted(s, 3)
   end for
   print(s)
   return 0
end event
