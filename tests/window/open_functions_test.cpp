// What Open, Close and their kin answer.

#include "fixture.h"
#include "toolkit/input.h"
#include "toolkit/presenter.h"

namespace {

// Runs the script in the event Open of a main window; the texts that it hands to Note come back.
std::string notesOf(const std::string& script) {
    // Note collects its texts in the title of main, each followed by a space. The script runs in
    // the posted event Work, so main has finished opening by then, and a full stop marks its end.
    // When other opens, it notes the text and the number it was given, so a plain Open leaves a 0
    // before the result of the call.
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"main.srw",
          "global type main from Window\n event long Work ()\nend type\nforward prototypes\n subroutine Note (any "
          "value)\nend prototypes\n"
          "public subroutine Note (any value)\n if IsNull(value) then\n  Title += \"null \"\n else\n"
          "  Title += String(value) + \" \"\n end if\nend subroutine\n"
          "event Open ()\n PostEvent(\"Work\")\nend event\n"
          "event long Work ()\n " +
              script + "\n Title += \".\"\n return 0\nend event\n"},
         {"other.srw",
          "global type other from Window\n string Title = \"Other\"\nend type\n"
          "event Open ()\n main.Note(Message.TextParameter + String(Message.NumberParameter))\nend event\n"},
         {"frame.srw",
          "global type frame from Window\n WindowType WindowType = WindowFrame\nend type\n"
          "type area from SheetArea within frame\nend type\n"}});
    std::string notes;
    application.run({[] {},
                     [&] {
                         notes = application.title("main");
                         // Without the full stop the script is still at work, and the title would
                         // be read too early. The mark is removed afterwards, so expected texts
                         // end with the space of the last note.
                         if (!notes.ends_with('.')) return application.again();   // printing serves messages
                         notes.pop_back();
                         // Closing a frame can take its sheets along, so each window is checked
                         // again before it gets the message.
                         for (HWND window : FN_WndList(application.session(), 0))
                             if (IsWindow(window)) SendMessageA(window, WM_CLOSE, 0, 0);
                     }});
    return notes;
}

// Each script runs in a fresh application, so windows left open by one case cannot influence the
// next.
TEST(OpenFunctionsTest, AnswerWhetherItWorked) {
    // In the first case 0 comes from the event Open of other and 1 from the call. The second Open
    // answers 1 without a new event, since the window is already there; Close then gives 1,
    // IsValid false, and another Close -1. After SetNull, in contrast, the 0 appears twice,
    // because the variable has lost the first window and a second one is opened. A null argument
    // gives null and opens nothing for a window's name or a sheet's place, but as the parameter of
    // OpenWithParm it is passed on.
    const std::pair<const char*, const char*> cases[] = {
        {"Note(Open(other))\n Note(Open(other))\n Note(Close(other))\n Note(IsValid(other))\n Note(Close(other))",
         "0 1 1 1 false -1 "},
        {"Window any_window\n string none\n SetNull(none)\n Note(Open(any_window, none))\n Note(IsValid(any_window))",
         "null false "},
        {"Open(other)\n SetNull(other)\n Note(Open(other))", "0 0 1 "},
        {"other = create other\n Note(Open(other))\n Note(Close(other))\n destroy other", "-1 -1 "},
        {"Open(other)\n destroy other\n Note(IsValid(other))\n Note(Open(other))", "0 false 0 1 "},
        {"Note(OpenWithParm(other, 2.5))\n Note(Message.TextParameter = \"\")\n Note(OpenWithParm(other, \"x\"))",
         "2.5 1 true 1 "},
        {"string none\n SetNull(none)\n Note(OpenWithParm(other, none))\n Note(Message.TextParameter)\n "
         "Note(IsValid(other))",
         "null null null true "},
        {"Window any_window\n Note(Open(any_window, \"other\"))\n Note(any_window.Title)\n Note(IsValid(other))\n"
         " Note(any_window.ParentWindow() = this)",
         "0 1 Other false false "},
        {"Note(Open(other, this))\n Note(other.ParentWindow() = this)", "0 1 false "},
        {"Note(CloseWithReturn(this, 1))\n Note(ArrangeSheets(ArrangeCascade))\n Note(IsValid(GetFirstSheet()))",
         "-1 -1 false "},
        {"Open(frame)\n Note(IsValid(frame.GetFirstSheet()))\n Note(OpenSheetWithParm(other, 7, frame))\n"
         " Note(frame.GetFirstSheet() = other)\n Note(IsValid(frame.GetNextSheet(other)))\n"
         " Note(other.ArrangeSheets(ArrangeCascade))\n Note(other.ParentWindow() = frame)",
         "false 7 1 true false 1 true "},
        {"integer place\n SetNull(place)\n Open(frame)\n Note(OpenSheet(other, frame, place, SheetFull))\n"
         " Note(IsValid(other))",
         "null false "},
    };
    for (const auto& [script, notes] : cases) EXPECT_EQ(notesOf(script), notes) << script;
}

