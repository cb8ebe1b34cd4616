global type averages from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

forward prototypes
public:
   function double Average (double values[], long first, long last)
   subroutine Moving (double values[], long window, ref double result[])
end prototypes

public function double Average (double values[], long first, long last)
   double sum
   long i
   for i = first to last
      sum += values[i]
   end for
   return sum / (last - first + 1)
end function

public subroutine Moving (double values[], long window, ref double result[])
   long i, first
   for i = 1 to UpperBound(values)
      first = Max(1, i - window + 1)
      result[i] = Average(values, first, i)
   end for
end subroutine

event long Open (string commandline)
   double prices[], short[], long-term[], price = 100, highest, change
   long i, crossings, seed = 3
   for i = 1 to 40000
      seed = Mod(seed * 1309 + 13849, 65536)
      price += (seed - 32768) / 32768
      prices[i] = price
   end for
   Moving(prices, 5, short)
   Moving(prices, 50, long-term)
   for i = 51 to UpperBound(prices)
      if (short[i] > long-term[i]) <> (short[i - 1] > long-term[i - 1]) then crossings++
      change = Abs(short[i] - long-term[i])
      highest = Max(highest, change)
   end for
   print(String(crossings) + " crossings, at most " + String(highest, "0.0000") + " apart")
   return 0
end event
