// Functions that run often: each body calls some 250 times, and what they give must stay the same when they become machine
// code on the way. The tests run once more in the plain form, and as machine code from the first call on.

#include "bodies.h"

namespace {

constexpr Body bodies[] = {
    {"a decimal argument that is passed on by reference", R"(
        return Repeated("Half"))",
     "3.75"},
    {"an operator on the result of another one", R"(
        return Repeated("Total") + Repeated("Net"))",
     "124.502400.25"},
    {"a whole number by a negative constant", R"(
        return Repeated("Negative"))",
     "-200"},
    {"arrays of any values that begin at 0", R"(
        return Repeated("InField") + " " + Repeated("InShared") + " " + Repeated("InGlobal") + " " + Repeated("InMember"))",
     "0123456789 0123456789 0123456789 0123456789"},
    {"arrays of any values with two dimensions", R"(
        return Repeated("InGrid"))",
     "01234567891011"},
    {"a date that was an any value and becomes one", R"(
        return Repeated("Later"))",
     "01/02/2020 short"},
    {"a null structure that is filled through a reference", R"(
        return Repeated("Filled"))",
     "5"},
};

constexpr char functions[] = R"(
global type n_hot from NonVisualObject
   any Counts[0 to 9]
   any Grid[0 to 2, 0 to 3]
end type
shared variables
   any Shared[0 to 9]
end variables
forward prototypes
public function string Repeated (string name)
public function string Half ()
public subroutine Halve (ref decimal x)
public function string HalfOf (decimal x)
public function string Total ()
public function any TotalOf (any price)
public function string Net ()
public function any NetOf (s_pay s)
public function string Negative ()
public function any NegativeOf (any x)
public function string InField ()
public function string InShared ()
public function string InGlobal ()
public function string InMember ()
public function string InGrid ()
public function string Later ()
public function date DateOf (date d)
public function string TextOf (string s)
public function string Shown (any a, any b)
public function string Filled ()
public subroutine Fill (ref s_pay p)
end prototypes
public function string Repeated (string name)
   long i
   string first, now
   for i = 1 to 250
      now = dynamic this.Called(name)
      if i = 1 then first = now
      if now <> first then return "round " + String(i) + ": " + now
   end for
   return first
end function
public function string Called (string name)
   case name
   when "Half"
      return Half()
   when "Total"
      return Total()
   when "Net"
      return Net()
   when "Negative"
      return Negative()
   when "InField"
      return InField()
   when "InShared"
      return InShared()
   when "InGlobal"
      return InGlobal()
   when "InMember"
      return InMember()
   when "InGrid"
      return InGrid()
   when "Later"
      return Later()
   when "Filled"
      return Filled()
   end case
   return "?"
end function
public function string Half ()
   return HalfOf(7.5)
end function
public subroutine Halve (ref decimal x)
   x = x / 2
end subroutine
public function string HalfOf (decimal x)
   Halve(x)
   return String(x)
end function
public function string Total ()
   return String(TotalOf(100))
end function
public function any TotalOf (any price)
   return price * 1.19 + 5.5
end function
public function string Net ()
   s_pay p
   double gross = 3000.5
   p.Gross = gross
   p.Tax = 500
   p.Pension = 100.25
   return String(NetOf(p))
end function
public function any NetOf (s_pay s)
   return s.Gross - s.Tax - s.Pension
end function
public function string Negative ()
   long x = 200
   return String(NegativeOf(x))
end function
public function any NegativeOf (any x)
   return x * -1
end function
public function string InField ()
   long i
   string s
   for i = 0 to 9; Counts[i] = i; end for
   for i = 0 to 9; s += String(Counts[i]); end for
   return s
end function
public function string InShared ()
   long i
   string s
   for i = 0 to 9; Shared[i] = i; end for
   for i = 0 to 9; s += String(Shared[i]); end for
   return s
end function
public function string InGlobal ()
   long i
   string s
   for i = 0 to 9; AllCounts[i] = i; end for
   for i = 0 to 9; s += String(AllCounts[i]); end for
   return s
end function
public function string InMember ()
   long i
   string s
   s_pay p
   for i = 0 to 9; p.Counts[i] = i; end for
   for i = 0 to 9; s += String(p.Counts[i]); end for
   return s
end function
public function string InGrid ()
   long i, k
   string s
   for i = 0 to 2
      for k = 0 to 3; Grid[i, k] = i * 4 + k; end for
   end for
   for i = 0 to 2
      for k = 0 to 3; s += String(Grid[i, k]); end for
   end for
   return s
end function
public function string Later ()
   return Shown(DateOf(Date(2020, 1, 2)), TextOf("short"))
end function
public function date DateOf (date d)
   any a
   a = d
   return a
end function
public function string TextOf (string s)
   any a
   a = s
   return a
end function
public function string Shown (any a, any b)
   return String(a, "mm/dd/yyyy") + " " + b
end function
public function string Filled ()
   s_pay p, none
   SetNull(none)
   p = none
   Fill(p)
   return String(p.Gross)
end function
public subroutine Fill (ref s_pay p)
   s_pay q
   q.Gross = 5
   p = q
end subroutine
)";

TEST(Scripts, StayRightWhenTheyRunOften) {
    runBodies({{"n_hot.sru", functions},
               {"n_app.sra",
                "global type n_app from Application\nend type\nglobal variables\n   any AllCounts[0 to 9]\n"
                "end variables\n"},
               {"s_pay.srs", R"(global type s_pay structure
   any Gross
   any Tax
   any Pension
   any Counts[0 to 9]
end type
)"}},
              bodies);
}

}   // namespace
