global type invoices from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

event long Open (string commandline)
   Invoice invoice
   long i, j
   decimal(2) total, tax
   for i = 1 to 20000
      invoice = create Invoice
      for j = 1 to 10
         invoice.Add(j, 1.25 * i)
      end for
      total += invoice.Sum
      tax += invoice.Tax()
   end for
   print(String(total, "0.00") + " " + String(tax, "0.00"))
   return 0
end event
