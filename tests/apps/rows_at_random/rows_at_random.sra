// Values of all types come into rows by one way, and several others hand them on. After each of them they must be what they were.
//
// `kz run FOLDER SEED ROUNDS` chooses other ways. What differs is printed with the ways that led there.

global type rows_at_random from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

global variables
   string Kind                   // of the value, and of the column `v`
   string Scale                  // of columns with decimals; without one they keep what comes from a database
   string Ways                   // that this value has gone
   DataStore Shares[]            // whose rows others use
   long Seed = 1
end variables

event long Open (string commandline)
   string firstWays[] = {"set", "data", "words", "typed", "imported", "retrieved"}
   string furtherWays[] = {"copy", "move", "share", "state", "changes", "csv", "tabs", "ascii", "report", "results", "update", "filter"}
   long rounds = 150, blank, i, k
   any value
   DataStore store, none[]
   blank = Pos(commandline, " ")
   if blank > 0 then
      Seed = Long(Left(commandline, blank - 1))
      rounds = Long(Mid(commandline, blank + 1))
   end if
   sqlca.DBMS = "ODBC"
   sqlca.DBParm = "ConnectString='Driver=SQLite3;Database=:memory:;BigInt=1'"
   connect;
   for i = 1 to rounds
      value = SomeValue()
      Ways = firstWays[Chosen(6)]
      Shares = none
      Scale = " scale=6"
      store = Brought(Ways, value)
      if Ways = "retrieved" then
         Scale = ""
         store = Passed(store, "update")
      end if
      Check(store, value)
      for k = 1 to 4
         Ways += " " + furtherWays[Chosen(12)]
         store = Passed(store, Mid(Ways, LastPos(Ways, " ") + 1))
         Check(store, value)
      end for
   end for
   disconnect;
   FileDelete("way.csv")
   FileDelete("way.txt")
   FileDelete("way.kwr")
   print("done")
   return 0
end event
