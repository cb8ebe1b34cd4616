global type report from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

forward prototypes
public:
   function string Column (string text, long width)
   function string Amount (decimal value, long width)
end prototypes

public function string Column (string text, long width)
   return Left(text + Space(width), width)
end function

public function string Amount (decimal value, long width)
   return Right(Space(width) + String(value, "#,##0.00"), width)
end function

event long Open (string commandline)
   string regions[] = {"North", "East", "South", "West"}
   string report, line
   long i, region, pages, lines, units
   decimal(2) price, total, sums[4]
   for i = 1 to 45000
      region = Mod(i, 4) + 1
      units = Mod(i * 7, 90) + 1
      price = 3.25 + Mod(i, 400)
      line = Column(String(i, "00000"), 8) + Column(regions[region], 10) + Column("Article " + String(Mod(i, 60)), 14)
      line += Right("     " + String(units), 5) + Amount(price, 12) + Amount(price * units, 14)
      sums[region] += price * units
      report += line + "~n"
      lines++
      if lines = 60 then
         pages++
         lines = 0
         report += Fill("-", 63) + "~nPage " + String(pages) + "~n"
      end if
      if Mod(i, 3000) = 0 then print(line)
   end for
   for i = 1 to 4
      print(Column(regions[i], 10) + Amount(sums[i], 20))
      total += sums[i]
   end for
   print("Total     " + Amount(total, 20))
   print(String(Len(report)) + " characters on " + String(pages) + " pages")
   return 0
end event
