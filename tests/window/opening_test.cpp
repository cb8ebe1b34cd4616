// Windows open with what is in them, and leave nothing behind.

#include "fixture.h"

#include "toolkit/controls.h"
#include "toolkit/input.h"
#include "toolkit/layout_units.h"
#include "window/windows/keyboard.h"
#include "window/windows/opening.h"

namespace {

// Source of an application object whose Open event opens the window main and does nothing else.
// Tests whose setup needs more than that, such as several windows or a check of the result of
// Open, write their own test.sra instead.
const std::string opens_main = "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n";

// SendMessage returns once the window procedure has dealt with WM_CLOSE. So the lines after a call
// can already check what closing has done, without a further step in between.
void close(HWND window) {
    SendMessageA(window, WM_CLOSE, 0, 0);
}

// One window with six controls checks that the values written in the source reach the real Windows
// controls: texts, the check mark, the chosen item, the identifiers and a height that follows from
// the font.
TEST(OpeningTest, ControlsStandInTheirWindow) {
    Application application({{"test.sra", opens_main},
                             {"main.srw",
                              "global type main from Window\n string Title = \"Orders\"\n integer Width = 1400\n"
                              " integer Height = 1000\nend type\n"
                              "type caption from Label within main\n string Text = \"Name\"\nend type\n"
                              "type total from Label within main\n integer FontHeight = -20\nend type\n"
                              "type name from TextField within main\n string Text = \"Bert\"\nend type\n"
                              "type paid from CheckButton within main\n boolean Checked = true\nend type\n"
                              "type size from DropDownList within main\n string Items[] = {\"S\", \"M\"}\n"
                              " string Text = \"M\"\nend type\n"
                              "type find from PushButton within main\n string Text = \"&Find\"\nend type\n"}});
    application.run({[&] {
                         EXPECT_EQ(application.text("main"), "Orders");
                         EXPECT_EQ(application.text("name"), "Bert");
                         EXPECT_EQ(application.text("size"), "M");
                         EXPECT_EQ(SendMessageA(application.window("paid"), BM_GETCHECK, 0, 0), 1);
                         // The control find is the sixth one declared, so 1005 fits identifiers
                         // counted from 1000 in the order of declaration. A control inserted
                         // before it in the source would therefore change the number expected
                         // here.
                         EXPECT_EQ(GetDlgItem(application.window("main"), 1005), application.window("find"));
                         RECT total = {};
                         GetWindowRect(application.window("total"), &total);
                         // The label total has neither a text nor a height, so its room must come
                         // from the font. A font of 20 points at 96 dots per inch needs 20 * 96 /
                         // 72 = 26 whole pixels, and a label lower than that would cut off a text
                         // set later.
                         EXPECT_GE(total.bottom - total.top, 20 * 96 / 72);   // its text comes later
                         // The way back must work too: from the script's instance of a control to
                         // the same record that the name led to, not to a copy of it.
                         EXPECT_EQ(FN_CtlFromInst(application.session(), application.control("find")->instance),
                                   application.control("find"));
                     },
                     [&] { close(application.window("main")); }});
}

// Only what a window adds itself may make it larger.
TEST(OpeningTest, AWindowHasTheSizeOfItsAncestor) {
    // Makes a pair of file name and source for a window that inherits from another. What is passed
    // as rest follows the window's own type, which is where further controls are declared.
    const auto from = [](const std::string& name, const std::string& ancestor, const std::string& rest = "") {
        return std::pair(name + ".srw", "global type " + name + " from " + ancestor + "\nend type\n" + rest);
    };
    const std::string button = "type extra from PushButton within ";
    // The ancestor small is 800 wide, but its button wide is 1000 and sticks out. Of its three
    // descendants, same adds nothing, changed gives the inherited button another text, and larger
    // brings a button of its own at X = 1000.
    Application application(
        {{"test.sra",
          "global type test from Application\nend type\n"
          "event Open ()\n Open(same)\n Open(changed)\n Open(larger)\nend event\n"},
         from("same", "small"),
         from("changed", "small", "type wide within changed\n string Text = \"b\"\nend type\n"),
         from("larger", "small", button + "larger\n integer X = 1000\nend type\n"),
         {"small.srw",
          "global type small from Window\n integer Width = 800\n integer Height = 400\nend type\n"
          "type wide from PushButton within small\n string Text = \"a\"\n integer Width = 1000\nend type\n"}});
    application.run({[&] {
        // Reads the field Width of the script instance, so the numbers are in the units of the
        // source and can be compared with the 800 written there.
        const auto widthOf = [&](const char* name) {
            return ob_get_int_field(application.session(), application.control(name)->instance,
                                    system_classes::Window::Width);
        };
        EXPECT_EQ(widthOf("same"), 800);
        // Naming an inherited control again, as changed does, isn't adding one. If it counted as
        // an addition, the button of 1000 would stretch this window beyond 800.
        EXPECT_EQ(widthOf("changed"), 800);
        // The added button begins at 1000 and has no width in the source, so the window must reach
        // past 1000 by whatever width the button gets. That is why this is a lower bound and not
        // an exact number.
        EXPECT_GT(widthOf("larger"), 1300);
        for (const char* name : {"same", "changed", "larger"}) close(application.window(name));
    }});
}

// Opened with room for everything, it has nothing to scroll at first.
TEST(OpeningTest, WhatIsMadeSmallerCanBeScrolled) {
    // The window and the user object within it get the same size and the same scroll bar, so that
    // one set of numbers serves for both rounds of the loop below.
    const std::string size = " integer Width = 1500\n integer Height = 1600\n boolean VScrollBar = true\n";
    const auto field = [](const std::string& name, const std::string& around) {
        return "type " + name + " from TextField within " + around + "\n integer Y = 1300\nend type\n";
    };
    // Each of the two containers has a field at Y = 1300, inside its height of 1600. At full size
    // nothing lies beyond the edge, so any movement of the fields comes from the change of size
    // and the scrolling.
    Application application({{"test.sra", opens_main},
                             {"main.srw", "global type main from Window\n" + size + "end type\n" +
                                              "type panel from UserObject within main\n" + size + "end type\n" +
                                              field("inner", "panel") + field("last", "main")}});
    application.run({[&] {
        // The inner container comes first, while main still has its full size. The second round
        // then makes main itself smaller.
        for (const auto& [around, name] : {std::pair("panel", "inner"), {"main", "last"}}) {
            const HWND window = application.window(around);
            const auto makeHigh = [&](int32_t height) {
                SetWindowPos(window, 0, 0, 0, 300, height, SWP_NOMOVE | SWP_NOZORDER);
            };
            // Gives the top of the field relative to the client area of its container. Screen
            // coordinates alone would also change if the container moved, and then say nothing
            // about scrolling.
            const auto placeOfField = [&] {
                RECT place;
                GetWindowRect(application.window(name), &place);
                POINT corner{place.left, place.top};
                ScreenToClient(window, &corner);
                return corner.y;
            };
            const int32_t before = placeOfField();
            makeHigh(200);
            SendMessageA(window, WM_VSCROLL, SB_BOTTOM, 0);
            // Both this test and the one for shapes fit four units to a pixel: 1600 units are 400
            // pixels, of which 200 are left. Scrolled to the bottom, the content has moved up by
            // the other 200.
            EXPECT_EQ(placeOfField(), before - 200) << around;
            makeHigh(500);
            // At 500 pixels the container is higher than its content of 400, so there is nothing
            // left to scroll. The field must return to where it began; if the old offset stayed,
            // the top of the content would be out of reach.
            EXPECT_EQ(placeOfField(), before) << around;
        }
        close(application.window("main"));
    }});
}

// Scripts put something beside a shape, and show one that was hidden.
TEST(OpeningTest, ShapesAreScrolledLikeControls) {
    using system_classes::LineShape, system_classes::OvalShape, system_classes::TextField;
    Application application(
        {{"test.sra", opens_main},
         {"main.srw",
          "global type main from Window\n integer Width = 1500\n integer Height = 1600\n boolean VScrollBar = "
          "true\nend type\n"
          "type field from TextField within main\n integer Y = 400\nend type\n"
          "type hidden from OvalShape within main\n integer Y = 400\n boolean Visible = false\nend type\n"
          "type rule from LineShape within main\n integer BeginY = 400\n integer EndY = 400\nend type\n"}});
    application.run({[&] {
        const HWND window = application.window("main");
        // Takes the position from the script instance and not from a window, because that is the
        // one way that works for a text field and for shapes alike.
        const auto number = [&](const char* name, uint32_t field) {
            return ob_get_int_field(application.session(), application.control(name)->instance, field);
        };
        SetWindowPos(window, 0, 0, 0, 300, 200, SWP_NOMOVE | SWP_NOZORDER);
        SendMessageA(window, WM_VSCROLL, SB_BOTTOM, 0);
        // The 1600 units are cut to 200 pixels, which are 800 units, so the bottom lies 800
        // further down and 400 - 800 gives -400.
        EXPECT_EQ(number("field", TextField::Y), -400);
        // An invisible shape has to move as well. If it were left out, it would appear 800 units
        // too low when a script shows it after scrolling.
        EXPECT_EQ(number("hidden", OvalShape::Y), -400);
        EXPECT_EQ(number("rule", LineShape::BeginY), -400);
        // A line has two ends with coordinates of their own. If just one were moved, the level
        // line would become a slanted one.
        EXPECT_EQ(number("rule", LineShape::EndY), -400);
        close(window);
    }});
}

// A frame gives its bars to the area for sheets.
TEST(OpeningTest, FramesAndResponseWindowsHaveNoScrollBars) {
    // Both kinds ask for a vertical bar in their source and don't get it. The test needs a new
    // application for each kind, since the type of the window is part of the source.
    for (const std::string type : {"WindowFrame", "WindowResponse"}) {
        Application application(
            {{"test.sra", opens_main},
             {"main.srw", "global type main from Window\n WindowType WindowType = " + type +
                              "\n integer Width = 1500\n integer Height = 1600\n boolean VScrollBar = true\n"
                              " integer UnitsPerLine = 40\nend type\n"}});
        application.run({[&] {
            const HWND window = application.window("main");
            // This is the size at which an ordinary window with the same height of 1600 has
            // something to scroll. Without making it smaller, a missing bar would prove little.
            SetWindowPos(window, 0, 0, 0, 300, 200, SWP_NOMOVE | SWP_NOZORDER);
            EXPECT_FALSE(GetWindowLongA(window, GWL_STYLE) & WS_VSCROLL) << type;
            close(window);
        }});
    }
}

// Nobody has given the one a place, nor the other a size.
TEST(OpeningTest, ScriptsPlaceAWindowAndAButton) {
    // The button is no control in the source of main but a variable that the Open event places
    // with OpenUserObject. The result of that call goes into the title, where the test can read
    // it.
    Application application(
        {{"test.sra", opens_main},
         {"sender.sru", "global type sender from PushButton\n string Text = \"Send all of the letters\"\nend type\n"},
         {"main.srw",
          "global type main from Window\n sender More\nend type\n"
          "event Open ()\n Move(400, 300)\n Title = String(OpenUserObject(More, 20, 20))\nend event\n"}});
    application.run({[&] {
        RECT window, button;
        GetWindowRect(application.window("main"), &window);
        GetWindowRect(application.window("sender"), &button);
        // The position set in the Open event must hold once the window is shown. If the window
        // were put in the middle after its event, the script's Move would be lost.
        EXPECT_EQ(window.left, FN_ConvertUnits(400, horizontal_units_to_pixels));
        EXPECT_EQ(window.top, FN_ConvertUnits(300, vertical_units_to_pixels));
        // A 1 is what OpenUserObject returns when the control could be opened.
        EXPECT_EQ(application.title("main"), "1");
        // With no size in the source, the button must be large enough for its text. The exact size
        // depends on the font, so the test asks for more than 80 by 20 pixels and no more than
        // that.
        EXPECT_GT(button.width(), 80);
        EXPECT_GT(button.height(), 20);
        close(application.window("main"));
    }});
}

// Its events find it in the upper left corner, before it goes to the middle.
TEST(OpeningTest, AWindowStaysInTheCornerWhereAScriptHasPutIt) {
    // Both scripts set a value that the window already has at that moment, so comparing the
    // position before and after the event can't tell that a script has placed it. Setting X alone
    // counts as well, and then the top stays at 0 too.
    for (const char* script : {"Move(0, 0)", "X = 0"}) {
        Application application({{"test.sra", opens_main},
                                 {"main.srw", std::string("global type main from Window\nend type\nevent Open ()\n ") +
                                                  script + "\nend event\n"}});
        application.run({[&] {
            RECT window;
            GetWindowRect(application.window("main"), &window);
            EXPECT_EQ(window.left, 0) << script;
            EXPECT_EQ(window.top, 0) << script;
            close(application.window("main"));
        }});
    }
}

// Numbers decide the order, and among equal numbers the control declared later comes first: c with
// 1, then b and a with 3 each, then c again. The invisible d with number 2 is left out of the
// ring.
TEST(OpeningTest, TabRingFollowsTheNumbersAndTheFirstDefaultButtonStays) {
    Application application(
        {{"test.sra", opens_main},
         {"main.srw",
          "global type main from Window\nend type\n"
          "type a from PushButton within main\n integer TabOrder = 3\n boolean DefaultButton = true\nend type\n"
          "type b from PushButton within main\n integer TabOrder = 3\n boolean DefaultButton = true\nend type\n"
          "type c from PushButton within main\n integer TabOrder = 1\nend type\n"
          "type d from PushButton within main\n integer TabOrder = 2\n boolean Visible = false\nend type\n"}});
    application.run({[&] {
                         const HWND a = application.window("a"), b = application.window("b"),
                                    c = application.window("c");
                         EXPECT_EQ(application.control("c")->next, b);
                         EXPECT_EQ(application.control("b")->next, a);
                         EXPECT_EQ(application.control("a")->next, c);
                         // The ring is linked in both directions, so the way back from the first
                         // control must lead to the last one. Otherwise going backwards would stop
                         // or skip something.
                         EXPECT_EQ(application.control("c")->previous, a);
                         // Both a and b claim to be the default button. Return goes to a, the
                         // first one declared, although b comes before it in the ring.
                         EXPECT_EQ(buttonFor(*application.control("main"), VK_RETURN), a);
                         // The button that lost must not keep the style either, or two buttons
                         // would look like the one that Return presses.
                         EXPECT_EQ(GetWindowLongA(b, GWL_STYLE) & BS_DEFPUSHBUTTON, 0);
                         // When the window opens, the focus goes to the start of the ring and not
                         // to the first control in the source, which would be a.
                         EXPECT_EQ(GetFocus(), c);
                     },
                     [&] { close(application.window("main")); }});
}

// Also when one has got another window since then.
TEST(OpeningTest, TabRingLeadsToFieldsThatScriptsPlaceButNotToTexts) {
    // Both variables are placed by the Open event, after the controls of the source. Setting
    // Border on Late afterwards is what gives it another window, so a ring that still held the old
    // handle would lead nowhere.
    Application application(
        {{"test.sra", opens_main},
         {"main.srw",
          "global type main from Window\n Label Words\n TextField Late\nend type\n"
          "type first from TextField within main\nend type\n"
          "event Open ()\n OpenUserObject(Words, 900, 20)\n OpenUserObject(Late, 20, 300)\n Late.Border = false\n"
          "end event\n"}});
    application.run({[&] {
        // The handle of Late is fetched here, after the Open event has run, and under the name of
        // its class, since the variable has no type of its own.
        const HWND first = application.window("first"), late = application.window("textfield");
        SetFocus(first);
        // Three keys go once around and one further: from first to late, back to first, and to
        // late again. The label Words is never among them, because it can't be typed into.
        for (const HWND next : {late, first, late}) {
            typeKey(VK_TAB);
            // The focus changes while the messages are dealt with, so it can't be checked directly
            // after the key.
            serveMessages();
            EXPECT_EQ(GetFocus(), next);
        }
        close(application.window("main"));
    }});
}

// Keys go through user objects as if their controls lay in the window, and through the page that is seen.
TEST(OpeningTest, TabRingLeadsIntoWhatLiesWithin) {
    // The source mixes things that take keys with things that don't: a user object with a field
    // and a shape, an empty user object, and a tab control with one page seen and one not.
    Application application(
        {{"test.sra", opens_main},
         {"main.srw",
          "global type main from Window\nend type\ntype first from TextField within main\nend type\n"
          "type box from UserObject within main\nend type\n"
          "type inner from TextField within box\nend type\n"
          "type frame from RectangleShape within box\nend type\n"
          "type empty from UserObject within main\nend type\n"
          "type tabs from TabControl within main\nend type\n"
          "type seen from UserObject within tabs\nend type\n"
          "type onpage from TextField within seen\nend type\n"
          "type hidden from UserObject within tabs\nend type\n"
          "type other from TextField within hidden\nend type\n"}});
    application.run({[&] {
        std::string ring;
        const HWND main = application.window("main"), first = FN_TabOrderBuild(application.session(), main);
        HWND at = first;
        // The ring has no end marker; it is complete when it leads back to its start. The body
        // must run before the test of the condition, since at equals first at the beginning.
        do {
            const FN_CTLDATA* control = FN_CtlFromHwnd(at);
            const char* name = nullptr;
            control->instance->getClassName(&name);
            ring += std::string(name) + " ";
            at = control->next;
        } while (at != first);
        // The user objects box and empty are missing because they take no keys themselves, and so
        // is the shape. The tab control is there, followed by the field on the page that is seen,
        // while other waits on the page that isn't.
        EXPECT_EQ(ring, "first inner tabs onpage ");
        // The field inner is declared within box, yet its record names main as parent. That lets
        // code which goes from a control to its window find the real window at once.
        EXPECT_EQ(application.control("inner")->parent, main);
        EXPECT_EQ(application.control("frame")->window, application.window("box"));   // which paints it
        close(main);
    }});
}

// Windows in a window and in front of it go with it.
TEST(OpeningTest, WindowsCloseWithTheirParent) {
    // Here kid and pop name main as their parent when they are opened, while single names none. So
    // closing main must take the first two along and leave the third.
    Application application(
        {{"test.sra",
          "global type test from Application\nend type\nevent Open ()\n Open(main)\n Open(kid, main)\n"
          " Open(pop, main)\n Open(single)\nend event\n"},
         {"main.srw", "global type main from Window\nend type\n"},
         {"kid.srw", "global type kid from Window\n WindowType WindowType = WindowChild\nend type\n"},
         {"pop.srw", "global type pop from Window\n WindowType WindowType = WindowPopup\nend type\n"},
         {"single.srw", "global type single from Window\nend type\n"}});
    application.run({[&] {
                         const HWND main = application.window("main");
                         // A child window lies inside its parent, while a popup is owned by it and
                         // lies in front. Windows answers these two questions through different
                         // calls, hence the two checks.
                         EXPECT_EQ(GetParent(application.window("kid")), main);
                         EXPECT_EQ(GetWindow(application.window("pop"), GW_OWNER), main);
                         close(main);
                         // The list is compared directly after the close, in the same step. An
                         // entry for kid or pop that went away later would already fail here.
                         EXPECT_EQ(FN_WndList(application.session(), 0), std::vector{application.window("single")});
                     },
                     [&] { close(application.window("single")); }});
}

TEST(OpeningTest, ResponseWindowGivesItsAnswerBack) {
    // The Open event of main posts Asks and doesn't call it, so main is completely open before its
    // script stops at Open(ask). The title is then put together from the result of Open and the
    // text that ask leaves in Message.
    Application application({{"test.sra", opens_main},
                             {"main.srw",
                              "global type main from Window\n event long Asks ()\nend type\n"
                              "event long Asks ()\n integer result = Open(ask)\n"
                              " Title = String(result) + Message.TextParameter\n return 0\nend event\n"
                              "event Open ()\n PostEvent(\"Asks\")\nend event\n"},
                             {"ask.srw",
                              "global type ask from Window\n WindowType WindowType = WindowResponse\n"
                              " event long Leave ()\nend type\n"
                              "event long Leave ()\n return CloseWithReturn(this, \"x\")\nend event\n"}});
    // The first and the third step are empty on purpose: they leave time for the posted events
    // Asks and Leave to run before the next step looks at the result.
    application.run({[] {},
                     [&] {
                         // While the question is open, the window that asked must not take input,
                         // or people could start its script a second time.
                         EXPECT_FALSE(IsWindowEnabled(application.window("main")));
                         EXPECT_EQ(FN_RtRespCnt(application.session()), 1);
                         upper_layers::postEvent(application.session(), application.control("ask")->instance, "Leave");
                     },
                     [] {},
                     [&] {
                         // The 1 is the result of Open and the x is the answer given to
                         // CloseWithReturn. Both being there shows that the script went on after
                         // the window had closed, with the text still in place.
                         EXPECT_EQ(application.title("main"), "1x");
                         EXPECT_TRUE(IsWindowEnabled(application.window("main")));
                         EXPECT_EQ(application.control("ask"), nullptr);
                         close(application.window("main"));
                     }});
}

// Whatever else opens and closes until the script that has asked goes on.
TEST(OpeningTest, AResponseWindowAnswersForItself) {
    // One way for the window ask to end. The text event starts with the name of an event and
    // leaves its last one without an end, because both are added around it when the source is put
    // together.
    struct Case {
        const char *event, *answer;
        bool asksMore;
    };
    // The answer expected is the last one that belongs to ask itself. For example, a
    // CloseWithReturn before Open(more) keeps its yes, although more says no later. In the last
    // case CloseQuery refuses the first attempt with return 1, so its no is dropped and the second
    // Close answers with nothing.
    const Case cases[] = {
        {"Clicked ()\n CloseWithReturn(ask, \"yes\")\n Open(more)\n main.Tag = String(IsValid(more))", "yes", true},
        {"Clicked ()\n Close(ask)\nend event\nevent CloseQuery ()\n Open(more)", "", true},
        {"Clicked ()\n Close(ask)\nend event\nevent Close ()\n Open(more)", "", true},
        {"Clicked ()\n Close(ask)\nend event\nevent Close ()\n Open(more)\n Message.TextParameter += \", thanks\"",
         "no, thanks", true},
        {"Clicked ()\n CloseWithReturn(ask, \"yes\")\nend event\nevent Close ()\n Close(news)", "yes", false},
        {"Clicked ()\n Close(ask)\nend event\nevent Close ()\n Message.TextParameter = \"own\"", "own", false},
        {"Clicked ()\n Close(news)", "", false},   // which it lies in front of
        {"Clicked ()\n Close(ask)\nend event\nevent CloseQuery ()\n CloseWithReturn(this, \"typed\")", "typed", false},
        {"Clicked ()\n Close(ask)\n Close(ask)\nend event\nevent CloseQuery ()\n if Tag = \"\" then\n  Tag = "
         "\"stays\"\n"
         "  CloseWithReturn(this, \"no\")\n  return 1\n end if",
         "", false},
    };
    for (const auto& [event, answer, asksMore] : cases) {
        SCOPED_TRACE(event);
        const std::string response = " from Window\n WindowType WindowType = WindowResponse\nend type\nevent ";
        // Several things write to the same Message meanwhile. The Activate event of main closes
        // news, and the Close event of news writes its own text there, so the answer must be put
        // back before the script of main goes on.
        Application application(
            {{"test.sra", opens_main},
             {"main.srw",
              "global type main from Window\n string Tag = \"false\"\nend type\n"
              "event Clicked ()\n Open(news)\n Open(ask)\n Title = Message.TextParameter + \".\" + Tag\nend event\n"
              "event Activate ()\n if IsValid(news) then Close(news)\nend event\n"},
             {"news.srw",
              "global type news from Window\nend type\nevent Close ()\n Message.TextParameter = \"news\"\nend event\n"},
             {"ask.srw", "global type ask" + response + event + "\nend event\n"},
             {"more.srw", "global type more" + response + "Clicked ()\n CloseWithReturn(more, \"no\")\nend event\n"}});
        // Gives back a step that looks for the window when it runs and not now, because ask and
        // more don't exist yet while the steps are collected. The name is captured by value, since
        // the parameter is gone by then.
        const auto clickInside = [&](const char* window) {
            return [&, window] { SendMessageA(application.window(window), WM_LBUTTONUP, 0, 0); };
        };
        // The click on main runs its script, which waits in Open(ask). The second step therefore
        // runs while the first one is still inside its SendMessage.
        Application::Steps steps{clickInside("main"), clickInside("ask")};
        if (asksMore) {
            // The script of main must not have gone on yet, even where ask is already closing or
            // closed, so its title is still empty while more waits for an answer.
            steps.push_back([&] { EXPECT_EQ(application.title("main"), ""); });
            steps.push_back(clickInside("more"));
        }
        steps.push_back([&] {
            // The part after the dot is the Tag of main. In the first case a script sets it after
            // Open(more), so false also shows that more was really gone when that call returned.
            EXPECT_EQ(application.title("main"), std::string(answer) + ".false");
            // Depending on the case, news has been closed by a script or by the Activate event of
            // main, or is still there.
            if (application.control("news")) close(application.window("news"));
            close(application.window("main"));
        });
        application.run(std::move(steps));
    }
}

// In front of what is left. It went with the window that had opened it, before anybody saw it.
TEST(OpeningTest, ACardThatAWindowOpensAtItsEndStays) {
    const std::string card = " from Window\n WindowType WindowType = WindowPopup\nend type\n";
    // While order is closing, its event opens thanks. If thanks belonged to order, Windows would
    // destroy it together with its owner, so it has to belong to the window behind, which is main.
    Application application(
        {{"test.sra", opens_main},
         {"main.srw", "global type main from Window\nend type\nevent Clicked ()\n Open(order)\nend event\n"},
         {"order.srw", "global type order" + card + "event Close ()\n Open(thanks)\nend event\n"},
         {"thanks.srw", "global type thanks" + card}});
    application.run({[&] {
                         SendMessageA(application.window("main"), WM_LBUTTONUP, 0, 0);
                         close(application.window("order"));
                     },
                     [&] {
                         const HWND thanks = application.window("thanks");
                         // A valid handle wouldn't be enough: the card must also be seen, one step
                         // after the window that opened it has gone.
                         EXPECT_TRUE(IsWindowVisible(thanks));
                         EXPECT_EQ(GetWindow(thanks, GW_OWNER), application.window("main"));
                         close(thanks);
                         close(application.window("main"));
                     }});
}

// Whatever scripts bring to the front or close meanwhile. Else people could use none, or work behind the question.
TEST(OpeningTest, TheNewestResponseWindowIsTheOneToUse) {
    const std::string response = " from Window\n WindowType WindowType = WindowResponse\nend type\n",
                      field = " from TextField within ";
    // The scripts try in turn to bring the older question forward, to bring the blocked main
    // forward, to put the focus into a field of the older question, and to open and close an
    // ordinary window. Each runs once while more is being activated and once later from a timer.
    for (const char* const script : {"Open(ask)", "Open(main)", "ask.one.SetFocus()", "Open(news)\n Close(news)"})
        for (const bool isActivating : {true, false}) {
            SCOPED_TRACE(std::string(script) + (isActivating ? " in Activate" : " by a timer"));
            // The windows form a chain: main asks with ask, which holds the child window within,
            // and ask in turn asks with more. The child and its field are there so that blocking
            // has to deal with more than plain top windows.
            Application application(
                {{"test.sra", opens_main},
                 {"main.srw", "global type main from Window\nend type\nevent Clicked ()\n Open(ask)\nend event\n"},
                 {"news.srw", "global type news from Window\nend type\n"},
                 {"ask.srw", "global type ask" + response + "type one" + field + "ask\nend type\n" +
                                 "event Open ()\n Open(within)\nend event\n"
                                 "event Clicked ()\n Open(more)\nend event\n"},
                 {"within.srw",
                  "global type within from Window\n WindowType WindowType = WindowChild\nend type\ntype three" + field +
                      "within\nend type\n"},
                 {"more.srw", "global type more" + response + "type two" + field + "more\nend type\n" + "event " +
                                  (isActivating ? "Activate" : "Timer") + " ()\n " + script + "\nend event\n"}});
            // A window counts as open for use when it is enabled, not merely when it exists or is
            // seen.
            const auto isOpen = [&](const char* name) { return IsWindowEnabled(application.window(name)); };
            application.run({
                [&] { SendMessageA(application.window("main"), WM_LBUTTONUP, 0, 0); },
                [&] {
                    EXPECT_FALSE(isOpen("main"));
                    SendMessageA(application.window("ask"), WM_LBUTTONUP, 0, 0);
                },
                [&] { SendMessageA(application.window("more"), WM_TIMER, 1, 0); },
                [&] {
                    EXPECT_TRUE(isOpen("more"));
                    // It isn't enough that the newest question can be used. After Open(main) or
                    // the closing of news, the window at the bottom of the chain must still be
                    // blocked.
                    EXPECT_FALSE(isOpen("main"));
                    EXPECT_EQ(GetActiveWindow(), application.window("more"));
                    // The focus has to be in a field of the newest question; active but without
                    // the focus, it would let the keys go elsewhere.
                    EXPECT_EQ(GetFocus(), application.window("two"));
                    close(application.window("more"));
                },
                [&] {
                    // Where ask is no longer there, this step has nothing to check, and the next
                    // one still looks at main.
                    if (!application.control("ask")) return;
                    EXPECT_TRUE(isOpen("ask"));
                    // Ending the newer question frees the window that asked it and no more than
                    // that. The older question is still unanswered, so main goes on waiting.
                    EXPECT_FALSE(isOpen("main"));
                    close(application.window("ask"));
                },
                [&] {
                    EXPECT_TRUE(isOpen("main"));
                    close(application.window("main"));
                },
            });
        }
}

// Another question comes and goes meanwhile, in a window that a timer has opened.
TEST(OpeningTest, AMinimisedWindowStillWaitsForItsAnswer) {
    const std::string response = " from Window\n WindowType WindowType = WindowResponse\nend type\n";
    // Two questions that have nothing to do with each other: ask blocks main, and more blocks
    // news. The timer is what lets main open news although its own script is waiting in Open(ask).
    Application application({{"test.sra", opens_main},
                             {"main.srw",
                              "global type main from Window\nend type\nevent Clicked ()\n Open(ask)\nend event\n"
                              "event Timer ()\n Open(news)\nend event\n"},
                             {"news.srw",
                              "global type news from Window\nend type\n"
                              "event Clicked ()\n Open(more, news)\nend event\n"},
                             {"ask.srw", "global type ask" + response},
                             {"more.srw", "global type more" + response}});
    const auto click = [&](const char* window) { SendMessageA(application.window(window), WM_LBUTTONUP, 0, 0); };
    application.run({
        [&] { click("main"); },
        [&] { SendMessageA(application.window("main"), WM_TIMER, 1, 0); },
        [&] {
            // Minimised, main is still blocked by ask when the second question begins, and it must
            // be neither forgotten nor freed because of its state.
            ShowWindow(application.window("main"), SW_MINIMIZE);
            click("news");
        },
        [&] { close(application.window("more")); },
        [&] {
            EXPECT_TRUE(IsWindowEnabled(application.window("news")));
            // When more ends, the windows to enable are those that no other question holds.
            // Enabling all of them would free main, although its script still waits for ask.
            EXPECT_FALSE(IsWindowEnabled(application.window("main")));
            close(application.window("news"));
            ShowWindow(application.window("main"), SW_RESTORE);
            close(application.window("ask"));
        },
        [&] { close(application.window("main")); },
    });
}

TEST(OpeningTest, SheetsLieInTheirFrame) {
    // The frame opens three things as sheets and collects the results: one, then two at full size,
    // and at last itself, which is already open. The title of the active sheet is added at the
    // end.
    Application application(
        {{"test.sra", opens_main},
         {"bar.srm",
          "global type bar from Menu\nend type\ntype file from Menu within bar\n string Text = \"&File\"\nend type\n"
          "type leave from Menu within file\n string Text = \"E&xit\"\nend type\n"},
         {"main.srw",
          "global type main from Window\n WindowType WindowType = WindowFrameWithHelp\n string MenuName = \"bar\"\n"
          " integer Width = 2800\n integer Height = 1600\nend type\n"
          "type area from SheetArea within main\nend type\n"
          "event Open ()\n integer results[]\n results[1] = OpenSheet(one, this)\n"
          " results[2] = OpenSheet(two, this, 0, SheetFull)\n results[3] = OpenSheet(main, this)\n"
          " Title = String(results[1]) + String(results[2]) + String(results[3]) + GetActiveSheet().Title\nend "
          "event\n"},
         {"one.srw",
          "global type one from Window\n string Title = \"One\"\nend type\n"
          "public function string Fix ()\n Resizable = false\n return \"\"\nend function\n"},
         {"two.srw", "global type two from one\n string Title = \"Two\"\nend type\n"}});
    application.run({[&] {
        const HWND main = application.window("main"), two = application.window("two");
        // Each call gives 1, also the one for the frame itself, and the sheet two is active
        // because it was opened last.
        EXPECT_EQ(application.title("main"), "111Two");
        // There is one window between a sheet and its frame, the area for sheets, so the parent
        // has to be asked for twice.
        EXPECT_EQ(GetParent(GetParent(two)), main);
        // Opening the frame as its own sheet has added nothing to the list, although it gave 1.
        EXPECT_EQ(FN_WndListByType(application.session(), window_sheet).size(), 2u);
        FN_SheetsArrange(GetDlgItem(main, sheet_area_id), 4);
        application.call("one", "Fix");
        // The mask keeps two bits and expects one of them. So this checks that the thick frame is
        // gone after Resizable = false, and that the window is still a child, which a newly built
        // style could easily lose.
        EXPECT_EQ(GetWindowLongA(application.window("one"), GWL_STYLE) & (WS_CHILD | WS_THICKFRAME), WS_CHILD);
        close(main);
    }});
}

// It stays in front of the frame, unless it was opened in front of the sheet. It had its event Close, and stayed for ever.
TEST(OpeningTest, WhatASheetHasOpenedCanBeClosedWithoutIt) {
    for (const char* const type : {"WindowResponse", "WindowPopup"})
        for (const bool isNamed : {false, true}) {
            SCOPED_TRACE(std::string(type) + (isNamed ? " of the sheet" : ""));
            // The second argument decides to whom the card belongs: with this it belongs to the
            // sheet and goes with it, without it the card stays in front of the frame.
            const char* const opens = isNamed ? "Open(card, this)" : "Open(card)";
            // The Close event of the card and the script of the sheet both add to the title of
            // main, so that the title records the order in which they ran.
            Application application(
                {{"test.sra", opens_main},
                 {"main.srw",
                  "global type main from Window\n WindowType WindowType = WindowFrame\nend type\n"
                  "event Clicked ()\n OpenSheet(sheet, this)\nend event\n"},
                 {"sheet.srw", "global type sheet from Window\nend type\nevent Clicked ()\n " + std::string(opens) +
                                   "\n main.Title += \"went on\"\nend event\n"},
                 {"card.srw", "global type card from Window\n WindowType WindowType = " + std::string(type) +
                                  "\nend type\nevent Close ()\n main.Title += \"closed, \"\nend event\n"}});
            const auto press = [&](const char* window) {
                return [&, window] { SendMessageA(application.window(window), WM_LBUTTONUP, 0, 0); };
            };
            application.run({press("main"), press("sheet"),
                             [&] {
                                 close(application.window("sheet"));
                                 // After the sheet has closed, the card may be there exactly when
                                 // it wasn't opened for the sheet. It then still has to close
                                 // properly by itself.
                                 EXPECT_EQ(application.control("card") != nullptr, !isNamed);
                                 if (!isNamed) close(application.window("card"));
                             },
                             [&] {
                                 EXPECT_EQ(application.control("card"), nullptr);
                                 const bool isAwaited = std::string_view(type) == "WindowResponse";
                                 // A response window holds up the script of the sheet, so its
                                 // Close event writes first. A popup doesn't, so the script has
                                 // written before anybody closes the card. For the response window
                                 // the script must go on even though its sheet is gone.
                                 EXPECT_EQ(application.title("main"),
                                           isAwaited ? "closed, went on" : "went onclosed, ");
                                 close(application.window("main"));
                             }});
        }
}

TEST(OpeningTest, AFrameHasALineOfHelp) {
    Application application(
        {{"test.sra", opens_main},
         {"main.srw",
          "global type main from Window\n WindowType WindowType = WindowFrameWithHelp\nend type\n"
          "type area from SheetArea within main\nend type\nevent Open ()\n OpenSheet(one, this)\nend event\n"},
         {"one.srw", "global type one from Window\nend type\n"}});
    application.run({[&] {
        const HWND main = application.window("main"), one = application.window("one");
        const HWND line = stateOf<WindowState>(*application.control("main")).helpLine;
        EXPECT_EQ(Application::textOf(line), "Ready");
        std::string umlauts;
        // In UTF-8 this letter takes two bytes, so 130 of them are 260 bytes. The line keeps 128
        // characters, which are 256 bytes; cutting by bytes instead would leave fewer letters or
        // half a one.
        for (int i = 0; i < 130; ++i) umlauts += "ü";
        // The handle is that of the sheet, yet the text appears in the line of the frame around
        // it.
        EXPECT_EQ(FN_MicroHelpSet(one, umlauts.c_str()), 1);
        EXPECT_EQ(Application::textOf(line), umlauts.substr(0, 2 * 128));
        int paints = 0;
        // The same text is set twice, and one paint is expected: the second call changes nothing,
        // and painting again would just flicker.
        const auto setAgain = [&] { FN_MicroHelpSet(main, "Saved"), FN_MicroHelpSet(main, "Saved"); };
        for (const SeenMessage& seen : messagesOf(line, setAgain)) paints += seen.message == WM_PAINT;
        EXPECT_EQ(paints, 1);
        // An empty text doesn't clear the line but brings back the word that it shows at the
        // start.
        FN_MicroHelpSet(main, "");
        EXPECT_EQ(Application::textOf(line), "Ready");

        RECT place, inside;
        GetWindowRect(line, &place);
        GetClientRect(main, &inside);
        EXPECT_EQ(place.height(), stateOf<WindowState>(*application.control("main")).helpLineHeight);
        intptr_t point = 0;
        // A click on the line has to reach the frame as if the frame itself had been clicked. The
        // position is packed with x = 3 in the low half and y = 2 in the high half, since the
        // shift binds tighter than the or.
        for (const SeenMessage& seen : messagesOf(main, [&] { SendMessageA(line, WM_LBUTTONDOWN, 0, 3 | 2 << 16); }))
            if (seen.window == main && seen.message == WM_LBUTTONDOWN) point = seen.value;
        // The line lies at the bottom of the frame, so its own y = 2 becomes the inner height of
        // the frame less the height of the line plus 2, while x stays 3.
        EXPECT_EQ(point, 3 | (inside.bottom - place.height() + 2) << 16);
        close(main);
    }});
}

TEST(OpeningTest, HostsRunASingleWindow) {
    // The window is a child by its type, but here it is run by itself with nothing around it. It
    // must open without a parent and be the one window in the list.
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"main.srw",
          "global type main from Window\n WindowType WindowType = WindowChild\n string Title = \"Alone\"\n"
          "end type\n"}});
    EXPECT_EQ(application.runWindow("main", {[&] {
                                                 EXPECT_EQ(application.text("main"), "Alone");
                                                 EXPECT_EQ(GetParent(application.window("main")), 0u);
                                                 uint32_t count = 0;
                                                 OB_VAR_INFO* windows = FN_RtWndInfo(application.session(), &count);
                                                 // On a wrong count this leaves the step, so the name
                                                 // below is read only when there is an entry to read.
                                                 ASSERT_EQ(count, 1u);
                                                 EXPECT_STREQ(windows->name, "main");
                                                 // The list belongs to the caller and goes back to
                                                 // the memory of the session that made it.
                                                 ob_free_memory(application.session(), windows);
                                             },
                                             [&] { close(application.window("main")); }}),
              1);
}

