// Moves money between accounts. Their classes lie in a library of their own.

global type bank from Application
   event long Open (string commandline)
end type

global variables
   string Currency = "EUR"
end variables

external prototypes
   subroutine puts (readonly string line) library "libc.so.6"
end prototypes

forward prototypes
   subroutine Try (Account payer, decimal amount, Account receiver)
end prototypes

public subroutine Try (Account payer, decimal amount, Account receiver)
   try
      payer.Pay(amount, receiver)
      print("paid " + String(amount, "0.00"))
   catch (NoMoney problem)
      print(problem.GetText() + ", " + String(problem.Missing, "0.00") + " are missing")
   finally
      print("  " + payer.Describe() + ", " + receiver.Describe())
   end try
end subroutine

event long Open (string commandline)
   Account anna, bert
   CreditAccount credit
   anna = create Account
   anna.Owner = "Anna"
   credit = create CreditAccount
   credit.Owner = "Bert"
   bert = credit

   anna.Deposit(100)
   Try(anna, 30.5, bert)
   Try(anna, 70, bert)
   Try(bert, 300, anna)
   Try(bert, 300, anna)
   print(String(credit.Changes) + " changes, " + String(anna.CountOpened()) + " accounts")

   destroy credit
   if not IsValid(bert) then print("Bert's account is closed")
   return 0
end event
