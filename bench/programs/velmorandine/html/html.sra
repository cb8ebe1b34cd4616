global type html from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

forward prototypes
public:
   function string ReplaceAll (string text, string old, string by)
   function string Escaped (string text)
   function string Element (string name, string content)
end prototypes

public function string ReplaceAll (string text, string old, string by)
   long place
   place = Pos(text, old)
   while place > 0
      text = Replace(text, place, Len(old), by)
      place = Pos(text, old, place + Len(by))
   end while
   return text
end function

public function string Escaped (string text)
   text = ReplaceAll(text, "&", "&amp;")
   text = ReplaceAll(text, "<", "&lt;")
   text = ReplaceAll(text, ">", "&gt;")
   return text
end function

public function string Element (string name, string content)
   return "<" + name + ">" + content + "</" + name + ">"
end function

event long Open (string commandline)
   long i
   string page
   page = "<table>"
   for i = 1 to 40000
      page += Element("tr", Element("td", String(i)) + Element("td", Escaped("Smith & Sons <" + String(i) + ">")))
   end for
   page += "</table>"
   print(String(Len(page)))
   return 0
end event
