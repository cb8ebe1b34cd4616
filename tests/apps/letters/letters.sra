global type letters from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

event long Open (string commandline)
   Äpfel a
   a = create Äpfel
   print(a.Größe("straße"))
   print(Upper("Łódź żółw ß αβγ привет") + "|" + Lower("ŁÓDŹ ΑΒΓ ПРИВЕТ") + "|" + WordCap("élan vital ÇA"))
   print(String(Len("Özlem")) + " " + String(LenW("Özlem")) + " " + LeftW("Özlem", 2) + " " + RightW("café", 1) + " " + MidW("日本語", 2, 1))
   print(String(Match("Müller", "^M.ller$")) + String("Äpfel" < "Zebra") + String("zebra" < "Äpfel") + String("é" > "e"))
   print(ClassName(a))
   print(String("abcü", "@@@-@"))
   string s = "Zoë"
   integer i
   for i = 1 to LenW(s)
      print(MidW(s, i, 1))
   end for
   print(Left("é", 1) + Right("é", 1))
   return 0
end event
