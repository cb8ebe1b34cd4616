global type strbuild from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

event long Open (string commandline)
   string text
   long i, count, place
   for i = 1 to 300000
      text += String(Mod(i, 1000)) + ";"
   end for
   place = Pos(text, "77;")
   while place > 0
      count++
      place = Pos(text, "77;", place + 3)
   end while
   print(String(Len(text)) + " " + String(count))
   return 0
end event
