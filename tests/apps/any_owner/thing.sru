// What is asked for the same, wherever it lives.
global type thing from NonVisualObject
public:
   string Name
   string Words[]
   price Cost
   price Old[]
   any Value
   thing Next
   mood Feeling
   mood Feelings[]
   event Greeted (string by)
protected:
   long Unseen = 1
end type

event Greeted (string by)
   if IsNull(by) then by = "nobody"
   Words = {"greeted by " + by}
end event

public function mood Cheer (mood now)
   if now = Sad then return Glad
   return now
end function

public function thing After ()
   return Next
end function

public function thing Following (thing one)
   return one
end function

public function string NameOf (thing one)
   if not IsValid(one) then return "nobody"
   return one.Name
end function

public subroutine Forget (ref thing one)
   thing nothing
   one = nothing
end subroutine

public subroutine Choose (ref thing one, thing other)
   one = other
end subroutine

public function string NameIn (pair two)
   return NameOf(two.Second)
end function

public function pair Both (thing first, thing second)
   pair two
   two.First = first
   two.Second = second
   return two
end function

public function long CountOf (thing list[])
   long i, found
   for i = 1 to UpperBound(list)
      if IsValid(list[i]) then found++
   end for
   return found
end function

public subroutine Give (ref any value, long kind)
   case kind
   when 1
      value = "text"
   when 2
      value = 2.5
   when 3
      value = Date(2026, 12, 24)
   when 4
      value = this
   when 5
      SetNull(value)
   else
      value = Words
   end case
end subroutine

public function any GiveNothing ()
   any nothing
   return nothing
end function

public function boolean IsSad (any value)
   mood bad = Sad
   return value = bad
end function

public function string KindOf (any value)
   if IsNull(value) then return "null"
   return ClassName(value)
end function

public function long Divide (long count, long by)
   return count / by
end function

// Asks another one, and goes on when that fails.
public function string Ask (thing other)
   try
      return String(other.Divide(1, 0))
   catch (RuntimeError problem)
      return "caught " + problem.GetText()
   end try
end function

// Both are the last ones who use what they have.
public function string Left (thing one, Connection server)
   string found
   server.DisconnectRemote()
   found = String(IsValid(one))
   try
      return found + one.Name
   catch (RuntimeError problem)
      return found + " " + problem.GetText()
   end try
end function

protected function long Guarded ()
   return Unseen
end function

public function any Moods (mood last)
   mood list[] = {Sad}
   list[2] = last
   return list
end function

public function mood FirstOf (readonly mood list[])
   return list[1]
end function

public function string Told (any all[])
   price cost
   mood felt
   felt = all[1]
   cost = all[2]
   return String(felt = Glad) + cost.Currency
end function

public subroutine Fill (ref long count)
   count = 70000
end subroutine

// By name, the argument is what it was declared as.
public function string Filled (long count)
   dynamic this.Fill(count)
   return String(count)
end function

public function boolean IsNothing (thing one)
   return IsNull(one)
end function

public subroutine Clear (ref double part, ref decimal amount)
   SetNull(part)
   SetNull(amount)
end subroutine