// What can be moved, shown and asked, with arguments that make no sense too.
TEST(OpenFunctionsTest, ObjectsAnswerWhereTheyAre) {
    // Ask joins its answers without separators and puts a space between its four groups: placing
    // and sizing, the focus while hiding, showing and handles, and the order of windows.
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"main.srw",
          "global type main from Window\n integer Width = 2000\n integer Height = 1000\nend type\n"
          "type one from PushButton within main\n integer TabOrder = 10\nend type\n"
          "type two from PushButton within main\n integer TabOrder = 20\nend type\n"
          "type rule from LineShape within main\nend type\n"
          "type choice from DropDownList within main\nend type\n"
          "public function string Ask ()\n integer none\n SetNull(none)\n"
          " string s = String(IsNull(one.Move(none, 1))) + String(one.Move(-40, 0)) + String(one.Resize(0, 0)) + "
          "String(rule.Move(5, 5)) + String(choice.Resize(333, 444)) + String(choice.Width) + String(choice.Height)\n"
          " s += \" \" + String(one.SetFocus()) + String(GetFocus() = one) + String(one.Hide()) + String(one.Hide()) + "
          "String(GetFocus() = two) + String(one.SetRedraw(false)) + String(one.SetFocus())\n"
          " s += \" \" + String(one.Show()) + String(one.Visible) + String(Handle(one) = Handle(two)) + "
          "String(Handle(GetApplication()) >= 0)\n"
          " s += \" \" + String(one.SetPosition(StackTopmost)) + String(SetPosition(StackTopmost)) + "
          "String(SetPosition(StackNoTopmost)) + String(one.SetPosition(StackBehindOther)) + "
          "String(one.SetPosition(StackBehindOther, two)) + String(one.SetPosition(StackBottom))\n"
          " return s\nend function\n"}});
    application.run({[&] {
        // The first group reads null for the null argument, four times 1, then 333 and 444 for the
        // list's size. In the second, hiding twice gives 1 both times, the focus has gone on to
        // two, and SetRedraw on the hidden button gives -1. The last group is -1, 1, 1, -1, 1, 1:
        // a button cannot be topmost but a window can, and StackBehindOther fails unless the other
        // control is named.
        EXPECT_EQ(application.call("main", "Ask"), "true1111333444 1true11true-11 1truefalsetrue -111-111");
        SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
    }});
}

// What stands on the window may open others first.
TEST(OpenFunctionsTest, TheEventOpenFindsWhatItsWindowWasGiven) {
    // The constructor of pages runs before the event Open of main and, in the first two cases,
    // opens something else with the parameter 3. The event must nevertheless find 4711. In the
    // third case the script itself writes 5 into Message, and this value stays.
    const std::pair<const char*, const char*> cases[] = {
        {"OpenTabWithParm(page, 3, 0)", "4711 page 3"},
        {"OpenWithParm(news, 3)", "4711 news 3"},
        {"Message.NumberParameter = 5", "5"},   // its own
    };
    for (const auto& [constructor, told] : cases) {
        // The event Open of main puts its number in front of what has been heard so far, while
        // page and news append theirs. Thus the result begins with the number of main although the
        // others spoke earlier.
        Application application(
            {{"test.sra",
              "global type test from Application\nend type\nglobal variables\n string heard\nend variables\n"
              "event Open ()\n OpenWithParm(main, 4711)\nend event\n"},
             {"main.srw",
              "global type main from Window\nend type\ntype pages from TabControl within main\nend type\n"
              "event pages.Constructor ()\n page page\n " +
                  std::string(constructor) +
                  "\nend event\nevent Open ()\n heard = String(Message.NumberParameter) + heard\nend event\n"
                  "public function string Heard ()\n return heard\nend function\n"},
             {"page.sru",
              "global type page from UserObject\nend type\n"
              "event Constructor ()\n heard += \" page \" + String(Message.NumberParameter)\nend event\n"},
             {"news.srw",
              "global type news from Window\nend type\n"
              "event Open ()\n heard += \" news \" + String(Message.NumberParameter)\nend event\n"}});
        application.run({[&] {
            EXPECT_EQ(application.call("main", "Heard"), told) << constructor;
            // The window news exists in one of the cases only, hence the question before closing.
            for (const char* each : {"main", "news"})
                if (application.control(each)) SendMessageA(application.window(each), WM_CLOSE, 0, 0);
        }});
    }
}

