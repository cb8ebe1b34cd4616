global type Node from NonVisualObject
public:
   Node Left, Right
end type
