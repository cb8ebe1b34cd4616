global type Ticket from NonVisualObject
public:
   long Paid
   long Changes
   long Warnings
   event long Pay ()
   event long Changed (long amount)
   event long Warn ()
end type

event long Pay ()
   Paid++
   event Changed(5)
   return 1
end event

event long Changed (long amount)
   Changes += amount
   return amount
end event

event long Warn ()
   Warnings++
   if Mod(Warnings, 10) = 0 then return 1
   return 0
end event
