// Serves the clients of remote_calls.sh.

global type store from Application
   TransportListener door
end type

event long Open (string commandline)
   door = create TransportListener
   door.DriverName = "NamedPipes"
   door.ApplicationName = "remote_calls"
   return 0
end event

event AccessRight ConnectionBegin (string userid, string password, string connectstring)
   if userid = "till" then return ConnectAllowed
   return ConnectRefused
end event
