// The same lines of script for an object of one's own, a shared one, a server's and a client's: they must do the same.
global type any_owner from Application
   TransportListener door
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

event long Open (string commandline)
   door = create TransportListener
   door.DriverName = "Inproc"
   door.ApplicationName = "here"
   post Visit()
   return 0
end event

event AccessRight ConnectionBegin (string userid, string password, string connectstring)
   return ConnectAsAdministrator
end event

public subroutine compare (string owner, string found, string expected)
   if found = expected then found = "the same"
   print(owner + ": " + found)
end subroutine

public subroutine Visit ()
   Connection server
   thing one, own
   examiner other
   string expected
   one = create thing
   one.Name = "a thing"
   expected = examine(one)
   print(expected)
   SharedObjectRegister("thing", "shared")
   SharedObjectGet("shared", one)
   one.Name = "a thing"
   compare("shared", examine(one), expected)
   server = create Connection
   server.DriverName = "Inproc"
   server.ApplicationName = "here"
   server.ConnectToRemote()
   server.CreateInstance(one)
   one.Name = "a thing"
   compare("server's", examine(one), expected)
   server.CreateInstance(other)
   one = create thing
   one.Name = "a thing"
   compare("client's", other.Look(one), expected)
   server.CreateInstance(one)
   own = create thing
   print("left: " + own.Left(one, server))
   server.ConnectToRemote()
   server.RemoteServerStopListen()
   halt
end subroutine
