// Functions by which a script turns to the person at the machine.

#include "controls/views/list_view.h"
#include "controls/views/tree_view.h"
#include "fixture.h"
#include "platform/clock.h"
#include "platform/testing.h"
#include "toolkit/controls.h"
#include "toolkit/input.h"
#include "toolkit/list_controls.h"
#include "toolkit/presenter.h"
#include "toolkit/user.h"

namespace {

// Each script becomes the body of one function of the window main, and the string that it returns
// is compared with its row. Numbers and booleans are joined without gaps, so a result has to be
// read piece by piece: "-11" is -1 from ShowHelp and 1 from ShowPopupHelp.
TEST(PersonTest, PointerClipboardKeysAndColours) {
    // The rows keep their order, because the loop below prepares the platform by index: rows 4 and
    // 5 need a colour answer and row 7 a box answer. In row 0 the 259 is cut to its low byte 3,
    // which gives 1 + 2 * 256 + 3 * 65536 = 197121. Row 4 reads as 1, the colour 255, a blank, the
    // untouched 5, a blank, the array grown to 16, and 0 for the second dialog.
    const struct {
        const char *script, *result;
    } cases[] = {
        {"return String(RGB(1, 2, 259))", "197121"},
        {"PointerShape old = SetPointer(PointerHourGlass)\n"
         " return String(old = PointerArrow) + String(SetPointer(PointerArrow) = PointerHourGlass)",
         "truetrue"},
        {"Clipboard(\"Grüße\")\n return Clipboard(\"\") + Clipboard()", "Grüße"},
        {"return String(Beep(25)) + String(KeyDown(KeyShift)) + String(KeyDown(17))", "1falsetrue"},
        {"long own[] = {5}, color = 3\n return String(ChooseColor(color, own)) + String(color) + \" \" + "
         "String(own[1]) + \" \" + String(UpperBound(own)) + String(ChooseColor(color))",
         "1255 5 160"},
        {"long none\n integer key\n SetNull(none)\n SetNull(key)\n string s = String(ChooseColor(none))\n"
         " if IsNull(Send(0, none, 0, 0)) and IsNull(Post(0, 1, 0, none)) and IsNull(RGB(0, 0, none)) and "
         "IsNull(Beep(key)) then s += \" null\"\n"
         " return s + String(Send(1, 1, 0, 0)) + String(Post(1, 1, 0, 0)) + String(Run(\"\")) + "
         "String(Run(\"no such program\")) + String(Idle(0))",
         "-1 null-1false-1-1-1"},
        {"return String(ShowHelp(\"shop.hlp\", HelpContents)) + String(ShowPopupHelp(\"Press it.\", find, 0))", "-11"},
        {"integer answer = MessageBox(\"Shop\", 4711, IconQuestion, ButtonsYesNoCancel)\n return String(answer)", "2"},
    };
    // The functions are named Test0, Test1 and so on by their row. The loop that calls them builds
    // the same names, so the two must change together.
    std::string tests;
    for (size_t i = 0; i < std::size(cases); ++i)
        tests += "public function string Test" + std::to_string(i) + " ()\n " + cases[i].script + "\nend function\n";
    // The Open event of the application opens main, and the generated functions are put behind the
    // types of that window. The button find is there because ShowPopupHelp in row 6 takes a
    // control.
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"main.srw",
          "global type main from Window\nend type\n"
          "type find from PushButton within main\nend type\n" +
              tests}});
    application.run({[&] {
        // The counter runs on through the whole process, so the test keeps its start and later
        // looks at the difference.
        const int32_t beeps = beepsSoFar();
        // Control stays down through all the rows, since row 3 asks KeyDown(17), the code of
        // VK_CONTROL, and expects true, while Shift isn't held and gives false.
        pressKey(VK_CONTROL);
        serveMessages();
        // This is the answer for the first ChooseColor in row 4: 0xFF comes back to the script as
        // 255. The second call in the same script finds no such answer and gives 0, the last digit
        // of "1255 5 160".
        answerColorDialog(0xFF);
        for (size_t i = 0; i < std::size(cases); ++i) {
            // The answer is set just before the row that shows the box. IDNO comes back to the
            // script as 2, the place of No among Yes, No and Cancel, not as the number that
            // Windows gives the button.
            if (i == 7) testing_platform::answerBoxes({IDNO});
            EXPECT_EQ(application.call("main", "Test" + std::to_string(i)), cases[i].result) << cases[i].script;
            // Set behind row 4 and so for row 5, where ChooseColor gets a null colour and has to
            // return -1. Set any earlier it would replace the answer that row 4 needs.
            if (i == 4) answerColorDialog(0xFFFFFFFF);
        }
        // Ten beeps are counted over all the rows, though row 3 asks for 25 at once. The Beep of a
        // null in row 5 returns null.
        EXPECT_EQ(beepsSoFar() - beeps, 10);
        // The key state doesn't end with the window, so a Control left down would turn the letters
        // of the next test into commands.
        releaseKey(VK_CONTROL);
        SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
    }});
}

// A question opens while somebody is typing: a text is none of its answers, also when it goes on there, but a single letter may be.
TEST(PersonTest, ATextIsNoAnswerToAQuestionThatOpensBehindIt) {
    // Three ways into the question: a word, whose letters answer nothing; a single "n", which
    // counts as No; and nothing typed at all. In the last the Enter at the end answers, and gives
    // 2 as well because No is the default button.
    for (const std::string typed : {"nylon", "n", ""}) {
        SCOPED_TRACE(typed);
        // Ask is declared for kzm_custom01 and is started by the WM_USER that the first step
        // posts. It fills the clipboard before it asks, so that a later Control+V can show where
        // the keyboard is. The 2 at the end of MessageBox makes No the default.
        Application application(
            {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
             {"main.srw",
              "global type main from Window\n event Ask () for kzm_custom01\nend type\ntype name from TextField within "
              "main\nend type\n"
              "event Ask ()\n Clipboard(\"pasted\")\n Tag = String(MessageBox(\"Shop\", \"Delete it?\", "
              "IconQuestion, ButtonsYesNo, 2))\n"
              "end event\npublic function string Answer ()\n return Tag\nend function\n"}});
        // With this the boxes stand open and are answered by the keys of the steps, not by a
        // prepared answer. The setting belongs to no Application, so it is taken back behind run,
        // before the next round or test begins.
        showBoxes(true);
        Application::Steps steps = {[&] {
            SetFocus(application.window("name"));
            typeText(typed);
            // Posted after the letters but handled before them: the question is already open when
            // "nylon" or "n" arrives, which is the situation to be tested.
            PostMessageA(application.window("main"), WM_USER, 0, 0);   // comes first
        }};
        // The single "n" has already answered the question, so these steps would go into the
        // field. For the other two the text goes on with Tab, a "y", blanks and two Enters, and
        // none of them may answer: the "y" would give 1 where 2 is expected.
        if (typed != "n") {
            steps.push_back([] { typeText("\ty"); });
            steps.push_back([] { typeText("a Berg\n"); });
            steps.push_back([] { typeText("7\n"); });
            // Six short waits instead of one of 600 ms, so that run gets control between them and
            // can handle messages while he reads.
            steps.insert(steps.end(), 6, [] { usleep(100'000); });   // he looks
            // After the pause a key counts as an answer. The lambda copies typed, and either way
            // leads to No: by its letter, or by Enter on the default button.
            steps.push_back([=] { typeText(typed.empty() ? "\n" : "n"); });
        }
        steps.push_back([] {   // the box is answered, and this is for the field
            pressKey(VK_CONTROL);
            typeKey('V');
            releaseKey(VK_CONTROL);
        });
        // An empty step gives the messages of the step before another round before the field is
        // looked at.
        steps.push_back([] {});
        steps.push_back([&] {
            // The comparison is exact: the paste has reached the field, not the box, and no piece
            // of the typed text stands beside it.
            EXPECT_EQ(application.text("name"), "pasted");
            EXPECT_EQ(application.call("main", "Answer"), "2");
            SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
        });
        application.run(steps);
        showBoxes(false);
    }
}

// Who corrects the last number without looking up chooses nothing by the arrow that leads there.
TEST(PersonTest, ATextForgetsWhatWasChosenBefore) {
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"main.srw",
          "global type main from Window\n event Ask () for kzm_custom01\nend type\ntype reading from TextField within "
          "main\nend type\n"
          "event Ask ()\n Tag += String(MessageBox(\"Water\", \"Take it?\", IconQuestion, ButtonsYesNo, 2))\n"
          "end event\npublic function string Answer ()\n return Tag\nend function\n"}});
    showBoxes(true);
    // Long enough to count as a pause in which he looks at the question. The steps below use it to
    // tell keys pressed blindly from keys pressed after reading.
    const auto look = [] { usleep(600'000); };
    Application::Steps steps;
    // Four questions come one after another, by the arrow or by Tab, with and without a pause
    // before it. Each time the key moves away from the default No, then "885" is typed, and the
    // Enter behind that has to give No again.
    for (const int32_t key : {VK_UP, VK_TAB})
        for (const bool reads : {false, true}) {
            // The steps run after both loops have ended. This one may refer to application, which
            // lives on, while the step that types key copies it, because the loop variable is gone
            // by then.
            steps.push_back([&] { PostMessageA(application.window("main"), WM_USER, 0, 0); });
            if (reads) steps.push_back(look);
            steps.push_back([=] { typeKey(key); });
            steps.push_back(look);
            steps.push_back([] { typeText("885"); });
            steps.push_back(look);
            steps.push_back([] { typeKey(VK_RETURN); });
        }
    steps.push_back([&] {
        // Ask appends to Tag, so "2222" stands for four answers of No. A question that was
        // answered with Yes would put a 1 at its place, and one that stayed open would leave a
        // digit out.
        EXPECT_EQ(application.call("main", "Answer"), "2222");
        SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
    });
    application.run(steps);
    showBoxes(false);
}

// Who types a column of numbers presses Enter behind each. A timer's question may open before one.
TEST(PersonTest, EnterBehindANumberIsNoAnswerToAQuestionThatHasJustOpened) {
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"main.srw",
          "global type main from Window\nend type\ntype rain from TextField within main\nend type\n"
          "event Timer ()\n Tag += String(MessageBox(\"Rain\", \"Delete it?\", IconQuestion, ButtonsYesNo))\n"
          "end event\npublic function string Answer ()\n return Tag\nend function\n"}});
    showBoxes(true);
    // Both variables are written in one step and read in later ones. They stand outside the
    // lambdas for that reason, and must outlive run.
    uint32_t typed = 0;
    bool isInTime = false;   // a very busy machine lets him read the question
    // Unprompted marks what happens during its lifetime as started by a timer and not by the
    // person. SendMessageA comes back when the script is through, thus after its box is answered,
    // so the steps that follow run while this one still waits.
    const auto ask = [&] {
        const platform::Unprompted timer(true);
        SendMessageA(application.window("main"), WM_TIMER, 1, 0);
    };
    application.run({[&] {
                         SetFocus(application.window("rain"));
                         // The clock starts before the first digit, because the pause that counts
                         // is the one between his keys and the question.
                         typed = GetTickCount();
                         typeText("13");
                         // "13" has to stand in the field before the question opens, or the test
                         // would begin with keys that are still waiting.
                         serveMessages();
                         ask();
                     },
                     [] { typeText("\n14\n"); },
                     [&] {
                         // The next digits came within 400 ms of the first ones, too soon for him
                         // to have read the question. On a slower machine isInTime stays false,
                         // and the two checks that depend on it pass whatever has happened, since
                         // the Enter may then count as an answer.
                         isInTime = GetTickCount() - typed < 400;
                         EXPECT_TRUE(!isInTime || application.call("main", "Answer").empty());
                     },
                     [] { rest(), typeKey(VK_RETURN); }, [&] { EXPECT_EQ(application.call("main", "Answer"), "1"); },
                     [&] {
                         // "13" and "14" have both reached the field, the second although the box
                         // was open. The two Enters around "14" have neither answered the question
                         // nor left a trace in the text.
                         EXPECT_TRUE(!isInTime || application.text("rain") == "1314");
                         SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
                     }});
    showBoxes(false);
}

