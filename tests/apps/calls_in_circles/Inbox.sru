global type Inbox from NonVisualObject
public:
   long Last
end type
