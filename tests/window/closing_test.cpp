// A script may close its window, or destroy what it is called for, in any event: nothing that comes after relies on it.

#include <set>

#include "fixture.h"
#include "objmgr/instances/instance_fields.h"
#include "platform/testing.h"
#include "toolkit/controls.h"
#include "toolkit/input.h"
#include "toolkit/list_controls.h"

namespace {

// An empty cause stands for an event that opening the window already brings about; the test then
// adds no step for it.
struct Case {
    // Goes into the script text as it stands, after "event ", so a control named here must also be
    // declared in the window or menu source below.
    const char* event;   // with the control's name
    std::function<void(Application&)> cause;
};

// Keys go to whatever has the focus, so the control is given it first. The change of focus raises
// events of its own, and these may already run the script under test.
void typeAt(Application& application, const char* control, int32_t key) {
    SetFocus(application.window(control));
    typeKey(key);
}

// Each row pairs an event with the least input that raises it. The two rows for Other send WM_USER
// + 80, which is 1024 + 80 = 1104, the number their script waits for.
const Case cases[] = {
    {"Open", {}},
    {"Activate", {}},
    {"Resize", {}},
    {"ShowWindow", {}},
    {"name.Constructor", {}},
    {"name.FocusGained", {}},
    {"KeyDown", [](Application& a) { typeAt(a, "name", VK_F5); }},
    {"Other", [](Application& a) { SendMessageA(a.window("main"), WM_USER + 80, 0, 0); }},
    {"MousePressed", [](Application& a) { SendMessageA(a.window("main"), WM_LBUTTONDOWN, 1, 0x20002); }},
    {"MouseReleased", [](Application& a) { SendMessageA(a.window("main"), WM_LBUTTONUP, 0, 0x20002); }},
    {"CloseQuery", [](Application& a) { SendMessageA(a.window("main"), WM_CLOSE, 0, 0); }},
    {"name.FocusLost", [](Application& a) { typeAt(a, "name", VK_TAB); }},
    {"name.Modified",
     [](Application& a) {
         // Typing alone isn't enough here: the x changes the text, and Tab then leaves the field
         // so that the change is taken over and Modified comes.
         SetFocus(a.window("name"));
         typeText("x");
         typeKey(VK_TAB);
     }},
    {"name.Other", [](Application& a) { SendMessageA(a.window("name"), WM_USER + 80, 0, 0); }},
    {"find.Clicked", [](Application& a) { clickOn(a.window("find")); }},
    {"agreed.Clicked", [](Application& a) { typeAt(a, "agreed", VK_SPACE); }},
    {"small.Clicked", [](Application& a) { clickOn(a.window("small")); }},
    {"fruits.SelChanged", [](Application& a) { typeAt(a, "fruits", VK_DOWN); }},
    {"sizes.SelChanged", [](Application& a) { typeAt(a, "sizes", VK_DOWN); }},
    {"sizes.FocusGained", [](Application& a) { SetFocus(a.window("sizes")); }},
    {"volume.LineDown", [](Application& a) { typeAt(a, "volume", VK_RIGHT); }},
    {"pages.SelChanging", {}},
    {"pages.SelChanged", {}},
    {"tree.SelChanged", [](Application& a) { typeAt(a, "tree", VK_DOWN); }},
    {"items.ItemChanged", [](Application& a) { typeAt(a, "items", VK_DOWN); }},
    {"items.KeyDown", [](Application& a) { typeAt(a, "items", VK_F5); }},
    {"mark.Clicked",
     [](Application& a) {
         // Ctrl is held down while M is typed, to match the shortcut Ctrl+M in the menu's text. It
         // has to be released again, or it would still count as pressed for the keys that follow.
         SetFocus(a.window("name"));
         pressKey(VK_CONTROL);
         typeKey('M');
         releaseKey(VK_CONTROL);
     }},
};

// Declares the controls that the cases name, but no events: a test appends its script to the end
// of this text. MenuName ties the window to the menu source below, so both have to be given to the
// application together.
constexpr char window[] = R"(
global type main from Window
   integer Width = 2500, Height = 2500
   string MenuName = "main_menu"
end type
type name from TextField within main
end type
type find from PushButton within main
   string Text = "Find"
end type
type agreed from CheckButton within main
end type
type small from OptionButton within main
end type
type large from OptionButton within main
end type
type fruits from TextList within main
   string Items[] = {"Apple", "Pear"}
end type
type sizes from DropDownList within main
   string Items[] = {"Small", "Large"}
end type
type volume from HorizontalTrackBar within main
end type
type items from ListViewControl within main
   string Items[] = {"One", "Two"}
end type
type tree from TreeViewControl within main
end type
type pages from TabControl within main
   integer Width = 900, Height = 300
end type
type first from UserObject within pages
   string Text = "First"
end type
type second from UserObject within pages
   string Text = "Second"
end type
)";
// Kept apart from the window since a script for mark belongs in the menu's own source. The part
// after ~t in the text of mark is the shortcut that the last case types.
constexpr char menu[] = R"(
global type main_menu from Menu
end type
type file from Menu within main_menu
   string Text = "&File"
