global type stock from NonVisualObject
public:
   long Bolts = 10
   string Name = "Größe"
   crate Spare[]
end type

public function long Sell (ref long number, paper slip)
   Bolts -= number
   slip.Write(String(number) + " bolts")
   number = 0
   return Bolts
end function

public subroutine Paint (ref shade sides[2])
   sides[2] = Dark
end subroutine

public function any Same (any v)
   return v
end function

public function string Read (crate c)
   c.Count++
   return String(c.Count) + c.Label
end function

public subroutine Take (long number)
   Bolts -= number
end subroutine

public function time Later (ref time from, crate c)
   time none
   if c.Packed <> none then from = c.Packed
   return none
end function