// A control that can't be had keeps its window shut, and says so.
TEST(OpeningTest, MissingControlsAreNamed) {
    // The control that can't be had lies two levels down, in a user object, and main has a menu
    // and a button besides. The script shows a box of its own if Open gives anything but -1 or if
    // main is still valid.
    Application application(
        {{"test.sra",
          "global type test from Application\nend type\nevent Open ()\n integer result = Open(main)\n"
          " if result <> -1 or IsValid(main) then MessageBox(\"\", \"open\")\nend event\n"},
         {"bar.srm",
          "global type bar from Menu\nend type\ntype file from Menu within bar\n string Text = \"&File\"\nend type\n"},
         {"main.srw",
          "global type main from Window\n string MenuName = \"bar\"\nend type\ntype ok from PushButton within "
          "main\nend type\n"
          "type area from UserObject within main\nend type\ntype sales from ActiveXBase within area\nend "
          "type\n"}});
    // No steps are needed: everything happens in the Open event, and no window is left that
    // somebody would have to close.
    application.run({});
    const std::vector<Box> boxes = takeBoxes();
    // A single box is the message about the control. A second one would be the script's own,
    // saying that a window is open after all.
    ASSERT_EQ(boxes.size(), 1u);
    EXPECT_EQ(boxes[0].text,
              "The window can't be opened: sales is of an unknown class, which this system doesn't have.");
}