TEST(OpenFunctionsTest, AWindowIsPrintedAndWaitsForTheEnd) {
    // Settles beforehand what SetupPrinter gets as an answer, so the script does not wait for a
    // person.
    answerPrinterSettings(9, 600);
    // The notes follow the calls: setup gives 1, printing the window gives 1 both in its own size
    // and in a given one, and a job number that does not exist gives -1. Printing at fixed places
    // leaves PrintY at 0, and PrintCancel gives 1.
    EXPECT_EQ(notesOf("Note(SetupPrinter())\n long job = PrintOpen(\"x\")\n Note(Print(job, 500, 500))\n"
                      " Note(Print(job, 500, 500, 2000, 1000))\n Note(Print(job + 1, 0, 0))\n Note(PrintY(job))\n"
                      " Note(PrintCancel(job))"),
              "1 1 1 -1 0 1 ");
}

TEST(OpenFunctionsTest, TheKeyboardComesBackAfterPrinting) {
    answerPrinterSettings(9, 600);
    // The field that has the keyboard lies deep: an editable list inside a user object. PrintIt
    // asks for the focus while the job is open, when the script finds none, and appends the result
    // of PrintClose.
    const std::string fields =
        "type first from TextField within main\n integer TabOrder = 10\nend type\n"
        "type box from UserObject within main\n integer TabOrder = 20\nend type\n"
        "type second from DropDownList within box\n boolean AllowEditing = true\nend type\n"
        "public function string PrintIt ()\n SetupPrinter()\n long job = PrintOpen(\"x\")\n"
        " string lost = String(IsNull(GetFocus()))\n return lost + String(PrintClose(job))\n"
        "end function\n";
    // The same window is tried on its own and as a sheet in a frame.
    for (const char* opens : {"Open(main)", "Open(desk)\n OpenSheet(main, desk)"}) {
        Application application(
            {{"test.sra",
              "global type test from Application\nend type\nevent Open ()\n " + std::string(opens) + "\nend event\n"},
             {"desk.srw", "global type desk from Window\n WindowType WindowType = WindowFrame\nend type\n"},
             {"main.srw", "global type main from Window\nend type\n" + fields}});
        // Remembered across the steps, since the window that has the focus before printing is
        // compared with the one after it.
        HWND focus = 0;
        application.run({
            [&] { SetFocus(application.window("second")); },
            [&] {
                focus = GetFocus();
                // Setting the focus on the list passes it on to the edit field within, so focus is
                // a child's handle and not that of the control.
                EXPECT_TRUE(IsChild(application.window("second"), focus));
                // Here true means that GetFocus was null during the job, and 1 is the answer of
                // PrintClose.
                EXPECT_EQ(application.call("main", "PrintIt"), "true1");
            },
            [&] {
                // The keyboard must return to the very same inner window, not merely to the list
                // or to main.
                EXPECT_EQ(GetFocus(), focus) << opens;
                // There is no desk in the first round, so each window is looked up before it is
                // closed.
                for (const char* each : {"main", "desk"})
                    if (application.control(each)) SendMessageA(application.window(each), WM_CLOSE, 0, 0);
            },
        });
    }
}

// Its window is disabled then, and another one was in front afterwards.
TEST(OpenFunctionsTest, AQuestionBetweenTwoPagesLeadsBackToTheWindowThatPrints) {
    answerPrinterSettings(9, 600);
    // The window beside is opened first and has a text field of its own, so it could receive the
    // keyboard by mistake when the question closes.
    Application application(
        {{"test.sra",
          "global type test from Application\nend type\nevent Open ()\n Open(beside)\n Open(main)\nend event\n"},
         {"beside.srw", "global type beside from Window\nend type\ntype text from TextField within beside\nend type\n"},
         {"main.srw",
          "global type main from Window\nend type\ntype code from TextField within main\nend type\n"
          "event Timer ()\n SetupPrinter()\n long job = PrintOpen(\"x\")\n MessageBox(\"x\", \"Is there paper?\")\n"
          " PrintPage(job)\n PrintClose(job)\nend event\n"}});
    // The question has to stand on the screen as a real window, because the next step answers it
    // with a key. The setting is taken back at the end of the test so that it does not reach later
    // ones.
    testing_platform::showBoxes(true);
    application.run({
        [&] {
            SetFocus(application.window("code"));
            // The message is posted by hand, so the event Timer runs without a timer being
            // started. The script then stops at its question between opening the job and printing
            // the page.
            PostMessageA(application.window("main"), WM_TIMER, 1, 0);
            serveMessages();
        },
        [] { rest(), typeKey(VK_RETURN), typeText("17"); },
        [&] {
            // Lets the rest of the script and the typed keys through before anything is checked.
            serveMessages();
            // Both matter: the focus is back in the window that printed, and the keys typed after
            // the answer were neither lost nor given to beside.
            EXPECT_EQ(GetFocus(), application.window("code"));
            EXPECT_EQ(application.text("code"), "17");
            for (const char* each : {"main", "beside"}) SendMessageA(application.window(each), WM_CLOSE, 0, 0);
        },
    });
    testing_platform::showBoxes(false);
}

