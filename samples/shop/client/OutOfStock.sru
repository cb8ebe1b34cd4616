// Somebody wants more than there is.
global type OutOfStock from ApplicationException
public:
   long Left
end type
