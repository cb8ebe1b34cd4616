// Scripts drive objects of modules.

#include <fstream>

#include "engine/loop/interpreter.h"
#include "engine/machine/machine.h"
#include "fixture.h"
#include "ole/dispatcher_functions.h"
#include "toolkit/list_controls.h"
#include "toolkit/window.h"

TEST_F(Automation, MembersAreFoundByName) {
    EXPECT_EQ(run("return String(sample.Add(2, 3))"), "5");
    EXPECT_EQ(run("sample.Rate = 2.5\nreturn String(sample.rate * 2) + String(sample)"), "5Sample 2.5");
    EXPECT_EQ(run("sample.Item[2, 3] = \"x\"\nreturn sample.Item[2, 3] + sample.Item(2, 3)"), "xx");
    EXPECT_EQ(run("sample.Child.Rate = 1\nreturn String(sample.Child.Child.Add(1, 1))"), "2");
}

// Numbers and texts go straight from where they lie, all else in a list: nobody sees a difference.
TEST_F(Automation, MethodsGetTheSameInEachForm) {
    const char* calls[] = {
        "sample.Add(i, 2)",
        "sample.Form(i + 0.5)",
        "sample.Form(i > 1)",
        "sample.Form(small)",
        "sample.Form(large)",
        "sample.Form(precise)",
        "sample.Form(letter)",
        "sample.Form(items)",
        "sample.Form(sample.Child)",
        "sample.Form(Today())",
        "sample.Child.Echo(name)",
        "sample.Echo(name)",
        "sample.Echo(Title)",
        "sample.Echo(items[2])",
        "sample.Echo(\"a constant that is longer than a register\")",
        "sample.Echo(\"\")",
        "sample.Echo(name + String(i))",
        "sample.Echo(String(i))",
        "sample.Echo(some)",
        "sample.Form(nothing)",
        "sample.Item(i, 3)",
        "sample.Change(ref large, ref name)",
        "sample.Add(1, 2, 3, 4, 5, 6, 7, 8)",
        "sample.Add(name, 2)",
        "sample.Book()",
        "sample.Unknown(name + \"!\", i)",
        "lost.Add(1, 2)",
    };
    std::string statements =
        "string all, name = \"a name that is longer than a register\", items[], nothing\n"
        "integer small = -3\nlong large = 70000, i\ndecimal precise = 12.25\ncharacter letter = \"x\"\n"
        "any some, got\nOleObject lost\nSetNull(nothing)\nitems[2] = \"an item that is longer than a register\"\n"
        "for i = 1 to 4\nif i = 2 then some = 5\nif i = 3 then some = name\nif i = 4 then some = Date(2026, 12, 24)\n";
    for (const std::string call : calls)
        statements += "try\ngot = " + call +
                      "\nif IsNull(got) then all += \"null|\" else all += String(got) + \"|\"\n"
                      "catch (RuntimeError e)\nall += e.GetText() + \"|\"\nend try\n";
    statements += "end for\nreturn all + name + items[2] + Title + String(large)";
    const auto inForm = [&](bool onlyPlain, uint32_t warmth) {
        const bool plainBefore = std::exchange(interpreter::onlyPlain, onlyPlain);
        const uint32_t warmthBefore = std::exchange(machine::warmth, warmth);
        const std::string result = run(statements, "string Title = \"a title that is longer than a register\"\n");
        interpreter::onlyPlain = plainBefore;
        machine::warmth = warmthBefore;
        return result;
    };
    const std::string plain = inForm(true, 0);
    EXPECT_TRUE(plain.starts_with("3|r8|bool|i2|i4|r8|ui1|text[0 to 1]|object|date|a name")) << plain;
    EXPECT_EQ(inForm(false, 0), plain);
    EXPECT_EQ(inForm(false, 1), plain);
}

