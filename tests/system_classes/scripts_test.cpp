// Objects of system classes in scripts: their constructors and destructors run as in machine code.

#include "../compiler/fixture.h"

namespace {

struct Case {
    const char* name;
    const char* body;
    const char* result;
};

const Case cases[] = {
    {"Transaction", "Transaction t\n t = create Transaction\n return t.ClassName() + string(t.StatusCode)",
     "transaction0"},
    {"ErrorText", "RuntimeError e\n e = create RuntimeError\n e.SetText(\"abc\")\n return e.GetText()", "abc"},
    // Which function that is depends on the object that is there.
    {"ErrorTextByClass",
     "ThrownObject t\n string s\n long i\n for i = 1 to 4\n"
     " if mod(i, 2) = 0 then t = create n_problem else t = create RuntimeError\n t.SetText(string(i))\n"
     " s = s + t.GetText()\n end for\n return s",
     "1own 23own 4"},
    // The texts of errors from one place don't hang together, whatever a script does with them.
    {"ErrorTextsFromOnePlace",
     "any things[] = {this, \"text\", 1}\n string s, t\n long i, n\n for i = 1 to 6\n try\n"
     " n = things[mod(i, 3) + 1]\n catch (RuntimeError e)\n t = e.GetText()\n t += \"!\"\n"
     " s += Mid(e.GetText(), 16, 6) + Right(e.GetText(), 2) + string(e.Line)\n e.SetText(t)\n e.ScriptName += t\n"
     " end try\n end for\n return s",
     "stringt.19n_testt.19stringt.19n_testt.19"},
    // Each error is an object of its own, as long as somebody has it.
    {"ErrorsFromOnePlaceInAList",
     "RuntimeError all[]\n long i\n for i = 1 to 5\n all[i] = Caught(i)\n end for\n all[2] = all[4]\n"
     " Caught(6)\n string s\n for i = 1 to 5\n s += all[i].GetText()\n end for\n return s",
     "14345"},
    {"ErrorsFromOnePlaceAsArguments",
     "string s\n long i\n for i = 1 to 3\n s += Both(Caught(i), Caught(i + 3))\n end for\n return s", "142536"},
    {"ErrorPlace", "RuntimeError e\n e = create RuntimeError\n return e.ScriptName + string(e.Line)", "run15"},
    {"Timer", "IntervalTimer t\n t = create IntervalTimer\n return IsNull(t.Interval)", "true"},
    // A constructor of its own comes after that of the system class.
    {"OwnConstructor", "n_problem p\n p = create n_problem\n return p.Log", "made in run"},
    // Fields that are pairs of functions. These are missing, and named.
    {"FieldsThatAreFunctions",
     "Connection c\n c = create Connection\n c.Location = \"here\"\n c.DriverName = \"Local\"\n return c.Location + "
     "c.DriverName",
     "hereLocal"},
    // A destructor runs to its end while an exception looks for its handler.
    {"DestructorDuringException",
     "try\n Fail()\n catch (RuntimeError e)\n Seen = Seen + e.GetText()\n end try\n"
     " return Seen",
     "12mine"},
};

class SystemClassScripts : public testing::TestWithParam<Case> {};

TEST_P(SystemClassScripts, Run) {
    Compiled application(Compiled::Sources{{"n_watched.sru", R"(global type n_watched from NonVisualObject
   n_test Owner
end type
event destroy ()
   Owner.Seen = Owner.Seen + "1"
   Owner.Seen = Owner.Seen + "2"
end event
)"},
                                           {"n_problem.sru", R"(global type n_problem from RuntimeError
   string Log
end type
event long Constructor ()
   Log = "made in " + ScriptName
   return 0
end event
public function string GetText ()
   return "own " + super.GetText()
end function
)"},
                                           {"n_test.sru", std::string(R"(global type n_test from NonVisualObject
   string Seen
end type
public subroutine Fail ()
   n_watched w
   w = create n_watched
   w.Owner = this
   RuntimeError e
   e = create RuntimeError
   e.SetText("mine")
   throw e
end subroutine
public function any Run ()
)") + GetParam().body + R"(
end function
public function RuntimeError Caught (long n)
   try
      n = Int(n / (n - n))
   catch (RuntimeError e)
      e.SetText(string(n))
      return e
   end try
   return create RuntimeError
end function
public function string Both (RuntimeError a, RuntimeError b)
   return a.GetText() + b.GetText()
end function
)"}});
    ASSERT_EQ(application.messages, "");
    EXPECT_EQ(application.call("n_test", "run"), GetParam().result);
}

INSTANTIATE_TEST_SUITE_P(All, SystemClassScripts, testing::ValuesIn(cases),
                         [](const auto& info) { return info.param.name; });

}   // namespace