// A script puts other things into a list of controls than these.
TEST(OpeningTest, OnlyControlsLieWithinAUserObject) {
    // The first value goes into the list of the inner panel, the second is part of the message
    // expected. The second case closes a circle, area holding inner and inner holding area, which
    // would never end if it were followed without a check.
    constexpr std::pair<const char*, const char*> cases[] = {{"main", "main is a window, and no control"},
                                                             {"area", "panel lies within itself"}};
    for (const auto& [added, why] : cases) {
        // The lists are filled by a script before the panel gets a window, so the mistake can't be
        // seen in the source and has to be found by OpenUserObject, which then gives -1.
        Application application({{"test.sra",
                                  "global type test from Application\nend type\nevent Open ()\n panel area, inner\n"
                                  " area = create panel\n inner = create panel\n Open(main)\n"
                                  " area.Control[1] = inner\n inner.Control[1] = " +
                                      std::string(added) +
                                      "\n if main.OpenUserObject(area, 10, 10) <> -1 then MessageBox(\"\", \"open\")\n"
                                      " Close(main)\nend event\n"},
                                 {"panel.sru", "global type panel from UserObject\nend type\n"},
                                 {"main.srw", "global type main from Window\nend type\n"}});
        application.run({});
        const std::vector<Box> boxes = takeBoxes();
        ASSERT_EQ(boxes.size(), 1u) << added;
        EXPECT_EQ(boxes[0].text, std::string("The window can't be opened: ") + why + ".");
    }
}

