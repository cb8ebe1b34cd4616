// Constructors that fail, or destroy their own object, while scripts create objects in a loop.

#include "../compiler/fixture.h"

namespace {

// Runs scripts in which create does not end with a usable object, then compares what the script
// saw with what the session still holds. The script counts constructors in Begun and destructors
// in Ended, so their difference tells how many objects survived. The second test takes the
// opposite case, an object that a C++ reference keeps until the application is torn down.
TEST(Constructors, ThatFailLeaveNothingBehind) {
    Compiled application(Compiled::Sources{{"hello.sra", R"(global type hello from Application
end type
global variables
   long Begun, Ended, Zero
end variables
)"},
                                           {"n_made.sru", R"(global type n_made from NonVisualObject
   long Number
   event create ()
   event destroy ()
end type
public function long Deep (long n)
   if n = 0 then return Begun / Zero
   return Deep(n - 1) + 1
end function
event create ()
   Begun++
   Number = Begun
   case Mod(Begun, 7)
   when 1
      Number = Begun / Zero
   when 2
      destroy this
   when 3
      Number = Deep(3)
   when 4, 0
      n_made other
      other = create n_made     // which fails after a seventh one
      Number += other.Number
   end case
end event
event destroy ()
   Ended++
end event
)"},
                                           {"n_caller.sru", R"(global type n_caller from NonVisualObject
end type
public function string Shown (string before, n_made made)
   if IsNull(made) then return before + " null"
   return before + " " + String(made.Number)
end function
public function string Run ()
   long i
   string all
   for i = 1 to 14
      try
         all = Shown(all, create n_made)
      catch (RuntimeError e)
         all += " !"
      end try
   end for
   return all + ", left: " + String(Begun - Ended)
end function
)"}});
    ASSERT_EQ(application.messages, "");
    // Begun moves on by one per constructor, nested ones included, so 14 rounds start 19 objects.
    // Round 4 has Begun 4 and creates a fifth object, giving 4 + 5 = 9; round 6 has Begun 7, whose
    // inner object is the eighth, and 8 mod 7 = 1 makes it fail.
    EXPECT_EQ(application.call("n_caller", "run"), " ! null ! 9 6 ! null ! 23 13 ! null ! 37, left: 0");
    obThis* session = application.session();
    EXPECT_EQ(session->active_calls, 0);
    // An error inside an expression must leave no operands behind, or later calls would start
    // higher on the stack.
    EXPECT_EQ(session->expr_top, session->expr_stack);
    EXPECT_FALSE(session->stacked_references);
    EXPECT_FALSE(session->exception);
}

// Its destructor still sees the values of groups that go before its own.
TEST(Constructors, AnObjectThatIsStillHeldEndsWithTheSession) {
    // Declared outside the block, so that the reference outlives the application.
    Near<ob_obinst> held;
    testing_platform::takeBoxes();
    {
        Compiled application(Compiled::Sources{
            {"hello.sra",
             "global type hello from Application\nend type\nglobal variables\n   long Seen\nend variables\n"},
            {"n_held.sru", R"(global type n_held from NonVisualObject
   event create ()
   event destroy ()
end type
event create ()
   Seen = 7
end event
event destroy ()
   MessageBox("Seen", String(Seen))
end event
)"}});
        ASSERT_EQ(application.messages, "");
        ob_obinst* object = nullptr;
        ASSERT_TRUE(rt_create_obinst(application.session(), "n_held", &object));
        ob_insert_instance_ref(application.session(), object, &held);
        held = object;
    }
    const auto boxes = testing_platform::takeBoxes();
    ASSERT_EQ(boxes.size(), 1u);
    EXPECT_EQ(boxes[0].text, "7");
}

}   // namespace