TEST_F(Automation, ConnectingTellsWhatIsWrong) {
    std::ofstream(folder() + "/good.sample") << "x";
    std::ofstream(folder() + "/damaged.sample") << "x";
    std::ofstream(folder() + "/good.other") << "x";
    const std::pair<std::string, const char*> cases[] = {
        {"NewObject(\"Shop.Sample\")", "0"},
        {"NewObject(\"clsid:11111111-2222-3333-4444-555555555555\")", "0"},
        {"NewObject(\"Shop.Unknown\")", "-2"},
        {"NewObject(\"Shop.Missing\")", "-3"},
        {"OpenObject(\"" + folder() + "/good.sample\")", "0"},
        {"OpenObject(\"" + folder() + "/good.sample\", \"Shop.Sample\")", "0"},
        {"OpenObject(\"" + folder() + "/good.sample\", \"Shop.Unknown\")", "-2"},
        {"OpenObject(\"\", \"Shop.Sample\")", "-5"},
        {"OpenObject(\"" + folder() + "/none.sample\")", "-6"},
        {"OpenObject(\"" + folder() + "/damaged.sample\")", "-7"},
        {"OpenObject(\"" + folder() + "/good.other\")", "-7"},
        {"NewRemoteObject(\"localhost\", \"Shop.Sample\")", "0"},
        {"NewRemoteObject(\"elsewhere.example\", \"Shop.Sample\")", "-14"},
        {"OpenRemoteObject(\"localhost\", \"" + folder() + "/good.sample\", \"Shop.Sample\")", "0"},
        {"OpenRemoteObject(\"localhost\", \"" + folder() + "/none.sample\")", "-7"},
        {"OpenRemoteObject(\"localhost\", \"" + folder() + "/good.sample\", \"Shop.Missing\")", "-5"},
        {"OpenRemoteObject(\"localhost\", \"\")", "-6"},
        {"NewRemoteObject(\"\", \"Shop.Sample\")", "-11"},
    };
    for (const auto& [call, number] : cases)
        EXPECT_EQ(run("OleObject o\no = create OleObject\nreturn String(o." + call + ")"), number) << call;
    EXPECT_EQ(run("OleTransaction o\no = create OleTransaction\nreturn String(o.NewObject(\"Shop.Sample\"))"), "-15");
    EXPECT_EQ(
        run("OleObject o\no = create OleObject\no.OpenObject(\"" + folder() + "/good.sample\")\nreturn o.Item[0, 0]"),
        folder() + "/good.sample");
}

TEST_F(Automation, ErrorsAreCaughtByTheirClass) {
    const std::pair<const char*, const char*> cases[] = {
        {"any x\nx = sample.Unknown", "36"},
        {"sample.Unknown = 1", "36"},
        {"sample.Rate = \"many\"", "37"},
        {"sample.Item[1] = \"x\"", "38"},
        {"any x\nx = sample.Item[1]", "38"},
        {"sample.Unknown()", "32"},
        {"sample.Add(\"many\", 2)", "33"},
        {"sample.Add(1)", "34"},
        {"sample.Book()", "35"},
        {"sample.Crash()", "35"},
        {"sample.ClearObject()\nsample.Add(1, 2)", "35"},
    };
    for (const auto& [statement, number] : cases)
        EXPECT_EQ(run("try\n" + std::string(statement) +
                      "\ncatch (OLERuntimeError e)\nreturn String(e.Number)\nend try\nreturn \"no error\""),
                  number)
            << statement;
}

TEST_F(Automation, FailedCallsAreNeverRepeatedInAnotherForm) {
    for (const char* call : {"Book", "BookElsewhere"})
        EXPECT_EQ(run("try\nsample." + std::string(call) +
                      "()\ncatch (RuntimeError e)\nend try\nreturn String(sample.Booked)"),
                  "1");
}

TEST_F(Automation, EventsDecideWhatFollowsAnError) {
    const auto errorEvent = [](const std::string& statements) {
        return "event long Error (unsignedinteger errornumber, string errortext, string windowormenu, string object, "
               "string "
               "script, unsignedinteger line, ref ErrorAction action, ref any returnvalue)\n" +
               statements + "\nreturn 0\nend event\n";
    };
    const auto exceptionEvent = [](const std::string& statements) {
        return "event long ExternalException (unsignedlong resultcode, unsignedlong exceptioncode, string source, "
               "string "
               "description, string helpfile, unsignedlong helpcontext, ref ErrorAction action, ref any "
               "returnvalue)\n" +
               statements + "\nreturn 0\nend event\n";
    };
    const std::string get = "any x\nx = sample.Unknown\nif IsNull(x) then return \"null\"\nreturn String(x)";
    EXPECT_EQ(run(get, "", errorEvent("action = ErrorSubstitute\nreturnvalue = Left(errortext, 57)")),
              "Name not found accessing external object property Unknown");
    EXPECT_EQ(run(get, "", errorEvent("action = ErrorIgnore")), "null");
    const std::string book = "any x\nx = sample.Book()\nreturn String(x) + String(sample.Booked)";
    EXPECT_EQ(
        run(book, "", exceptionEvent("action = ErrorSubstitute\nreturnvalue = source + \": \" + description + \" \"")),
        "Book: The invoice is booked already. 1");
    EXPECT_EQ(run("return sample.Crash()", "",
                  exceptionEvent("action = ErrorSubstitute\n"
                                 "returnvalue = String(resultcode) + \" \" + String(exceptioncode) + description")),
              "65535 65535Component died, exception caught by Velmorandine");
    EXPECT_EQ(run("sample.Book()\nreturn String(sample.Booked)", "",
                  exceptionEvent("if this.Booked < 3 then action = ErrorRetry else action = ErrorIgnore")),
              "3");
    EXPECT_EQ(run("try\n sample.Book()\ncatch (RuntimeError e)\n return String(sample.Booked)\nend try\nreturn \"\"",
                  "", exceptionEvent("action = ErrorRetry")),
              "100");
    EXPECT_EQ(run("sample.Book()\nif IsValid(sample) then return \"valid\"\nreturn \"gone\"", "",
                  exceptionEvent("action = ErrorIgnore\ndestroy this")),
              "gone");
}

