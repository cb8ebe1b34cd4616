// Works out what two customers pay, with a discount for large orders.

global type orders from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine puts (readonly string line) library "libc.so.6"   // for all objects: print.srf has it from here
end prototypes

event long Open (string commandline)
   n_discount discount
   n_order order
   discount = create n_discount
   order = create n_order
   order.Customer = "Alba"
   order.Pieces = 20
   order.Price = 3.5
   order.Tell(discount)
   order.Customer = "Corvo"
   order.Pieces = 200
   order.Tell(discount)
   return 0
end event
