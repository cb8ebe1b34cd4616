global type orders from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

forward prototypes
public:
   function Order NewOrder (long number)
   subroutine AddLine (ref Order one, string article, long amount, double price)
   function double Total (Order one)
   subroutine SortByTotal (ref Order list[])
   function double SoldOf (Order list[], string article)
end prototypes

public function Order NewOrder (long number)
   Order one
   one.Number = number
   one.Customer = "customer " + String(Mod(number * 7, 13))
   one.Day = RelativeDate(Date(2026, 1, 1), Mod(number, 300))
   return one
end function

public subroutine AddLine (ref Order one, string article, long amount, double price)
   OrderLine line
   line.Article = article
   line.Amount = amount
   line.Price = price
   one.Lines[UpperBound(one.Lines) + 1] = line
end subroutine

public function double Total (Order one)
   double sum
   long i
   for i = 1 to UpperBound(one.Lines)
      sum += one.Lines[i].Amount * one.Lines[i].Price
   end for
   return sum
end function

public subroutine SortByTotal (ref Order list[])
   long i, j
   Order one
   double total
   for i = 2 to UpperBound(list)
      one = list[i]
      total = Total(one)
      j = i - 1
      while j > 0
         if Total(list[j]) >= total then exit
         list[j + 1] = list[j]
         j--
      end while
      list[j + 1] = one
   end for
end subroutine

public function double SoldOf (Order list[], string article)
   long i, j
   double sum
   for i = 1 to UpperBound(list)
      for j = 1 to UpperBound(list[i].Lines)
         if list[i].Lines[j].Article = article then sum += list[i].Lines[j].Amount
      end for
   end for
   return sum
end function

event long Open (string commandline)
   long round, i, j
   double sold
   string first
   for round = 1 to 60
      Order list[]
      for i = 1 to 60
         list[i] = NewOrder(round * 100 + i)
         for j = 1 to 1 + Mod(i, 4)
            AddLine(list[i], "article " + String(Mod(i * j, 20)), Mod(i + j, 9) + 1, 2.5 * j + i)
         end for
      end for
      SortByTotal(list)
      first = list[1].Customer + " " + String(list[1].Day, "yyyy-mm-dd") + " " + String(Total(list[1]), "0.0")
      for i = 1 to 20
         sold += SoldOf(list, "article " + String(i))
      end for
   end for
   print(first + " " + String(sold))
   return 0
end event
