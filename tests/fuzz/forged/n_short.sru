global type n_short from NonVisualObject
public:
   string Label = "it doesn't live for long"
   long Rest = 1
end type
shared variables
   long Ended
end variables
// Every second one throws.
event Destructor ()
   Ended++
   Log = Left(Log + Label, 500)
   if Mod(Ended, 3) = 0 then GarbageCollect()
   Rest = Rest / Mod(Ended, 2)
end event
