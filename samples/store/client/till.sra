// A till of the store. Its command line: where the store's computer is, and the port or the name of the pipe.
global type till from Application
   long Failure      // the exit status
end type

external prototypes
   subroutine puts (readonly string line) library "libc.so.6"
end prototypes

event long Open (string commandline)
   Connection server
   stock goods
   receipt paper
   long number = 30
   string location = "localhost", port = "7000"
   if commandline <> "" then location = commandline
   if Pos(commandline, " ") > 0 then
      location = Left(commandline, Pos(commandline, " ") - 1)
      port = Mid(commandline, Pos(commandline, " ") + 1)
   end if

   server = create Connection
   server.DriverName = "Winsock"
   if not IsNumber(port) then server.DriverName = "NamedPipes"
   server.Location = location
   server.ApplicationName = port
   server.UserId = "till"
   Failure = server.ConnectToRemote()
   if Failure = 0 then Failure = server.CreateInstance(goods)
   if Failure <> 0 then
      print(server.ErrorText)
      return 0
   end if

   print("There are " + String(goods.Left("bolts")) + " bolts.")
   paper = create receipt
   goods.Sell("bolts", number, paper)
   print("Got " + String(number) + ", and " + String(goods.Left("bolts")) + " are left.")
   print("The receipt says: " + paper.Text)
   server.DisconnectRemote()
   return 0
end event

event long Close ()
   Message.LongParameter = Failure
   return 0
end event