// A clerk types on while the receipt is printed, also when its script yields, or has disabled the window, and clicks into another field. An
// impatient click on a button does nothing.
// Another window, such as a message that stands open, gets none of it, also when the display tells only now that the payment has closed.
TEST(OpenFunctionsTest, WhatIsTypedDuringPrintingWaitsForItsField) {
    // The rounds differ in whether main stands alone or is a sheet of a frame.
    for (const char* opens : {"Open(main)", "Open(desk)\n OpenSheet(main, desk)"}) {
        // Pages yields right after opening the job, which gives waiting input a chance to be
        // handled too early. Typed returns both fields divided by a semicolon, then Tag and the
        // text of news. A click that got through to the button would add the word again, and keys
        // that went astray into news would show at the end.
        Application application(
            {{"test.sra",
              "global type test from Application\nend type\nevent Open ()\n " + std::string(opens) + "\nend event\n"},
             {"desk.srw", "global type desk from Window\n WindowType WindowType = WindowFrame\nend type\n"},
             {"main.srw",
              "global type main from Window\nend type\n"
              "type code from TextField within main\nend type\ntype pieces from TextField within main\nend type\n"
              "type again from PushButton within main\nend type\nevent again.Clicked ()\n Tag = \"again\"\nend event\n"
              "public function string Pages ()\n long job = PrintOpen(\"Receipt\")\n Yield()\n PrintPage(job)\n"
              " PrintPage(job)\n PrintClose(job)\n return \"\"\nend function\n"
              "public function string Disabled ()\n Enabled = false\n Pages()\n Enabled = true\n return \"\"\nend "
              "function\n"
              "public function string Typed ()\n return code.Text + \";\" + pieces.Text + Tag + news.text.Text\nend "
              "function\n"
              "public function string Tell ()\n Open(news)\n code.SetFocus()\n return \"\"\nend function\n"},
             {"news.srw",
              "global type news from Window\n WindowType WindowType = WindowPopup\n integer X = 3000\nend type\n"
              "type text from TextField within news\nend type\n"}});
        // The input is given first and waits while the script prints. The messages are served
        // afterwards, and only then are the texts read. The fields are not emptied, so each
        // expected text builds on the one before.
        const auto typedWhile = [&](const std::function<void()>& types, const char* prints = "Pages") {
            types();
            application.call("main", prints);
            serveMessages();
            return application.call("main", "Typed");
        };
        application.run({
            [&] { application.call("main", "Tell"); },
            [&] {
                platform::presenting::desk().focused(GetActiveWindow());
                // The Tab must keep its place among the keys: 17 goes into code, and the 3 into
                // pieces.
                EXPECT_EQ(typedWhile([] { typeText("17"), typeKey(VK_TAB), typeText("3"); }), "17;3") << opens;
                // The click is held back together with the key after it. The keyboard was in
                // pieces, so the 5 reaches code only if the click is carried out first.
                EXPECT_EQ(typedWhile([&] { click(middleOf(application.window("code"))), typeText("5"); }), "175;3")
                    << opens;
                // The text stays the same, since the click has not run the script of the button.
                EXPECT_EQ(typedWhile([&] { click(middleOf(application.window("again"))); }), "175;3") << opens;
                if (!application.control("desk")) {
                    // The click on the button may have moved the keyboard, so it is set again. The
                    // 4 then follows the 3 in pieces, although the window was disabled during the
                    // printing.
                    SetFocus(application.window("pieces"));
                    EXPECT_EQ(typedWhile([] { typeText("4"); }, "Disabled"), "175;34");
                }
                for (const char* each : {"main", "desk"})
                    if (application.control(each)) SendMessageA(application.window(each), WM_CLOSE, 0, 0);
            },
        });
    }
}

}   // namespace
