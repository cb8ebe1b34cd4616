global type events from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

event long Open (string commandline)
   Ticket ticket, tickets[]
   string names[] = {"Pay", "Warn"}
   long i, answers, posted
   for i = 1 to 20
      tickets[i] = create Ticket
   end for
   for i = 1 to 200000
      ticket = tickets[Mod(i, 20) + 1]
      ticket.TriggerEvent("Pay")
      answers += ticket.TriggerEvent(names[Mod(i, 2) + 1])
      answers += event ticket.Changed(Mod(i, 100))
      if Mod(i, 10) = 0 then
         if ticket.PostEvent("Warn") then posted++
      end if
   end for
   for i = 1 to 20 step 5
      print(String(tickets[i].Paid) + " " + String(tickets[i].Changes) + " " + String(tickets[i].Warnings))
   end for
   print(String(answers) + " " + String(posted))
   return 0
end event
