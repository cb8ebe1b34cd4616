global type orders from DataStore
   event long Constructor ()
end type

event long Constructor ()
   Create("column(name=id type=long key=yes) column(name=customer) column(name=total type=decimal scale=2)")
   ImportString("3~tBeta~t10.50~n1~tÄpfel~t7~n2~talpha~t99.99~n4~t~t-5")
   ResetUpdate()
   return 0
end event

public subroutine Buttons (string buttons)
   Create(Describe("rowscape.syntax") + " " + buttons)
   ImportString("3~tBeta~t10.50~n1~tÄpfel~t7~n2~talpha~t99.99~n4~t~t-5")
   ResetUpdate()
end subroutine

public subroutine Goods ()
   Create("retrieve(statement='select id, customer, total from goods') update(table=goods) " + Describe("rowscape.syntax"))
   Retrieve()
end subroutine

public function string Saves (string posted)
   return String(SetHTMLAction("", posted)) + " " + String(Update()) + All()
end function

public function string Form ()
   string form, style
   GenerateHTMLForm(form, style, "")
   return form
end function

public function boolean Has (string words)
   return Pos(Form(), words) > 0
end function

// What a browser sends to tell which row is meant, and what it was.
public function string MarkIn (string form, long row)
   string name, rest
   name = String(row) + "."
   rest = Mid(form, Pos(form, "name=~"" + name + "~""))
   rest = Mid(rest, Pos(rest, "value=~"") + 7)
   return name + "=" + Left(rest, Pos(rest, "~"") - 1)
end function

public function string Sent (long row)
   return MarkIn(Form(), row)
end function

// With Update, as it were.
public function string Takes (string posted)
   long done
   done = SetHTMLAction("", posted)
   if done = 1 then ResetUpdate()
   return String(done) + All()
end function

public function string All ()
   string result, item
   long row, column
   for row = 1 to RowCount()
      result += " "
      for column = 1 to 3
         item = GetItemString(row, column)
         if IsNull(item) then item = "-"
         result += item
         if column = 2 then result += "/"
      end for
   end for
   return result
end function
