global type Clock from NonVisualObject
public:
   Ticker Inner
end type
forward prototypes
public:
   subroutine Begin ()
   function long Ticks ()
end prototypes
public subroutine Begin ()
   Inner = create Ticker
   Inner.Start(0.01)
end subroutine
public function long Ticks ()
   return Inner.Ticks
end function
