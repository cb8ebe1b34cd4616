global type supplier from customer
   integer X = 20                               // not in the middle of the screen
end type

type save within supplier
   string Text = "&Save this supplier and the next one"
end type

type orders from TextList within supplier
end type
