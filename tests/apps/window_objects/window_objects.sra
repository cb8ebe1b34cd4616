// Windows and menus have the objects that their sources tell, and descendants have what they have made of them.

global type window_objects from Application
end type

external prototypes
   subroutine puts (readonly string line) library "libc.so.6"
end prototypes

event Open ()
   orders = create orders
   tree(orders, "")
   tree(orders.MenuObject, "")
   orders.name.Text = "Bert"
   event orders.find.Clicked()
   puts(orders.Title)

   closed_orders = create closed_orders
   tree(closed_orders, "")
   event closed_orders.find.Clicked()
   puts(closed_orders.Title + String(closed_orders.reopen.Enabled))

   customers = create customers
   tree(customers, "")
   tree(customers.MenuObject, "")
   event order_menu.file.leave.Clicked()          // the last menu that was created
   event customers.reopen.Clicked()
   puts(customers.Title + " " + long_menu.file.leave.Text)
   PushButton button
   button = customers.find
   destroy customers
   if not IsValid(button) and not IsValid(long_menu) and IsValid(orders.find) then puts("gone")

   letter = create letter
   tree(letter, "")
   event letter.orders.Clicked()
   puts(letter.orders.Text)
   puts(letter.find.Text + ", " + letter.sender.find.Text + ", " + letter.account.ClassName())
end event
