// What all windows of clerk.py have: two lists, some fields, and buttons that change the first list. It keeps what its events have heard,
// with ~004 behind each, and tells that with all that stands there.

global type desk_window from Window
   string Title = "Desk"
   string MenuName = "desk_menu"
   integer Width = 4200
   integer Height = 2600
   string Heard
   long Last = 100
   long First               // of those that colleagues have added
   boolean IsFiltered
   boolean IsServed
   boolean IsRefilled       // a script has filled the first list by itself, too
   boolean IsReadApart
   boolean HasDetails       // the second list shows what belongs to the first one's row
end type

type a from Rowscape within desk_window
   integer X = 20
   integer Y = 20
   integer Width = 3800
   integer Height = 700
end type
type b from Rowscape within desk_window
   integer X = 20
   integer Y = 740
   integer Width = 3800
   integer Height = 700
end type

type remark from TextField within desk_window
   integer Y = 1480
   integer Width = 500
end type
type code from MaskedField within desk_window
   integer X = 600
   integer Width = 500
   string Mask = "!!-####"
end type
type day from MaskedField within desk_window
   integer X = 1200
   integer Width = 500
   EntryKind EntryKind = MaskDate
   string Mask = "dd.mm.yyyy"
end type
type amount from MaskedField within desk_window
   integer X = 1800
   integer Width = 500
   EntryKind EntryKind = MaskDecimal
   string Mask = "#,##0.00"
end type

type town from DropDownList within desk_window
   integer X = 2400
   integer Width = 500
   integer Height = 400
   boolean AllowEditing = true
   string Items[] = {"Lüneburg", "Uelzen"}
end type

type pieces from MaskedField within desk_window
   integer X = 3000
   integer Width = 300
   EntryKind EntryKind = MaskNumber
   string Mask = "##0"
   boolean Spin = true
   string SpinRange = "0~~100"
end type

type insert_it from PushButton within desk_window
   integer Y = 1640
end type
type delete_it from PushButton within desk_window
   integer X = 500
end type
type sort_it from PushButton within desk_window
   integer X = 1000
end type
type filter_it from PushButton within desk_window
   integer X = 1500
end type
type keep_it from PushButton within desk_window
   integer X = 2000
   string Text = "&Keep"
   boolean DefaultButton = true
end type
type accept_it from PushButton within desk_window
   integer X = 2500
end type
type read_it from PushButton within desk_window
   integer X = 3000
end type
type ask_it from PushButton within desk_window
   integer X = 3500
end type
type cancel_it from PushButton within desk_window
   integer X = 4000
   boolean CancelButton = true
end type

type paid from CheckButton within desk_window
   integer Y = 1800
   integer Width = 400
   string Text = "&Paid"
end type
type undecided from CheckButton within desk_window
   integer X = 500
   integer Width = 400
   string Text = "&Undecided"
   boolean ThreeStates = true
end type
type small from OptionButton within desk_window
   integer X = 1000
   integer Width = 300
   string Text = "S&mall"
   boolean Checked = true
end type
type medium from OptionButton within desk_window
   integer X = 1300
   integer Width = 300
   string Text = "Med&ium"
end type
type large from OptionButton within desk_window
   integer X = 1600
   integer Width = 300
   string Text = "&Large"
end type
type level from HorizontalTrackBar within desk_window
   event Top () for kzm_sbntop
   event Bottom () for kzm_sbnbottom
   integer X = 2000
   integer Width = 800
   integer Height = 120
end type
type country from DropDownList within desk_window
   integer X = 3000
   integer Width = 500
   integer Height = 400
   string Text = "Chile"
   string Items[] = {"Austria", "Belgium", "Chile", "Denmark"}
end type
type colour from TextList within desk_window
   integer X = 3600
   integer Width = 400
   integer Height = 250
   string Items[] = {"amber", "blue", "crimson", "dun", "emerald", "ivory"}
end type
type node from TreeViewControl within desk_window
   integer Y = 2000
   integer Width = 900
   integer Height = 250
   boolean EditLabels = true
end type
type entry from ListViewControl within desk_window
   integer X = 1000
   integer Width = 900
   integer Height = 250
   ListLook Look = LookList
   boolean EditLabels = true