// Messages reach a control as soon as it has a window. A script that ran by then could close the window while it is made.
TEST(OpeningTest, ScriptsRunOnceAllControlsAreThere) {
    // The event Other of the panel runs for messages that have no event of their own. It complains
    // if the button in the panel has no window yet, and then closes the windows around it. This is
    // tried for a panel in a window, for one on a page and for one that a script places.
    Application application(
        {{"test.sra",
          "global type test from Application\nend type\nevent Open ()\n panel more\n Open(main)\n Open(other)\n"
          " other.OpenUserObject(more, 10, 10)\n if IsValid(main) or IsValid(other) then MessageBox(\"\", \"open\")\n"
          "end event\n"},
         {"panel.sru",
          "global type panel from UserObject\nend type\ntype last from PushButton within panel\nend type\n"
          "event Other ()\n if Handle(last) = 0 then MessageBox(\"\", \"too early\")\n"
          " if IsValid(main) then Close(main)\n if IsValid(other) then Close(other)\nend event\n"},
         {"main.srw",
          "global type main from Window\nend type\ntype area from panel within main\nend type\n"
          "type tabs from TabControl within main\nend type\ntype page from panel within tabs\nend type\n"},
         {"other.srw", "global type other from Window\nend type\n"}});
    application.run({});
    // No box means that no event came too early, and also that both windows had been closed by the
    // time the script of the application asked about them.
    EXPECT_TRUE(takeBoxes().empty());
}

