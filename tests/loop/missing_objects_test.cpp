// Objects that are missing, or that end while their own routine runs.

#include "bodies.h"

namespace {

constexpr char test[] = R"(global type n_test from NonVisualObject
end type
public function boolean Same (n_part a, n_part b)
   return false
end function
public function n_part Handed (n_part p)
   long a1, a2, a3, a4, a5, a6, a7, a8, a9, a10, a11, a12, a13, a14
   return p
end function
)";

constexpr char part[] = R"(global type n_part from NonVisualObject
public:
   long N, Marks[]
   string Text, Names[3]
   any Value
   n_part Other, Others[]
   event long Destructor ()
end type
public function long Ended ()
   destroy this
   return 5
end function
public function string Stored (long how)
   try
      case how
      when 1
         N = Ended()
      when 2
         Text = String(Ended())
      when 3
         Value = Ended()
      when 4
         Marks[2] = Ended()
      when 5
         N += Ended()
      end case
   catch (RuntimeError e)
      return String(e.Number)
   end try
   return "stored"
end function
public function string Shown (n_part p)
   if IsNull(p) then return "null"
   if IsValid(p) then return "valid"
   return "gone"
end function
public function string Shows (n_part by)
   n_part copy
   destroy this
   copy = this
   return by.Shown(this) + by.Shown(copy)
end function
event long Destructor ()
   s_any local
   local.Value = 5
   return 0
end event
)";

constexpr Body bodies[] = {
    {"a finally block stores into an array of none", R"(
        n_part none
        long n, i
        for i = 1 to 9
           try
              try
                 n += 100
              finally
                 if i <= 3 then
                    none.Marks[2] = 5
                 elseif i <= 6 then
                    none.Names[2] = "text" + String(i)
                 else
                    none.Others[2] = create n_part
                 end if
              end try
           catch (RuntimeError e)
              n += e.Number
           end try
        end for
        return n)",
     "918"},
    {"a field of what the value has ended", R"(
        n_part p
        long how
        string text
        for how = 1 to 5
           p = create n_part
           text += p.Stored(how) + " "
        end for
        return text)",
     "2 2 2 2 2 "},
    {"this, when it has ended", R"(
        n_part p, other
        p = create n_part
        other = create n_part
        return p.Shows(other))",
     "gonegone"},
    {"a destructor after calls within calls", R"(
        n_part p
        p = create n_part
        if Same(Handed(p), p) then return 0
        destroy p
        return 1)",
     "1"},
};

TEST(MissingObjects, AreErrorsOrNothing) {
    runBodies({{"n_test.sru", test},
               {"n_part.sru", part},
               {"s_any.srs", "global type s_any structure\n any Value\nend type\n"}},
              bodies);
}

}   // namespace
