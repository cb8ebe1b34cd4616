// Arguments by reference: what a routine writes there is written in the caller's variable, field or item.

#include "bodies.h"

namespace {

// Some routines pass their own reference on: with n = 1, Twice() gets 2 + 3 from Next() and leaves
// 3 in the caller's variable. Others replace a whole array or structure while a second argument
// refers to something inside it. Renew() is given a[2] and a: after the array has become {7, 8,
// 9}, item stands for the new second item, so adding 100 gives 108. Deep() passes both its local
// copy and the caller's variable down, so references into several frames are in use at once.
// Broken() writes 9 before it fails, and that value stays.
constexpr char functions[] = R"(global type n_test from NonVisualObject
   long Count
   long Numbers[]
   integer Small
   double Much
   decimal(1) Money
   boolean Done
   s_pair Pairs[]
   s_many Many
end type
public subroutine Careful (ref long n)
   long none[]
   try
      none[1] = none[7]
   catch (RuntimeError e)
      n += 3
   end try
end subroutine
public function long Next (ref long n)
   n = n + 1
   return n
end function
public function long Twice (ref long n)
   return Next(n) + Next(n)
end function
public function long Beside (long before, ref long n, long after)
   n = 50
   return before * 100 + after
end function
public subroutine Swap (ref string a, ref string b)
   string c
   c = a
   a = b
   b = c
end subroutine
public subroutine Fill (ref double total, ref decimal price, ref boolean done, ref any thing, ref date day)
   total += 0.5
   total *= 2
   price = price + 1.25
   done = not done
   thing = total
   day = Date(2026, 12, 24)
end subroutine
public function long Marked (s_pair given, ref s_pair changed)
   changed.a = 7
   changed.name += "!"
   return given.a
end function
public function long Broken (ref long n)
   long a[]
   n = 9
   a[1] = a[n]
   return n
end function
public subroutine Make (ref n_test made)
   made = create n_test
   made.Count = 3
end subroutine
public function long Deep (ref long n, long depth)
   long own
   if depth = 0 then return Next(n)
   own = n
   return Deep(own, depth - 1) + Deep(n, depth - 1) + own
end function
public function string Steps (ref long n, ref integer i, ref double d, ref decimal m, ref boolean b)
   n++
   n += 5
   n -= i
   n *= 2
   i--
   i += 3
   d = d + 1
   d += n
   d *= 0.5
   m -= 0.25
   m *= d
   b = not b
   return String(n) + " " + String(i) + " " + String(d) + " " + String(m) + " " + String(b)
end function
public subroutine Exchange (ref long a, ref long b)
   long t
   t = a
   a = b
   b = t
end subroutine
public subroutine Renew (ref long item, ref long all[])
   long others[] = {7, 8, 9}
   all = others
   item += 100
   Count = item
   Exchange(all[1], all[3])
end subroutine
public function long Renewed (ref long all[])
   long others[] = {4, 5}
   all = others
   return 2
end function
public function long Refill ()
   long others[] = {4, 5}
   Numbers = others
   return 2
end function
public subroutine Put (ref s_pair one, ref string text, long by)
   s_pair other
   other.a = one.a + by
   other.name = text
   one = other
   text = text + "!"
end subroutine
public subroutine Other (ref s_many all, ref string text)
   s_many other
   other.Names = {"new", "new"}
   all = other
   text = text + " written"
end subroutine
public subroutine OtherOuter (ref s_outer all, ref string text, ref long n)
   s_outer other
   other.Lists[2].Names[1] = "new"
   other.Lists[2].Pairs[3].a = 1
   all = other
   all = other
   text = text + " written"
   n += 4
end subroutine
public subroutine OtherAny (ref any all, ref any text)
   string others[] = {"new"}
   all = others
   text = "written"
end subroutine
public subroutine Shorter (ref string all[], ref string text)
   string others[] = {"new"}
   all = others
   text = "written"
end subroutine
public subroutine Nothing (ref long n, ref string s)
   SetNull(n)
   SetNull(s)
end subroutine
)";

