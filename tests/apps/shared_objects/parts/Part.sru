global type Part from NonVisualObject
public:
   long Marks[] = {1, 2}
end type
