global type Item from NonVisualObject
public:
   string Label
   long Count
end type
forward prototypes
public:
   function string Tell ()
end prototypes
public function string Tell ()
   return "item " + Label
end function
