// Runs the statements of a file, each with the values behind it, and prints what comes back (parameters.py).

global type parameters from Application
   event long Open (string commandline)
end type
external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes
forward prototypes
   function string Next (ref string line)
   function any Made (string kind, string text)
   subroutine Run (string line)
end prototypes

public function string Next (ref string line)   // the text before the next tab
   long tab = Pos(line + "~t", "~t")
   string part = Left(line, tab - 1)
   line = Mid(line, tab + 1)
   return part
end function

public function any Made (string kind, string text)
   any value
   long whole
   decimal amount
   double real
   boolean flag
   date day
   datetime moment
   case kind
   when "long"
      whole = Long(text)
      if text = "null" then SetNull(whole)
      value = whole
   when "decimal"
      amount = Dec(text)
      if text = "null" then SetNull(amount)
      value = amount
   when "double"
      real = Double(text)
      if text = "null" then SetNull(real)
      value = real
   when "boolean"
      flag = (text = "true")
      if text = "null" then SetNull(flag)
      value = flag
   when "date"
      day = Date(text)
      if text = "null" then SetNull(day)
      value = day
   when "datetime"
      moment = DateTime(Date(Left(text, 10)), Time(Mid(text, 12)))
      if text = "null" then SetNull(moment)
      value = moment
   else
      if text = "null" then SetNull(text)
      value = text
   end case
   return value
end function

public subroutine Run (string line)
   any p[4]
   string sql = Next(line), kind, item, items
   long count
   while line <> ""
      kind = Next(line)
      count++
      p[count] = Made(kind, Next(line))
   end while
   declare rows dynamic cursor for sqlsa;
   prepare sqlsa from :sql;
   if Left(sql, 6) <> "select" then
      case count
      when 0
         execute sqlsa;
      when 1
         execute sqlsa using :p[1];
      when 2
         execute sqlsa using :p[1], :p[2];
      when 3
         execute sqlsa using :p[1], :p[2], :p[3];
      else
         execute sqlsa using :p[1], :p[2], :p[3], :p[4];
      end case
      if sqlca.StatusCode = -1 then print("refused " + sqlca.ErrorText)
      return
   end if
   case count
   when 0
      open dynamic rows;
   when 1
      open dynamic rows using :p[1];
   when 2
      open dynamic rows using :p[1], :p[2];
   when 3
      open dynamic rows using :p[1], :p[2], :p[3];
   else
      open dynamic rows using :p[1], :p[2], :p[3], :p[4];
   end case
   while sqlca.StatusCode = 0
      fetch rows into :item;
      if sqlca.StatusCode = 0 and IsNull(item) then item = "null"
      if sqlca.StatusCode = 0 then items += item + "|"
   end while
   if sqlca.StatusCode = -1 then items = "refused " + sqlca.ErrorText
   close rows;
   print(items)
end subroutine

event long Open (string commandline)
   string line
   sqlca.DBMS = "ODBC"
   sqlca.DBParm = "ConnectString='" + commandline + "'"
   connect;
   integer file = FileOpen("statements.txt")
   while FileRead(file, line) >= 0
      print("#")
      Run(line)
   end while
   FileClose(file)
   disconnect;
   return 0
end event