end type

forward prototypes
public:
   subroutine Hear (string what)
   subroutine Keep ()
   function boolean KeepDetails ()
   subroutine ReadDetails ()
   subroutine Forgive ()
   function string Tell ()
   function string TellAndGoBack ()
   function string Forget ()
   function string Warn ()
   function string Ask ()
   function string ReadOther ()
   function string ReadAgain ()
   function string Unsaved ()
   function string Hire ()
   function string Dismiss ()
   function string DismissFirst ()
   function string SortAll ()
   function string Arrive ()
   function string Depart ()
   function string Save ()
   function string Accept ()
   function string Lead ()
   function string HideOne ()
   function string HideAll ()
   function string HideMost ()
   function string HideAndAsk ()
   function boolean Takes ()
   function string Take ()
   function string Discard ()
   function string Carry ()
   function string Refill ()
   function string Share ()
   function string Adjust ()
   function string Rename ()
   function string Shown (string text)
   function string At (Rowscape list)
   function string Rows (Rowscape list)
   function long Count ()
   function string Third ()
   function string Size ()
   function string Labels ()
   function string State ()
   function string Saved ()
   function string Details ()
   function string Under ()
   function string Stored (Rowscape list)
end prototypes

public subroutine Hear (string what)
   Heard += what + "~004"
end subroutine

event a.RowChanging ()
   if not KeepDetails() then return 1
end event
event a.RowChanged ()
   parent.Hear("row|a")
   ReadDetails()
end event
event b.RowChanged ()
   parent.Hear("row|b")
end event
event a.ItemValidationError ()
   parent.Hear("wrong|a|" + String(GetItemNumber(row, "id")) + "|" + rso.name)
end event
event b.ItemValidationError ()
   parent.Hear("wrong|b|" + String(GetItemNumber(row, "id")) + "|" + rso.name)
end event

event remark.Modified ()
   parent.Hear("modified|remark")
end event
event code.Modified ()
   parent.Hear("modified|code")
end event
event day.Modified ()
   parent.Hear("modified|day")
end event
event amount.Modified ()
   parent.Hear("modified|amount")
end event
event town.Modified ()
   parent.Hear("modified|town")
end event

event pieces.Modified ()
   parent.Hear("modified|pieces")
end event
event paid.Clicked ()
   parent.Hear("modified|paid")
end event
event undecided.Clicked ()
   parent.Hear("modified|undecided")
end event
event small.Clicked ()
   parent.Hear("modified|size")
end event
event medium.Clicked ()
   parent.Hear("modified|size")
end event
event large.Clicked ()
   parent.Hear("modified|size")
end event
event level.Top ()
   parent.Hear("modified|level")
end event
event level.Bottom ()
   parent.Hear("modified|level")
end event
event level.KnobMoved ()
   parent.Hear("modified|level")
end event
event level.LineUp ()
   parent.Hear("modified|level")
end event
event level.LineDown ()
   parent.Hear("modified|level")
end event
event level.PageUp ()
   parent.Hear("modified|level")
end event
event level.PageDown ()
   parent.Hear("modified|level")
end event
event country.SelChanged ()
   parent.Hear("modified|country")
end event
event colour.SelChanged ()
   parent.Hear("modified|colour")
end event

event node.Constructor ()
   InsertItemLast(0, "Root", 1)
   SelectItem(FindItem(NodeRoot, 0))
end event
event entry.Constructor ()
   AddItem("Entry", 1)
end event
event node.EndLabelEdit ()
   if not IsNull(newtext) then parent.Hear("modified|node")
end event
event entry.EndLabelEdit ()
   if not IsNull(newlabel) then parent.Hear("modified|entry")
end event

event insert_it.Clicked ()
   long row
   if not KeepDetails() then return
   row = a.InsertRow(a.GetRow())
   Last += 1
   a.SetItem(row, "id", Last)
   a.SetRow(row)
end event
event delete_it.Clicked ()
   if not KeepDetails() then return
   parent.Hear("gone")
   a.DeleteRow(0)
