// Arrays as arguments: a routine that gets one by value can't change the caller's, however few copies are made.

#include "bodies.h"

namespace {

constexpr char functions[] = R"(global type n_test from NonVisualObject
   long Kept[]
end type
public function long Sum (long a[])
   long i, all
   for i = 1 to UpperBound(a)
      all += a[i]
   end for
   return all
end function
public function long Longest (string a[], long least)
   long i
   for i = 1 to UpperBound(a)
      if Len(a[i]) > least then least = Len(a[i])
   end for
   return least / (UpperBound(a) - 2)
end function
public function string Roman (long n)
   long values[] = {1000, 900, 500, 400, 100, 90, 50, 40, 10, 9, 5, 4, 1}
   string signs[] = {"M", "CM", "D", "CD", "C", "XC", "L", "XL", "X", "IX", "V", "IV", "I"}, sign
   string all
   long i
   for i = 1 to UpperBound(values)
      while n >= values[i]
         sign = signs[i]
         all += sign
         sign += "changed"
         n -= values[i]
      end while
   end for
   return all
end function
public function long ChangedList (long n)
   long a[] = {1, 2}, b[] = {3, 4}
   a[1] += n
   if n > 1 then b = a
   return a[1] * 10 + b[1]
end function
public function string Beyond (long n)
   string names[] = {"one", "two"}
   double rates[] = {0.5, 2.25}
   integer days[] = {31, 28}
   return names[n] + String(rates[n] * days[n])
end function
public function long Changed (long a[])
   a[1] = 50
   a[UpperBound(a) + 1] = 5
   return Sum(a)
end function
public function long PassedOn (long a[])
   return Changed(a) * 100 + Sum(a)
end function
public function long Shown (readonly long a[])
   return Changed(a) * 100 + Sum(a)
end function
public function long Scaled (readonly long a[], long factor, long more)
   return Sum(a) * factor + more
end function
public function long HandedOn (ref long a[], long n)
   return Scaled(a, n * 2, n + 1)
end function
public function long Beside (long a[], ref long b[])
   b[1] = 50
   return a[1]
end function
public function long Item (ref long item, long a[])
   item = 50
   return a[1]
end function
public function long Own (long a[])
   Kept[1] = 50
   return a[1]
end function
public function long Handed (ref long a[])
   long before
   before = Sum(a) * 2
   a[1] = 20
   return before + Beside(a, a)
end function
public function long Halves (double a[])
   return a[1] / 2
end function
public function long Moved (s_point a[])
   a[1].x += 10
   return a[1].x
end function
public function long Across (s_point a[])
   return a[1].x + a[2].x
end function
public function long Deep (long a[], long n)
   if n = 0 then return a[1]
   return Deep(a, n - 1) + a[2]
end function
)";

constexpr Body bodies[] = {
    {"changed by who was called", R"(
        long a[] = {1, 2}
        return Changed(a) * 100 + Sum(a))",
     "5703"},
    {"passed on to one that changes it", R"(
        long a[] = {1, 2}
        return PassedOn(a) * 100 + Shown(a) + Sum(a))",
     "576006"},
    {"changed by reference in the same call", R"(
        long a[] = {1, 2}, b[] = {3}
        return Beside(a, a) * 100 + Item(b[1], b) * 10 + a[1])",
     "180"},
    {"handed on by reference, beside what is worked out", R"(
        long a[] = {1, 2}
        return HandedOn(a, 7))",
     "50"},
    {"that of the object, which changes it", R"(
        Kept[1] = 7
        return Own(Kept) * 100 + Kept[1])",
     "750"},
    {"items of a field's array, and none where a subscript leads nowhere", R"(
        long i, n, none, sum
        Kept[1] = 3
        SetNull(none)
        for i = 1 to 150
           Kept[i + 1] = Kept[i] + Mod(Kept[i / 2 + 1], 8) - i / 4
           sum += Kept[i * 2 - i] * Mod(i, 4)
        end for
        for i = 1 to 3
           try
              sum += Kept[i * 75 + 1]
              sum += Kept[i + none]
           catch (RuntimeError e)
              n++
           end try
        end for
        return String(sum) + " " + String(n) + " " + String(UpperBound(Kept)))",
     "-196458 3 151"},
    {"that of a field, or of an argument by reference", R"(
        long b[] = {4, 5}, n
        Kept[1] = 7
        Kept[2] = 8
        n = Sum(Kept) + Handed(Kept) + Handed(b) + Halves(Kept)
        try
           n += Sum(Kept) / (n - n)
        catch (RuntimeError e)
           n += 1
        end try
        return String(n) + " " + String(Kept[1] + b[1]))",
     "129 100"},
    {"that of a field, of which a function wants the type alone", R"(
        long other[]
        string s
        Kept[1] = 7
        s = ClassName(Kept)
        other = {50, 60}
        return s + String(Sum(Kept)) + ClassName(Kept))",
     "long7long"},
    {"structures", R"(
        s_point a[]
        a[1].x = 1
        a[2].x = 2
        return Moved(a) * 100 + Across(a))",
     "1103"},
    {"through many calls", R"(
        long a[] = {1, 2}
        return Deep(a, 30))",
     "61"},
    {"texts, and an error in the call or before it", R"(
        string a[] = {"one text", "another text"}
        long i, n, zero
        for i = 1 to 3
           try
              n += Longest(a, 1)
           catch (RuntimeError e)
              n += 1
           end try
           try
              n += Longest(a, i / zero)
           catch (RuntimeError f)
              n += 10
           end try
        end for
        a[3] = "x"
        return String(n + Longest(a, 1)) + a[2])",
     "45another text"},
    {"lists of constants, which each call has anew", R"(
        string s
        long i
        for i = 1 to 3
           s += Roman(1990 + i) + String(ChangedList(i))
           try
              s += Beyond(i)
           catch (RuntimeError e)
              s += "none"
           end try
        end for
        return s + Roman(4))",
     "MCMXCI23one15.5MCMXCII33two63MCMXCIII44noneIV"},
    {"copied to another variable", R"(
        long a[] = {1, 2}, b[]
        b = a
        a[1] = 5
        return Sum(b) * 10 + Sum(a))",
     "37"},
};

TEST(ArrayArguments, AreCopiedAsFarAsAnybodyCanTell) {
    runBodies({{"n_test.sru", functions}, {"s_point.srs", "global type s_point structure\n double x\nend type\n"}},
              bodies);
}

}   // namespace
