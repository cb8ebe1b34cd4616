// One order.

global type order from Window
   string Title = "New order"
   integer Width = 4130
   integer Height = 1710
   event Keep ()
   event Paper ()
public:
   long Id
private:
   long Version            // counts up in the database with each change
   string Before           // what stood in the fields when they were read or saved
   boolean HasNewPrices
end type

type number_text from Label within order
   string Text = "Order"
   integer X = 70
   integer Y = 60
end type
type number from TextField within order
   integer X = 560
   integer Y = 48
   integer Width = 420
   boolean Enabled = false
end type
type customer_text from Label within order
   string Text = "C&ustomer"
   integer X = 70
   integer Y = 172
end type
type customer from DropDownList within order
   integer X = 560
   integer Y = 160
   integer Width = 1000
   boolean AllowEditing = true
end type
type ordered_text from Label within order
   string Text = "Ordered on"
   integer X = 70
   integer Y = 284
end type
type ordered from MaskedField within order
   integer X = 560
   integer Y = 272
   integer Width = 520
   EntryKind EntryKind = MaskDate
   string Mask = "dd.mm.yyyy"
   boolean Spin = true
end type
type due_text from Label within order
   string Text = "&Due on"
   integer X = 1700
   integer Y = 60
end type
type due from MaskedField within order
   integer X = 2100
   integer Y = 48
   integer Width = 520
   EntryKind EntryKind = MaskDate
   string Mask = "dd.mm.yyyy"
   boolean Spin = true
end type
type discount_text from Label within order
   string Text = "D&iscount %"
   integer X = 1700
   integer Y = 172
end type
type discount from MaskedField within order
   integer X = 2100
   integer Y = 160
   integer Width = 300
   EntryKind EntryKind = MaskDecimal
   string Mask = "#0.00"
end type
type shipping from GroupFrame within order
   string Text = "Shipping"
   integer X = 2780
   integer Y = 32
   integer Width = 1080
   integer Height = 340
end type
type freight from OptionButton within order
   string Text = "&Freight"
   integer X = 2860
   integer Y = 100
end type
type parcel from OptionButton within order
   string Text = "Parce&l"
   integer X = 2860
   integer Y = 180
end type
type partly from CheckButton within order
   string Text = "&Parts may come first"
   integer X = 2860
   integer Y = 270
end type

type tabs from TabControl within order
   integer X = 70
   integer Y = 400
   integer Width = 3800
   integer Height = 860
end type
type goods from UserObject within tabs
   string Text = "Items"
end type
type list from Rowscape within goods
   string ObjectName = "items"
   integer X = 20
   integer Y = 16
   integer Width = 3700
   integer Height = 690
end type
type notes from UserObject within tabs
   string Text = "Remarks"
end type
type remark from TextArea within notes
   integer X = 20
   integer Y = 16
   integer Width = 3700
   integer Height = 690
end type
type prices from UserObject within tabs
   string Text = "Prices"
end type
// What this customer pays: a sheet, edited in place by a double click. Each order keeps its own.
type agreed from OleDocumentControl within prices
   string DataEntry = "prices.ods"
   integer X = 20
   integer Y = 16
   integer Width = 2800
   integer Height = 690
end type

type add_button from PushButton within order
   string Text = "&Add item"
   integer X = 70
   integer Y = 1290
   integer Width = 420
end type
type keep_button from PushButton within order
   string Text = "&Save"
   boolean DefaultButton = true
   integer X = 2980
   integer Y = 1290
   integer Width = 420
end type
type close_button from PushButton within order
   string Text = "&Close"
   boolean CancelButton = true
   integer X = 3440
   integer Y = 1290
   integer Width = 420
end type

event Open ()
   Move(1090, 910)
   Id = Message.NumberParameter
   ordered.Text = String(Today(), "dd.mm.yyyy")
   freight.Checked = true
   if not Read() then post Close(this)
   Before = Content()
end event

private function boolean Read ()
   string name, carrier, text
   date day, latest
   decimal(2) percent
   long parts
   declare names cursor for select distinct customer from orders order by customer;
   open names;
   fetch names into :name;
   while sqlca.StatusCode = 0
      customer.AddItem(name)
      fetch names into :name;
   end while
   if Failed(Title) then return false
   close names;
   if Id = 0 then return true
   select customer, ordered, due, discount, carrier, parts, remark, version
      into :name, :day, :latest, :percent, :carrier, :parts, :text, :Version from orders where id = :Id;
   if Failed(Title) then return false
   Title = "Order " + String(Id) + " – " + name
   number.Text = String(Id)
   customer.Text = name
   ordered.Text = String(day, "dd.mm.yyyy")
   due.Text = String(latest, "dd.mm.yyyy")
   discount.Text = String(percent, "0.00")
   freight.Checked = carrier = "F"
   parcel.Checked = carrier <> "F"
   partly.Checked = parts = 1
   if not IsNull(text) then tabs.notes.remark.Text = text
   blob sheet
   selectblob prices into :sheet from orders where id = :Id;
   if Failed(Title) then return false
   if Len(sheet) > 0 then tabs.prices.agreed.ObjectData = sheet
   return tabs.goods.list.Retrieve(Id) >= 0
