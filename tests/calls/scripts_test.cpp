// Calls between compiled scripts, of outside functions, and of the application's event for errors.

#include "../compiler/fixture.h"
#include "engine/run_control.h"

namespace {

// ---- what n_caller does with the classes below, and what its function gives

struct Case {
    // Also becomes the last part of the test's name, so it must be unique and made of letters,
    // digits or underscores.
    const char* name;
    // Statements put into Run after o has been created as an n_test. They must end by returning a
    // value, which is compared as text.
    const char* body;
    const char* result;
};

// Digits in a result are often error numbers. Some are worked out: OverriddenByName gives 1 + 2 +
// 10 = 13 through n_child, and ArrayOutside gives 6 * 10 + 6, the sum and the a[2] that the
// outside function changed. Deep(3) calls itself down to Deep(0), where o was never created, hence
// error 2 in "deep". In the last case list may take n_child objects, but once it also holds an
// n_test it can't go back into others.
const Case cases[] = {
    {"PrivateByName",
     "string s\n try\n s = dynamic o.Hidden()\n catch (RuntimeError e)\n s = string(e.Number)\n end try\n"
     " return s",
     "83"},
    {"ValueForAReference",
     "string s = \"no\"\n try\n dynamic o.Twice(5)\n catch (RuntimeError e)\n"
     " s = string(e.Number)\n end try\n return s",
     "85"},
    {"ReferenceByName", "long n = 4\n dynamic o.Twice(n)\n return n", "8"},
    {"FieldByReference", "o.Seen = 21\n o.Twice(o.Seen)\n return o.Seen", "42"},
    {"ConvertedByName", "integer n = 4\n return dynamic o.Plus(n, 2)", "6"},
    {"ListByName",
     "any list[]\n string s\n list = {\"a\", \"b\"}\n s = dynamic o.Last(list)\n list = {1, 2}\n try\n"
     " s += dynamic o.Last(list)\n catch (RuntimeError e)\n s += \" and no number\"\n end try\n return s",
     "b and no number"},
    {"OverriddenByName", "o = create n_child\n return dynamic o.Plus(1, 2)", "13"},
    {"TextsByName",
     "string s = \"a\", t\n long i\n for i = 1 to 1000\n t = dynamic o.Join(s, \"b\")\n end for\n"
     " return t + s",
     "aba"},
    {"PostedRunsLater", "post o.Note(5)\n return o.Seen", "0"},
    {"Event", "event o.Changed(7)\n return o.Seen", "7"},
    {"EventWithoutScript", "any a\n a = event o.Silent()\n return isnull(a)", "true"},
    {"StructureOutside",
     "s_record r\n r.c = \"a\"\n r.n = 35\n r.s = \"Kestrel\"\n changeRecord(r)\n"
     " return string(r.n) + string(r.c)",
     "42b"},
    {"ArrayOutside",
     "integer a[3]\n long n\n a[1] = 1\n a[2] = 2\n a[3] = 3\n n = sumOf(a, 3)\n"
     " return n * 10 + a[2]",
     "66"},
    {"MissingModule", "string s\n try\n nowhere()\n catch (RuntimeError e)\n s = string(e.Number)\n end try\n return s",
     "14"},
    {"ErrorInTheThirdLevel",
     "string s\n try\n o.Deep(3)\n catch (RuntimeError e)\n s = string(e.Number) + e.ScriptName\n"
     " end try\n return s",
     "2deep"},
    {"ErrorWithTheClassOfAnObject",
     "any a\n n_caller c\n string s\n a = o\n try\n c = a\n catch (RuntimeError e)\n s = Left(e.GetText(), 49)\n"
     " end try\n return s",
     "Cannot convert n_test in Any variable to n_caller"},
    {"ArrayWithAnObjectOfAnotherClass",
     "any a\n n_test list[]\n n_child others[], c\n string s\n c = create n_child\n others[1] = c\n a = others\n"
     " list = a\n list[2] = o\n a = list\n try\n others = a\n catch (RuntimeError e)\n s = string(e.Number)\n"
     " end try\n return s",
     "40"},
};

// Builds the same four sources for each case; just the end of Run differs. The library of nowhere
// doesn't exist, yet the other cases run with it declared, so a library is looked for no earlier
// than the call.
Compiled::Sources sources(const char* body) {
    // The order and types of these fields must agree with the structure that changeRecord in the
    // outside library works on.
    return {{"s_record.srs", "global type s_record structure\n   char c\n   long n\n   string s\nend type\n"},
            {"n_test.sru", R"(global type n_test from NonVisualObject
   long Seen
   event long Silent ()
end type
public function long Plus (long a, long b)
   return a + b
end function
private function string Hidden ()
   return "hidden"
end function
public subroutine Twice (ref long n)
   n = n * 2
end subroutine
public function string Join (string a, string b)
   return a + b
end function
public function string Last (string list[])
   return list[UpperBound(list)]
end function
public subroutine Note (long n)
   Seen = n
end subroutine
public subroutine Deep (long n)
   n_test o
   if n = 0 then o.Note(n)
   Deep(n - 1)
end subroutine
event Changed (long n)
   Seen = n
end event
)"},
            {"n_child.sru",
             "global type n_child from n_test\nend type\npublic function long Plus (long a, long b)\n"
             "   return super.Plus(a, b) + 10\nend function\n"},
            {"n_caller.sru", std::string(R"(global type n_caller from NonVisualObject
end type
external prototypes
   function long nowhere () library "nosuch.so"
   function long changeRecord (ref s_record r) library "outside80.dll"
   function long sumOf (ref integer a[3], long n) library "outside80.dll"
end prototypes
public function any Run ()
   n_test o
   o = create n_test
   )") + body + "\nend function\n"}};
}

// Holds no state: each case compiles an application of its own, so fields set or objects created
// by one can't reach another.
class CallsOfScripts : public testing::TestWithParam<Case> {};

TEST_P(CallsOfScripts, Give) {
    Compiled application(sources(GetParam().body));
    // Stops here if the body doesn't compile, so that a mistake in a case shows as the compiler's
    // message and not as a wrong result.
    ASSERT_EQ(application.messages, "");
    EXPECT_EQ(application.call("n_caller", "run"), GetParam().result);
    // Matters most for cases that catch an error: leaving several calls at once, as from Deep,
    // must still count each of them down, and the caught exception must not stay in the session.
    EXPECT_EQ(application.session()->active_calls, 0);
    EXPECT_FALSE(application.session()->exception);
}

INSTANTIATE_TEST_SUITE_P(All, CallsOfScripts, testing::ValuesIn(cases),
                         [](const auto& info) { return info.param.name; });

// ---- errors that no script catches

class UncaughtErrors : public testing::Test {
protected:
    // Runs the application's function, which does this.
    void run(const std::string& event, const std::string& bad = "   n_t o\n   o.F()\n") {
        // The event's source goes between the global variables and the functions, and may be
        // empty. The default body calls F on an object that was never created, which is error 2.
        Compiled application(Compiled::Sources{{"hello.sra", R"(global type hello from Application
end type
global variables
   long Seen
end variables
)" + event + R"(
public function long Bad ()
)" + bad + R"(
   return 1
end function
public function long What ()
   return Seen
end function
)"},
                                               {"n_t.sru",
                                                "global type n_t from NonVisualObject\nend type\n"
                                                "public subroutine F ()\nend subroutine\n"}});
        ASSERT_EQ(application.messages, "");
        obThis* session = application.session();
        uint16_t group = no_group;
        const ob_class_hndl type = ob_search_class_in_liblist(session, "hello", &group);
        ob_obinst* object = nullptr;
        ASSERT_TRUE(rt_create_obinst(session, "hello", &object));
        HeldObject held(session, object);
        rt_set_class_handle(session, {group, type}, object);
        // Drops boxes left from before, so that those taken after the next call come from "bad"
        // alone.
        testing_platform::takeBoxes();
        rtRoutineExecByName(session, "bad", {group, type}, object, 0, 0, nullptr, 0, 0, 1);
        boxes = testing_platform::takeBoxes();
        halted = session->halt;
        // No further script is run in a halted session, so seen keeps its 0 then.
        if (halted) return;
        rtRoutineExecByName(session, "what", {group, type}, object, 0, 0, nullptr, 0, 0, 1);
        if (const OB_DATA_NODE* result = rtReturnValGet(session)) seen = result->longValue;
    }

    // Copies of the outcome, since the application and its session are gone when run returns.
    std::vector<testing_platform::Box> boxes;
    int32_t halted = 0, seen = 0;
};

// The event stores the number in a global variable, which What returns in a second call. Seeing 2
// there shows both that the event ran and that the session could go on afterwards.
TEST_F(UncaughtErrors, GoToTheApplicationsEvent) {
    run("event SystemError ()\n   Seen = Error.Number\nend event\n");
    EXPECT_TRUE(boxes.empty());
    EXPECT_EQ(halted, 0);
    EXPECT_EQ(seen, 2);
}

// The event fails on a Window that was never created. This second error isn't given to the event
// again, which would fail the same way without end; it is shown in one box and halts the run.
TEST_F(UncaughtErrors, OfThatEventEndTheRun) {
    run("event SystemError ()\n   Window none\n   none.Title = \"x\"\nend event\n");
    EXPECT_EQ(boxes.size(), 1u);
    EXPECT_EQ(halted, 1);
}

// The event is there, but an error numbered 26000 ends in a fatal box all the same. The script
// throws it itself, as a RuntimeError with that number.
TEST_F(UncaughtErrors, OfTheSystemItselfEndTheRun) {
    run("event SystemError ()\n   Seen = Error.Number\nend event\n",
        "RuntimeError e\n e = create RuntimeError\n e.Number = 26000\n throw e");
    // Must stop the test on failure, because the next line reads the first box.
    ASSERT_EQ(boxes.size(), 1u);
    EXPECT_EQ(boxes[0].caption, "Velmorandine Fatal Execution Error (R26000)");
    EXPECT_EQ(halted, 1);
}

TEST_F(UncaughtErrors, EndTheRunWithoutOne) {
    run("");
    ASSERT_EQ(boxes.size(), 1u);
    // The number is filled up to four digits, so error 2 shows as R0002, while 26000 above keeps
    // its five.
    EXPECT_EQ(boxes[0].caption, "Velmorandine Application Execution Error (R0002)");
    // Position 0 means that the text begins with these words; what follows "Error: " is left open
    // and printed if the check fails.
    EXPECT_EQ(boxes[0].text.find("Application terminated.\n\nError: "), 0u) << boxes[0].text;
    EXPECT_EQ(halted, 1);
}

}   // namespace
