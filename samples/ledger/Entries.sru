// The entries of the ledger. Its events check what is entered.

global type Entries from DataStore
   string ObjectName = "entries"
   string Corrected = ""
end type

event ItemChanged ()
   Corrected += data + " for row " + String(row) + "; "
end event

event ItemValidationError ()
   Corrected += data + " is wrong; "
   return 1
end event
