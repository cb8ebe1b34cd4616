global type alarm from IntervalTimer
public:
   long Ticks
   event Timer ()
end type
event Timer ()
   long none
   Ticks++
   if Ticks = 2 then none = 1 / none
end event