end type
type mark from Menu within file
   string Text = "&Mark~tCtrl+M"
end type
)";

TEST(ClosingTest, AScriptClosesItsWindowInAnyEvent) {
    // Every case gets a new application, as the one before it has lost its main window.
    for (const Case& each : cases) {
        SCOPED_TRACE(each.event);
        const bool isOther = std::string_view(each.event).ends_with("Other");   // comes with every message
        // Without this condition the window would close at the first message of any kind, and the
        // case would not reach the message it sends itself.
        const std::string condition = isOther ? "if Message.Number = 1104 then " : "";
        // For find.Clicked this gives "event find.Clicked ()", then "Close(main)", then "end
        // event".
        const std::string script =
            "event " + std::string(each.event) + " ()\n " + condition + "Close(main)\nend event\n";
        // Decides which source the script is appended to. Only the row mark.Clicked puts "mark."
        // into the script.
        const bool isOfMenu = script.find("mark.") != std::string::npos;
        // The application's own Open script has to ask IsValid(main) first: with the cases Open or
        // Activate, say, the window may be gone by the time Open(main) returns, and the tree with
        // it. The two items give the down key in the tree case somewhere to go.
        Application application(
            {{"test.sra",
              "global type test from Application\nend type\n"
              "event Open ()\n Open(main)\n if not IsValid(main) then return\n main.tree.InsertItemLast(0, \"a\", 0)\n"
              " main.tree.InsertItemLast(0, \"b\", 0)\nend event\n"},
             {"main_menu.srm", menu + (isOfMenu ? script : "")},
             {"main.srw", window + (isOfMenu ? "" : script)}});
        Application::Steps steps;
        // Calling an empty std::function would throw, so rows without a cause leave the list of
        // steps empty.
        if (each.cause) steps.push_back([&] { each.cause(application); });
        // There is no expectation after this: the case holds if the run comes to its end although
        // the window went away in the middle of an event.
        application.run(std::move(steps));
    }
}

