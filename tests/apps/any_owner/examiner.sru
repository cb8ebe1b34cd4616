// Lives in a server, and examines what its client has.
global type examiner from NonVisualObject
end type
public function string Look (thing one)
   return examine(one)
end function
