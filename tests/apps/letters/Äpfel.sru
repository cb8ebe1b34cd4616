global type Äpfel from NonVisualObject
end type

forward prototypes
public:
   function string Größe (string x)
end prototypes

public function string Größe (string x)
   return "Größe: " + x
end function
