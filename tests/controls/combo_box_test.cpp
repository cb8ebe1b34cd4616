// Combo boxes of all three styles: their parts, heights, the open list, and what the parent hears.

#include "control_fixture.h"
#include "toolkit/message.h"
#include "toolkit/messages/dispatching.h"

namespace {

using namespace testing_platform;

// Puts combo boxes of the three styles through mouse, keyboard, focus and messages, and checks the
// text, the selection and the notifications that follow. Most tests begin with makeWith, which
// makes a box with four towns and empties told, so that only later notifications count. Input goes
// through the fixture's helpers, which serve the messages before they return; after a bare
// moveMouse or typeText a test calls serveMessages itself where the next step depends on it. A
// test that makes several boxes destroys each one before it makes the next.
class ComboBoxes : public ControlTest {
protected:
    HWND makeWith(uint32_t style) {
        make("combobox", style | CBS_NOINTEGRALHEIGHT, {10, 10, 130, 90});
        // The towns get the indices 0 to 3 in this order, and the tests count on these numbers.
        for (const char* text : {"Görlitz", "Köln", "Lüneburg", "Münster"}) send(CB_ADDSTRING, 0, text);
        told.clear();
        return control;
    }
    std::string text() const {
        char text[50];
        GetWindowTextA(control, text, sizeof text);
        return text;
    }
    // Looks through the direct children for a window class of exactly this name and gives 0 if
    // there is none. An open list that is no child of the box is not found this way.
    HWND partOf(const char* name) const {
        for (HWND each = GetWindow(control, GW_CHILD); each; each = GetWindow(each, GW_HWNDNEXT)) {
            char found[20];
            GetClassNameA(each, found, sizeof found);
            if (std::string(name) == found) return each;
        }
        return 0;
    }
    int32_t height() const {
        RECT place;
        GetWindowRect(control, &place);
        return place.height();
    }
};

TEST_F(ComboBoxes, HaveTheirPartsAndHeights) {
    struct Case {
        uint32_t style;
        bool hasEdit, hasList;
    };
    for (const auto& [style, hasEdit, hasList] :
         {Case{CBS_SIMPLE, true, true}, Case{CBS_DROPDOWN, true, false}, Case{CBS_DROPDOWNLIST, false, false}}) {
        makeWith(style);
        EXPECT_EQ(partOf("edit") != 0, hasEdit) << style;
        EXPECT_EQ(partOf("ComboLBox") != 0, hasList) << style;
        // The index -1 asks for the height of the field instead of a row. The closed window is 6
        // higher, so a field of 30 gives 36, while the simple style keeps the 80 from its
        // rectangle, 90 - 10.
        const auto field = static_cast<int32_t>(send(CB_GETITEMHEIGHT, -1)) + 6;
        EXPECT_EQ(height(), hasList ? 80 : field) << style;
        RECT open;
        send(CB_GETDROPPEDCONTROLRECT, 0, reinterpret_cast<intptr_t>(&open));
        send(CB_SETITEMHEIGHT, -1, 30);
        EXPECT_EQ(height(), hasList ? 80 : 36) << style;
        EXPECT_EQ(send(CB_GETEDITSEL), hasEdit ? 0 : CB_ERR) << style;
        DestroyWindow(control);
    }
}

TEST_F(ComboBoxes, ChooseFromTheOpenList) {
    makeWith(CBS_DROPDOWNLIST);
    const auto row = static_cast<int32_t>(send(CB_GETITEMHEIGHT));
    // The middle of the first row in the open list, in the parent's coordinates: the top of the
    // box, its height, half a row and one pixel of border. Adding row to it leads to the next
    // item.
    const int32_t below = 10 + height() + row / 2 + 1;
    click(at(60, 20));
    EXPECT_EQ(send(CB_GETDROPPEDSTATE), 1);
    EXPECT_EQ(GetFocus(), control);   // never the list
    moveMouse(at(60, below + row));
    serveMessages();
    // The mouse passes over item 1, but the click falls on item 2, and this is the one chosen. The
    // parent hears that the list has closed before it hears of the new selection.
    click(at(60, below + 2 * row));
    EXPECT_EQ(told, (std::vector{CBN_SETFOCUS, CBN_DROPDOWN, CBN_SELENDOK, CBN_CLOSEUP, CBN_SELCHANGE}));
    EXPECT_EQ(text(), "Lüneburg");
    told.clear();
    click(at(60, 20));
    moveMouse(at(60, below));
    click(at(300, 250));   // anywhere else
    EXPECT_EQ(told, (std::vector{CBN_DROPDOWN, CBN_SELENDCANCEL, CBN_CLOSEUP}));
    EXPECT_EQ(send(CB_GETCURSEL), 2);
    told.clear();
    // VK_F1 + 3 is F4, which opens the list. Down marks another item, and Escape brings back the
    // one that was selected before.
    press({VK_F1 + 3, VK_DOWN, VK_ESCAPE});
    EXPECT_EQ(text(), "Lüneburg");
    click(at(60, 20));
    moveMouse(at(60, below));
    serveMessages();
    typeText("x");
    press({VK_RETURN});
    EXPECT_EQ(text(), "Lüneburg") << "the mouse only rested on another one";
    click(at(60, 20));
    // A letter marks an item as firmly as an arrow key does: Köln is kept although the mouse then
    // moves over another row and the click falls outside. A row under a resting mouse is not kept
    // like that.
    typeText("k");
    serveMessages();
    moveMouse(at(60, below));
    click(at(300, 250));
    EXPECT_EQ(text(), "Köln");   // it was typed
    send(CB_SETCURSEL, 2);
    told.clear();
    press({VK_F1 + 3, VK_DOWN, VK_RETURN});
    EXPECT_EQ(text(), "Münster");
    EXPECT_EQ(std::ranges::count(told, CBN_SELCHANGE), 1);
    press({VK_UP});
    // The two letters are searched for together, as the beginning of a text, and lead to Görlitz
    // at index 0.
    typeText("gö");
    serveMessages();
    EXPECT_EQ(send(CB_GETCURSEL), 0);
    send(CB_SHOWDROPDOWN, 1);
    SetFocus(parent);
    EXPECT_EQ(send(CB_GETDROPPEDSTATE), 0);
}

TEST_F(ComboBoxes, BeginWithTheFirstItemAfterAListWasGivenUp) {
    makeWith(CBS_DROPDOWNLIST);
    SetFocus(control);
    // The two Down keys reach item 1 before Escape gives it up. The next list must not go on from
    // there: its first Down marks item 0.
    press({VK_F1 + 3, VK_DOWN, VK_DOWN, VK_DOWN, VK_ESCAPE});
    EXPECT_EQ(send(CB_GETCURSEL), CB_ERR);
    press({VK_F1 + 3, VK_DOWN, VK_RETURN});
    EXPECT_EQ(send(CB_GETCURSEL), 0);
}

// A server tells of towns while somebody looks through them.
TEST_F(ComboBoxes, KeepTheChoiceWhileItemsComeAndGo) {
    struct Case {
        std::function<void()> change;
        const char *givenUp,
            *marked;   // after Escape; after Enter or the key that leads on, for the one that keys have marked
    };
    const auto selectByTimer = [&](int32_t item) {
        // The object lives until the end of the lambda, so the selection is made as if by a timer
        // and not by the person at the keyboard.
        const platform::Unprompted timer(true);
        send(CB_SETCURSEL, item);
    };
    const auto refillByTimer = [&] {
        const platform::Unprompted timer(true);
        send(CB_RESETCONTENT);
        for (const char* text : {"Aachen", "Görlitz", "Köln", "Lüneburg"}) send(CB_ADDSTRING, 0, text);
    };
    // In each case Köln is selected at index 1 and Down marks Lüneburg at index 2 before the
    // change. Both have to be followed when their indices move: after the refill they are at 2 and
    // 3. If the selected item is deleted, Escape leaves nothing; if the marked one is deleted,
    // Enter falls back to Köln. A selection made by the timer is what Escape returns to, but Enter
    // still takes the marked item.
    for (const auto& [change, givenUp, marked] : std::vector<Case>{
             {[] {}, "Köln", "Lüneburg"},
             {[&] { send(CB_INSERTSTRING, 0, "Aachen"); }, "Köln", "Lüneburg"},
             {[&] { send(CB_ADDSTRING, 0, "Zwickau"); }, "Köln", "Lüneburg"},
             {[&] { send(CB_DELETESTRING, 0); }, "Köln", "Lüneburg"},
             {[&] { send(CB_DELETESTRING, 1); }, "", "Lüneburg"},
             {[&] { send(CB_DELETESTRING, 2); }, "Köln", "Köln"},
             {[&] { send(CB_RESETCONTENT), send(CB_ADDSTRING, 0, "a"), send(CB_ADDSTRING, 0, "b"); }, "", ""},
             {refillByTimer, "Köln", "Lüneburg"},
             {[&] { selectByTimer(0); }, "Görlitz", "Lüneburg"},
         })
        for (const int32_t end : {VK_ESCAPE, VK_RETURN, VK_TAB}) {
            makeWith(CBS_DROPDOWNLIST);
            send(CB_SETCURSEL, 1);
            SetFocus(control);
            press({VK_F1 + 3, VK_DOWN});
            change();
            // For Tab the focus is moved directly instead of typing the key. Leaving the box takes
            // the marked item just as Enter does.
            if (end == VK_TAB)
                SetFocus(parent);
            else
                press({end});
            EXPECT_EQ(text(), end == VK_ESCAPE ? givenUp : marked);
            DestroyWindow(control);
        }
}

// He looks at the one that he has marked by the mouse, and not at what a timer has moved below it.
TEST_F(ComboBoxes, ClickOnTheMarkedItem) {
    // Köln is marked by the mouse; then Aachen is put in above it and the box may move down by
    // shift. A click without a movement still takes Köln. One pixel of real movement makes the
    // mouse choose anew, and Görlitz now lies there.
    for (const auto& [moved, shift, chosen] :
         {std::tuple{0, 0, "Köln"}, {0, 5, "Köln"}, {0, 40, "Köln"}, {1, 0, "Görlitz"}}) {
        makeWith(CBS_DROPDOWNLIST);
        click(at(60, 20));
        const auto height = static_cast<int32_t>(send(CB_GETITEMHEIGHT));
        const POINT second = at(60, 20 + 2 * height);
        moveMouse(second);
        serveMessages();
        {
            const platform::Unprompted timer(true);
            send(CB_INSERTSTRING, 0, "Aachen");
            SetWindowPos(control, 0, 10, 10 + shift, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
        }
        serveMessages();
        rest();   // and sees it
        click({second.x + moved, second.y});
        EXPECT_EQ(text(), chosen);
        DestroyWindow(control);
    }
}

TEST_F(ComboBoxes, OpenUpwardsNearTheEndOfTheScreen) {
    SetWindowPos(parent, 0, 100, 660, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
    makeWith(CBS_DROPDOWN);
    RECT open, field;
    // The rectangle takes in the field as well as the list. With a list that opens downwards they
    // share the top edge, with one that opens upwards the bottom edge.
    send(CB_GETDROPPEDCONTROLRECT, 0, reinterpret_cast<intptr_t>(&open));
    GetWindowRect(control, &field);
    EXPECT_EQ(open.top, field.top);
    // The parent is at 660, so the box moves from 670 to 730 on the screen, where the list no
    // longer has room below it.
    SetWindowPos(control, 0, 10, 70, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
    send(CB_GETDROPPEDCONTROLRECT, 0, reinterpret_cast<intptr_t>(&open));
    GetWindowRect(control, &field);
    EXPECT_EQ(open.bottom, field.bottom);
    EXPECT_GT(open.height(), field.height() + 50);
}

// A timer may bring rows above the one in which somebody chooses.
TEST_F(ComboBoxes, TakeTheirOpenListAlong) {
    makeWith(CBS_DROPDOWNLIST);
    click(at(60, 20));
    RECT before, after;
    // The open list holds the mouse capture, which is how the test gets at its window.
    GetWindowRect(GetCapture(), &before);
    SetWindowPos(control, 0, 10, 50, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
    GetWindowRect(GetCapture(), &after);
    EXPECT_EQ(after.top - before.top, 40);
    // It shows three of the four.
    const auto shorterBy = [&] {
        GetWindowRect(GetCapture(), &after);
        return before.height() - after.height();
    };
    // Two items are left in a list with room for three, so it loses the height of one row. The
    // item added afterwards fills that row again.
    send(CB_DELETESTRING, 0);
    send(CB_DELETESTRING, 0);
    EXPECT_EQ(shorterBy(), send(CB_GETITEMHEIGHT));
    send(CB_ADDSTRING, 0, "Zwickau");
    EXPECT_EQ(shorterBy(), 0);
}

TEST_F(ComboBoxes, TakeWhatIsTyped) {
    makeWith(CBS_DROPDOWN | CBS_AUTOHSCROLL);
    SetFocus(control);
    EXPECT_EQ(GetFocus(), partOf("edit"));
    told.clear();
    typeText("Łódź");
    serveMessages();
    EXPECT_EQ(text(), "Łódź");
    EXPECT_EQ(send(CB_GETCURSEL), CB_ERR);
    EXPECT_EQ(std::ranges::count(told, CBN_EDITCHANGE), 4);
    told.clear();
    press({VK_DOWN});
    EXPECT_EQ(text(), "Görlitz");   // the letters in the field are chosen, so typing begins anew
    // Positions count bytes: Görlitz has seven letters, but ö takes two bytes, so the selection
    // runs from 0 to 8.
    EXPECT_EQ(send(CB_GETEDITSEL), static_cast<intptr_t>(platform::halves(0, 8)));
    EXPECT_EQ(told, (std::vector{CBN_SELENDOK, CBN_SELCHANGE}));
    typeText("m");
    press({VK_DOWN});   // to what the text begins, not to the first item
    EXPECT_EQ(text(), "Münster");
    // This text is an item's whole name, so Down goes on to the next item. With only the beginning
    // of a name, as with the m before, Down goes to the item itself.
    typeText("Köln");
    press({VK_DOWN});
    EXPECT_EQ(text(), "Lüneburg");
    press({VK_F1 + 3});
    typeText("m");
    press({VK_DOWN, VK_RETURN});   // in the open list, too
    EXPECT_EQ(text(), "Münster");
    press({VK_F1 + 3, VK_DOWN});
    typeText("Ulm");
    click(at(300, 250));   // the text is newer than what was marked
    EXPECT_EQ(text(), "Ulm");
    // Selects the whole text, from 0 to the end, so that the next letter replaces it instead of
    // being added.
    send(CB_SETEDITSEL, 0, platform::halves(0, -1));
    press({VK_F1 + 3});
    typeText("x");
    press({VK_RETURN});   // the list was open, but nothing in it was chosen
    EXPECT_EQ(text(), "x");
    EXPECT_EQ(send(CB_SELECTSTRING, -1, "kö"), 1);
    EXPECT_EQ(text(), "Köln");
    EXPECT_EQ(send(CB_SELECTSTRING, -1, "x"), CB_ERR);
    EXPECT_EQ(text(), "Köln");
    // Index 4 is one past the last item. The call fails, yet it also clears the selection and the
    // text, unlike the failed search above.
    EXPECT_EQ(send(CB_SETCURSEL, 4), CB_ERR);
    EXPECT_EQ(text(), "");
    send(CB_SETEDITSEL, 0, platform::halves(0, -1));
    SetWindowTextA(control, "Ulm");
    EXPECT_EQ(send(CB_DELETESTRING, 0), 3);
    EXPECT_EQ(text(), "Ulm");
    // Ulmen comes first on purpose: a search for the beginning alone would stop there and change
    // the text on Enter.
    for (const char* each : {"Ulmen", "Ulm"}) send(CB_ADDSTRING, 0, each);
    press({VK_F1 + 3, VK_RETURN});
    EXPECT_EQ(text(), "Ulm");   // and not the first one that begins so
}

TEST_F(ComboBoxes, GoFromATypedTextToItsItemInAListThatIsAlwaysShown) {
    makeWith(CBS_SIMPLE);
    SetFocus(control);
    typeText("m");
    serveMessages();
    told.clear();
    press({VK_DOWN});
    EXPECT_EQ(text(), "Münster");
    EXPECT_EQ(std::ranges::count(told, CBN_SELCHANGE), 1);
    press({VK_UP});
    EXPECT_EQ(std::ranges::count(told, CBN_SELCHANGE), 2);
}

// A sheet is a window of its own to whoever types there.
TEST_F(ComboBoxes, GoOnWithATextWhenAnotherSheetCloses) {
    const HWND frame = parent, area = CreateWindowExA(0, "mdiclient", "", WS_CHILD | WS_VISIBLE, 0, 0, 300, 200, frame,
                                                      0, nullptr, nullptr);
    const auto openSheet = [&] {
        return CreateWindowExA(WS_EX_MDICHILD, "with controls", "", WS_CHILD | WS_VISIBLE, 0, 0, 200, 150, area, 0,
                               nullptr, nullptr);
    };
    const HWND other = openSheet();
    // The box has to be made in a sheet, so parent points to it for a while. The frame is put back
    // at the end because the fixture destroys parent, and the sheets go with it.
    parent = openSheet();
    makeWith(CBS_DROPDOWN);
    SetFocus(control);
    typeText("Ul");
    serveMessages();
    SetFocus(other);
    SetFocus(control);
    // The letter is added to Ul, so coming back from another sheet must neither select the text
    // nor move the caret.
    typeText("m");
    serveMessages();
    EXPECT_EQ(text(), "Ulm");
    parent = frame;
}

TEST_F(ComboBoxes, GoOnWithATextWhenAnotherWindowCloses) {
    makeWith(CBS_DROPDOWN);
    SetFocus(control);
    typeText("Ul");
    serveMessages();
    const HWND other =
        CreateWindowExA(0, "with controls", "", WS_POPUP | WS_VISIBLE, 0, 0, 50, 50, 0, 0, nullptr, nullptr);
    SetFocus(other);
    SetFocus(control);
    typeText("m");
    serveMessages();
    EXPECT_EQ(text(), "Ulm");
    press({VK_F1 + 3, VK_DOWN});   // the window is left while an item is marked in the open list
    SetFocus(other);
    EXPECT_EQ(text(), "Görlitz");
    SetFocus(control);
    typeText("Uelzen");
    serveMessages();
    EXPECT_EQ(text(), "Uelzen");
    DestroyWindow(other);
    // Coming from another control of the same window selects the whole text, so x replaces Uelzen.
    // After a return from another window the m was added to Ul.
    SetFocus(CreateWindowExA(0, "edit", "", WS_CHILD | WS_VISIBLE, 0, 0, 9, 9, parent, 0, nullptr, nullptr));
    SetFocus(control);   // by the Tab key
    typeText("x");
    serveMessages();
    EXPECT_EQ(text(), "x");
}

TEST_F(ComboBoxes, LetTheParentDrawTheField) {
    static std::vector<DRAWITEMSTRUCT> drawn;
    static int32_t freed;
    drawn.clear();
    freed = 0;
    // Set before the box is made, because the height of an item is asked for during creation: 24,
    // and with the 6 around it 30. The lambda captures nothing and therefore needs static
    // variables, which are emptied first.
    own = [](uint32_t message, uintptr_t, intptr_t value) -> intptr_t {
        if (message == WM_MEASUREITEM) reinterpret_cast<MEASUREITEMSTRUCT*>(value)->height = 24;
        if (message == WM_DRAWITEM) drawn.push_back(*reinterpret_cast<const DRAWITEMSTRUCT*>(value));
        freed += message == WM_DELETEITEM;
        return message == WM_DRAWITEM;
    };
    make("combobox", CBS_DROPDOWNLIST | CBS_OWNERDRAWFIXED, {10, 10, 130, 110});
    EXPECT_EQ(height(), 30);
    // Without strings the value itself is the item's data, so the later search for 6 compares
    // numbers and finds index 1.
    for (const intptr_t value : {5, 6, 7}) send(CB_ADDSTRING, 0, value);
    serveMessages();
    EXPECT_EQ(drawn.back().itemId, UINT32_MAX);
    EXPECT_EQ(send(CB_SELECTSTRING, -1, 6), 1);
    serveMessages();
    const DRAWITEMSTRUCT& last = drawn.back();
    EXPECT_EQ(last.controlType, ODT_COMBOBOX);
    EXPECT_EQ(last.window, control);
    EXPECT_EQ(last.controlId, 7u);
    EXPECT_EQ(last.itemData, 6u);
    EXPECT_EQ(last.place.height(), 24);
    const LiveCounts before = liveCounts();
    DestroyWindow(control);
    EXPECT_EQ(freed, 3);
    EXPECT_EQ(liveCounts().windows, before.windows - 2);   // with the list
}

}   // namespace
