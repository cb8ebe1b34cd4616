// Greets whoever is named when the program starts, or the whole world.

global type greeting from Application
   event long Open (string commandline)
end type

event long Open (string commandline)
   string name = "world"
   if commandline <> "" then name = commandline
   MessageBox("Greeting", "Hello, " + name + "!")
   return 0
end event
