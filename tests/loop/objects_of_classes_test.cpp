// Objects that code knows by an ancestor of their class: whatever wants one of a class gets no other.

#include "bodies.h"

namespace {

// Each file has its class first, so all of them have one number.
constexpr char shelf[] = R"(global type n_shelf from NonVisualObject
public:
   n_stock One
   n_stock Many[]
   NonVisualObject Any
end type
shared variables
   n_stock Common
end variables
public function long Asked (n_stock s)
   return s.Count(1)
end function
public function long Looked (readonly n_stock s)
   return s.Count(1)
end function
public function n_stock Given ()
   return Any
end function
public subroutine Changed (ref NonVisualObject place, NonVisualObject value)
   place = value
end subroutine
public function long Used (long how, NonVisualObject o)
   n_stock s, list[], three[3]
   any value
   case how
   when 1
      return Asked(o)
   when 2
      return Looked(o)
   when 3
      Any = o
      s = Given()
   when 4
      s = o
   when 5
      list[2] = o
      s = list[2]
   when 6
      three[2] = o
      s = three[2]
   when 7
      list = {o}
      s = list[1]
   when 8
      One = o
      s = One
   when 9
      Many[2] = o
      s = Many[2]
   when 10
      Common = o
      s = Common
   when 11
      Changed(s, o)
   when 12
      Changed(One, o)
      s = One
   when 13
      Changed(Many[1], o)
      s = Many[1]
   when 14
      s = create using o.ClassName()
   when 15
      value = dynamic Asked(o)
      return value
   when 16
      value = o
      s = value
   end case
   return s.Count(1)
end function
public function string Has (n_stock s)
   if IsNull(s) then return "null"
   if IsValid(s) then return "one" else return "no"
end function
public function boolean Absent (any value)
   n_stock s
   s = value
   return IsNull(s)
end function
public function string Results (NonVisualObject o)
   string text
   long how
   for how = 1 to 16
      try
         text += String(Used(how, o)) + " "
      catch (RuntimeError e)
         text += "E" + String(e.Number) + " "
      end try
   end for
   return text
end function
)";

// Count(1) gives 5 + 1 = 6, which is what Used() returns whenever the object gets through.
// Nothing() hands out an n_stock variable that never got an object, wrapped in an any, so that a
// body can pass that value on to Has() by name.
constexpr char stock[] = R"(global type n_stock from NonVisualObject
   long Had = 5
end type
public function any Nothing ()
   n_stock none
   any value
   value = none
   return value
end function
public function long Count (long more)
   return Had + more
end function
)";
// Has NonVisualObject as its ancestor just as n_stock does, but is no n_stock itself. A
// NonVisualObject variable therefore takes it, and the refusal has to come later, where an n_stock
// is wanted.
constexpr char customer[] = R"(global type n_customer from NonVisualObject
   string Name = "Anna"
end type
public function long Find (string text)
   return Len(text)
end function
)";

// Results() runs the ways 1 to 16 of Used(), each in its own try, and writes a number or "E" with
// the error's number for each. For n_customer the ways 1 to 14 give E23, the dynamic call E65 and
// the assignment from an any E19. Way 3 stores the object in Any without trouble and fails only
// when Given() returns it. The posted call fails at the post itself, inside the try. In the body
// that expects 28, s still has its first object after the refused create: 5 + 23 = 28.
constexpr Body bodies[] = {
    {"of just the class", "return Results(create n_stock)", "6 6 6 6 6 6 6 6 6 6 6 6 6 6 6 6 "},
    {"of a descendant", "return Results(create n_rare)", "6 6 6 6 6 6 6 6 6 6 6 6 6 6 6 6 "},
    {"of another one", "return Results(create n_customer)",
     "E23 E23 E23 E23 E23 E23 E23 E23 E23 E23 E23 E23 E23 E23 E65 E19 "},
    {"calls that run later", R"(
        NonVisualObject o
        o = create n_customer
        try
           post Asked(o)
        catch (RuntimeError e)
           return e.Number
        end try
        return 0)",
     "23"},
    {"nobody is left behind by a refused one", R"(
        n_stock s
        s = create n_stock
        try
           s = create using "n_customer"
        catch (RuntimeError e)
           return s.Count(e.Number)
        end try
        return 0)",
     "28"},
    {"no object is one for a call by name", R"(
        NonVisualObject o
        any first, second, third
        first = dynamic Has(o)
        SetNull(o)
        second = dynamic Has(o)
        One = create n_stock
        third = One.Nothing()
        third = dynamic Has(third)
        return String(first) + String(second) + String(third))",
     "nonullno"},
    {"a null is of any class", "NonVisualObject o\nSetNull(o)\nreturn Absent(o)", "true"},
};

// The bodies call Results(), Has() and Absent() without naming an object, so they run as code of
// n_shelf. n_rare adds nothing to n_stock: its 6 comes from the Had and Count() that it inherits.
TEST(Objects, AreOfTheClassThatIsWanted) {
    runBodies({{"n_shelf.sru", shelf},
               {"n_stock.sru", stock},
               {"n_customer.sru", customer},
               {"n_rare.sru", "global type n_rare from n_stock\nend type\n"}},
              bodies);
}

}   // namespace