// A shortcut closes what somebody still types into: on a window, and on a page.
TEST(ClosingTest, WhatIsTypedIntoAUserObjectArrivesBeforeItCloses) {
    // The field and its event are part of Card, so they come into being and go with each opening.
    // The event adds to the title of main, which outlives the card and can be read afterwards.
    const std::string typed = "type price from TextField within ",
                      arrives = "event price.Modified ()\n main.Title += Text\n";
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"Card.sru",
          "global type Card from UserObject\nend type\n" + typed + "Card\nend type\n" + arrives + "end event\n"},
         {"main.srw",
          "global type main from Window\n Card Placed\nend type\n"
          "type pages from TabControl within main\n integer Width = 900, Height = 300\nend type\n"
          "type other from UserObject within pages\nend type\n"
          "forward prototypes\npublic:\n function string Place ()\n function string Page ()\n"
          " function string Leave ()\nend prototypes\n"
          "public function string Place ()\n return String(OpenUserObject(Placed, 900, 400))\nend function\n"
          "public function string Page ()\n return String(pages.OpenTab(Placed, 0)) + String(pages.SelectTab(Placed))\n"
          "end function\n"
          "public function string Leave ()\n return String(CloseUserObject(Placed))\nend function\n"}});
    Application::Steps steps;
    for (const char* opened : {"Place", "Page"}) {
        // The name is captured by value, because the steps run only after this loop is over.
        steps.push_back([&application, opened] {
            application.call("main", opened);
            SetFocus(application.window("price"));
            // Types the name of the function that opened the card, so that the title later shows
            // which of the two rounds has arrived.
            typeText(opened);
        });
        // The focus is still in the field and nothing has left it, so closing the card is what
        // must bring out Modified. Afterwards the card has to be really gone, or the second round
        // would find the old field.
        steps.push_back([&application] {
            EXPECT_EQ(application.call("main", "Leave"), "1");
            EXPECT_EQ(application.control("price"), nullptr);
        });
    }
    steps.push_back([&application] {
        // "Place" from the window, then "Page" from the tab page: each text arrived once and in
        // order. A lost one would leave only the other, and one told twice would stand there
        // double.
        EXPECT_EQ(application.title("main"), "PlacePage");
        SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
    });
    application.run(std::move(steps));
}

TEST(ClosingTest, WhatOpensNextIsNotTakenForWhatHasClosed) {
    // Replace closes and opens within one script, through the same variable. In the first round
    // nothing has been opened yet, and so the result of the closing is not looked at.
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"card.sru", "global type card from UserObject\nend type\n"},
         {"main.srw",
          "global type main from Window\n card Placed\nend type\nforward prototypes\npublic:\n"
          " function string Replace ()\nend prototypes\npublic function string Replace ()\n"
          " CloseUserObject(Placed)\n return String(OpenUserObject(Placed, 10, 10))\nend function\n"}});
    application.run({[&] {
        // Holds the addresses of all cards so far. They are only compared, never followed, as the
        // cards they belonged to have been closed.
        std::set<FN_CTLDATA*> known;
        for (int i = 0; i < 20; ++i) {
            ASSERT_EQ(application.call("main", "Replace"), "1");
            // The insertion fails if an address comes a second time. Then something that still
            // holds the old address would take the new card for the closed one.
            EXPECT_TRUE(known.insert(application.control("card")).second);
        }
        SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
    }});
}

// A timer closes it while its script waits for the answer. That script ends when it looks for the window, and the person goes on elsewhere.
TEST(ClosingTest, AWindowThatAsksMayCloseByATimer) {
    // Called directly, the question is asked inside Modified; posted, it is asked after that event
    // has ended. With the two kinds of question this makes four runs.
    for (const std::string ask : {"Ask()", "post Ask()"})
        for (const std::string question : {"MessageBox(\"Shop\", \"Sure?\")", "Open(question)"}) {
            SCOPED_TRACE(ask + " " + question);
            // The timer event belongs to main, which stays, and closes card while the script of
            // card is waiting. Ask then sets the title to "asked", which needs only main, and
            // fails to get past the next line, which needs a field of card.
            Application application(
                {{"test.sra",
                  "global type test from Application\nend type\nevent Open ()\n Open(main)\n Open(card)\nend event\n"},
                 {"main.srw",
                  "global type main from Window\nend type\ntype field from TextField within main\nend type\n"
                  "event Timer ()\n Close(card)\n if IsValid(question) then Close(question)\nend event\n"},
                 {"question.srw",
                  "global type question from Window\n WindowType WindowType = WindowResponse\nend type\n"},
                 {"card.srw",
                  "global type card from Window\nend type\ntype name from TextField within card\nend type\n"
                  "type other from TextField within card\nend type\nevent name.Modified ()\n " +
                      ask + "\nend event\npublic subroutine Ask ()\n " + question +
                      "\n main.Title = \"asked\"\n other.Text = name.Text\n main.Title = \"went on\"\nend "
                      "subroutine\n"}});
            showBoxes(true);
            // Empties the list, so that the count at the end covers this run alone.
            testing_platform::takeBoxes();
            // Tab leaves the field and so starts Ask. The timer message is posted and not sent, so
            // that it is fetched from the queue while the question is open. The y is typed only
            // after that.
            application.run({[&] {
                                 SetFocus(application.window("name"));
                                 typeText("x\t");
                             },
                             [&] { PostMessageA(application.window("main"), WM_TIMER, 1, 0); }, [&] { typeText("y"); },
                             [&] {
                                 EXPECT_FALSE(application.control("card"));
                                 // "went on" here would mean that the script had continued past
                                 // the fields of a closed window.
                                 EXPECT_EQ(application.title("main"), "asked");
                                 // The y was typed without setting the focus, so it shows that the
                                 // field of main has received it by itself.
                                 EXPECT_EQ(application.text("field"), "y");
                                 SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
                             }});
            showBoxes(false);
            // A MessageBox question may count as a box itself, hence one is allowed; more would
            // mean that the end of the script was reported as well.
            EXPECT_LE(testing_platform::takeBoxes().size(), 1u);
        }
}

