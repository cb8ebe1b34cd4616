// List boxes: items and how they are found, selection by mouse and keys, items that the parent draws.

#include "control_fixture.h"
#include "toolkit/message.h"
#include "toolkit/messages/dispatching.h"

namespace {

using namespace testing_platform;

// Drives real list boxes through messages and simulated input. `items` and `selected` turn the
// state of a box into a short text, read back by LB_ messages, so one comparison covers the whole
// list. `on` gives the place to click for an item.
class ListBoxes : public ControlTest {
protected:
    // Without LBS_NOINTEGRALHEIGHT the box would shrink to whole rows, and the sizes the tests
    // calculate with, 98 high and 118 wide inside the border, wouldn't hold.
    static constexpr uint32_t plain = LBS_NOTIFY | LBS_NOINTEGRALHEIGHT | WS_BORDER | WS_VSCROLL;

    // Uses LB_ADDSTRING, so in a box with LBS_SORT the texts end up in sorted order and not in the
    // order given.
    void fill(std::initializer_list<const char*> texts) const {
        for (const char* text : texts) send(LB_ADDSTRING, 0, text);
    }
    std::string items() const {
        std::string all;
        for (intptr_t index = 0; index < send(LB_GETCOUNT); ++index)
            all += (index ? " " : "") + textOf(LB_GETTEXT, index);
        return all;
    }
    // One letter for each item, "x" if selected: "..x." means that item 2 of four is.
    std::string selected() const {
        std::string all;
        for (intptr_t index = 0; index < send(LB_GETCOUNT); ++index) all += send(LB_GETSEL, index) ? 'x' : '.';
        return all;
    }
    POINT on(int32_t index) const {   // the middle of an item, on the screen
        RECT place;
        // The rectangle is in client coordinates, while the mouse works on those of the screen.
        // The item has to be in view for a click there to reach it.
        send(LB_GETITEMRECT, index, reinterpret_cast<intptr_t>(&place));
        POINT point{20, (place.top + place.bottom) / 2};
        ClientToScreen(control, &point);
        return point;
    }
};

TEST_F(ListBoxes, KeepTheirItems) {
    make("listbox", plain);
    fill({"Köln", "Lübeck", "Łódź"});
    EXPECT_EQ(send(LB_INSERTSTRING, 1, "東京"), 1);
    // -1 appends, but an index beyond the end, such as 9 with four items, is an error and inserts
    // nothing.
    EXPECT_EQ(send(LB_INSERTSTRING, -1, "Ulm"), 4);
    EXPECT_EQ(send(LB_INSERTSTRING, 9, "nowhere"), LB_ERR);
    EXPECT_EQ(items(), "Köln 東京 Lübeck Łódź Ulm");
    // The length counts bytes: both characters take three in UTF-8.
    EXPECT_EQ(send(LB_GETTEXTLEN, 1), 6);
    EXPECT_EQ(send(LB_SETITEMDATA, 3, 77), LB_OKAY);
    EXPECT_EQ(send(LB_DELETESTRING, 0), 4);   // the items that are left
    // The value stays with "Łódź", which has moved from 3 to 2 because an item before it was
    // deleted.
    EXPECT_EQ(send(LB_GETITEMDATA, 2), 77);
    // Four items are left, so 4 is the first index that doesn't exist. LB_DELETESTRING must fail
    // on it without taking another item away.
    for (const uint32_t message : {LB_DELETESTRING, LB_GETTEXTLEN, LB_GETITEMDATA, LB_GETSEL, LB_SETTOPINDEX})
        EXPECT_EQ(send(message, 4), LB_ERR) << message;
    send(LB_RESETCONTENT);
    EXPECT_EQ(send(LB_GETCOUNT), 0);
    EXPECT_EQ(send(LB_GETCURSEL), LB_ERR);
}

TEST_F(ListBoxes, FindFromTheNextItemOnWithoutCase) {
    make("listbox", plain | LBS_SORT);
    fill({"Müller", "Zoe", "maier", "Ändern", "anna"});
    EXPECT_EQ(items(), "Ändern anna maier Müller Zoe");
    SetFocus(control);
    // Nothing is selected yet, and the first press of the arrow chooses item 0 instead of stepping
    // past it.
    press({VK_DOWN});
    EXPECT_EQ(send(LB_GETCURSEL), 0);
    DestroyWindow(control);
    make("listbox", plain);
    fill({"Ändern", "anna", "maier", "Müller", "MÜLLERIN", "Zoe"});
    struct Case {
        uint32_t message;
        intptr_t after;
        const char* text;
        intptr_t found;
    };
    // The search begins behind the given item and goes round at the end: after 4, "mü" is found at
    // 3. The item it began at comes last, so the exact search for "müller" after 3 passes
    // "MÜLLERIN" and returns to 3.
    constexpr Case cases[] = {{LB_FINDSTRING, -1, "mü", 3},         {LB_FINDSTRING, 3, "mü", 4},
                              {LB_FINDSTRING, 4, "mü", 3},          {LB_FINDSTRING, 5, "Ä", 0},
                              {LB_FINDSTRING, -1, "x", LB_ERR},     {LB_FINDSTRINGEXACT, 3, "müller", 3},
                              {LB_FINDSTRINGEXACT, -1, "m", LB_ERR}};
    for (const Case& each : cases) EXPECT_EQ(send(each.message, each.after, each.text), each.found) << each.text;
    send(LB_ADDSTRING, 0, "Zo");
    EXPECT_EQ(send(LB_SELECTSTRING, -1, "ZO"), 6) << "itself, and not one that begins so";
    send(LB_DELETESTRING, 6, intptr_t{0});
    EXPECT_EQ(send(LB_SELECTSTRING, -1, "ZO"), 5);
    EXPECT_EQ(send(LB_GETCURSEL), 5);
    EXPECT_EQ(send(LB_SETCURSEL, 2), 2);
    EXPECT_EQ(selected(), "..x...");
    for (const int32_t nowhere : {-1, 6}) {
        // Chosen again in each round, so that there is a selection for the bad index to clear.
        send(LB_SETCURSEL, 2);
        EXPECT_EQ(send(LB_SETCURSEL, nowhere), LB_ERR);   // clears it
        EXPECT_EQ(selected(), "......");
    }
    // Counting selected items is meant for boxes with multiple selection; one with a single
    // selection answers with an error.
    EXPECT_EQ(send(LB_GETSELCOUNT), LB_ERR);
}

TEST_F(ListBoxes, SelectOneItemByMouseAndKeys) {
    setClock(2020, 1, 1);
    make("listbox", plain);
    fill({"Görlitz", "Köln", "Lüneburg", "Münster", "Ulm", "Überlingen", "Unna", "Wien"});
    told.clear();
    click(on(1));
    // The box first gets the focus and then changes its selection, and the parent hears of both in
    // this order.
    EXPECT_EQ(told, (std::vector{LBN_SETFOCUS, LBN_SELCHANGE}));
    told.clear();
    testing_platform::click(on(2));
    click(on(2));
    // The second click on the same item comes as a double click and doesn't tell of a change once
    // more.
    EXPECT_EQ(told, (std::vector{LBN_SELCHANGE, LBN_DBLCLK}));
    const auto after = [&](std::initializer_list<int32_t> keys) {
        press(keys);
        return send(LB_GETCURSEL);
    };
    EXPECT_EQ(after({VK_DOWN, VK_DOWN}), 4);
    EXPECT_EQ(after({VK_HOME, VK_UP}), 0);
    EXPECT_EQ(after({VK_END}), 7);
    // 98 divided by the height of an item is the number of whole rows. With a height of 16 that is
    // 6, so showing the last of 8 items puts item 2 at the top.
    EXPECT_EQ(send(LB_GETTOPINDEX), 8 - 98 / send(LB_GETITEMHEIGHT));
    const auto typed = [&](const char* text) {
        typeText(text);
        serveMessages();
        return send(LB_GETCURSEL);
    };
    // From "Wien" the search goes round to "Ulm". The "n" that follows soon after makes "un",
    // which fits "Unna".
    EXPECT_EQ(typed("u"), 4);
    EXPECT_EQ(typed("n"), 6);   // both letters
    // Long enough a pause for the letters typed so far to be forgotten, so the next one begins a
    // new search.
    advanceClock(1100);
    EXPECT_EQ(typed("ü"), 5);
    press({VK_HOME});
    typeText("un");   // at once, but a script works long on what the first letter has chosen
    // Handles messages one at a time and stops as soon as "u" has chosen "Ulm", with the "n" still
    // waiting in the queue. The clock then moves on by 1100, yet both letters must still count as
    // one word: what matters is when a key was pressed, not when it is handled.
    for (MSG message; send(LB_GETCURSEL) != 4 && GetMessageA(&message, 0, 0, 0); DispatchMessageA(&message))
        TranslateMessage(&message);
    advanceClock(1100);
    serveMessages();
    EXPECT_EQ(send(LB_GETCURSEL), 6);
    pressButton(on(5));
    moveMouse(on(7));
    serveMessages();
    // The selection follows the pointer while the button is down, before it is released.
    EXPECT_EQ(send(LB_GETCURSEL), 7);
    releaseButton(on(7));
    serveMessages();
    fill({"Aachen", "Aalen", "Abel", "Anna"});
    // "aa" still fits "Aachen", but nothing begins with "aaa". From there on the repeated letter
    // goes one item further each time, so the five give 8, 8, 9, 10, 11. In the same way "uu" goes
    // from "Ulm" to "Unna".
    for (const auto& [text, found] : {std::pair("Aac", 8), {"Aal", 9}, {"aaaaa", 11}, {"uu", 6}}) {
        advanceClock(1100);
        send(LB_SETCURSEL, 7);
        EXPECT_EQ(typed(text), found) << text;
    }
    fill({"Star", "Cluster", "Star cluster"});
    // Behind item 13 comes "Star cluster", which begins with "star" too, but an item that is the
    // whole text goes first. The blank at the end then fits just the longer name.
    for (const auto& [text, found] : {std::pair("star", 12), {"star ", 14}}) {
        advanceClock(1100);
        send(LB_SETCURSEL, 13);
        EXPECT_EQ(typed(text), found) << text;
    }
}

TEST_F(ListBoxes, SelectSeveralItems) {
    // The same input goes to both styles. With LBS_MULTIPLESEL a click switches its item and
    // leaves the others. With LBS_EXTENDEDSEL a plain click selects that item alone, Shift a
    // range, and Ctrl switches one item.
    for (const uint32_t style : {LBS_MULTIPLESEL, LBS_EXTENDEDSEL}) {
        const bool extends = style == LBS_EXTENDEDSEL;
        make("listbox", plain | style);
        fill({"a", "b", "c", "d", "e"});
        click(on(1));
        click(on(3));
        EXPECT_EQ(selected(), extends ? "...x." : ".x.x.");
        pressKey(VK_SHIFT);
        click(on(4));
        releaseKey(VK_SHIFT);
        pressKey(VK_CONTROL);
        click(on(0));
        releaseKey(VK_CONTROL);
        EXPECT_EQ(selected(), extends ? "x..xx" : "xx.xx");
        EXPECT_EQ(send(LB_GETSELCOUNT), extends ? 3 : 4);
        // LB_SETCURSEL is for boxes with a single selection. Here LB_SETSEL is used instead, where
        // an index of -1 means all items.
        EXPECT_EQ(send(LB_SETCURSEL, 1), LB_ERR);
        EXPECT_EQ(send(LB_SETSEL, 0, -1), LB_OKAY);
        EXPECT_EQ(send(LB_SETSEL, 1, 2), LB_OKAY);
        EXPECT_EQ(selected(), "..x..");
        send(LB_DELETESTRING, 0);
        // The selection belongs to the item and not to its index: it moves from 2 to 1 when item 0
        // goes.
        EXPECT_EQ(selected(), ".x..");
        press({VK_DOWN, VK_SPACE});
        // With LBS_EXTENDEDSEL the arrow takes the selection along. With LBS_MULTIPLESEL it moves
        // just the focus, and it is the space bar that adds item 2.
        EXPECT_EQ(selected(), extends ? "..x." : ".xx.");
        pressKey(VK_CONTROL);
        // Ctrl moves the focus without selecting, from 2 to 0, and the space bar then switches
        // item 0 and leaves item 2 selected.
        press({VK_UP, VK_UP, VK_SPACE});
        releaseKey(VK_CONTROL);
        EXPECT_EQ(selected(), extends ? "x.x." : "xxx.");
        pressKey(VK_SHIFT);
        press({VK_DOWN});   // a range begins at the item that was switched last
        releaseKey(VK_SHIFT);
        EXPECT_EQ(selected(), extends ? "xx.." : "xxx.");
        DestroyWindow(control);
    }
}

// A server tells of others while somebody selects or reads.
TEST_F(ListBoxes, StayWithTheirItemsWhileOthersComeAndGo) {
    make("listbox", plain | LBS_EXTENDEDSEL);
    fill({"a", "b", "c", "d"});
    click(on(3));
    pressKey(VK_SHIFT);
    press({VK_UP});
    // By now "c" and "d" are selected, in a range that began at "d". Both ends have to move with
    // their items, one up for the insertion and one back for the deletion, or the next arrow key
    // would extend the wrong range.
    send(LB_INSERTSTRING, 0, "new");
    send(LB_DELETESTRING, 1);
    press({VK_UP});
    releaseKey(VK_SHIFT);
    EXPECT_EQ(items() + " " + selected(), "new b c d .xxx");

    for (int32_t more = 0; more < 50; ++more) fill({"more"});
    send(LB_SETTOPINDEX, 3);
    send(LB_INSERTSTRING, 0, "newer");
    // An insertion above the visible part raises the top index by one, so the same items stay in
    // view; the deletion lowers it again.
    EXPECT_EQ(send(LB_GETTOPINDEX), 4);
    send(LB_DELETESTRING, 0);
    EXPECT_EQ(send(LB_GETTOPINDEX), 3);
    send(LB_SETTOPINDEX, 0);
    send(LB_INSERTSTRING, 0, "newest");   // which is seen
    EXPECT_EQ(send(LB_GETTOPINDEX), 0);
}

// A timer reads them all once more, and one has come above: nothing of what somebody sees and has chosen changes. Two have the same name.
TEST_F(ListBoxes, StayAsTheyWereWhenATimerFillsThemAnew) {
    const auto fillAnew = [&] {
        send(LB_RESETCONTENT);
        // With i % 30 the names "item 0" to "item 9" come twice, at 0 to 9 and at 30 to 39. A name
        // alone therefore doesn't tell which of the two was selected.
        for (int32_t i = 0; i < 40; ++i) send(LB_ADDSTRING, 0, ("item " + std::to_string(i % 30)).c_str());
    };
    for (const uint32_t style : {0u, LBS_EXTENDEDSEL}) {
        make("listbox", plain | style);
        fillAnew();
        send(LB_SETTOPINDEX, 30);
        click(on(32));
        pressKey(VK_CONTROL);
        // Adds item 34 and also item 2, which has the same name as 32. The top index is set once
        // more, as selecting item 2 may scroll the box up to it.
        if (style) click(on(34)), send(LB_SETSEL, 1, 2), send(LB_SETTOPINDEX, 30);
        releaseKey(VK_CONTROL);
        {
            // Lives just for this block, so the refilling falls under it and the checks below
            // don't.
            const platform::Unprompted timer(true);
            fillAnew();
            send(LB_INSERTSTRING, 0, "new");
        }
        // "new" at the front moves everything down by one: the top from 30 to 31, the selection
        // from 32 to 33, and in the second style also 34 to 35 and 2 to 3.
        EXPECT_EQ(send(LB_GETTOPINDEX), 31);
        EXPECT_EQ(send(LB_GETCURSEL), style ? 3 : 33);
        EXPECT_EQ(selected(),
                  std::string(3, '.') + (style ? 'x' : '.') + std::string(29, '.') + (style ? "x.x....." : "x......."));
        DestroyWindow(control);
    }
}

// It was there when he aimed at it.
TEST_F(ListBoxes, GiveSomebodyWhatHeHasSeenUnderThePointer) {
    make("listbox", plain);
    fill({"Köln", "Lübeck", "Ulm"});
    // Worked out before anything is inserted, this remains the place where "Lübeck" was first
    // seen.
    const POINT place = on(1);
    const auto insert = [&] {
        const platform::Unprompted timer(true);
        send(LB_INSERTSTRING, 0, "Aachen");
        serveMessages();
    };
    insert();
    // "Köln" lies under the pointer by now, but the click came too soon after the change and still
    // goes to "Lübeck".
    click(place);
    EXPECT_EQ(textOf(LB_GETTEXT, send(LB_GETCURSEL)), "Lübeck");
    insert();
    // After this pause the new arrangement counts as seen, and the click takes the item that
    // really lies there, the second "Aachen".
    rest();
    click(place);
    EXPECT_EQ(textOf(LB_GETTEXT, send(LB_GETCURSEL)), "Aachen");
    rest();
    {
        const platform::Unprompted timer(true);
        for (int32_t i = 0; i < 20; ++i) send(LB_INSERTSTRING, 0, ("new " + std::to_string(i)).c_str());
        serveMessages();
    }
    // "new 18" has come to this place, and the click must not choose it.
    click(place);   // it is out of sight
    EXPECT_EQ(textOf(LB_GETTEXT, send(LB_GETCURSEL)), "Aachen");
}

// What stands on a list box may set the style when it sees WM_CREATE first. Each item that goes is told.
TEST_F(ListBoxes, LetTheParentDrawAndFreeItems) {
    // Static, because the functions below capture nothing: a window procedure is a plain function
    // pointer and has no room for captures.
    static std::vector<DRAWITEMSTRUCT> drawn;
    static std::vector<uintptr_t> freed;
    static WNDPROC system;
    WNDCLASSA own_list;
    // Takes the system's class as a pattern and keeps its procedure. Registered under another name
    // with a new procedure, it passes each message on to the old one.
    ASSERT_TRUE(GetClassInfoA(nullptr, "listbox", &own_list));
    system = own_list.procedure;
    own_list.name = "own list";
    own_list.procedure = [](HWND window, uint32_t message, uintptr_t word, intptr_t value) {
        // The style has to be changed before the message goes on, so that the list box already
        // finds it when it handles WM_CREATE itself.
        if (message == WM_CREATE)
            SetWindowLongA(window, GWL_STYLE, GetWindowLongA(window, GWL_STYLE) | LBS_OWNERDRAWFIXED | LBS_HASSTRINGS);
        return CallWindowProcA(system, window, message, word, value);
    };
    RegisterClassA(&own_list);
    drawn.clear();
    freed.clear();
    // Has to be set before the box is made, as the height of items may be asked for during
    // creation.
    own = [](uint32_t message, uintptr_t, intptr_t value) -> intptr_t {
        if (message == WM_MEASUREITEM) reinterpret_cast<MEASUREITEMSTRUCT*>(value)->height = 21;
        if (message == WM_DRAWITEM) drawn.push_back(*reinterpret_cast<const DRAWITEMSTRUCT*>(value));
        if (message == WM_DELETEITEM) freed.push_back(reinterpret_cast<const DELETEITEMSTRUCT*>(value)->itemData);
        return message == WM_MEASUREITEM || message == WM_DRAWITEM || message == WM_DELETEITEM;
    };
    make("own list", LBS_NOTIFY | LBS_NOINTEGRALHEIGHT);
    SetFocus(control);
    serveMessages();
    ASSERT_EQ(drawn.size(), 1u);   // an empty list shows that it has the focus
    // An index of -1, seen here as an unsigned number, stands for no item at all.
    EXPECT_EQ(drawn[0].itemId, UINT32_MAX);
    EXPECT_EQ(drawn[0].state, ODS_FOCUS);
    EXPECT_EQ(send(LB_GETITEMHEIGHT), 21);
    fill({"a", "b", "c", "d"});
    for (int32_t index = 0; index < 4; ++index) send(LB_SETITEMDATA, index, 10 + index);
    send(LB_SETCURSEL, 1);
    // Selecting has only marked the box for painting. The items are drawn when messages are
    // served, so the record is emptied in between.
    drawn.clear();
    serveMessages();
    ASSERT_EQ(drawn.size(), 4u);
    EXPECT_EQ(drawn[1].state, ODS_SELECTED | ODS_FOCUS);
    EXPECT_EQ(drawn[1].itemData, 11u);
    // Rows are 21 high, as the parent has said, so item 1 reaches from 21 to 42. There is no
    // border, which leaves the full width of 120.
    EXPECT_EQ(drawn[1].place, (RECT{0, 21, 120, 42}));
    send(LB_DELETESTRING, 2);
    EXPECT_EQ(freed, (std::vector<uintptr_t>{12}));
    DestroyWindow(control);
    // Destroying the box frees the remaining items from last to first: 13, 11, 10. 12 isn't told
    // again, as it went with its item.
    EXPECT_EQ(freed, (std::vector<uintptr_t>{12, 13, 11, 10}));
}

TEST_F(ListBoxes, OfValuesSortAndFindThemByTheParent) {
    own = [](uint32_t message, uintptr_t, intptr_t value) -> intptr_t {
        if (message != WM_COMPAREITEM) return 0;
        const auto& pair = *reinterpret_cast<const COMPAREITEMSTRUCT*>(value);
        // Below zero, zero or above zero, as the order demands: 10 against 30 gives -20. The
        // values are small enough for the difference to fit into 32 bits as well.
        return static_cast<intptr_t>(pair.itemData1) - static_cast<intptr_t>(pair.itemData2);
    };
    // Without LBS_HASSTRINGS the box stores the number itself in place of a text, and sorting and
    // searching both ask the parent.
    make("listbox", LBS_OWNERDRAWFIXED | LBS_SORT);
    for (const intptr_t value : {30, 10, 0x20FFFFFF, 20}) send(LB_ADDSTRING, 0, value);
    uint32_t value = 0;
    // For such items LB_GETTEXT copies the value, 4 bytes, into the buffer and returns that
    // length.
    EXPECT_EQ(send(LB_GETTEXT, 2, reinterpret_cast<intptr_t>(&value)), 4);
    EXPECT_EQ(value, 30u);
    EXPECT_EQ(send(LB_GETITEMDATA, 3), 0x20FFFFFF);
    EXPECT_EQ(send(LB_SELECTSTRING, -1, 20), 1);
    EXPECT_EQ(send(LB_FINDSTRING, -1, 15), LB_ERR);
}

TEST_F(ListBoxes, AskTheParentAboutKeysWhereItWants) {
    static std::vector<std::pair<uint16_t, uint16_t>> asked;   // the key and the item that it is pressed on
    asked.clear();
    own = [](uint32_t message, uintptr_t word, intptr_t) -> intptr_t {
        if (message != WM_VKEYTOITEM && message != WM_CHARTOITEM) return 0;
        const auto both = static_cast<intptr_t>(word);
        asked.emplace_back(platform::lowHalf(both), platform::highHalf(both));
        // The three kinds of answer: -2 says that the parent has dealt with the key, -1 leaves it
        // to the list box, and 0 or more is the item to go to.
        return message == WM_CHARTOITEM ? -2 : platform::lowHalf(both) == VK_DOWN ? 2 : -1;
    };
    make("listbox", plain | LBS_WANTKEYBOARDINPUT);
    fill({"a", "b", "c", "d"});
    SetFocus(control);
    press({VK_DOWN});
    EXPECT_EQ(send(LB_GETCURSEL), 2);
    press({VK_UP});
    // The answer was -1, so the box moves on its own, from 2 to 1.
    EXPECT_EQ(send(LB_GETCURSEL), 1);
    typeText("d");   // the parent has done all there is to do
    serveMessages();
    EXPECT_EQ(send(LB_GETCURSEL), 1);
    EXPECT_EQ(asked[1], std::pair(uint16_t{VK_UP}, uint16_t{2}));
    EXPECT_EQ(asked.back(), std::pair(uint16_t{'d'}, uint16_t{1}));
}

// In quarters of the average width of a character. A column that begins beyond the edge isn't seen.
TEST_F(ListBoxes, PutTabsWhereTheProgramWantsThem) {
    make("listbox", LBS_USETABSTOPS | LBS_NOINTEGRALHEIGHT);
    fill({"\tM"});
    // Goes through the picture column by column, so the first hit is the leftmost pixel in the
    // colour of text. The result counts from the left edge of the box, which is at 10 in the
    // parent; -1 means that no text is seen.
    const auto firstInk = [&] {
        serveMessages();
        const Shot shot = shotOf(parent);
        for (int32_t x = 10; x < 130; ++x)
            for (int32_t y = 12; y < 25; ++y)
                if ((shot.at(x, y) & 0xFFFFFF) == pixelOf(COLOR_WINDOWTEXT)) return x - 10;
        return -1;
    };
    const auto inkAt = [&](int32_t stop) {
        send(LB_SETTABSTOPS, 1, reinterpret_cast<intptr_t>(&stop));
        return firstInk();
    };
    const int32_t near = inkAt(20), far = inkAt(40);
    EXPECT_GT(near, 20);
    // The letter's own blank margin is the same in all three pictures and falls out of the
    // differences. So 20 units more must move it equally far both times.
    EXPECT_EQ(far - near, inkAt(60) - far);
    EXPECT_EQ(inkAt(400), -1);
}

TEST_F(ListBoxes, SayWhichFileOrFolderIsChosen) {
    make("listbox", LBS_NOTIFY);
    const std::pair<const char*, std::string> cases[] = {
        {"notes.txt", "0notes.txt"}, {"[Bücher]", "1Bücher\\"}, {"[..]", "1..\\"}, {"[-c-]", "1c:"}};
    char name[20] = "before";
    // Nothing is selected yet. The answer is 0 and the buffer is emptied, so the old name can't be
    // mistaken for a choice.
    EXPECT_EQ(DlgDirSelectExA(parent, name, sizeof name, 7), 0);
    EXPECT_STREQ(name, "");
    for (const auto& [line, answer] : cases) {
        // LB_ADDSTRING returns the index of the new item, which is selected at once.
        send(LB_SETCURSEL, send(LB_ADDSTRING, 0, line));
        const int32_t isFolder = DlgDirSelectExA(parent, name, sizeof name, 7);
        // Brackets mark a folder and are replaced by a backslash at the end. With dashes inside
        // they mark a drive, which becomes "c:" and also gives 1.
        EXPECT_EQ(std::to_string(isFolder) + name, answer);
    }
}

TEST_F(ListBoxes, ScrollOverManyItems) {
    make("listbox", plain | WS_HSCROLL);
    for (int32_t index = 0; index < 2000; ++index)   // also into the middle
        send(LB_INSERTSTRING, index / 2, std::to_string(index).c_str());
    EXPECT_EQ(textOf(LB_GETTEXT, 0), "1");
    EXPECT_EQ(textOf(LB_GETTEXT, 1000), "1998");
    EXPECT_EQ(textOf(LB_GETTEXT, 1999), "0");
    const auto rows = static_cast<int32_t>(98 / send(LB_GETITEMHEIGHT));
    send(LB_SETTOPINDEX, 1999);
    // The last item can't be at the top, because the box doesn't scroll beyond a full page.
    EXPECT_EQ(send(LB_GETTOPINDEX), 2000 - rows);
    turnWheel(at(20, 20), 1);
    serveMessages();
    // One notch of the wheel upwards is three rows.
    EXPECT_EQ(send(LB_GETTOPINDEX), 2000 - rows - 3);
    RECT client;
    GetClientRect(control, &client);
    EXPECT_EQ(client.right, 118 - GetSystemMetrics(SM_CXVSCROLL));
    send(WM_VSCROLL, platform::halves(SB_THUMBPOSITION, 700));
    EXPECT_EQ(send(LB_GETTOPINDEX), 700);
    // Wider than the 118 pixels inside, so the horizontal bar appears and takes its height from
    // the bottom.
    send(LB_SETHORIZONTALEXTENT, 300);
    GetClientRect(control, &client);
    EXPECT_EQ(client.bottom, 98 - GetSystemMetrics(SM_CYHSCROLL));
    while (send(LB_GETCOUNT) > 3) send(LB_DELETESTRING, 1);
    send(LB_SETHORIZONTALEXTENT, 0);
    GetClientRect(control, &client);
    // Three items need no vertical bar and an extent of 0 no horizontal one, so the whole inside
    // is free again.
    EXPECT_EQ(client, (RECT{0, 0, 118, 98}));
    EXPECT_EQ(send(LB_GETTOPINDEX), 0);
    EXPECT_EQ(send(LB_ITEMFROMPOINT, 0, platform::halves(5, 5)), 0);
    // The upper half is 1 for a point on no item. At y = 90 it lies below the three rows.
    EXPECT_EQ(platform::highHalf(send(LB_ITEMFROMPOINT, 0, platform::halves(5, 90))), 1);
}

}   // namespace