// Though the script of the field that he has left fills the tree anew.
TEST(PersonTest, ReachesTheItemThatHeHasClicked) {
    // Fill selects Solaris, also the first time from Open, so "Ran" in Chosen can come only from
    // the click. The Modified event of the field posts its Fill, which therefore runs after the
    // click has taken the keyboard from the field, and makes new items in place of the one that
    // was clicked.
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"main.srw",
          "global type main from Window\n string Chosen\nend type\ntype name from TextField within main\nend type\n"
          "type films from TreeViewControl within main\n integer Y = 200\n integer Width = 900\n integer Height = "
          "900\nend type\n"
          "event Open ()\n Fill()\nend event\nevent name.Modified ()\n post main.Fill()\nend event\n"
          "public subroutine Fill ()\n films.DeleteItem(0)\n films.InsertItemLast(0, \"Ran\", 1)\n"
          " films.SelectItem(films.InsertItemLast(0, \"Solaris\", 1))\nend subroutine\n"
          "event films.SelChanged ()\n TreeViewEntry entry\n GetItem(newhandle, entry)\n main.Chosen = "
          "entry.Label\nend "
          "event\npublic function string Film ()\n return Chosen\nend function\n"}});
    application.run({[&] {
                         SetFocus(application.window("name"));
                         // A changed text is what makes the field raise Modified when he leaves
                         // it. Without this letter the tree wouldn't be filled during the click.
                         typeText("x");
                         // A point in the client area of the tree, on its first row, where Ran
                         // stands. It is turned into a screen position because click takes one.
                         POINT first{40, 8};
                         ClientToScreen(application.window("films"), &first);
                         click(first);
                     },
                     [&] {
                         EXPECT_EQ(application.call("main", "Film"), "Ran");
                         SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
                     }});
}

// Whichever way its script empties the tree, he and the scripts are with the same film afterwards. Their branch was open, and is read when it opens.
TEST(PersonTest, StaysWithHisItemWhenATimerFillsTheTreeAnew) {
    // The first way empties the tree with one call. The second takes the top items away singly, so
    // for a while the tree still has items that could get the selection.
    for (const std::string empty : {" films.DeleteItem(0)\n",
                                    " while films.FindItem(NodeRoot, 0) > 0\n"
                                    "  films.DeleteItem(films.FindItem(NodeRoot, 0))\n end while\n"}) {
        // Fill adds just Old and Ran. Solaris and Stalker are made by ItemExpanding when Old is
        // opened, and the test for a child there keeps them from being added twice. After the
        // timer Stalker exists again only if the branch has been opened again. Film joins what the
        // last SelChanged has told with the label of the current item.
        Application application(
            {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
             {"main.srw",
              "global type main from Window\n string Chosen\nend type\n"
              "type films from TreeViewControl within main\n integer Width = 900\n integer Height = 900\nend type\n"
              "event Open ()\n Fill()\nend event\nevent Timer ()\n" +
                  empty +
                  " Fill()\nend event\n"
                  "public subroutine Fill ()\n TreeViewEntry old\n old.Label = \"Old\"\n old.HasChildren = true\n"
                  " films.InsertItemLast(0, old)\n films.InsertItemLast(0, \"Ran\", 1)\nend subroutine\n"
                  "event films.ItemExpanding ()\n if FindItem(NodeChild, handle) > 0 then return 0\n"
                  " InsertItemLast(handle, \"Solaris\", 1)\n InsertItemLast(handle, \"Stalker\", 1)\n return 0\nend "
                  "event\n"
                  "event films.SelChanged ()\n TreeViewEntry entry\n GetItem(newhandle, entry)\n"
                  " main.Chosen = entry.Label\nend event\n"
                  "public function string Film ()\n TreeViewEntry entry\n"
                  " films.GetItem(films.FindItem(NodeCurrent, 0), entry)\n return Chosen + entry.Label\nend "
                  "function\n"}});
        application.run({[&] {
                             SetFocus(application.window("films"));
                             // Right opens Old, and this makes its two children. The first Down
                             // then goes to Solaris and the second to Stalker.
                             typeKey(VK_RIGHT);
                             typeKey(VK_DOWN);
                             typeKey(VK_DOWN);
                         },
                         [&] {
                             // Checked before the timer too, so that a failure afterwards is due
                             // to the filling and not to the keys.
                             EXPECT_EQ(application.call("main", "Film"), "StalkerStalker");
                             // The message is sent and not posted, so the mark has to last as long
                             // as this call. The tree is empty and full again when it returns.
                             const platform::Unprompted timer(true);
                             SendMessageA(application.window("main"), WM_TIMER, 1, 0);
                         },
                         [] {},
                         [&] {
                             // Both halves have to be right: the script has last heard of Stalker,
                             // and the tree says that Stalker is current. Losing the item would
                             // leave another label, or none, in one of them.
                             EXPECT_EQ(application.call("main", "Film"), "StalkerStalker") << empty;
                             SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
                         }});
    }
}

// Also when he is in another field by then.
TEST(PersonTest, KeepsWhatHeTypesInAListThatATimerFillsAnew) {
    // In this loop rest is a string and hides the function of that name which other tests call for
    // a pause. With "hof" he types on after the timer, and with a tab he has left the list before
    // it.
    for (const std::string rest : {"hof", "\t"}) {
        // Neither Rose nor Garden is what he types, so "Gast" can't come from the new items. It
        // has to survive the Reset in the script.
        Application application(
            {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
             {"main.srw",
              "global type main from Window\nend type\n"
              "type who from DropDownList within main\n boolean AllowEditing = true\nend type\n"
              "type other from TextField within main\nend type\n"
              "event Timer ()\n who.Reset()\n who.AddItem(\"Rose\")\n who.AddItem(\"Garden\")\nend event\n"
              "public function string Who ()\n return who.Text\nend function\n"}});
        application.run({[&] {
            SetFocus(application.window("who"));
            typeText("Gast");
            // The tab goes before the timer, the letters go behind it. The calls of serveMessages
            // between them fix this order, so that the list is really filled in the middle of
            // "Gasthof" or after he has gone.
            if (rest == "\t") typeText(rest);
            serveMessages();
            PostMessageA(application.window("main"), WM_TIMER, 1, 0);
            serveMessages();
            if (rest != "\t") typeText(rest);
            serveMessages();
            EXPECT_EQ(application.call("main", "Who"), rest == "\t" ? "Gast" : "Gasthof");
            SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
        }});
    }
}

