global type Busy from NonVisualObject
end type
forward prototypes
public:
   subroutine Run (Keeper k)
end prototypes
public subroutine Run (Keeper k)
   long i
   string text
   k.Runs = true
   while true
      i++
      text = Fill("x", Mod(i, 100) + 1)
   end while
end subroutine