// A message box tells of it, and no window is left; with a SystemError event the application decides itself.
TEST(ClosingTest, AnErrorInAnEventEndsTheApplication) {
    // In the first run no step closes the window, so the run can only end because the error ends
    // the application. In the second the handler keeps it going, and the test has to close it.
    for (const bool isHandled : {false, true}) {
        const std::string handler = "event SystemError ()\n main.Tag = \"handled\"\nend event\n";
        // The variable none is never given a window, so setting its title is the error that the
        // click provokes.
        Application application({{"test.sra",
                                  "global type test from Application\nend type\n"
                                  "event Open ()\n Open(main)\nend event\n" +
                                      (isHandled ? handler : "")},
                                 {"main.srw", window + std::string("event find.Clicked ()\n Window none\n"
                                                                   " none.Title = \"x\"\nend event\n")},
                                 {"main_menu.srm", menu}});
        Application::Steps steps{[&] { clickOn(application.window("find")); }};
        if (isHandled) {
            steps.push_back([&] {
                constexpr uint32_t tag = 1;
                // The window source has no function that returns Tag, so the value is read
                // straight from the fields of the instance.
                ob_obinst* main = application.control("main")->instance;
                EXPECT_STREQ(static_cast<const char*>(ob_get_ptr_field(application.session(), main, tag)), "handled");
                SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
            });
        }
        testing_platform::takeBoxes();
        application.run(std::move(steps));
        const auto boxes = testing_platform::takeBoxes();
        EXPECT_EQ(boxes.size(), isHandled ? 0u : 1u);
        // Makes sure that the box is about the null reference and not about some other failure.
        for (const auto& box : boxes) EXPECT_NE(box.text.find("Null object reference"), std::string::npos) << box.text;
    }
}

// Such as the stock, which is changed once the order's new state counts. It may need what stands in the window.
TEST(ClosingTest, WhatAWindowHasPostedIsDoneBeforeItCloses) {
    // Closes card once from a script with Close(parent) and once by WM_CLOSE from outside; both
    // have to keep the same order.
    for (const bool byButton : {false, true}) {
        // CloseQuery posts two calls. Work reads a field of card and must run while that still
        // exists. GoOn posts itself again each time, so closing can't wait until nothing is posted
        // any more: it would never end.
        Application application(
            {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
             {"main.srw",
              "global type main from Window\n string Did\nend type\nevent Open ()\n Open(card)\nend event\n"
              "public function string Told ()\n return Did\nend function\n"},
             {"card.srw",
              "global type card from Window\nend type\ntype state from TextField within card\nend type\n"
              "type done from PushButton within card\nend type\n"
              "public subroutine Work ()\n main.Did += state.Text + \";\"\nend subroutine\n"
              "public subroutine GoOn ()\n post GoOn()\nend subroutine\nevent CloseQuery ()\n post Work()\n post "
              "GoOn()\nend event\n"
              "event done.Clicked ()\n Close(parent)\nend event\n"
              "event Close ()\n main.Did += \"closed\"\nend event\n"}});
        application.run({[&] { SetFocus(application.window("state")), typeText("D"); },
                         [&] {
                             if (byButton) return clickOn(application.window("done"));
                             SendMessageA(application.window("card"), WM_CLOSE, 0, 0);
                         },
                         [] {},
                         [&] {
                             // "D;" comes from Work and "closed" from the Close event. The other
                             // order would mean that the posted call came too late, and a missing
                             // D that the field was already gone. Did is kept in main because card
                             // can't be asked any more.
                             EXPECT_EQ(application.call("main", "Told"), "D;closed");
                             SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
                         }});
    }
}

