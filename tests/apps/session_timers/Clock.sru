global type Clock from NonVisualObject
public:
   Ticker Inner
   long Heard
end type
forward prototypes
public:
   subroutine Begin ()
   function long Ticks ()
end prototypes
public subroutine Begin ()
   Inner = create Ticker
   Inner.Owner = this
   Inner.IsOwned = true
   Inner.Start(0.01)
end subroutine
public function long Ticks ()
   return Heard
end function
