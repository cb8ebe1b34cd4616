// An account that money is paid into and taken from.

global type Account from NonVisualObject
   private long Transfers
protected:
   decimal(2) Balance
public:
   string Owner = "nobody"
   event long Changed (decimal amount)
end type

shared variables
   long Opened
end variables

forward prototypes
public:
   function decimal Pay (decimal amount) throws NoMoney
   function decimal Pay (decimal amount, Account receiver) throws NoMoney
   subroutine Deposit (decimal amount)
   function string Describe ()
   function decimal Available ()
   function long CountOpened ()
end prototypes

public function decimal Pay (decimal amount) throws NoMoney
   if amount > Available() then
      NoMoney problem
      problem = create NoMoney
      problem.Missing = amount - Available()
      problem.SetText(Owner + " can't pay " + String(amount, "0.00"))
      throw problem
   end if
   Balance -= amount
   event Changed(-amount)
   return Balance
end function

// The receiver gets what was paid.
public function decimal Pay (decimal amount, Account receiver) throws NoMoney
   Pay(amount)
   receiver.Deposit(amount)
   Transfers++
   return Balance
end function

public subroutine Deposit (decimal amount)
   Balance += amount
   event Changed(amount)
end subroutine

public function decimal Available ()
   return Balance
end function

public function string Describe ()
   return Owner + ": " + String(Balance, "0.00") + " " + Currency
end function

public function long CountOpened ()
   return Opened
end function

event long Changed (decimal amount)
   return 0
end event

event long Constructor ()
   Opened++
   return 0
end event
