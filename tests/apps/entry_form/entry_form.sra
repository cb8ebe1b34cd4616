// What a source leaves out of its windows and menus.

global type entry_form from Application
end type

external prototypes
   subroutine puts (readonly string line) library "libc.so.6"
end prototypes

event Open ()
   DraggableObject o
   string line
   long i
   customer = create customer
   for i = 1 to UpperBound(customer.Control)
      o = customer.Control[i]
      line += o.ClassName() + " " + String(o.TabOrder) + ", "
      if o.X < 0 or o.X + o.Width > customer.Width or o.Y + 80 > customer.Height then puts(o.ClassName() + " is outside")
   end for
   puts(line)
   customer c
   c = customer
   puts("beside its text: " + String(c.name.X = 600 and Abs(c.name.Y - c.name_text.Y) < 20))
   puts("below: " + String(c.city_text.X = c.name_text.X and c.city_text.Y > c.name.Y + c.name.Height))
   puts("below a closed list: " + String(c.reminder.Y < c.city.Y + c.city.Height))
   puts("as long as its text: " + String(c.reminder.Width > 2 * c.save.Width and c.notes.Width = 2500))
   puts("in the middle: " + String(c.Centered))

   supplier = create supplier
   puts("longer: " + String(supplier.save.Width > c.save.Width and supplier.save.Y = c.save.Y))
   puts("below the inherited ones: " + String(supplier.orders.Y > supplier.save.Y + supplier.save.Height))
   puts(String(supplier.orders.TabOrder) + " " + String(supplier.Height > c.Height) + " " + String(supplier.Centered))

   shipping = create shipping
   shipping s
   s = shipping
   puts("pages fit: " + String(s.book.Height > s.book.remark.Height and s.book.Height < s.book.remark.Height + 200 and s.book.Width > s.book.remark.Width))
   puts("below the pages: " + String(s.ok.Y > s.book.Y + s.book.Height and s.book.receiver.name.TabOrder = 10))

   frame = create frame
   puts(frame.Control[1].ClassName() + " " + String(frame.Control[1].TypeOf() = IsSheetArea))

   keys = create keys
   line = ""
   for i = 1 to UpperBound(keys.Items)
      line += String(keys.Items[i].Shortcut) + " "
   end for
   puts(line)
end event
