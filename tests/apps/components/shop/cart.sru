global type cart from NonVisualObject
public:
   decimal Total
end type
external prototypes
   subroutine abort () library "libc.so.6"
end prototypes

public function decimal Add (decimal price, long count)
   Total += price * count
   return Total
end function

public function item Check (item wanted, ref string text, ref long left__out)
   text += " of " + wanted.Name
   left__out = wanted.Count - 1
   wanted.Name = "Łódź"
   return wanted
end function

public function ResultSet Rows ()
   DataStore store
   ResultSet found
   string none
   SetNull(none)
   store = create DataStore
   store.Create("column(name=code type=ulong) column(name=name) column(name=made type=datetime)")
   store.ImportString("4294967295~tŁódź~t2026-12-25 01:02:03~n~t~t~n-7~tx~t1850-03-01 18:15:30")
   store.SetItem(2, 2, none)
   store.GenerateResultSet(found)
   return found
end function

public function long Divide (long count, long by)
   return count / by
end function

public subroutine Refuse (string reason) throws oops
   oops o
   o = create oops
   o.Reason = reason
   throw o
end subroutine

public subroutine Forbid ()
   CORBANoPermission e
   e = create CORBANoPermission
   throw e
end subroutine

public subroutine Stop ()
   halt
end subroutine

public subroutine Die ()
   abort()
end subroutine

// Calls another component, which this server finds for it.
public function string Ask (long count)
   TransactionServer server
   cart other, home
   string text
   GetService("TransactionServer", server)
   text = String(server.CreateInstance(other, "Sales/Cart"))
   other.Add(1, count)
   text += " " + String(other.Total)
   return text + " " + String(server.Lookup(home, "Sales/Cart")) + " " + String(server.CreateInstance(home, "Sales/None"))
end function
