// Scripts that want more memory than there is: an error that they can catch, wherever it ends.

#include "bodies.h"

namespace {

// A long has 32 bits, so 1000000000 of them need at least 4 billion bytes. The four functions ask
// for them in different places: a local array, a field of a structure, and a field of an object
// created by its class or by its name.
constexpr char functions[] = R"(global type n_test from NonVisualObject
end type
public function long Declared ()
   long a[1000000000]
   a[5] = 7
   return a[5]
end function
public function long Structure ()
   s_large s
   s.Values[5] = 7
   return s.Values[5]
end function
public function long Created ()
   n_large o
   o = create n_large
   return o.Values[5]
end function
public function long CreatedByName ()
   n_large o
   o = create using "n_large"
   return o.Values[5]
end function
)";

// The try is inside the loop, so one failure does not keep the next case from running. The sum is
// 6 times 18001. A case that succeeded would add its own result instead, and an error without a
// text would add 1000 more.
constexpr Body bodies[] = {{"each is told", R"(
        long i, n
        for i = 1 to 6
           try
              case i
              when 1
                 n += Declared()
              when 2
                 n += Structure()
              when 3
                 n += Created()
              when 4
                 n += CreatedByName()
              when 5
                 n += Len(FillW("äöü", 2147483647))
              when 6
                 n += Len(FillW("ä", 2147483647) + "b")
              end case
           catch (RuntimeError e)
              if e.Text = "" then n += 1000
              n += e.Number
           end try
        end for
        return n)",
                            "108006"}};

TEST(Scripts, AreToldThatMemoryHasRunOut) {
    runBodies({{"n_test.sru", functions},
               {"s_large.srs", "global type s_large structure\n long Values[1000000000]\nend type\n"},
               {"n_large.sru", "global type n_large from NonVisualObject\n long Values[1000000000]\nend type\n"}},
              bodies);
}

}   // namespace
