// Asks both connections while rows are copied, as a timer may. Or takes back what was written there.
global type Watched from Pipeline
public:
   Transaction Destination
   boolean TakesBack
end type

event PipeMeter ()
   long rows
   if TakesBack and RowsWritten > 0 then rollback using Destination;
   select count(*) into :rows from stock;
   select count(*) into :rows from stock using Destination;
end event
