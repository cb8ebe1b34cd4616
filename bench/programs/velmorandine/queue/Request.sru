global type Request from NonVisualObject
public:
   long Id
   Request Next
end type
