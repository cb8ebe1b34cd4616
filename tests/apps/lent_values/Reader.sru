global type Reader from NonVisualObject
end type
public function string Read (readonly any value)
   Kept = value
   print(Digits(Kept))
   return Digits(value)
end function