// Where the answer's script leads to a button, that isn't pressed by what was typed for the field.
TEST(PersonTest, WhatWasTypedForAFieldPressesNoButtonAfterTheAnswer) {
    // The letters are chosen for the button: "b" is the key of "&Bill", and Enter presses a button
    // that has the keyboard. The script gives it the keyboard right after the box, so text that
    // was held for the field would press it if it were simply passed on.
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"main.srw",
          "global type main from Window\nend type\ntype name from TextField within main\nend type\n"
          "type bill from PushButton within main\n string Text = \"&Bill\"\nend type\n"
          "event Timer ()\n MessageBox(\"News\", \"It rains\")\n bill.SetFocus()\nend event\n"
          "event bill.Clicked ()\n main.Tag = \"pressed\"\nend event\n"
          "public function string Told ()\n return Tag\nend function\n"}});
    showBoxes(true);
    application.run({[&] {
                         SetFocus(application.window("name"));
                         // Posted, so this step ends at once, and "bob" is typed in the next one
                         // over the open box. The pause and the Enter after that answer it.
                         PostMessageA(application.window("main"), WM_TIMER, 1, 0);
                     },
                     [] { typeText("bob\n"); }, [] { rest(), typeKey(VK_RETURN); }, [] {},
                     [&] {
                         // Tag stays empty unless the button is clicked. The empty step before
                         // this check lets held keys arrive, if there are such.
                         EXPECT_EQ(application.call("main", "Told"), "");
                         SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
                     }});
    showBoxes(false);
}

// The display hasn't shown the question when he goes on: half of the number was lost. He answers, and there is the next question.
TEST(PersonTest, WhatIsScannedStandsInItsFieldWhole) {
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"main.srw",
          "global type main from Window\nend type\ntype code from TextField within main\nend type\n"
          "type pieces from TextField within main\nend type\n"
          "event Timer ()\n MessageBox(\"News\", \"It rains\")\n MessageBox(\"News\", \"It pours\")\nend event\n"}});
    showBoxes(true);
    // Set in the first step, since the window doesn't exist before run. The lambdas take it by
    // reference and therefore see the value.
    HWND main = 0;
    // Hands the keys to the desk of the presenter, addressed to main and not to the window that
    // has the keyboard by then. Each character is pressed and released, and a tab goes as VK_TAB,
    // while for digits the character is the key code as well.
    const auto press = [&](const char* digits) {   // the display sends them there
        for (; *digits; ++digits)
            for (const bool isDown : {true, false})
                platform::presenting::desk().key(main, *digits == '\t' ? VK_TAB : *digits, {*digits}, 0, isDown);
    };
    // The script shows two boxes in turn, so this is used twice below, each time after a pause
    // that lets the Enter count.
    const auto answer = [] { rest(), typeKey(VK_RETURN); };
    // A press without a release, used three times in a row, acts like a key that is held down. The
    // release comes in the step that types the new number.
    const auto holdBack = [] { pressKey(VK_BACK, "\b"); };
    // Follow the digits: "40" is in the field when the question opens, "04", Tab and "1" come
    // through the display, and "2" comes from the keyboard. Three Backspaces then take away "12",
    // the third with nothing left, and "12" is typed again. That leaves "4004" in the first field
    // and "12" in the second, after both boxes are answered.
    application.run({[&] {
                         main = application.window("main");
                         SetFocus(application.window("code"));
                         typeText("40");
                         serveMessages();
                         PostMessageA(main, WM_TIMER, 1, 0);
                     },
                     [&] { press("04\t1"); }, [&] { typeText("2"); }, holdBack, holdBack, holdBack,
                     [] { releaseKey(VK_BACK), typeText("12"); }, answer, [] {}, answer, [] {},
                     [&] {
                         EXPECT_EQ(application.text("code"), "4004");
                         EXPECT_EQ(application.text("pieces"), "12");
                         SendMessageA(main, WM_CLOSE, 0, 0);
                     }});
    showBoxes(false);
}

// Nor is what he types behind a command, which was meant for where that leads, nor behind the next question.
TEST(PersonTest, WhatIsTypedOverATimersQuestionComesOnlyWhereItWasMeant) {
    // In the first row the text crosses to the next field with Tab and arrives whole. In the
    // second and third a letter with Alt comes between, and what follows it is dropped. In the
    // last "!" makes the Modified event ask a question of its own as soon as Tab leaves the field,
    // so "12" and "34" are dropped, though "4004!" has arrived.
    const struct {
        const char* first;
        int32_t alt;   // a letter with Alt, or 0
        const char* then;
        const char *code, *pieces;
    } cases[] = {{"04", 0, "\t12", "4004", "12"},
                 {"04", 'N', "yes\n12", "4004", ""},
                 {"04", 'P', "12", "4004", ""},
                 {"04", 0, "!\t12\t34", "4004!", ""}};
    for (const auto& one : cases) {
        SCOPED_TRACE(one.then);
        Application application(
            {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
             {"main.srw",
              "global type main from Window\nend type\ntype code from TextField within main\nend type\n"
              "type pieces from TextField within main\nend type\n"
              "event code.Modified ()\n if Right(code.Text, 1) = \"!\" then MessageBox(\"Code\", \"Which one?\")\n"
              "end event\n"
              "event Timer ()\n Tag = String(MessageBox(\"News\", \"Go on?\", IconQuestion, ButtonsYesNo))\n"
              "end event\npublic function string Answer ()\n return Tag\nend function\n"}});
        showBoxes(true);
        // Declared outside the steps, since one step sets it and a later one compares with it.
        int32_t beeps = 0;
        const auto answer = [] { rest(), typeKey(VK_RETURN); };
        application.run({[&] {
                             SetFocus(application.window("code"));
                             typeText("40");
                             serveMessages();
                             PostMessageA(application.window("main"), WM_TIMER, 1, 0);
                         },
                         [&] {
                             // Counted before he types, because the beep has to be due to these
                             // keys.
                             beeps = beepsSoFar();
                             typeText(one.first);
                             if (one.alt) {
                                 // Alt is held around the letter alone. The text behind it is
                                 // ordinary typing again, and that is what must not arrive.
                                 pressKey(VK_MENU);
                                 typeKey(one.alt);
                                 releaseKey(VK_MENU);
                             }
                             typeText(one.then);
                         },
                         [&] {
                             // "yes" and its Enter are among the keys typed so far, and still the
                             // question is open. Tag gets its value only when MessageBox returns.
                             EXPECT_EQ(application.call("main", "Answer"), "");
                             // Where text is dropped because of a command, a beep tells him. In
                             // the rows without Alt there must be none at this point, as the text
                             // is still held and will come.
                             EXPECT_EQ(beepsSoFar() > beeps, one.alt != 0);   // else he would type it again
                         },
                         answer, [] {}, answer, [] {},
                         [&] {
                             EXPECT_EQ(application.text("code"), one.code);
                             EXPECT_EQ(application.text("pieces"), one.pieces);
                             SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
                         }});
        showBoxes(false);
    }
}

// A list view or a tree of jobs, whose names can be changed. In the scripts <clear> empties it, <add> takes a name and a picture, and <name> is
// what EndLabelEdit gets.
Compiled::Sources jobsWindow(bool isTree, std::string scripts) {
    // The second word includes its bracket because the tree needs the parent 0 as a first
    // argument. <add>("Job", 0) becomes jobs.InsertItemLast(0, "Job", 0) in the tree and
    // jobs.AddItem("Job", 0) in the list.
    const std::pair<std::string, std::string> words[] = {
        {"<clear>", isTree ? "jobs.DeleteItem(0)" : "jobs.DeleteItems()"},
        {"<add>(", isTree ? "jobs.InsertItemLast(0, " : "jobs.AddItem("},
        {"<name>", isTree ? "newtext" : "newlabel"}};
    // The common scripts are put in front before the words are replaced, because Open uses <add>
    // itself. The window thus begins with one item, Job, and Told gives what the scripts of a test
    // have put into Tag.
    scripts =
        "event Open ()\n <add>(\"Job\", 0)\nend event\npublic function string Told ()\n return Tag\nend function\n" +
        scripts;
    // The search begins at the start after each replacement and ends when the word is gone. It
    // does end, since none of the meanings contains one of the words.
    for (const auto& [word, meaning] : words)
        for (size_t at; (at = scripts.find(word)) != std::string::npos;) scripts.replace(at, word.size(), meaning);
    // Read is declared for kzm_custom01, so a test can start it with WM_USER. A test that needs it
    // brings the script, and for the others it stays a mere declaration.
    return {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
            {"main.srw",
             "global type main from Window\n integer Width = 3000\n integer Height = 2000\n event Read () for "
             "kzm_custom01\nend type\n"
             "type jobs from " +
                 std::string(isTree ? "TreeViewControl" : "ListViewControl") +
                 " within main\n boolean EditLabels = true\n integer Width = 900\n integer Height = 900\n" +
                 (isTree ? "" : " ListLook Look = LookList\n") + "end type\n" + scripts}};
}

