global type Heavy from Node
end type

public function long Weigh (long factor)
   return super.Weigh(factor) + 100
end function

event long Moved (long by)
   return event super.Moved(by * 2)
end event
