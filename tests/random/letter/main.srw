// A letter whose fields show the rows of a list. letters.py calls these functions, and types into the letter.

global type main from Window
   string Title = "Letter"
   integer Width = 4200
   integer Height = 2400
end type

type letter from RichTextControl within main
   integer Width = 4000
   integer Height = 1500
   boolean WordWrap = FALSE
end type

type list from Rowscape within main
   integer Y = 1520
   integer Width = 4000
   integer Height = 700
end type

forward prototypes
public:
   function string State ()
   function string Big ()
   function string Indent ()
   function string FieldName ()
   function string FieldPrice ()
   function string FieldNote ()
   function string NextRow ()
   function string PriorRow ()
   function string Rename ()
   function string Reread ()
   function string Keep ()
   function string Load ()
   function string Export ()
   function string Replace ()
   function string Header ()
   function string Body ()
   function string Insert ()
   function string Print ()
   function string Locate ()
end prototypes

event list.Constructor ()
   Create("retrieve(statement='select id, name, price, body from people') update(table=people)" + &
      "column(name=id type=long key=yes) column(name=name) column(name=price type=decimal) column(name=body)")
   Retrieve()
   letter.ShareData(list)
end event

public function string State ()
   long line, place
   string band = "0", name, price, note
   if letter.Position(line, place) = BandHeader then band = "1"
   letter.SaveDocument("FOLDER/now.rtf")
   name = letter.InputFieldGetData("name")
   price = letter.InputFieldGetData("price")
   note = letter.InputFieldGetData("note")
   if IsNull(name) then name = "-"
   if IsNull(price) then price = "-"
   if IsNull(note) then note = "-"
   return band + "~003" + letter.GetText() + "~003" + String(letter.SelectedStart()) + "~003" + String(letter.SelectedLength()) + &
      "~003" + name + "~003" + price + "~003" + note
end function

public function string Big ()
   return String(letter.SetTextStyle("size=20 bold=yes color=255 face='Times New Roman' superscript=yes"))
end function
public function string Indent ()
   return String(letter.SetParagraphSetting(IndentLeft, 500))
end function
public function string FieldName ()
   return String(letter.InputFieldInsert("name"))
end function
public function string FieldPrice ()
   return String(letter.InputFieldInsert("price"))
end function
public function string FieldNote ()
   return String(letter.InputFieldInsert("note"))
end function
public function string NextRow ()
   return String(letter.ScrollNextRow() > 0)
end function
public function string PriorRow ()
   return String(letter.ScrollPriorRow() > 0)
end function
public function string Rename ()
   return String(list.SetItem(1, "name", list.GetItemString(1, "name") + "a"))
end function
public function string Reread ()
   if list.Update() <> 1 then return sqlca.ErrorText
   commit;
   return String(list.Retrieve() = 3)
end function
public function string Insert ()
   return String(letter.InsertDocument("FOLDER/inserted.rtf", false))
end function
public function string Print ()
   return String(letter.Print() = 1)
end function
public function string Locate ()
   letter.InputFieldLocate(FieldFirst)
   return "1"
end function
public function string Header ()
   return String(letter.ShowHeadFoot(true))
end function
public function string Body ()
   return String(letter.ShowHeadFoot(false))
end function
public function string Replace ()
   letter.SelectText(1, 1, 0, 0)
   if letter.Find("e", true, true) = 1 then letter.ReplaceText("oe")
   return "1"
end function

// What is kept or exported and read again must be the same.
public function string Keep ()
   string rich, kept
   rich = letter.CopyRTF(false)
   list.SetItem(2, "body", rich)
   if list.Update() <> 1 then return sqlca.ErrorText
   commit;
   select body into :kept from people where id = 2;
   if kept <> rich then return "kept as " + kept
   return "1"
end function
public function string Load ()
   letter.SelectTextAll()
   return String(letter.PasteRTF(list.GetItemString(2, "body")) >= 0)
end function
public function string Export ()
   string before
   letter.ShowHeadFoot(false)
   before = letter.CopyRTF(false)
   letter.SaveDocument("FOLDER/letter.rtf")
   letter.InsertDocument("FOLDER/letter.rtf", true)
   if letter.CopyRTF(false) <> before then return before + " became " + letter.CopyRTF(false)
   return "1"
end function