end event
event sort_it.Clicked ()
   a.SetSort("id desc")
   a.Sort()
end event
event filter_it.Clicked ()
   if not KeepDetails() then return
   parent.Hear("gone")
   IsFiltered = not IsFiltered
   if IsFiltered then a.SetFilter("Mod(id, 2) = 1") else a.SetFilter("")
   a.Filter()
end event
event accept_it.Clicked ()
   a.AcceptText()
   b.AcceptText()
end event
event read_it.Clicked ()
   if not KeepDetails() then return
   parent.Hear("read|a")
   a.Retrieve()
   IsRefilled = not IsRefilled
   if IsRefilled then Refill()
end event
event ask_it.Clicked ()
   Open(question)
   parent.Hear("answer|" + Message.TextParameter)
end event
event cancel_it.Clicked ()
   Hear("cancelled")
end event
event keep_it.Clicked ()
   Keep()
end event

public subroutine Keep ()
   if a.Update() = 1 then
      commit;
      Hear("kept")
   else
      rollback;
   end if
end subroutine

// Before another row of the first list becomes the current one.
public function boolean KeepDetails ()
   if not HasDetails then return true
   if b.Update() = 1 then
      commit;
      return true
   end if
   rollback;
   return false
end function

public subroutine ReadDetails ()
   if not HasDetails then return
   b.Update(false)      // the other row may just have gone
   commit;
   if a.GetRow() > 0 then b.Retrieve(a.GetItemNumber(a.GetRow(), "id")) else b.Reset()
end subroutine

public subroutine Forgive ()
   Close(question)
end subroutine

// What timers do.
public function string Tell ()
   open_news()
   return ""
end function
public function string TellAndGoBack ()
   GraphicObject before
   before = GetFocus()
   open_news()
   if IsValid(before) then dynamic before.SetFocus()
   return ""
end function
public function string Forget ()
   Close(news)
   return ""
end function
public function string Warn ()
   MessageBox("News", "It rains")
   return ""
end function
public function string Ask ()
   ask_it.TriggerEvent("Clicked")
   return ""
end function
public function string ReadOther ()
   if not IsReadApart then return ""
   if ClassName(GetFocus()) = "b" then
      read_it.TriggerEvent("Clicked")
   else
      Hear("read|b")
      b.Retrieve()
   end if
   return ""
end function
// The very lists in which somebody works, unless something there isn't saved.
public function string ReadAgain ()
   if Unsaved() = "0" then
      Hear("again|a")
      Bring(a)
   end if
   if IsReadApart and b.ModifiedCount() + b.DeletedCount() = 0 then
      Hear("again|b")
      Bring(b)
   end if
   return ""
end function
public function string Unsaved ()
   return String(a.ModifiedCount() + a.DeletedCount())
end function

// By itself, or as a server sends the rows, whose list nobody has sorted.
private subroutine Bring (Rowscape list)
   DataStore server
   blob rows
   IsServed = not IsServed
   if not IsServed then
      list.Retrieve()
      return
   end if
   server = create DataStore
   server.Create(list.Describe("rowscape.syntax"))
   server.SetSort("id")
   server.Retrieve()
   server.GetFullState(rows)
   list.SetFullState(rows)
end subroutine

// Colleagues add and delete rows in the database.
public function string Hire ()
   First -= 1
   insert into a (id) values (:First);
   commit;
   return ""
end function
public function string Dismiss ()
   long id
   if a.GetRow() > 0 then id = a.GetItemNumber(a.GetRow(), "id")
   delete from a where id = :id;
   commit;
   return ""
end function
public function string DismissFirst ()
   delete from a where id = (select min(id) from a);
   commit;
   return ""
end function

public function string SortAll ()
   a.Sort()
   b.Sort()
   return ""
end function

public function string Arrive ()
   if HasDetails and a.RowCount() = 0 then return ""
   Last += 1
   Hear("arrived")
   a.SetItem(a.InsertRow(1), "id", Last)
   return ""
end function
public function string Depart ()
   if a.RowCount() = 0 or a.GetRow() = 1 or b.GetRow() = 1 then return ""
   Hear("gone")
   a.DeleteRow(1)
   return ""