// Begins the change of a name without a click and its delay. The control has to have the keyboard
// first, since both messages expect that.
void editFirstName(HWND jobs, bool isTree) {
    SetFocus(jobs);
    // A tree names its items by handles, so the first one has to be asked for. In a list it is
    // simply index 0.
    isTree ? SendMessageA(jobs, TVM_EDITLABELA, 0, SendMessageA(jobs, TVM_GETNEXTITEM, TVGN_ROOT, 0))
           : SendMessageA(jobs, LVM_EDITLABELA, 0, 0);
}

// And while he types a new name over an item. Where that doesn't come again, the script hears of no name.
TEST(PersonTest, TypesTheNameOfAnItemThatATimerBringsAgain) {
    // Tree and list, each with a timer that brings Job back or leaves the control empty. With Job
    // there, the halves "ab" and "cd" have to become one name, and without it EndLabelEdit has to
    // get null although letters were typed.
    for (const bool isTree : {false, true})
        for (const bool isThere : {true, false}) {
            SCOPED_TRACE(isTree ? "tree" : "list");
            Application application(jobsWindow(
                isTree, "event Timer ()\n <clear>\n" + std::string(isThere ? " <add>(\"Job\", 0)\n" : "") +
                            "end event\nevent jobs.EndLabelEdit ()\n"
                            " if IsNull(<name>) then main.Tag += \"null\" else main.Tag += <name>\nend event\n"));
            application.run({[&] {
                editFirstName(application.window("jobs"), isTree);
                // The first half goes in before the timer's message is posted, and serveMessages
                // makes sure that it has arrived. The second half and its Enter come after the
                // control was filled anew.
                typeText("ab");
                serveMessages();
                PostMessageA(application.window("main"), WM_TIMER, 1, 0);
                serveMessages();
                typeText("cd\n");
                serveMessages();
                // The script appends to Tag, so "abcd" also shows that EndLabelEdit came once. An
                // edit that ended at the clearing and began again would leave more than this.
                EXPECT_EQ(application.call("main", "Told"), isThere ? "abcd" : "null");
                SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
            }});
        }
}

