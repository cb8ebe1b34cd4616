// A store that serves tills. Each till gets a session with an application object of its own: its ConnectionBegin runs there, its Open
// doesn't. What all tills share is on the shelf.
global type store from Application
   TransportListener door
end type

event long Open (string commandline)
   SharedObjectRegister("shelf", "shelf")
   door = create TransportListener
   door.DriverName = "Winsock"
   door.Location = "127.0.0.1"            // this computer alone; without it, tills can come from everywhere
   door.ApplicationName = "7000"          // the port
   if commandline <> "" then door.ApplicationName = commandline
   // Tills on this machine can also come through a local pipe, which has a name.
   if not IsNumber(door.ApplicationName) then door.DriverName = "NamedPipes"
   return 0
end event

event AccessRight ConnectionBegin (string userid, string password, string connectstring)
   if userid = "till" then return ConnectAllowed
   if userid = "owner" and password = "open sesame" then return ConnectAsAdministrator
   return ConnectRefused
end event