// By its own title bar it stays open, as a window does. A script hides it all the same, and then there is nothing left to be mended.
TEST(ClosingTest, AListThatIsHiddenTellsOfWhatItRefuses) {
    // The column takes a long, so a text such as "12x" is refused when the list tries to accept
    // it.
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"main.srw",
          "global type main from Window\nend type\n"
          "type list from Rowscape within main\n boolean TitleBar = true\n boolean ControlMenu = true\nend type\n"
          "event list.Constructor ()\n Create(\"rowscape(processing=grid) column(name=a type=long)\")\n "
          "InsertRow(0)\nend event\n"
          "public function string Away ()\n list.Visible = false\n return \"\"\nend function\n"
          "public function string Accepted ()\n return String(list.AcceptText())\nend function\n"}});
    const auto isSeen = [&] { return IsWindowVisible(application.window("list")) != 0; };
    application.run({[&] {
        SetFocus(application.window("list"));
        typeText("12x");
        // Lets the typed keys reach the list before it is told to close.
        serveMessages();
        testing_platform::takeBoxes();
        SendMessageA(application.window("list"), WM_SYSCOMMAND, SC_CLOSE, 0);
        EXPECT_TRUE(isSeen());
        // Taking the boxes also empties the list, so the count after hiding starts again from
        // zero.
        EXPECT_EQ(testing_platform::takeBoxes().size(), 1u);
        application.call("main", "Away");
        EXPECT_FALSE(isSeen());
        // Hiding tries the text once more and reports it again, but this time the refusal doesn't
        // keep the list on the screen.
        EXPECT_EQ(testing_platform::takeBoxes().size(), 1u);
        // A 1 although "12x" was never corrected: hiding has dropped the entry, so nothing is left
        // to refuse.
        EXPECT_EQ(application.call("main", "Accepted"), "1");
        SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
    }});
}

TEST(ClosingTest, WhatIsMarkedInAnOpenListIsChosen) {
    // CloseQuery returns 1 the first time, which keeps the window open, and notes in Tag what the
    // list shows at that moment. With Tag filled, the second attempt goes through.
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"main.srw",
          "global type main from Window\nend type\n"
          "type who from DropDownList within main\n string Items[] = {\"Anna\", \"Bert\"}\nend type\n"
          "event CloseQuery ()\n if Tag = \"\" then\n  Tag = who.Text\n  return 1\n end if\nend event\n"
          "public function string Told ()\n return Tag\nend function\n"}});
    application.run({[&] {
        SetFocus(application.window("who"));
        SendMessageA(application.window("who"), CB_SHOWDROPDOWN, 1, 0);
        // Marks Bert in the open list without confirming it by Enter or a click.
        typeText("b");
        serveMessages();
        pressKey(VK_MENU);
        // VK_F1 + 3 is VK_F4, so with Alt held this is Alt+F4, and it comes while the list is
        // still open.
        typeKey(VK_F1 + 3);
        releaseKey(VK_MENU);
        serveMessages();
        // The marked entry had to become the text of the list before CloseQuery read it; otherwise
        // Tag would not be "Bert".
        EXPECT_EQ(application.call("main", "Told"), "Bert");
        SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
    }});
}

}   // namespace
