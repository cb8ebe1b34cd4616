// When it has written a row, it starts the other one. That one ends the server.
global type Dying from Pipeline
public:
   Transaction Destination
   DataStore Refused
   Dying Other
end type

event PipeMeter ()
   if RowsWritten = 1 and IsValid(Other) then
      Dying started
      Transaction server
      started = Other
      server = started.Destination
      SetNull(Other)
      long result = started.Start(sqlca, server, started.Refused)
      print("copied " + String(result) + " " + String(server.ErrorText <> "") + " refused " + String(started.RowsInError))
   elseif RowsWritten = 100 and IsValid(Destination) then
      SetNull(Destination)
      system("eval $VELMORANDINE_END_SERVER")
   end if
end event
