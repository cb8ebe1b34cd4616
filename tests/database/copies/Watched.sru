// Asks both connections while rows are copied, as a timer may. Or takes back what was written there, or has another pipeline do that, or fails.
global type Watched from Pipeline
public:
   Transaction Destination
   boolean TakesBack, Fails
   Watched Other
   DataStore Refused
end type

event PipeMeter ()
   long rows
   if TakesBack and RowsWritten > 0 then rollback using Destination;
   if Fails and RowsWritten = 250 then rows = 1 / rows
   if IsValid(Other) and RowsWritten > 0 then
      DataStore refused
      refused = create DataStore
      Other.Start(sqlca, Destination, refused)
      disconnect using Destination;   // is refused
   end if
   if IsValid(Refused) then Refused.SetItem(1, 2, "9")   // as a person may
   select count(*) into :rows from stock;
   select count(*) into :rows from stock using Destination;
end event
