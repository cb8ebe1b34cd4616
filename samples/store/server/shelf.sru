// One for the whole store: its session carries out one call after the other.
global type shelf from NonVisualObject
private:
   long Bolts = 100
end type

public function long Left (string part)
   if part = "bolts" then return Bolts
   return 0
end function

// As many as there are.
public function long Take (string part, long wanted)
   if wanted > Left(part) then wanted = Left(part)
   if wanted < 0 then wanted = 0
   if part = "bolts" then Bolts -= wanted
   return wanted
end function