// And when the second click on it was just before that. Else what he types looks for another item, and Enter presses a button.
TEST(PersonTest, BeginsTheNameThatHeHasClickedThoughATimerFillsTheListAnew) {
    for (const bool isTree : {true, false}) {
        SCOPED_TRACE(isTree ? "tree" : "list");
        // The timer puts New in front of Job, so the item that he has clicked comes back at
        // another place. It can't be found by its old position.
        Application application(
            jobsWindow(isTree,
                       "event Timer ()\n <clear>\n <add>(\"New\", 0)\n <add>(\"Job\", 0)\nend event\n"
                       "event jobs.EndLabelEdit ()\n main.Tag += <name>\nend event\n"));
        const auto clickIt = [&] {
            const HWND jobs = application.window("jobs");
            // The rectangle carries a question before it carries the answer. A tree reads the
            // handle of the item from its first bytes, and a list reads there which part is
            // wanted. The handle goes through an int32_t and has to fit into 32 bits.
            RECT place{isTree ? static_cast<int32_t>(SendMessageA(jobs, TVM_GETNEXTITEM, TVGN_ROOT, 0)) : LVIR_LABEL, 0,
                       0, 0};
            // The third argument has two meanings: for the tree 1 asks for the rectangle of the
            // text alone, and for the list 0 is the index of the first item.
            SendMessageA(jobs, isTree ? TVM_GETITEMRECT : LVM_GETITEMRECT, isTree, reinterpret_cast<intptr_t>(&place));
            // Five pixels into the label and at half its height, so that the click hits the name
            // and not a picture or tick beside it.
            POINT point{place.left + 5, (place.top + place.bottom) / 2};
            ClientToScreen(jobs, &point);
            // The pause keeps the second click from being the second half of a double click. The
            // first one then selects the item, and the second asks to change its name.
            rest();
            click(point);
        };
        // After a second click the editing begins only with a delay. The timer is posted within
        // that delay, and the 700 ms behind it let the delay run out. "Roof" is typed after that,
        // and has to find an open edit field.
        application.run({clickIt, clickIt, [&] { PostMessageA(application.window("main"), WM_TIMER, 1, 0); },
                         [] { usleep(700'000); }, [] {}, [] {}, [] { typeText("Roof\n"); },
                         [&] {
                             EXPECT_EQ(application.call("main", "Told"), "Roof");
                             SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
                         }});
    }
}

// A menu leaves the keys in the field. Its script that fills the list anew is no reason to lose the name.
TEST(PersonTest, HisOwnScriptThatFillsTheListAnewFinishesTheName) {
    for (const bool isTree : {true, false}) {
        SCOPED_TRACE(isTree ? "tree" : "list");
        // Read uses Tag as the new label after it has cleared the control. This works only if the
        // clearing first ends the edit and EndLabelEdit has put the typed name into Tag.
        Application application(jobsWindow(isTree,
                                           "event Read ()\n <clear>\n <add>(Tag, 0)\nend event\n"
                                           "event jobs.EndLabelEdit ()\n main.Tag = <name>\nend event\n"));
        application.run({[&] {
            editFirstName(application.window("jobs"), isTree);
            typeText("Roof");
            serveMessages();
            // Here false marks the message as the person's own doing, in contrast to the timers of
            // the other tests. His own command finishes the name, while a timer would let him type
            // on.
            const platform::Unprompted person(false);
            // Sent, so the script has run to its end when the call returns, and the name can be
            // checked without serving messages.
            SendMessageA(application.window("main"), WM_USER, 0, 0);
            EXPECT_EQ(application.call("main", "Told"), "Roof");
            SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
        }});
    }
}

// Customers have one name. Whichever of them come, go and move meanwhile, he is still with his own.
TEST(PersonTest, StaysWithHisItemAmongNamesakesWhenATimerFillsTheListAnew) {
    // Each digit is an item with that key. Key 0 is called Weber and the others Müller. "123" to
    // "13" gives nothing, for the two that remain are namesakes and not his. "01" to "04" gives 4,
    // since he had the one Müller then and there is one Müller now. A dash stands for a null key,
    // and there the place among the namesakes decides.
    const struct {
        std::string before, after, chosen;   // by their keys; he ticks the second one
    } cases[] = {
        {"123", "23", "2"},  {"123", "4123", "2"}, {"123", "321", "2"},
        {"123", "13", ""},   {"123", "143", ""},   {"01", "021", "1"},   // he had no namesake
        {"01", "04", "4"},                                               // the script gives other keys each time
        {"---", "---", "2"},                                             // or none
    };
    // The rows become two array literals of the script, such as "123", "123" and so on, with a
    // comma before all but the first. One window can then go through all the cases.
    std::string before, after;
    for (const auto& each : cases) {
        before += (before.empty() ? "\"" : ", \"") + each.before + "\"";
        after += (after.empty() ? "\"" : ", \"") + each.after + "\"";
    }
    for (const std::string kind : {"ListView", "TreeView"})
        for (const bool isKeyLate : {false, true}) {
            const bool isTree = kind[0] == 'T';
            // A list counts its items from 1, while a tree leads from one handle to the next.
            // These four strings hide the difference, so that Fill and Chosen are written once.
            const std::string add = isTree ? "list.InsertItemLast(0, " : "list.AddItem(",
                              clear = isTree ? " while list.FindItem(NodeRoot, 0) > 0\n"
                                               "  list.DeleteItem(list.FindItem(NodeRoot, 0))\n end while\n"
                                             : " list.DeleteItems()\n",
                              first = isTree ? "list.FindItem(NodeRoot, 0)" : "1",
                              next = isTree ? "list.FindItem(NodeNext, item)" : "place";
            // Next moves Turn on and fills in the first keys, and Timer uses the second keys of
            // the same Turn, so Next has to be called before the timer of each case. Chosen walks
            // until no item is left. It adds the key once if the item is selected and has the
            // focus, and once more if it is ticked, and takes the place where the key is null.
            Application application(
                {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
                 {"main.srw",
                  "global type main from Window\n integer Width = 3000\n integer Height = 2000\n integer Turn\n"
                  " string Before[] = {" +
                      before + "}\n string After[] = {" + after +
                      "}\nend type\n"
                      "type list from " +
                      kind +
                      "Control within main\n integer Width = 900\n integer Height = 900\n boolean CheckBoxes = true\n" +
                      (isTree ? "" : " ListLook Look = LookReport\n") + "end type\nevent Open ()\n" +
                      (isTree ? "" : " list.AddColumn(\"Name\", AlignLeft, 400)\n") +
                      "end event\n"
                      "public subroutine Fill (string keys)\n long i, item\n " +
                      kind + "Entry entry\n" + clear +
                      " for i = 1 to Len(keys)\n  string key = Mid(keys, i, 1), name = \"Müller\"\n"
                      "  if key = \"0\" then name = \"Weber\"\n" +
                      (isKeyLate ? "  item = " + add + "name, 0)\n  list.GetItem(item, entry)\n" : "") +
                      "  entry.Label = name\n  if key = \"-\" then SetNull(entry.Data) else entry.Data = key\n  " +
                      (isKeyLate ? "list.SetItem(item, entry)" : add + "entry)") +
                      "\n end for\nend subroutine\n"
                      "public function string Next ()\n Turn += 1\n Fill(Before[Turn])\n return \"\"\nend function\n"
                      "event Timer ()\n Fill(After[Turn])\nend event\n"
                      "public function string Chosen ()\n " +
                      kind + "Entry entry\n string all\n long item = " + first +
                      ", place = 1\n while item > 0 and list.GetItem(item, entry) > 0\n"
                      "  string key = String(place)\n  if not IsNull(entry.Data) then key = entry.Data\n"
                      "  if entry.Selected and entry.HasFocus then all += key\n"
                      "  if entry.StatePictureIndex = 2 then all += key\n  place += 1\n  item = " +
                      next + "\n end while\n return all\nend function\n"}});
            application.run({[&] {
                SetFocus(application.window("list"));
                for (const auto& each : cases) {
                    SCOPED_TRACE(kind + " " + each.before + " " + each.after + (isKeyLate ? " late" : ""));
                    application.call("main", "Next");
                    // Home leads to the first item from wherever the Down before it went, so the
                    // next Down is sure to reach the second item. Space ticks it.
                    for (const int32_t key : {VK_DOWN, VK_HOME, VK_DOWN, VK_SPACE}) typeKey(key);
                    serveMessages();
                    PostMessageA(application.window("main"), WM_TIMER, 1, 0);
                    serveMessages();
                    // The result of Chosen has the key twice, as "22" for the key 2. A tick that
                    // stayed with one item while the selection went to another would give two
                    // different digits, and where his item is gone both have to be gone.
                    EXPECT_EQ(application.call("main", "Chosen"), each.chosen + each.chosen);   // selected and ticked
                }
                SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
            }});
        }
}

// A colleague has deleted Bert, whom he has selected or is renaming, and a timer's script ("?") shows that. What he types on, and his Delete key ("~"),
// were meant for Bert: no other pupil is deleted or opened, until he chooses one. After a pause ("|") neither, nor when he has been elsewhere ("@").
TEST(PersonTest, NobodyTakesThePlaceOfAnItemThatATimerTakesAway) {
    // The signs that the other comment leaves out are ":" for a wait of 1.1 seconds, "_" for Down
    // and "=" for beginning a new name. Other characters are typed, and "b" finds Bert by his
    // letter. After ":" the letters "ce" would find Cem in a search, and the Delete behind them
    // would take him. In the last row Down is a choice, so Cem does go.
    const struct {
        bool isFilledAnew;
        const char *typed, *stay;
    } cases[] = {{false, "b?|~ \n@~\n", "Anna Cem Dora "},
                 {true, "b?|~ \n@~\n", "Anna Cem Dora "},
                 {false, "b=Ro?d~\n|~\n", "Anna Cem Dora "},
                 {true, "b=Ro?d~\n|~\n", "Anna Cem Dora "},
                 {false, "b=Ro?:ce~\n|~\n", "Anna Cem Dora "},
                 {true, "b=Ro?:ce~\n|~\n", "Anna Cem Dora "},
                 {false, "b?|_~", "Anna Dora "}};
    for (const auto& one : cases)
        for (const bool isTree : {true, false}) {
            SCOPED_TRACE(std::string(isTree ? "tree " : "list ") + one.typed +
                         (one.isFilledAnew ? ", filled anew" : ""));
            // The script takes away the second pupil: item 2 in the list, and in the tree the one
            // next to the first root item. The names are then joined with a blank behind each,
            // which is why the expected texts end with one.
            const std::string kind = isTree ? "TreeViewControl" : "ListViewControl",
                              add = isTree ? "InsertItemLast(0, name, 0)" : "AddItem(name, 0)",
                              clear = isTree ? "DeleteItem(0)" : "DeleteItems()",
                              take = isTree ? "DeleteItem(pupils.FindItem(NodeNext, pupils.FindItem(NodeRoot, 0)))"
                                            : "DeleteItem(2)",
                              names = isTree
                                          ? " long item\n TreeViewEntry entry\n item = pupils.FindItem(NodeRoot, 0)\n"
                                            " while item > 0\n  pupils.GetItem(item, entry)\n"
                                            "  all += entry.Label + \" \"\n  item = pupils.FindItem(NodeNext, item)\n"
                                            " end while\n"
                                          : " integer i\n string name\n for i = 1 to pupils.TotalItems()\n"
                                            "  pupils.GetItem(i, 1, name)\n  all += name + \" \"\n end for\n";
            // The timer removes Bert alone or builds the other three anew, as the row says. In the
            // list ItemActivate writes "opened " into Tag, and Pupils puts Tag before the names,
            // so an item opened by Enter spoils the result just as a deleted one does.
            Application application(
                {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
                 {"main.srw",
                  "global type main from Window\n integer Width = 3000\n integer Height = 2000\nend type\n"
                  "type other from TextField within main\n integer X = 2000\nend type\ntype pupils from " +
                      kind +
                      " within main\n boolean EditLabels = true\n boolean DeleteItems = true\n integer Width = 900\n"
                      " integer Height = 900\nend type\npublic subroutine Add (string name)\n pupils." +
                      add +
                      "\nend subroutine\nevent Open ()\n Add(\"Anna\")\n Add(\"Bert\")\n Add(\"Cem\")\n Add(\"Dora\")\n"
                      "end event\nevent Timer ()\n pupils." +
                      (one.isFilledAnew ? clear + "\n Add(\"Anna\")\n Add(\"Cem\")\n Add(\"Dora\")" : take) +
                      "\nend event\n" +
                      (isTree ? "" : "event pupils.ItemActivate ()\n main.Tag += \"opened \"\nend event\n") +
                      "public function string Pupils ()\n string all\n" + names +
                      " return Tag + all\nend function\n"}});
            Application::Steps steps{[&] { SetFocus(application.window("pupils")); }};
            for (const char* each = one.typed; *each; ++each)
                steps.push_back([&, sign = *each] {
                    const HWND pupils = application.window("pupils");
                    switch (sign) {
                    case '?': PostMessageA(application.window("main"), WM_TIMER, 1, 0); break;
                    case '|': rest(); break;
                    // Longer than the pauses between letters that belong together, so "ce" begins
                    // afresh and doesn't continue what was typed before.
                    case ':': usleep(1'100'000); break;
                    case '~': typeKey(VK_DELETE); break;
                    case '_': typeKey(VK_DOWN); break;
                    case '@':
                        // The keyboard goes to the other field and comes back, which ends nothing:
                        // the Delete after it must still hit nobody.
                        SetFocus(application.window("other"));
                        SetFocus(pupils);
                        break;
                    case '=':
                        // The tree edits its current item, which "b" has reached. The list gets
                        // index 1, which is Bert, since the messages count from 0 where the script
                        // counts from 1.
                        isTree ? SendMessageA(pupils, TVM_EDITLABELA, 0,
                                              SendMessageA(pupils, TVM_GETNEXTITEM, TVGN_CARET, 0))
                               : SendMessageA(pupils, LVM_EDITLABELA, 1, 0);
                        break;
                    default: typeText({sign});
                    }
                });
            steps.push_back([&] {
                EXPECT_EQ(application.call("main", "Pupils"), one.stay);
                SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
            });
            application.run(steps);
        }
}

// He finds an item by its name, and a timer asks before the letter that tells it from another one.
TEST(PersonTest, FindsTheItemWhoseNameATimersQuestionInterrupts) {
    // The three kinds keep their choices in different ways, and each is answered once by Enter and
    // once by a click on the button of the box.
    for (const std::string kind : {"TextList", "DropDownList", "Rowscape"})
        for (const bool clicks : {false, true}) {
            SCOPED_TRACE(kind);
            // "offset " fits two items, and the first of them is "offset 120". "90" has to
            // continue that search and reach "offset 90". If the search began anew after the box,
            // it would find "90 g kraft", in the Rowscape the value 9 instead of 1.
            Application application(
                {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
                 {"main.srw",
                  "global type main from Window\nend type\ntype paper from " + kind + " within main\n" +
                      (kind == "Rowscape" ? " integer Width = 2000\n integer Height = 600\n"
                                          : " string Items[] = {\"offset 120\", \"offset 90\", \"90 g kraft\"}\n") +
                      "end type\n" +
                      (kind == "Rowscape"
                           ? "event paper.Constructor ()\n Create(\"rowscape(processing=grid) column(name=p type=long "
                             "width=150 value(show='offset 120' data=2) value(show='offset 90' data=1) value(show='90 "
                             "g kraft' data=9))\")\n InsertRow(0)\nend event\n"
                           : "") +
                      "event Timer ()\n MessageBox(\"Alarm\", \"Order paper\")\nend event\n"
                      "public function string Paper ()\n " +
                      (kind == "TextList"   ? "return paper.SelectedItem()"
                       : kind == "Rowscape" ? "paper.AcceptText()\n return String(paper.GetItemNumber(1, 1))"
                                            : "return paper.Text") +
                      "\nend function\n"}});
            showBoxes(true);
            application.run({[&] {
                                 SetFocus(application.window("paper"));
                                 // The blank at the end belongs to the name. The search is thus
                                 // still undecided when the timer comes, and depends on the
                                 // letters that are typed over the box.
                                 typeText("offset ");
                                 serveMessages();
                                 PostMessageA(application.window("main"), WM_TIMER, 1, 0);
                             },
                             [] { typeText("90"); },
                             [&] {
                                 // After the pause the Enter or the click counts as an answer. The
                                 // box is the active window then, so its button is found there.
                                 rest();
                                 clicks ? click(middleOf(GetDlgItem(GetActiveWindow(), IDOK))) : typeKey(VK_RETURN);
                             },
                             [] {}, [] {},
                             [&] {
                                 // The Rowscape gives the data behind the shown text, so 1 stands
                                 // for "offset 90". The other two give the text itself.
                                 EXPECT_EQ(application.call("main", "Paper"), kind == "Rowscape" ? "1" : "offset 90");
                                 SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
                             }});
            showBoxes(false);
        }
}

// He has seen a timer's question. One letter is an answer or nothing, and more of them are a text for the field. So is a digit.
TEST(PersonTest, ASingleLetterAtATimersQuestionIsNoText) {
    // The last column is the field after the question is closed. "Li" means that nothing has come,
    // as after "j", which is no letter of either button. "5" and "12" have replaced it, and "n"
    // has given the answer 2 and no text.
    const struct {
        const char *typed, *answer, *name;
    } cases[] = {{"j", "", "Li"},  {"j\n", "", "Li"},  {"j\t", "", "Li"},
                 {"5\t", "", "5"}, {"n\n", "2", "Li"}, {"12\t", "", "12"}};
    // The same question as a message box and as a window of the application with two buttons. The
    // timer opens the one or the other.
    for (const bool isBox : {true, false})
        for (const auto& one : cases) {
            SCOPED_TRACE(std::string(isBox ? "box " : "window ") + one.typed);
            Application application(
                {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
                 {"main.srw", std::string("global type main from Window\nend type\ntype name from TextField within "
                                          "main\n string Text = \"Li\"\n"
                                          "end type\ntype other from TextField within main\nend type\n"
                                          "event Timer ()\n ") +
                                  (isBox ? "Tag = String(MessageBox(\"News\", \"Go on?\", IconQuestion, ButtonsYesNo))"
                                         : "Open(question)") +
                                  "\n"
                                  "end event\npublic function string Answer ()\n return Tag\nend function\n"},
                 {"question.srw",
                  "global type question from Window\n WindowType WindowType = WindowResponse\nend type\n"
                  "type yes from PushButton within question\n string Text = \"&Yes\"\nend type\n"
                  "type no from PushButton within question\n string Text = \"&No\"\nend type\n"
                  "event yes.Clicked ()\n main.Tag = \"1\"\n Close(parent)\nend event\n"
                  "event no.Clicked ()\n main.Tag = \"2\"\n Close(parent)\nend event\n"}});
            showBoxes(true);
            application.run({[&] {
                                 SetFocus(application.window("name"));
                                 // The whole text is selected, so whatever reaches the field
                                 // replaces "Li" and doesn't stand behind it.
                                 SendMessageA(application.window("name"), EM_SETSEL, 0, -1);
                                 PostMessageA(application.window("main"), WM_TIMER, 1, 0);
                             },
                             [&] { rest(), typeText(one.typed); }, [] { rest(); },
                             [&] {
                                 EXPECT_EQ(application.call("main", "Answer"), one.answer);
                                 // Where the keys were no answer the question is still open. This
                                 // Enter closes it, so that a text held for the field can arrive
                                 // before the check.
                                 if (!*one.answer) typeKey(VK_RETURN);
                             },
                             [] {}, [] {},
                             [&] {
                                 // Text goes on to the field from a message box only. Behind a
                                 // window of the application "Li" stays, also after a digit or
                                 // "12".
                                 EXPECT_EQ(application.text("name"), isBox ? one.name : "Li");
                                 SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
                             }});
            showBoxes(false);
        }
}

// He has chosen there, and can't type.
TEST(PersonTest, KeepsWhatHeHasChosenInAListThatATimerFillsAnew) {
    // Both kinds have the same three items, and the timer puts two others in their place. Rose
    // moves from the third place to the second, so she has to be found by her name, and Ivy
    // doesn't come back.
    for (const std::string kind : {"TextList", "DropDownList"})
        for (const std::string name : {"Rose", "Ivy"}) {   // the second isn't there again
            SCOPED_TRACE(kind + " " + name);
            Application application(
                {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
                 {"main.srw",
                  "global type main from Window\nend type\ntype who from " + kind +
                      " within main\n string Items[] = {\"Ash\", \"Ivy\", \"Rose\"}\nend type\n"
                      "event Timer ()\n who.Reset()\n who.AddItem(\"Elm\")\n who.AddItem(\"Rose\")\nend event\n"
                      "public function string Who ()\n return " +
                      (kind == "TextList" ? "who.SelectedItem()" : "who.Text") + "\nend function\n"}});
            application.run({[&] {
                SetFocus(application.window("who"));
                // The first letter is enough, as the three names begin differently. The check
                // after it makes sure that the choice was there before the timer.
                typeText(name.substr(0, 1));
                serveMessages();
                EXPECT_EQ(application.call("main", "Who"), name);
                PostMessageA(application.window("main"), WM_TIMER, 1, 0);
                serveMessages();
                // For the name that is gone the choice has to be empty. The item that now has its
                // old place, which is Rose, must not be taken instead.
                EXPECT_EQ(application.call("main", "Who"), name == "Rose" ? name : "");
                SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
            }});
        }
}

// Nor is anything else that was meant for the window behind it, until he pauses.
TEST(PersonTest, NobodyAnswersATimersQuestionBeforeHeSeesIt) {
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"main.srw",
          "global type main from Window\nend type\n"
          "event Timer ()\n Tag += String(MessageBox(\"Game\", \"End it?\", IconQuestion, ButtonsYesNo))\n"
          "end event\npublic function string Answer ()\n return Tag\nend function\n"}});
    showBoxes(true);
    // The button is looked for when the step runs, as the box opens only after the timer's message
    // has been handled.
    const auto clickNo = [] { click(middleOf(GetDlgItem(GetActiveWindow(), IDNO))); };
    // Before the pause he clicks No, types Tab and a blank, presses Down and Enter, and clicks
    // again. Each of these could press a button of the box. They follow one another without a
    // rest, so none of them counts.
    application.run({[&] { PostMessageA(application.window("main"), WM_TIMER, 1, 0); }, clickNo,
                     [] { typeText("\t "); }, [] { typeKey(VK_DOWN), typeKey(VK_RETURN); }, clickNo,
                     [&] {
                         // Still no answer after all those keys and clicks. The same click then
                         // counts after a rest, and since Tag is appended to, the "2" at the end
                         // shows that it was the single answer.
                         EXPECT_EQ(application.call("main", "Answer"), "");
                         rest();
                         clickNo();
                     },
                     [&] {
                         EXPECT_EQ(application.call("main", "Answer"), "2");
                         SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
                     }});
    showBoxes(false);
}

