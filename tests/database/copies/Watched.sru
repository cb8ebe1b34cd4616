// Asks both connections while rows are copied, as a timer may.
global type Watched from Pipeline
public:
   Transaction Destination
end type

event PipeMeter ()
   long rows
   select count(*) into :rows from stock;
   select count(*) into :rows from stock using Destination;
end event
