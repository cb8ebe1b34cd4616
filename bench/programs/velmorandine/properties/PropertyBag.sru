global type PropertyBag from NonVisualObject
private:
   string Names[]
   any Values[]
end type

forward prototypes
private:
   function long Place (string name)
public:
   subroutine Put (string name, any value)
   function any Get (string name)
   function long GetLong (string name, long otherwise)
   function double GetNumber (string name, double otherwise)
   function string GetText (string name, string otherwise)
   function boolean IsKind (string name, string kind)
   function string Described ()
end prototypes

private function long Place (string name)
   long i
   for i = 1 to UpperBound(Names)
      if Names[i] = name then return i
   end for
   return 0
end function

public subroutine Put (string name, any value)
   long at
   at = Place(name)
   if at = 0 then
      at = UpperBound(Names) + 1
      Names[at] = name
   end if
   Values[at] = value
end subroutine

public function any Get (string name)
   any none
   long at
   at = Place(name)
   if at > 0 then return Values[at]
   SetNull(none)
   return none
end function

public function long GetLong (string name, long otherwise)
   any value
   value = Get(name)
   if IsNull(value) then return otherwise
   return value
end function

public function double GetNumber (string name, double otherwise)
   any value
   value = Get(name)
   if IsNull(value) then return otherwise
   return value
end function

public function string GetText (string name, string otherwise)
   any value
   value = Get(name)
   if IsNull(value) then return otherwise
   return value
end function

public function boolean IsKind (string name, string kind)
   any value
   value = Get(name)
   return ClassName(value) = kind
end function

public function string Described ()
   long i
   string text
   for i = 1 to UpperBound(Names)
      if i > 1 then text += ", "
      text += Names[i] + ": " + ClassName(Values[i])
   end for
   return text
end function