TEST(OpeningTest, AWindowMayCloseWhenItIsShownAgain) {
    // The first activation comes from Open(main), then other takes its place, and Show brings the
    // second, at which main closes itself. Show therefore has to cope with its window being gone
    // before it returns.
    Application application(
        {{"test.sra",
          "global type test from Application\nend type\nevent Open ()\n Open(main)\n Open(other)\n main.Show()\n"
          " if IsValid(main) then MessageBox(\"\", \"still there\")\n Close(other)\nend event\n"},
         {"main.srw",
          "global type main from Window\n long Times\nend type\n"
          "event Activate ()\n Times++\n if Times = 2 then Close(this)\nend event\n"},
         {"other.srw", "global type other from Window\nend type\n"}});
    application.run({});
    EXPECT_TRUE(takeBoxes().empty());
}

TEST(OpeningTest, AFrameMayCloseWhenTheMenuOfASheetTakesItsRoom) {
    // The flag is set after the frame has opened, so the Resize events of the opening do no harm.
    // The menu of the sheet then takes room from the frame, whose Resize event closes it in the
    // middle of OpenSheet. That call must not go on using the frame or the sheet.
    Application application(
        {{"test.sra",
          "global type test from Application\nend type\nevent Open ()\n Open(main)\n main.IsFull = true\n"
          " OpenSheet(sheet, main)\n if IsValid(main) then MessageBox(\"\", \"still there\")\nend event\n"},
         {"main.srw",
          "global type main from Window\n WindowType WindowType = WindowFrame\n boolean IsFull\nend type\n"
          "event Resize ()\n if IsFull then Close(this)\nend event\n"},
         {"sheet.srw", "global type sheet from Window\n string MenuName = \"bar\"\nend type\n"},
         {"bar.srm", "global type bar from Menu\nend type\ntype file from Menu within bar\nend type\n"}});
    application.run({});
    EXPECT_TRUE(takeBoxes().empty());
}

}   // namespace