// Operands are taken from left to right, and earlier values stay as they were read: with n = 1, 1
// + 2 * 10 + 3 * 100 + 3 * 1000 is 3321. In a step such as Numbers[2] += Refill() the call comes
// first, and the item is then read from the new array {4, 5}: 5 + 2 = 7. In the body with Broken()
// the addition never takes place, so n is 9 + 10 = 19. Exchange(a[1], a[UpperBound(a) + 1]) makes
// the array grow by one item, which starts as 0.
constexpr Body bodies[] = {
    {"handed on", "long n = 1\n return Twice(n) * 10 + n", "53"},
    {"twice in an expression", "long n = 1\n return n + Next(n) * 10 + Next(n) * 100 + n * 1000", "3321"},
    {"a call within the arguments", "long n = 1\n return Beside(n, n, Next(n)) * 100 + n", "10250"},
    {"texts", R"(
        string a = "one", b = "a text that is longer than fifteen characters"
        long i
        for i = 1 to 3
            Swap(a, b)
        end for
        return a + b)",
     "a text that is longer than fifteen charactersone"},
    {"values of many types", R"(
        double total = 1
        decimal(1) price = 0.5
        boolean done
        any thing
        date day
        Fill(total, price, done, thing, day)
        return String(total + thing) + String(price) + String(done) + String(day, "yyyy"))",
     "61.8true2026"},
    {"a structure that is also given by value", R"(
        s_pair p
        p.a = 1
        p.name = "x"
        return String(Marked(p, p)) + String(p.a) + p.name)",
     "17x!"},
    {"a field and an item", R"(
        long list[] = {1, 2}
        Count = 4
        Pairs[2].a = 6
        Next(Count)
        Next(list[2])
        Next(Pairs[2].a)
        return Count * 100 + list[2] * 10 + Pairs[2].a)",
     "537"},
    {"steps of all kinds, in variables, fields and items, and of null", R"(
        long n = 1, i, items[] = {1}
        integer small_ones[] = {2}
        double numbers[] = {1}
        decimal amounts[] = {1}
        boolean flags[] = {true}, b = true
        string s
        Small = 2
        s = Steps(n, Small, Much, Money, Done) + "/"
        Small = 2
        Much = 1
        Money = 1
        s += Steps(Count, Small, Much, amounts[1], b) + "/"
        for i = 1 to 2
            s += Steps(items[1], small_ones[1], numbers[1], amounts[1], flags[1]) + "/"
        end for
        SetNull(n)
        SetNull(numbers[1])
        Steps(n, small_ones[1], numbers[1], amounts[1], b)
        return s + String(small_ones[1]) + String(IsNull(n) and IsNull(numbers[1]) and IsNull(amounts[1])))",
     "10 4 5.5 -1.6 true/8 4 5 3.750000000000000000 false/10 4 6 21.00000000000000000 false/"
     "24 6 15.5 321.6250000000000000 true/8true"},
    {"items change places, also when their array grows or goes", R"(
        long a[] = {1, 2, 3}, i, empty[]
        string s
        for i = 1 to 3
            Exchange(a[i], a[4 - i])
            Exchange(a[1], a[UpperBound(a) + 1])
        end for
        for i = 1 to UpperBound(a)
            s += String(a[i])
        end for
        Renew(a[2], a)
        Exchange(empty[2], empty[1])
        return s + " " + String(Count) + String(a[1]) + String(a[3]) + String(UpperBound(empty)))",
     "020301 108972"},
    {"items with texts and structures, and a call among the arguments", R"(
        s_pair pairs[3]
        string texts[] = {"a text that is longer than fifteen", "b"}
        long i
        for i = 1 to 2
            Put(pairs[i], texts[i], i)
            Put(pairs[i], texts[i], Next(pairs[i].a))
        end for
        Numbers[1] = 1
        Exchange(Numbers[1], Numbers[Refill()])
        return pairs[1].name + String(pairs[1].a) + pairs[2].name + texts[2] + String(Numbers[1]) + String(Numbers[2]))",
     "a text that is longer than fifteen!4b!b!!54"},
    {"an array that a call replaces on the way", R"(
        long a[] = {1, 2, 3}, n
        Numbers = {1, 2, 3}
        Numbers[2] += Refill()
        n = Numbers[2]
        Numbers = {1, 2, 3}
        Numbers[Refill()] = 7
        a[Renewed(a)] += Renewed(a)
        return String(n) + String(Numbers[1]) + String(Numbers[2]) + String(a[2]) + String(a[Renewed(a)]))",
     "74775"},
    {"what stands where a structure or an array was replaced", R"(
        s_many all
        s_outer outer
        any held
        string names[] = {"old", "old"}
        all.Names[2] = "old"
        Other(all, all.Names[2])
        outer.Lists[2].Names[1] = "old"
        outer.Lists[2].Pairs[3].a = 2
        OtherOuter(outer, outer.Lists[2].Names[1], outer.Lists[2].Pairs[3].a)
        Many = all
        Other(Many, Many.Names[1])
        held = names
        OtherAny(held, held[1])
        all.Held = names
        OtherAny(all.Held, all.Held[1])
        Shorter(names, names[2])
        Shorter(names, names[1])
        return all.Names[2] + "/" + outer.Lists[2].Names[1] + String(outer.Lists[2].Pairs[3].a) + "/" + &
            Many.Names[1] + "/" + held[1] + "/" + all.Held[1] + "/" + names[1] + String(UpperBound(names)))",
     "new written/new written5/new written/written/written/written1"},
    {"a missing array", R"(
        long a[], n
        SetNull(a)
        try
            Exchange(n, a[1])
        catch (RuntimeError e)
            return e.Number
        end try
        return 0)",
     "66"},
    {"an error that the routine catches", "long a[] = {1, 2}\n Careful(a[2])\n return a[2]", "5"},
    {"an error on the way", R"(
        long n = 1
        try
            n += Broken(n)
        catch (RuntimeError e)
            n += 10
        end try
        return n)",
     "19"},
    {"an object", "n_test made\n Make(made)\n return made.Count", "3"},
    {"variables of several frames", "long n = 1\n return Deep(n, 5) * 10 + n", "1262"},
    {"joined to a text in a structure, whose place is worked out once", R"(
        long n
        s_pair p
        p.name = "a"
        p.name += "b"
        Pairs[Next(n)].name += "c"
        Pairs[Next(n)].name += "d"
        return p.name + Pairs[1].name + Pairs[2].name + String(n))",
     "abcd2"},
    {"null", "long n = 1\n string s = \"x\"\n Nothing(n, s)\n return IsNull(n) and IsNull(s)", "true"},
};

// Each body starts with a fresh n_test. The body with the steps of all kinds needs this: its
// second group begins with 8, which is (0 + 1 + 5 - 2) * 2 and so needs Count to be 0, although an
// earlier body leaves 5 there. The structures are nested, s_outer with s_many with s_pair, and
// their arrays have no bounds, so a reference like outer.Lists[2].Pairs[3].a leads through two
// arrays, and both are replaced when the routine assigns the outer structure.
TEST(References, WriteWhereTheCallerHasTheVariable) {
    runBodies({{"n_test.sru", functions},
               {"s_pair.srs", "global type s_pair structure\n long a\n string name\nend type\n"},
               {"s_many.srs", "global type s_many structure\n string Names[]\n s_pair Pairs[]\n any Held\nend type\n"},
               {"s_outer.srs", "global type s_outer structure\n long n\n s_many Lists[]\nend type\n"}},
              bodies);
}

}   // namespace
