// One order.

global type order from Window
   string Title = "New order"
   integer Width = 4130
   integer Height = 1710
   event Keep ()
   event Paper ()
public:
   long Id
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
   string name, town, carrier, text
   date day, latest
   decimal(2) percent
   declare names cursor for select distinct customer from orders order by customer;
   open names;
   fetch names into :name;
   while sqlca.StatusCode = 0
      customer.AddItem(name)
      fetch names into :name;
   end while
   close names;
   if Id > 0 then
      select customer, town, ordered, due, discount, carrier, remark
         into :name, :town, :day, :latest, :percent, :carrier, :text from orders where id = :Id;
      Title = "Order " + String(Id) + " – " + name
      number.Text = String(Id)
      customer.Text = name
      ordered.Text = String(day, "dd.mm.yyyy")
      due.Text = String(latest, "dd.mm.yyyy")
      discount.Text = String(percent, "0.00")
      freight.Checked = carrier = "F"
      parcel.Checked = carrier <> "F"
      if not IsNull(text) then tabs.notes.remark.Text = text
      blob sheet
      selectblob prices into :sheet from orders where id = :Id;
      if Len(sheet) > 0 then tabs.prices.agreed.ObjectData = sheet
   else
      ordered.Text = String(Today(), "dd.mm.yyyy")
      freight.Checked = true
   end if
   tabs.goods.list.Retrieve(Id)
end event

// What the menu asks for, and the button.
event Keep ()
   date day, latest
   decimal(2) percent
   string name = customer.Text, text = tabs.notes.remark.Text, carrier = "P"
   if freight.Checked then carrier = "F"
   ordered.GetData(day)
   discount.GetData(percent)
   if name = "" or due.GetData(latest) <> 1 then
      MessageBox(Title, "An order needs a customer and a day when it is due.", IconExclamation)
      return
   end if
   blob sheet
   try
      sheet = tabs.prices.agreed.ObjectData
   catch (RuntimeError failure)
      return   // LibreOffice has just ended, which it says itself: what is left can be saved again
   end try
   boolean isNew = Id = 0
   if isNew then
      select max(id) + 1 into :Id from orders;
      insert into orders (id, customer, ordered, due, discount, carrier, remark, state)
         values (:Id, :name, :day, :latest, :percent, :carrier, :text, 'N');
   else
      update orders set customer = :name, ordered = :day, due = :latest, discount = :percent, carrier = :carrier,
         remark = :text where id = :Id;
   end if
   if sqlca.StatusCode = 0 then updateblob orders set prices = :sheet where id = :Id;
   if sqlca.StatusCode < 0 then
      string problem = sqlca.ErrorText   // such as that a colleague has just taken this number
      rollback;
      if isNew then Id = 0
      MessageBox(Title, problem, IconExclamation)
      return
   end if
   long row
   for row = 1 to tabs.goods.list.RowCount()
      if isNew or IsNull(tabs.goods.list.GetItemNumber(row, "id")) then tabs.goods.list.SetItem(row, "id", Id)
   end for
   long saved = tabs.goods.list.Update(true, false)
   if saved = 1 then commit;
   if saved = 1 and sqlca.StatusCode = 0 then
      tabs.goods.list.ResetUpdate()
      Title = "Order " + String(Id) + " – " + name
      number.Text = String(Id)
      if IsValid(order_list) then order_list.list.Retrieve()
   else
      string reason = sqlca.ErrorText    // such as a full disk
      rollback;
      if isNew then Id = 0               // the next try begins anew
      if saved = 1 then MessageBox(Title, reason, IconExclamation)   // else the list tells its own
   end if
end event

event Paper ()
   desk.TellPrinted(tabs.goods.list.Print())
end event

event add_button.Clicked ()
   long row
   row = tabs.goods.list.InsertRow(0)
   tabs.goods.list.SetItem(row, "position", row)
   tabs.goods.list.SetItem(row, "pieces", 1)
   tabs.goods.list.SetRow(row)
   tabs.goods.list.SetColumn("article")
   tabs.goods.list.SetFocus()
end event

event keep_button.Clicked ()
   parent.TriggerEvent("Keep")
end event

event close_button.Clicked ()
   Close(parent)
end event
