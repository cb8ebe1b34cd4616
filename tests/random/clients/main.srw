// A client of a database, for locks.py. Each call of Run is an event, which carries out the commands in the clipboard; of each it tells the
// status, a number and the message.

global type main from Window
   integer Width = 2000
   integer Height = 1500
   Transaction Work
   string Commands, Answers
   long Wanted
end type

type list from Rowscape within main
   integer Width = 1900
   integer Height = 1300
end type

event list.Constructor ()
   string mistake
   Create("retrieve(statement='select id, name, n, town from item order by id') update(table=item)" +
      "column(name=id type=long key=yes) column(name=name) column(name=n type=long) column(name=town type=long)", mistake)
end event
event list.RetrieveRow ()
   if row = Wanted then return 1
end event
event list.DbError ()
   return 1
end event

public function string Run ()
   if not IsValid(Work) then Work = create Transaction
   Commands = Clipboard()
   Answers = ""
   CarryOn()
   return Answers
end function

public subroutine CarryOn ()
   long at
   string one
   while Commands <> ""
      at = Pos(Commands, "|")
      one = Left(Commands, at - 1)
      Commands = Mid(Commands, at + 1)
      if one = "meanwhile" then        // the rest is another event's, for which this script waits
         post CarryOn()
         Yield()
      else
         at = Pos(one, " ")
         CarryOut(Left(one, at - 1), Mid(one, at + 1))
      end if
   end while
end subroutine

public subroutine CarryOut (string what, string text)
   long a, b
   declare kept cursor for select id from many order by id using Work;
   declare found dynamic cursor for sqlsa;
   case what
   when "connect"
      Work.DBMS = "ODBC"
      Work.DBParm = text
      connect using Work;
   when "disconnect"
      disconnect using Work;
   when "destroy"
      destroy Work
      Work = create Transaction
   when "forget"                        // once the script has ended, nobody has it any more
      Work = create Transaction
      list.SetTransObject(Work)
      SetNull(sqlsa.Connection)
   when "commit"
      commit using Work;
   when "rollback"
      rollback using Work;
   when "auto"
      Work.AutoCommit = text = "yes"
      if Work.AutoCommit then a = 1
   when "sql"
      execute immediate :text using Work;
      a = Work.RowCount
   when "add"
      a = Long(text)
      insert into item values (:a, 'embedded', 0, null) using Work;
   when "sum"
      select count(*), sum(n) into :a, :b from item using Work;
      a = 100000 * a + b
   when "number"
      prepare sqlsa from :text using Work;
      if Work.StatusCode = 0 then open dynamic found;
      if Work.StatusCode = 0 then
         fetch found into :a;
         Tell(a)
         close found;
         return
      end if
   when "open"
      open kept;
      for b = 1 to Long(text)
         if Work.StatusCode = 0 then fetch kept into :a;
      end for
   when "fetch"
      for b = 1 to Long(text)
         fetch kept into :a;
      end for
   when "close"
      close kept;
   when "fail"
      try
         a = 1 / a
      catch (RuntimeError problem)
      end try
   when "retrieve"                      // all, or so many
      Wanted = Long(text)
      list.SetTransObject(Work)
      a = list.Retrieve()
   when "update"
      list.SetTransObject(Work)
      a = list.Update()
   when "new"
      list.SetItem(list.InsertRow(0), "id", Long(text))
   when "delete"
      if RowOf(text) > 0 then list.DeleteRow(RowOf(text))
   when "name"
      list.SetItem(RowOf(text), "name", Mid(text, Pos(text, " ") + 1))
   when "n", "town"
      list.SetItem(RowOf(text), what, Long(Mid(text, Pos(text, " ") + 1)))
   end case
   Tell(a)
end subroutine

public subroutine Tell (long number)
   if IsNull(number) then number = -9
   Answers += String(Work.StatusCode) + "~t" + String(number) + "~t" + Work.ErrorText + "~004"
end subroutine

public function long RowOf (string text)        // of several the last one
   return list.Find("id = " + String(Long(Left(text, Pos(text + " ", " ") - 1))), list.RowCount(), 1)
end function