// Tab behind the last field leads to a button, where somebody goes on without looking. Then he looks.
TEST(PersonTest, ATextThatGoesOnAtAButtonPressesNone) {
    // Tab leads from name to the box paid, to the button bill and to town. Told gives what was
    // pressed and what stands in town, and empties both, so the cases can share one window without
    // seeing each other's results.
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"main.srw",
          "global type main from Window\nend type\ntype name from TextField within main\nend type\n"
          "type paid from CheckButton within main\n string Text = \"&Paid\"\nend type\n"
          "type bill from PushButton within main\n string Text = \"Make &invoice\"\n boolean DefaultButton = true\nend "
          "type\n"
          "type town from TextField within main\nend type\n"
          "event paid.Clicked ()\n main.Tag += \"paid \"\nend event\n"
          "event bill.Clicked ()\n main.Tag += \"invoice \"\nend event\n"
          "public function string Told ()\n string told = Tag + town.Text\n Tag = \"\"\n town.Text = \"\"\n return "
          "told\nend function\n"}});
    // The texts contain the keys of the two buttons, "p" and "i", and blanks and Enters besides.
    // "ivy" presses nothing, while a lone "i" after a pause does, and so does a blank or an Enter
    // right behind Tab. "ii" gives one invoice, not two. In the fourth case a single "x" at each
    // button is passed over, and "Ulm" arrives in town.
    const struct {
        const char *typed, *later, *told;
    } cases[] = {{"rose\tivy hedge\t12\n", "", ""}, {"rose\tivy ", "i", "invoice "},
                 {"rose\t", "Lilly Pip\n", ""},    // he has come back, and believes to be in the field
                 {"rose\tx\tx\tUlm", "", "Ulm"},   // as people cross a box
                 {"rose\t ", "", "paid "},          {"rose\t\t\n", "", "invoice "},
                 {"rose\t\t", "ivy", ""},   // he has looked at the paper, and believes to be in the next row
                 {"\tii", "", "invoice "}};
    Application::Steps steps;
    // The steps keep a reference to the row, not a copy. That holds because cases lives until run
    // has ended.
    for (const auto& one : cases) {
        steps.push_back([&] {
            SetFocus(application.window("name"));
            typeText(one.typed);
        });
        // With a second part there is a pause before it, so its first letter no longer belongs to
        // the text before. Without one the step that follows types nothing.
        if (*one.later) steps.push_back([] { usleep(600'000); });
        steps.push_back([&] { typeText(one.later); });
        // The wait after the second part lets a lone letter such as "i" be taken as a key of its
        // button, which can be known only when no further letter follows.
        if (*one.later) steps.insert(steps.end(), {[] { usleep(600'000); }, [] {}});
        steps.push_back([&] { EXPECT_EQ(application.call("main", "Told"), one.told) << one.typed; });
    }
    steps.push_back([&] { SendMessageA(application.window("main"), WM_CLOSE, 0, 0); });
    application.run(steps);
}

// Such as those of a calculator, which stand for its buttons.
TEST(PersonTest, KeysThatAScriptHearsAreNoTextWhereNobodyCanType) {
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"main.srw",
          "global type main from Window\nend type\ntype clear from PushButton within main\n string Text = "
          "\"&Clear\"\nend type\n"
          "event KeyDown ()\n Tag += \"k\"\nend event\n"
          "public function string Told ()\n return Tag\nend function\n"}});
    // The button has the keyboard and takes no text, but the window's script has a KeyDown event.
    // Four digits typed quickly have to reach it as four events, and not be put aside as a text
    // that nobody can receive.
    application.run({[] { typeText("1234"); },
                     [&] {
                         EXPECT_EQ(application.call("main", "Told"), "kkkk");
                         SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
                     }});
}

// Who presses Save is asked by the field first, and answers by a press that closes the window: its release comes only later, elsewhere.
TEST(PersonTest, AButtonHasItsClickThoughAPressAnswersTheField) {
    // The question comes from a text field, from a list, or from a list that posts the call, so
    // that the window opens during the click on save or shortly after it.
    for (const auto& [field, way] :
         {std::pair{std::string("TextField"), std::string()}, {"DropDownList", ""}, {"DropDownList", "post "}}) {
        SCOPED_TRACE(way + field);
        const std::string event = field == "TextField" ? "Modified" : "SelChanged";
        // The click on save takes the keyboard from price, whose event opens pick. That closes
        // itself at the press of the mouse and stands at another place, so the release of this
        // press no longer belongs to it. Clicked appends to the text of the button, so "saved"
        // also means that it came once.
        Application application(
            {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
             {"main.srw",
              "global type main from Window\nend type\n"
              "type price from " +
                  field + " within main\n " +
                  (field == "TextField" ? "string Text = \"5\"" : "string Items[] = {\"6\"}") +
                  "\nend type\n"
                  "type save from PushButton within main\n integer Y = 300\nend type\n"
                  "event price." +
                  event + " ()\n " + way +
                  "Ask()\nend event\npublic subroutine Ask ()\n Open(pick)\nend subroutine\nevent save.Clicked ()\n "
                  "Text += \"saved\"\nend event\n"},
             {"pick.srw",
              "global type pick from Window\n WindowType WindowType = WindowResponse\nend type\n"
              "event MousePressed ()\n Close(this)\nend event\nevent Open ()\n Move(1500, 1000)\nend event\n"}});
        // The point is kept from the press to the release, since pick has closed by then and can't
        // be asked for its place.
        POINT inPick;
        application.run({[&] {
                             if (field == "TextField") {
                                 typeText("6");
                             } else {
                                 // VK_F1 + 3 is F4. Down then marks the item, and the click on
                                 // save closes the list and makes it the choice, which raises
                                 // SelChanged.
                                 typeKey(VK_F1 + 3);   // opens the list
                                 typeKey(VK_DOWN);
                             }
                             clickOn(application.window("save"));
                         },
                         [&] {
                             rest();
                             inPick = middleOf(application.window("pick"));
                             pressButton(inPick);
                         },
                         [&] { releaseButton(inPick); },
                         [&] {
                             EXPECT_EQ(application.text("save"), "saved");
                             SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
                         }});
    }
}

// A field asks or refuses with a box, and may take the keyboard back. The box has got the release of the mouse.
TEST(PersonTest, AfterABoxTheNextClickCounts) {
    const std::vector<std::string> others = {"TextField",   "TextList", "DropDownList",    "PushButton",
                                             "CheckButton", "TextArea", "TreeViewControl", "ListViewControl"};
    // The other controls stand in the window of the field or in another sheet, and the field takes
    // the keyboard back after its box or leaves it. The last row is the one in which the clicked
    // control may keep the keyboard.
    const struct {
        std::string place, then;   // where the others are
    } cases[] = {{"main", "SetFocus()"}, {"sheet", "SetFocus()"}, {"sheet", ""}};
    for (const auto& [place, then] : cases) {
        SCOPED_TRACE(place + " " + then);
        std::string controls;
        // The controls stand one below the other, 200 units apart and 150 high, so a click in the
        // middle of one can't hit its neighbour.
        for (size_t i = 0; i < others.size(); ++i)
            controls += "type other" + std::to_string(i) + " from " + others[i] + " within " + place +
                        "\n integer X = 600, Y = " + std::to_string(200 * i) +
                        ", Width = 400, Height = 150\nend type\n";
        const bool isSheet = place == "sheet";
        // FocusLost asks only if the text is "-", and sets it to "5" before it shows the box. The
        // box takes the keyboard as well, so without that order the event could ask again.
        Application application(
            {{"test.sra",
              "global type test from Application\nend type\nevent Open ()\n Open(desk)\n"
              " OpenSheet(sheet, desk, 0, SheetOriginal)\n OpenSheet(main, desk, 0, SheetOriginal)\nend event\n"},
             {"desk.srw",
              "global type desk from Window\n WindowType WindowType = WindowFrame\n integer Width = 3500, Height = "
              "2500\nend type\n"},
             {"sheet.srw", "global type sheet from Window\n integer Width = 1200, Height = 2000\nend type\n" +
                               (isSheet ? controls : "") + "event Open ()\n Move(1300, 0)\nend event\n"},
             {"main.srw",
              "global type main from Window\n integer Width = 1200, Height = 2000\nend type\n"
              "type price from TextField within main\n integer Width = 400, Height = 80\nend type\n"
              "type name from TextField within main\n integer Y = 200, Width = 400, Height = 80\nend type\n" +
                  (isSheet ? "" : controls) +
                  "event Open ()\n Move(0, 0)\nend event\n"
                  "event price.FocusLost ()\n if Text <> \"-\" then return\n Text = \"5\"\n"
                  " MessageBox(\"Shop\", \"No\")\n " +
                  then + "\nend event\n"}});
        showBoxes(true);
        Application::Steps steps;
        for (size_t i = 0; i < others.size(); ++i) {
            const std::string other = "other" + std::to_string(i);
            steps.push_back([&, other] {
                SetFocus(application.window("price"));
                // The "-" arms the question for this round. The click on the other control then
                // takes the keyboard from price, and the box opens while the mouse button is still
                // down.
                SetWindowTextA(application.window("price"), "-");
                clickOn(application.window(other));
            });
            steps.push_back([] { typeKey(VK_RETURN); });
            steps.push_back([&, other, i] {
                const HWND pressed = application.window(other), focus = GetFocus();
                // Where the script doesn't take the keyboard back, it belongs to the clicked
                // control or to a child window inside it. Otherwise it has to be in price again.
                EXPECT_TRUE(then.empty() ? focus == pressed || IsChild(pressed, focus)
                                         : focus == application.window("price"))
                    << others[i];
                // A control that waits for a release which went to the box would hold the mouse,
                // and the next click would be lost to it. An open list is the exception, since it
                // holds the mouse as long as it is open.
                EXPECT_TRUE(!GetCapture() || SendMessageA(pressed, CB_GETDROPPEDSTATE, 0, 0)) << others[i];
                EXPECT_FALSE(SendMessageA(pressed, BM_GETSTATE, 0, 0) & BST_PUSHED);
                // The tick shows whether the click has counted: it has for the check button if the
                // keyboard stayed there, and it hasn't if the field took it back. The other
                // controls give 0 in any case.
                EXPECT_EQ(SendMessageA(pressed, BM_GETCHECK, 0, 0), then.empty() && others[i] == "CheckButton");
                SetWindowTextA(application.window("name"), "");
                // The click that the test is named for. If it counts, name has the keyboard, and
                // "Berg" stands there one step later.
                clickOn(application.window("name"));
                typeText("Berg");
            });
            steps.push_back([&, i] { EXPECT_EQ(application.text("name"), "Berg") << others[i]; });
        }
        steps.push_back([&] {
            // Switched back inside the last step, before the frame closes. The frame is closed
            // here, not main, because it holds the sheets.
            showBoxes(false);
            SendMessageA(application.window("desk"), WM_CLOSE, 0, 0);
        });
        application.run(steps);
    }
}

// Events go on under a message box, but none of them opens a second one.
TEST(PersonTest, AMessageBoxStaysAlone) {
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"main.srw",
          "global type main from Window\nend type\n"
          "event Clicked ()\n Timer(0.01)\n"
          " integer answer = MessageBox(\"A\", \"a\", IconNone, ButtonsOkCancel)\n"
          " Tag += String(answer)\nend event\n"
          "event Timer ()\n Timer(0)\n Tag += String(MessageBox(\"B\", \"b\")) + \" \"\nend event\n"
          "public function string Answers ()\n return Tag\nend function\n"}});
    // The release of the mouse raises Clicked, which starts a timer and shows the first box.
    // SendMessageA returns when that is answered, so the next steps run under it. The timer's own
    // MessageBox returns -1 at once and leaves "-1 " in Tag, and Escape then gives 2 for Cancel,
    // together "-1 2".
    showBoxes(true);
    application.run({
        [&] { SendMessageA(application.window("main"), WM_LBUTTONUP, 0, 0); },
        [&] {},
        [&] { typeKey(VK_ESCAPE); },
        [&] {
            showBoxes(false);
            EXPECT_EQ(application.call("main", "Answers"), "-1 2");
            SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
        },
    });
}

