global type properties from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

event long Open (string commandline)
   PropertyBag bag
   string names[] = {"title", "width", "height", "scale", "visible", "opened", "owner", "count"}
   long i, total, texts
   double area
   bag = create PropertyBag
   bag.Put("title", "Main window")
   bag.Put("width", 800)
   bag.Put("height", 70000)
   bag.Put("scale", 1.5)
   bag.Put("visible", true)
   bag.Put("opened", Date("2024-05-17"))
   bag.Put("owner", "Anna")
   bag.Put("count", 0)
   for i = 1 to 30000
      bag.Put("count", bag.GetLong("count", 0) + 1)
      bag.Put("width", 800 + Mod(i, 50))
      if bag.IsKind(names[Mod(i, 8) + 1], "string") then texts++
      area += bag.GetLong("width", 0) * bag.GetNumber("scale", 1)
      if bag.GetText("owner", "") = "Anna" then total++
      total += Len(bag.GetText("missing", "none"))
   end for
   print(String(total) + " " + String(texts) + " " + String(area, "0.00") + " " + bag.Described())
   return 0
end event
