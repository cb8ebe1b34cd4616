global type timesheet from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

forward prototypes
public:
   function string Duration (long seconds)
   function boolean Late (datetime begun)
end prototypes

public function string Duration (long seconds)
   return String(Int(seconds / 3600)) + ":" + String(Mod(Int(seconds / 60), 60), "00")
end function

public function boolean Late (datetime begun)
   return Time(begun) > Time(9, 0, 0) and DayNumber(Date(begun)) <> 7
end function

event long Open (string commandline)
   date day
   time came, went
   datetime begun, latest
   long i, worked, total, overtime, late, nights, mornings
   string line
   latest = DateTime(Date(2025, 1, 1), Time(0, 0, 0))
   for i = 1 to 60000
      day = RelativeDate(Date(2025, 1, 1), Mod(i, 200))
      came = RelativeTime(Time(7, 30, 0), Mod(i * 37, 7200))
      went = RelativeTime(came, 28800 + Mod(i * 91, 5000))
      worked = SecondsAfter(came, went) - 1800
      total += worked
      if worked > 28800 then overtime += worked - 28800
      begun = DateTime(day, came)
      if Late(begun) then late++
      if begun > latest then latest = begun
      if Hour(went) >= 17 and Minute(went) > 30 then nights++
      if came < Time(8, 0, 0) then mornings++
      line = String(begun, "yyyy-mm-dd hh:mm") + " " + String(went, "hh:mm:ss") + " " + Duration(worked)
      if Mod(i, 5000) = 0 then print(line)
   end for
   print(Duration(total) + " " + Duration(overtime) + " " + String(late) + " " + String(nights) + " " + String(mornings))
   print(String(latest, "dd.mm.yyyy hh:mm:ss"))
   return 0
end event
