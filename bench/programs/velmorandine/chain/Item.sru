global type Item from NonVisualObject
public:
   long Value
   Item Next
end type