end function
public function string Save ()
   Keep()
   return ""
end function
public function string Accept ()
   a.AcceptText()
   b.AcceptText()
   return ""
end function
// Works in the first row and comes back to nothing: whoever types in another one is there again.
public function string Lead ()
   if ClassName(GetFocus()) <> "a" or a.GetRow() = 0 then return ""
   Hear("worked|a")
   a.SetRow(1)
   a.SetColumn(1)
   return ""
end function
// The row where somebody is goes, unless he types there, or comes again, and all of them go and come.
public function string HideOne ()
   long id
   if a.GetRow() = 0 and a.FilteredCount() = 0 then return ""
   if a.FilteredCount() = 0 then id = a.GetItemNumber(a.GetRow(), "id")
   Hear("taken")
   Hear("hidden|" + String(id))
   if id = 0 then a.SetFilter("") else a.SetFilter("id <> " + String(id))
   a.Filter()
   return ""
end function
// Most rows go until the next filter, perhaps after all have come as from a server.
public function string HideMost ()
   blob rows
   string before, order
   long row
   if a.GetRow() = 0 then return ""
   Hear("taken")
   IsServed = not IsServed
   if IsServed then
      a.GetFullState(rows)
      a.SetFullState(rows)
   end if
   for row = 1 to a.RowCount()
      order += String(a.GetItemNumber(row, "id")) + " "
   end for
   Hear("order|" + order)
   before = Shown(a.Describe("filter.by"))
   if before = "<null>" then before = ""
   a.SetFilter("id > 0 and Mod(id, 7) = 0")
   a.Filter()
   a.SetFilter(before)
   return ""
end function
public function string HideAll ()
   string before
   before = Hide(a, "id < -1000000")
   a.SetFilter(before)
   a.Filter()
   return ""
end function
// They come again when a question is answered.
public function string HideAndAsk ()
   string before[2]
   before[1] = Hide(a, "id <> " + Current(a))
   before[2] = Hide(b, "id <> " + Current(b))
   Ask()
   b.SetFilter(before[2])
   b.Filter()
   a.SetFilter(before[1])      // the last one, where the lists share their rows
   a.Filter()
   return ""
end function
private function string Current (Rowscape list)
   if list.GetRow() = 0 then return "0"
   return String(list.GetItemNumber(list.GetRow(), "id"))
end function
private function string Hide (Rowscape list, string filter)
   string before
   before = Shown(list.Describe("filter.by"))
   if before = "<null>" then before = ""
   if before <> "" then Hear("taken")      // it also keeps back what has come since
   Hear("worked|" + ClassName(list))
   list.SetFilter(filter)
   list.Filter()
   return before
end function
// Not one that stands there twice: it was typed in while a colleague has given it another key.
public function boolean Takes ()
   string same
   if a.GetRow() = 0 then return false
   same = "id = " + String(a.GetItemNumber(a.GetRow(), "id"))
   if a.Find(same, 1, a.RowCount()) <> a.Find(same, a.RowCount(), 1) then return false
   Hear("taken")
   return true
end function
public function string Take ()
   if Takes() then a.DeleteRow(0)
   return ""
end function
public function string Discard ()
   if Takes() then a.RowsDiscard(a.GetRow(), a.GetRow(), BufferMain)
   return ""
end function
public function string Carry ()
   DataStore store
   long count
   count = a.RowCount()
   if count = 0 then return ""
   store = create DataStore
   store.Create(a.Describe("rowscape.syntax"))
   Hear("worked|a")
   a.RowsMove(1, count, BufferMain, store, 1, BufferMain)
   store.RowsMove(1, count, BufferMain, a, 1, BufferMain)
   return ""
end function
public function string Refill ()
   DataStore store
   long count
   count = a.RowCount()
   if count = 0 or Unsaved() <> "0" or a.FilteredCount() > 0 then return ""
   store = create DataStore
   store.Create(a.Describe("rowscape.syntax"))
   a.RowsCopy(1, count, BufferMain, store, 1, BufferMain)
   Hear("worked|a")
   a.Reset()
   store.RowsCopy(1, count, BufferMain, a, 1, BufferMain)
   a.ResetUpdate()
   return ""
