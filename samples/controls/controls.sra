// Shows every control that a window can have.

global type controls from Application
end type

event Open (string commandline)
   Open(all_controls)
end event