// The next Escape is for the window, which would otherwise close with all that was typed.
TEST(PersonTest, EscapeClosesAnOpenListAndPressesNoButton) {
    // With editing allowed the list has a text field inside, and Escape reaches it there, so both
    // forms are tried.
    for (const std::string editing : {"false", "true"}) {
        SCOPED_TRACE(editing);
        Application application(
            {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
             {"main.srw",
              "global type main from Window\nend type\n"
              "type town from DropDownList within main\n string Items[] = {\"Bonn\", \"Ulm\"}\n boolean AllowEditing "
              "= " +
                  editing +
                  "\nend type\n"
                  "type leave from PushButton within main\n boolean CancelButton = true\nend type\n"
                  "event leave.Clicked ()\n main.Tag += \"left\"\nend event\n"
                  "public function string Told ()\n return Tag\nend function\n"}});
        application.run({[&] {
            const HWND town = application.window("town");
            SetFocus(town);
            // Opened by a message, so that the first Escape finds an open list and has something
            // to close.
            SendMessageA(town, CB_SHOWDROPDOWN, 1, 0);
            // The same key twice with different results: the first Escape closes the list and
            // leaves Tag empty, the second finds it closed and presses the button leave, which is
            // the cancel button.
            for (const char* told : {"", "left"}) {
                typeKey(VK_ESCAPE);
                serveMessages();
                EXPECT_FALSE(SendMessageA(town, CB_GETDROPPEDSTATE, 0, 0));
                EXPECT_EQ(application.call("main", "Told"), told);
            }
            SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
        }});
    }
}

