// Prints types in the form in which sources declare them.

global type n_printer from NonVisualObject
end type

forward prototypes
   subroutine Describe (TypeDefinition which)
   subroutine Members (ClassDefinition which)
   subroutine Items (EnumerationDefinition which)
   function string Variable (VariableDefinition which)
   function string Routine (ScriptDefinition which)
   function string Bounds (VariableCardinalityDefinition which)
   function string Value (VariableDefinition which)
   function string Access (MemberAccess which)
   function boolean Has (ClassDefinition which, string variable)
end prototypes

public subroutine Describe (TypeDefinition which)
   ClassDefinition one
   string line
   if which.Category = CategoryEnumeration then
      print(which.Name + " enumeration")
      Items(which)
      return
   end if
   if which.Category = CategorySimple then
      print(which.Name)
      return
   end if
   one = which
   line = one.Name
   one = one.Ancestor
   while IsValid(one)
      line += " from " + one.Name
      one = one.Ancestor
   end while
   print(line)
   one = which
   Members(one)
   one = one.Ancestor
   while IsValid(one)               // of the system's own classes, the name is enough
      if one.IsSystemType then exit
      print("")
      print(one.Name)
      Members(one)
      one = one.Ancestor
   end while
end subroutine

// What the class has, and its ancestor hasn't.
public subroutine Members (ClassDefinition which)
   long i
   VariableDefinition field
   ScriptDefinition script
   for i = 1 to UpperBound(which.Variables)
      field = which.Variables[i]
      if field.OverridesAncestorValue or not Has(which.Ancestor, field.Name) then print("   " + Variable(field))
   end for
   for i = 1 to UpperBound(which.Routines)
      script = which.Routines[i]
      if (script.Kind = 1 and script.IsLocallyDefined) or (script.Kind = 0 and script.IsLocallyScripted) then
         print("   " + Routine(script))
      end if
   end for
   for i = 1 to UpperBound(which.NestedClasses)
      print("   type " + which.NestedClasses[i].Name + " from " + which.NestedClasses[i].Ancestor.Name)
   end for
end subroutine

public subroutine Items (EnumerationDefinition which)
   long i
   for i = 1 to UpperBound(which.Items)
      print("   " + which.Items[i].Name + " = " + String(which.Items[i].Value))
   end for
end subroutine

public function string Variable (VariableDefinition which)
   string line
   if which.Kind = VariableShared then line = "shared "
   if which.Kind = VariableGlobal then line = "global "
   if which.Kind = VariableInstance then
      line = Access(which.ReadAccess)
      if which.WriteAccess <> which.ReadAccess then line += Trim(Access(which.WriteAccess)) + "write "
   end if
   if which.IsConstant then line += "constant "
   return line + which.TypeInfo.Name + " " + which.Name + Bounds(which.Cardinality) + Value(which)
end function

public function string Access (MemberAccess which)
   if which = AccessPrivate then return "private "
   if which = AccessProtected then return "protected "
   if which = AccessSystem then return "system "
   return ""
end function

public function string Bounds (VariableCardinalityDefinition which)
   long i
   string line
   ArrayBounds one
   if which.Cardinality = CardinalityScalar then return ""
   if which.Cardinality = CardinalityUnbounded then return "[]"
   for i = 1 to UpperBound(which.Dimensions)
      one = which.Dimensions[i]
      if i > 1 then line += ", "
      if one.LowerBound <> 1 then line += String(one.LowerBound) + " to "
      line += String(one.UpperBound)
   end for
   return "[" + line + "]"
end function

public function string Value (VariableDefinition which)
   any start
   long i
   EnumerationDefinition names
   if which.Cardinality.Cardinality <> CardinalityScalar or which.TypeInfo.Category = CategoryClass then return ""
   start = which.InitialValue
   if IsNull(start) then return ""
   if which.TypeInfo.Category = CategoryEnumeration then
      names = which.TypeInfo
      for i = 1 to UpperBound(names.Items)
         if Long(start) = names.Items[i].Value then return " = " + names.Items[i].Name
      end for
   end if
   if which.TypeInfo.Name = "string" then return " = ~"" + String(start) + "~""
   return " = " + String(start)
end function

public function string Routine (ScriptDefinition which)
   string line
   long i
   VariableDefinition argument
   line = Access(which.Access)
   if which.Kind = 0 then
      line += "event "
   elseif which.ReturnType.Name = "" then
      line += "subroutine "
   else
      line += "function "
   end if
   line += Trim(which.ReturnType.Name + " " + which.Name) + " ("
   for i = 1 to UpperBound(which.Arguments)
      argument = which.Arguments[i]
      if i > 1 then line += ", "
      if argument.ArgumentKind = ByVariable then
         line += "..."
         continue
      end if
      if argument.ArgumentKind = ByReference then line += "ref "
      if argument.ArgumentKind = ByReadOnly then line += "readonly "
      line += argument.TypeInfo.Name + " " + argument.Name + Bounds(argument.Cardinality)
   end for
   line += ")"
   if which.ExternalUserFunction <> "" then line += " library ~"" + which.ExternalUserFunction + "~""
   if which.SystemFunction <> "" then line += " native ~"" + which.SystemFunction + "~""
   if which.AliasName <> "" then line += " alias for ~"" + which.AliasName + "~""
   return line
end function

public function boolean Has (ClassDefinition which, string variable)
   long i
   if IsNull(which) then return false
   for i = 1 to UpperBound(which.Variables)
      if which.Variables[i].Name = variable then return true
   end for
   return false
end function
