// Answers a web server on the same computer: docs/web.md tells how.
global type pages from Application
   TransportListener door
end type

event long Open (string commandline)
   door = create TransportListener
   door.DriverName = "Winsock"
   door.Location = "127.0.0.1"            // nobody else gets in
   door.ApplicationName = "7001"          // the port
   if commandline <> "" then door.ApplicationName = commandline
   return 0
end event