TEST_F(Automation, ObjectsGoAsSoonAsNobodyHasThem) {
    EXPECT_EQ(run("long i\nOleObject kept\nkept = sample.Child\nfor i = 1 to 2000\n"
                  "sample.Child.Child.Rate = i\nend for\nreturn String(sample.Alive) + String(kept.Rate)"),
              "20");
    EXPECT_EQ(run("OleObject all[]\nlong i\nfor i = 1 to 10\nall[i] = sample.Child\nall[i].Rate = i\nend for\n"
                  "return String(sample.Alive) + \" \" + String(all[3].Rate)"),
              "11 3");
}

TEST_F(Automation, AnArgumentKeepsItsObject) {
    EXPECT_EQ(run("return sample.Twice(sample.Child)", "",
                  "public function string Twice (OleObject o)\no.Rate = 1\no.Child.Rate = 2\no.Child.Rate = 3\n"
                  "return String(o.Rate)\nend function\n"),
              "1");
}

TEST_F(Automation, PointersAreLookedUp) {
    EXPECT_EQ(
        run("long p, wrong\nsample.GetNativePointer(p)\nif p = 0 then return \"none\"\nwrong = p + 8\n"
            "return String(sample.ReleaseNativePointer(wrong)) + String(sample.ReleaseNativePointer(p)) + String(p) + "
            "String(sample.ReleaseNativePointer(p))"),
        "-1000");
    EXPECT_EQ(
        run("OleObject o\no = create OleObject\nboolean before\nbefore = o.IsAlive()\no.SetAutomationPointer(sample)\n"
            "o.Rate = 4\nreturn String(before) + String(o.IsAlive()) + String(sample.Rate)"),
        "falsetrue4");
    EXPECT_EQ(
        run("any hidden\nOleObject o\nhidden = sample.Hidden\no = hidden\nreturn String(o.IsAlive()) + sample.Form(o)"),
        "trueobject");
}

TEST_F(Automation, WindowsArePaintedDuringACall) {
    static int32_t paints = 0;
    const WNDCLASSA values{.name = "painted",
                           .procedure = [](HWND window, uint32_t message, uintptr_t word, intptr_t value) {
                               paints += message == WM_PAINT;
                               return DefWindowProcA(window, message, word, value);
                           }};
    RegisterClassA(&values);
    const HWND window = CreateWindowExA(0, "painted", "", WS_POPUP | WS_VISIBLE, 0, 0, 50, 50, 0, 0, nullptr, nullptr);
    InvalidateRect(window, nullptr, 1);
    EXPECT_EQ(run("return String(sample.Add(1, 1))"), "2");
    EXPECT_EQ(paints, 0);
    run("sample.SetAutomationTimeOut(200)\ntry\nsample.Wait()\ncatch (RuntimeError e)\nend try\nreturn \"\"");
    EXPECT_EQ(paints, 1);
    DestroyWindow(window);
}

TEST_F(Automation, ClassesAreListed) {
    enter("Shop.Sample.2\\CLSID", "{11111111-2222-3333-4444-555555555555}");
    enter("CLSID\\{11111111-2222-3333-4444-555555555555}\\ProgID", "Shop.Sample.2");
    const HWND list = CreateWindowExA(0, "LISTBOX", "", WS_POPUP, 0, 0, 50, 50, 0, 0, nullptr, nullptr);
    EXPECT_EQ(KZROI_DispatcherClassNameListBox(nullptr, list, 0), 0);
    std::string names;
    for (intptr_t i = 0; i < SendMessageA(list, LB_GETCOUNT, 0, 0); ++i) {
        char name[100];
        SendMessageA(list, LB_GETTEXT, static_cast<uintptr_t>(i), reinterpret_cast<intptr_t>(name));
        if (std::string(name).starts_with("Shop")) names += std::string(name) + " ";
    }
    EXPECT_EQ(names, "Shop.Sample.2 Shop.Missing ");
    DestroyWindow(list);
}

TEST_F(Automation, ACallEndsWithItsTimeOut) {
    EXPECT_EQ(
        run("sample.SetAutomationTimeOut(100)\ntry\nsample.Wait()\ncatch (RuntimeError e)\nreturn String(e.Number)\n"
            "end try\nreturn \"no error\""),
        "35");
}
