// An account that may be overdrawn, up to a limit.

global type CreditAccount from Account
public:
   decimal(2) Limit = 500
   long Changes
end type

forward prototypes
public:
   function decimal Available ()
   function string Describe ()
end prototypes

public function decimal Available ()
   return Balance + Limit
end function

public function string Describe ()
   return super.Describe() + " (limit " + String(Limit, "0") + ")"
end function

event long Changed (decimal amount)
   Changes++
   return 1
end event