// A timer changes the list while it is open: what is marked there is no choice yet, and stays marked.
TEST(PersonTest, ChoosesFromAnOpenListThatATimerChanges) {
    // Each change treats the marked Ulm differently: taking Kiel away moves it from place 3 to 2,
    // Aachen in front moves it to 4, and Zerbst is added. The mark has to go with the name and not
    // with the number. Escape then returns to Bonn, and Enter chooses Ulm.
    for (const char* const timer : {"town.DeleteItem(2)", "town.InsertItem(\"Aachen\", 1)", "town.AddItem(\"Zerbst\")"})
        for (const auto& [key, text] : {std::pair(VK_ESCAPE, "Bonn"), {VK_RETURN, "Ulm"}}) {
            SCOPED_TRACE(timer);
            Application application(
                {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
                 {"main.srw",
                  "global type main from Window\nend type\n"
                  "type town from DropDownList within main\n string Items[] = {\"Bonn\", \"Kiel\", \"Ulm\"}\nend type\n"
                  "event Open ()\n town.SelectItem(1)\nend event\n"
                  "event Timer ()\n " +
                      std::string(timer) +
                      "\n Tag = town.Text\nend event\n"
                      "public function string Told ()\n return Tag + \" \" + town.Text\nend function\n"}});
            application.run({[&, key = key, text = text] {
                SetFocus(application.window("town"));
                // F4 opens the list at Bonn, and two Downs mark Kiel and then Ulm. It stays open
                // while the timer changes it.
                for (const int32_t each : {VK_F1 + 3, VK_DOWN, VK_DOWN}) typeKey(each);
                serveMessages();
                PostMessageA(application.window("main"), WM_TIMER, 1, 0);
                serveMessages();
                typeKey(key);
                serveMessages();
                // The first word is what the timer's script has read while the list was open. It
                // is Bonn in both cases, since a marked item isn't chosen before Enter.
                EXPECT_EQ(application.call("main", "Told"), std::string("Bonn ") + text);
                SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
            }});
        }
}

// Who holds Enter or a button's letter too long orders once, and types on where the script leads. Who takes back with Escape what was typed
// keeps the window, and a message waits to be read.
TEST(PersonTest, AHeldKeyPressesButtonsOnce) {
    // "ordered " has 8 characters and "left " has 5. The message appears when Tag is longer than
    // 25, thus not at 5 + 2 * 8 = 21 but at the third order with 29. The script of order also
    // moves the keyboard to town, where a held key would go on.
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"main.srw",
          "global type main from Window\nend type\n"
          "type town from DropDownList within main\n string Items[] = {\"Bonn\", \"Ulm\"}\nend type\n"
          "type order from PushButton within main\n string Text = \"&Order\"\n boolean DefaultButton = true\nend type\n"
          "type leave from PushButton within main\n boolean CancelButton = true\nend type\n"
          "event order.Clicked ()\n main.Tag += \"ordered \"\n town.SetFocus()\n"
          " if Len(main.Tag) > 25 then MessageBox(\"Shop\", main.Tag)\n"
          "end event\n"
          "event leave.Clicked ()\n main.Tag += \"left \"\nend event\n"
          "public function string Told ()\n string told = Tag\n Tag = \"\"\n return told\nend function\n"}});
    // Four presses and one release are what a held key sends. The messages are served after each
    // press, so that a script has run and moved the keyboard before the next one comes.
    const auto hold = [](int32_t key, const std::string& text = "") {
        for (int32_t i = 0; i < 4; ++i) {
            pressKey(key, text);
            serveMessages();
        }
        releaseKey(key);
        serveMessages();
    };
    // Told empties Tag when it is read, so each check sees what has happened since the last one.
    const auto told = [&] { return application.call("main", "Told"); };
    showBoxes(true);
    application.run({
        [&] {
            SetFocus(application.window("town"));
            hold(VK_RETURN);
            EXPECT_EQ(told(), "ordered ");
            // Two separate presses, each with its release, are two orders. Only the repeats of one
            // press must not count.
            typeKey(VK_RETURN);
            typeKey(VK_RETURN);
            serveMessages();
            EXPECT_EQ(told(), "ordered ordered ");
            // Alt and the letter of "&Order" stay down at the end of this step. The next step goes
            // on with the same letter and releases it, then Alt, so that the five presses are one
            // held key and give one order.
            pressKey(VK_MENU);
            pressKey('O', "o");
        },
        [&] {
            hold('O', "o");
            releaseKey(VK_MENU);
        },
        [&] {
            EXPECT_EQ(told(), "ordered ");
            const HWND town = application.window("town");
            EXPECT_EQ(GetFocus(), town);
            SendMessageA(town, CB_SHOWDROPDOWN, 1, 0);
            // The first of the four presses closes the list. The others come with the list closed
            // and would press the cancel button, so Told has to be empty.
            hold(VK_ESCAPE);
            EXPECT_EQ(told(), "");
            // After the release a new Escape does press leave. Two orders follow, which makes 21
            // characters, and the Enter after them is held and brings the message.
            typeKey(VK_ESCAPE);
            typeKey(VK_RETURN);
            typeKey(VK_RETURN);
            serveMessages();
            pressKey(VK_RETURN);   // with a message
        },
        [] { pressKey(VK_RETURN); },
        [] { pressKey(VK_RETURN); },
        [&] {
            // The Enter has been repeated twice over the open message and hasn't closed it. Only
            // after the release does a new press count, and it is the next line but one that
            // closes the box.
            EXPECT_NE(GetActiveWindow(), application.window("main"));
            releaseKey(VK_RETURN);
            typeKey(VK_RETURN);
        },
        [&] {
            EXPECT_EQ(GetActiveWindow(), application.window("main"));
            // Exactly one "left " and three orders: neither the repeats nor the Enter that closed
            // the message has pressed the button again.
            EXPECT_EQ(told(), "left ordered ordered ordered ");
            showBoxes(false);
            SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
        },
    });
}

}   // namespace
