// Works out what two customers pay, with a discount for large orders.

global type orders from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

event long Open (string commandline)
   n_discount discount
   n_order order
   discount = create n_discount
   order = create n_order
   order.Customer = "Alba"
   order.Pieces = 20
   order.Price = 3.5
   print(order.Customer + " pays " + String(order.Total(discount), "0.00"))
   order.Customer = "Corvo"
   order.Pieces = 200
   print(order.Customer + " pays " + String(order.Total(discount), "0.00"))
   return 0
end event
