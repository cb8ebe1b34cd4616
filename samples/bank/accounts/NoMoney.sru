// Thrown when an account can't pay.

global type NoMoney from ApplicationException
public:
   decimal(2) Missing
end type
