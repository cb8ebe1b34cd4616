// A customer's window on the shop. Its command line: where the shop's computer is, and the password of the user "till".
global type shopping from Application
   event long Open (string commandline)
end type

event long Open (string commandline)
   OpenWithParm(counter, commandline)
   return 0
end event
