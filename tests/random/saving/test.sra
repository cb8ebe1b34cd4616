global type test from Application
end type

event Open ()
   Open(main)
end event
