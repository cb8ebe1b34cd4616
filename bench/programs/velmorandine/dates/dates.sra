global type dates from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

event long Open (string commandline)
   date day, first, last
   long i, sundays, days, thirteenth, order
   first = Date(2000, 1, 1)
   day = first
   for i = 1 to 30000
      day = RelativeDate(first, i)
      if DayNumber(day) = 1 then sundays++
      if Day(day) = 13 then
         if DayName(day) = "Friday" then thirteenth++
      end if
      if day > Date(2030, 6, 15) then order++
      days += DaysAfter(first, day)
   end for
   print(String(sundays) + " " + String(thirteenth) + " " + String(order) + " " + String(days))
   print(String(day, "yyyy-mm-dd"))
   return 0
end event