end function

// What people can change here. The items know that themselves, and the sheet tells it.
private function string Content ()
   return customer.Text + "~t" + ordered.Text + "~t" + due.Text + "~t" + discount.Text + "~t" + String(freight.Checked) + "~t" + &
      String(partly.Checked) + "~t" + tabs.notes.remark.Text
end function

event agreed.DataChange ()
   HasNewPrices = true
end event

// Tells what is wrong in a field, and leads there.
private function boolean Refused (DraggableObject field, string problem)
   MessageBox(Title, problem, IconExclamation)
   field.SetFocus()
   dynamic field.SelectText(1, 99)          // what is typed replaces it
   return false
end function

// Saves all or nothing. When it gives false, people have been told why.
public function boolean Saved ()
   Rowscape items = tabs.goods.list
   date day, latest
   decimal(2) percent
   string name = customer.Text, text = tabs.notes.remark.Text, carrier = "P"
   long parts, saving = Id, next = Version + 1, row
   if freight.Checked then carrier = "F"
   if partly.Checked then parts = 1
   if items.AcceptText() <> 1 then return false
   if name = "" then return Refused(customer, "~"Customer~" is still empty.")
   if ordered.GetData(day) <> 1 then return Refused(ordered, "~"Ordered on~" needs a valid date.")
   if due.GetData(latest) <> 1 then return Refused(due, "~"Due on~" needs a valid date.")
   if discount.GetData(percent) <> 1 or percent < 0 then return Refused(discount, "~"Discount %~" goes from 0 to 99.99.")
   blob sheet
   try
      sheet = tabs.prices.agreed.ObjectData
   catch (RuntimeError failure)
      return false   // LibreOffice has just ended, which it says itself: what is left can be saved again
   end try
   if Id = 0 then
      select coalesce(max(id), 0) + 1 into :saving from orders;
      if Failed(Title) then return false
      insert into orders (id, customer, ordered, due, discount, carrier, parts, remark, state, version)
         values (:saving, :name, :day, :latest, :percent, :carrier, :parts, :text, 'N', :next);
   else
      update orders set customer = :name, ordered = :day, due = :latest, discount = :percent, carrier = :carrier,
         parts = :parts, remark = :text, version = :next where id = :Id and version = :Version;
   end if
   if Failed(Title) then return false       // such as when a colleague has just taken this number
   if sqlca.RowCount = 0 then
      MessageBox(Title, "A colleague has changed this order meanwhile. Please open it anew.", IconExclamation)
      return false
   end if
   updateblob orders set prices = :sheet where id = :saving;
   if Failed(Title) then return false
   for row = 1 to items.RowCount()
      if items.GetItemStatus(row, 0, BufferMain) = StatusNewAndChanged then items.SetItem(row, "id", saving)
   end for
   if items.Update(true, false) <> 1 then
      rollback;
      return false
   end if
   commit;
   if Failed(Title) then return false       // such as when the disk is full
   items.ResetUpdate()
   Id = saving
   Version = next
   Before = Content()
   HasNewPrices = false
   Title = "Order " + String(Id) + " – " + name
   number.Text = String(Id)
   if IsValid(order_list) then order_list.list.Retrieve()
   return true
end function

event CloseQuery ()                         // 1 keeps the window open
   if tabs.goods.list.AcceptText() <> 1 then return 1
   if Content() = Before and not HasNewPrices and tabs.goods.list.ModifiedCount() = 0 then return 0
   SetFocus()                               // the desk asks all of its sheets, also those behind others
   case MessageBox(Title, "Save the changes?", IconQuestion, ButtonsYesNoCancel)
   when 1
      if Saved() then return 0
   when 2
      return 0                              // without saving
   end case
   return 1                                 // not saved, Cancel, or nobody could be asked now
end event

// What the menu asks for.
event Keep ()
   Saved()
end event

event Paper ()
   desk.TellPrinted(tabs.goods.list.Print())
end event

event add_button.Clicked ()
   Rowscape items = tabs.goods.list
   long row = items.InsertRow(0)
   items.SetItem(row, "position", row)
   items.SetItem(row, "pieces", 1)
   items.SetItemStatus(row, 0, BufferMain, StatusNew)      // nothing to save until somebody types there
   items.SetRow(row)
   items.SetColumn("article")
   tabs.SelectTab(1)
   items.SetFocus()
end event

event keep_button.Clicked ()
   Saved()
end event

event close_button.Clicked ()
   Close(parent)
end event