end function
public function string Share ()
   if IsReadApart or HasDetails then return ""
   Hear("worked|a")
   a.ShareDataOff()
   a.ShareData(b)
   return ""
end function
public function string Adjust ()
   a.Modify("id.width=40 id.color=255")
   b.Modify("id.width=40 id.color=255")
   a.Width += 8
   b.Y += 4
   remark.TextColor = 255
   code.BackColor = 16777215
   day.Width += 4
   amount.Enabled = true
   town.AddItem("Celle")
   paid.Text = "&Paid up"
   undecided.TextColor = 255
   small.Width += 4
   medium.Enabled = true
   level.TickFrequency = 20
   country.AddItem("Estonia")
   colour.AddItem("grey")
   return ""
end function

public function string Rename ()
   if ClassName(GetFocus()) = "node" then node.EditLabel(node.FindItem(NodeRoot, 0))
   if ClassName(GetFocus()) = "entry" then entry.EditLabel(1)
   return ""
end function

public function string Shown (string text)
   if IsNull(text) then return "<null>"
   return text
end function

public function string At (Rowscape list)
   long id
   if list.GetRow() > 0 then id = list.GetItemNumber(list.GetRow(), "id")
   return String(id) + "|" + String(list.GetColumn()) + "|" + Shown(list.GetText())
end function

public function string Rows (Rowscape list)
   string all
   long row, column, columns
   columns = Long(list.Describe("rowscape.columns"))
   for row = 1 to list.RowCount()
      all += String(list.GetItemNumber(row, "id"))
      for column = 1 to columns
         all += "~001" + Shown(list.GetItemString(row, column))
      end for
      all += "~002"
   end for
   return all
end function

public function long Count ()
   double n
   pieces.GetData(n)
   return n
end function

public function string Third ()
   if undecided.Undecided then return "third"
   return String(undecided.Checked)
end function

public function string Size ()
   string all
   if small.Checked then all += "small"
   if medium.Checked then all += "medium"
   if large.Checked then all += "large"
   return all
end function

public function string Labels ()
   TreeViewEntry root
   ListViewEntry first
   node.GetItem(node.FindItem(NodeRoot, 0), root)
   entry.GetItem(1, first)
   return root.Label + "~003" + first.Label
end function

public function string State ()
   string all
   date d
   decimal n
   string c
   code.GetData(c)
   day.GetData(d)
   amount.GetData(n)
   all = Heard + "~003" + At(a) + "~003" + At(b) + "~003" + Rows(a) + "~003" + Rows(b)
   all += "~003" + remark.Text + "~003" + c + "~003" + String(d, "yyyy-mm-dd") + "~003" + String(n * 100, "0") + "~003" + town.Text
   all += "~003" + String(Count()) + "~003" + Labels() + "~003" + String(paid.Checked) + "~003" + Third() + "~003" + Size() + "~003" + String(level.Position)
   all += "~003" + country.Text + "~003" + colour.SelectedItem()
   Heard = ""
   return all
end function

// The rows of the first list as they are in the database.
public function string Saved ()
   return Stored(a)
end function

// Those of the second list, also of other rows of the first one.
public function string Details ()
   if HasDetails then return Stored(b)
   return ""
end function

// What lies under the pointer in the first list: the band with its row, and the field. Then for how many rows there is room, in tenths.
public function string Under ()
   return a.GetBandAtPointer() + "|" + a.GetObjectAtPointer() + "|" + String(Long(a.Height / 4 * 10 / Long(a.Describe("detail.height"))))
end function

private function string Stored (Rowscape list)
   DataStore store
   string all
   long row, column, columns
   store = create DataStore
   store.Create(list.Describe("rowscape.syntax"))
   store.SetFilter("")
   if list = b and HasDetails then store.Retrieve(0) else store.Retrieve()
   columns = Long(store.Describe("rowscape.columns"))
   for row = 1 to store.RowCount()
      for column = 1 to columns
         all += Shown(store.GetItemString(row, column)) + "~001"
      end for
      all += "~002"
   end for
   return all
end function
