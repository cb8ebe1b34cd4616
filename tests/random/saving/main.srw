// Orders and their lines, which somebody changes and saves together, for saving.py. Each call of Run carries out the commands in the clipboard;
// of each it tells a number and a message.

global type main from Window
   integer Width = 2000
   integer Height = 2500
   string Answers
   long BreaksAt          // the statement of a save with which the connection is lost
   boolean SavesFirst     // as soon as something is typed
   boolean SavesTwice     // within its own save
end type
type head from Rowscape within main
   integer Width = 1900
   integer Height = 1100
end type
type line from Rowscape within main
   integer Y = 1200
   integer Width = 1900
   integer Height = 1100
end type
event head.DbError ()
   return 1
end event
event line.DbError ()
   return 1
end event
event head.SqlSending ()
   main.Sending(request)
end event
event line.SqlSending ()
   main.Sending(request)
end event
event head.ItemChanged ()
   main.Changing()
end event
event line.ItemChanged ()
   main.Changing()
end event

public subroutine Sending (SqlRequest request)
   if request <> SqlForUpdate then return
   BreaksAt --
   if BreaksAt = 0 and Pos(sqlca.DBParm, "MariaDB") > 0 then execute immediate "kill connection_id()";
   if BreaksAt = 0 and Pos(sqlca.DBParm, "PostgreSQL") > 0 then execute immediate "select pg_terminate_backend(pg_backend_pid())";
   if SavesTwice then head.Update(true, false)
end subroutine

public subroutine Changing ()
   if SavesFirst then
      SavesFirst = false
      Save(false)
   end if
end subroutine

// All or nothing, as the guide shows it. What is being typed isn't an item yet while its event runs.
public subroutine Save (boolean takes)
   long saved
   string message
   saved = head.Update(takes, false)
   if saved = 1 then saved = line.Update(takes, false)
   if saved = 1 then commit;
   message = sqlca.ErrorText
   if saved = 1 and sqlca.StatusCode = 0 then
      head.ResetUpdate()
      line.ResetUpdate()
      Tell(1, "")
   else
      rollback;
      Tell(-1, message)
   end if
end subroutine

public function string Run ()
   string commands, one
   long at
   commands = Clipboard()
   Answers = ""
   while commands <> ""
      at = Pos(commands, "~001")
      one = Left(commands, at - 1)
      commands = Mid(commands, at + 1)
      at = Pos(one, " ")
      CarryOut(Left(one, at - 1), Mid(one, at + 1))
   end while
   return Answers
end function

public subroutine CarryOut (string what, string text)
   string mistake
   Rowscape list
   long row, at
   list = head
   if Left(text, 4) = "line" then list = line
   text = Mid(text, 6)
   at = Pos(text + " ", " ")
   row = Long(Left(text, at - 1))
   case what
   when "connect"
      sqlca.DBMS = "ODBC"
      sqlca.DBParm = text
      connect;
      Tell(sqlca.StatusCode, sqlca.ErrorText)
   when "disconnect"
      disconnect;
   when "create"
      list.Create(text, mistake)
      Tell(1, mistake)
   when "read"
      Tell(list.Retrieve(), sqlca.ErrorText)
      commit;
   when "again"
      Tell(list.ReselectRow(row), sqlca.ErrorText)
      commit;
   when "add"
      Tell(list.InsertRow(0), "")
   when "delete"
      Tell(list.DeleteRow(row), "")
   when "type"
      text = Mid(text, at + 1)
      at = Pos(text, " ")
      list.SetRow(row)
      list.SetColumn(Left(text, at - 1))
      list.SetText(Mid(text, at + 1))
      Tell(list.AcceptText(), "")
   when "save"
      Save(true)
   when "break"
      BreaksAt = row
   when "first"
      SavesFirst = row = 1
   when "twice"
      SavesTwice = row = 1
   when "number"
      Tell(list.GetItemNumber(row, "id"), "")
   when "changed"
      Tell(list.ModifiedCount() + list.DeletedCount(), "")
   end case
end subroutine

public subroutine Tell (long number, string message)
   if IsNull(number) then number = -9
   Answers += String(number) + "~t" + message + "~004"
end subroutine
