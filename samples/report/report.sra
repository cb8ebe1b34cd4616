// Reads the sales of a quarter from a text file and prints what each customer has to pay.

global type report from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine puts (readonly string line) library "libc.so.6"
end prototypes

forward prototypes
   function string Column (string text, integer width)
   function string Amount (decimal money, integer width)
end prototypes

public function string Column (string text, integer width)
   return Left(text + Space(width), width)
end function

public function string Amount (decimal money, integer width)
   return Right(Space(width) + String(money, "#,##0.00"), width)
end function

event long Open (string commandline)
   string line, customers[]
   decimal(2) net[], total
   date last[]
   long count, i, faults
   integer file = FileOpen("sales.txt")
   if file < 0 then
      print("sales.txt can't be read")
      return 1
   end if

   while FileRead(file, line) >= 0
      Sale sale
      sale = Parse(line)
      if sale.Pieces = 0 then
         faults++
         continue
      end if
      for i = 1 to count
         if customers[i] = sale.Customer then exit
      end for
      if i > count then
         count = i
         customers[i] = sale.Customer
         net[i] = 0
      end if
      net[i] += sale.Pieces * sale.Price
      last[i] = sale.Day
   end while
   FileClose(file)

   print(Column("Customer", 12) + Right(Space(12) + "Net", 12) + Right(Space(12) + "Tax", 12) + "  Last order")
   for i = 1 to count
      decimal(2) tax = Round(net[i] * 0.19, 2)
      total += net[i] + tax
      print(Column(customers[i], 12) + Amount(net[i], 12) + Amount(tax, 12) + "  " + String(last[i], "d mmm yyyy"))
   end for
   print(Column("To be paid", 12) + Amount(total, 24))
   print("Payable until " + String(RelativeDate(Date(2026, 3, 31), 30), "yyyy-mm-dd"))
   if faults = 1 then print("1 line could not be read")
   if faults > 1 then print(String(faults) + " lines could not be read")
   return 0
end event
