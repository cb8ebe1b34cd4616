// An application that serves itself: its clients are in the same process.
global type served_here from Application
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
   if userid = "owner" then return ConnectAsAdministrator
   return ConnectRefused
end event

public subroutine Visit ()
   Connection server
   stock goods
   paper slip
   ConnectionEntry list[]
   long number = 3
   server = create Connection
   server.DriverName = "Inproc"
   server.ApplicationName = "here"
   print(String(server.ConnectToRemote()))
   server.UserId = "owner"
   print(String(server.ConnectToRemote()))
   print(String(server.CreateInstance(goods)))
   print(String(server.ConnectToRemote()) + " " + String(server.Lookup(goods)) + " " + server.ErrorText)   // the newer one
   slip = create paper
   print(String(goods.Sell(number, slip)) + " " + String(number) + " " + slip.Text)
   shade sides[2]
   goods.Paint(sides)
   if sides[2] = Dark then print("painted")
   any mixed
   SetNull(sides[1])
   mixed = sides[1]
   mixed = goods.Same(mixed)
   print("null " + String(IsNull(mixed)))
   crate c
   c.Label = " nuts"
   mixed = dynamic goods.Read(c)
   print(String(mixed) + String(c.Count))
   goods.Spare[1] = c
   stock shared
   SharedObjectRegister("stock", "stock")
   SharedObjectGet("stock", shared)
   shared.Spare[1] = goods.Spare[1]   // with a field that has no value
   print("spare" + shared.Spare[1].Label)
   time begins, ends
   c.Packed = Time(7, 30, 0)
   c.Sent = DateTime(c.Packed)        // a time alone
   ends = goods.Later(begins, c)      // one that has begun as midnight
   print(String(begins, "hh:mm ") + String(ends, "hh:mm"))
   goods.Bolts = 50
   print(String(goods.Bolts) + " " + goods.Name)
   print(String(server.GetConnectionInfo(list)) + " " + list[1].UserId + " " + String(list[1].Busy))
   print(String(server.RemoteServerStopListen()))
   own_side self
   far_stock far
   self = create own_side
   far = create far_stock
   print(String(self.ConnectToRemote()) + " " + String(far.SetConnect(self)))
   number = 4
   print(String(far.Sell(number, slip)) + " " + slip.Text)
end subroutine

event long Close ()
   print("closed")
   return 0
end event
