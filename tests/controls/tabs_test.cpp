// The tab control: where tabs stand, what it tells its parent, and what a person does with it.

#include "controls/tabs/tab_control.h"

#include <map>
#include <string>
#include <utility>
#include <vector>

#include "control_fixture.h"
#include "controls/classes.h"
#include "controls/tooltip.h"
#include "toolkit/drawing.h"
#include "toolkit/look.h"

using namespace testing_platform;

namespace {

class Tabs : public ControlTest {
protected:
    Tabs() {
        own = [this](uint32_t message, uintptr_t word, intptr_t value) -> intptr_t {
            if (message != WM_NOTIFY) return 0;
            const auto* change = reinterpret_cast<const NMTCSELCHANGE*>(value);
            const int32_t code = change->header.code;
            EXPECT_EQ(word, 7u);
            if (code == TCN_SELCHANGE || code == TCN_SELCHANGING)
                heard.push_back((code == TCN_SELCHANGE ? "changed " : "changing ") + std::to_string(change->before) +
                                " to " + std::to_string(change->after));
            else if (code == TCN_KEYDOWN)
                heard.push_back("key");
            else
                heard.push_back(std::to_string(code));
            return code == TCN_SELCHANGING && refuses;
        };
    }

    void makeTabs(uint32_t style, const std::vector<const char*>& labels, RECT place = {0, 0, 300, 200}) {
        if (control) DestroyWindow(control);
        control =
            CreateWindowExA(0, control_classes::tab_control, "", WS_CHILD | WS_VISIBLE | (style & 0xFFFF), place.left,
                            place.top, place.width(), place.height(), parent, 7, nullptr, tabStyle(style));
        for (const char* label : labels) add(label);
    }
    intptr_t add(const char* label, int32_t index = -1) {
        TCITEMEXT item{.mask = TCIF_TEXT, .text = const_cast<char*>(label)};
        return send(TCM_INSERTITEMA, index < 0 ? send(TCM_GETITEMCOUNT) : index, reinterpret_cast<intptr_t>(&item));
    }
    void change(int32_t index, const TCITEMEXT& item) {
        EXPECT_EQ(send(TCM_SETITEMA, index, reinterpret_cast<intptr_t>(&item)), 1);
    }
    void disable(int32_t index) { change(index, {.mask = TCIF_DISABLED, .disabled = 1}); }
    RECT placeOf(int32_t index) const {
        RECT place;
        EXPECT_EQ(send(TCM_GETITEMRECT, index, reinterpret_cast<intptr_t>(&place)), 1);
        return place;
    }
    std::vector<int32_t> tops() const {
        std::vector<int32_t> all;
        for (int32_t i = 0; i < send(TCM_GETITEMCOUNT); ++i) all.push_back(placeOf(i).top);
        return all;
    }
    RECT displayArea() const {
        RECT place;
        GetClientRect(control, &place);
        send(TCM_ADJUSTRECT, 0, reinterpret_cast<intptr_t>(&place));
        return place;
    }
    POINT middleOf(int32_t index) const {
        const RECT place = placeOf(index);
        return at((place.left + place.right) / 2, (place.top + place.bottom) / 2);
    }
    int32_t first() const {   // the first tab that is seen in a scrolled line
        TCHITTESTINFO hit{{4, 10}, 0};
        return static_cast<int32_t>(send(TCM_HITTEST, 0, reinterpret_cast<intptr_t>(&hit)));
    }

    std::vector<std::string> heard;
    bool refuses = false;
};

TEST_F(Tabs, FillTheirRowsUnlessThatIsRagged) {
    makeTabs(0, {});
    EXPECT_EQ(send(TCM_GETROWCOUNT), 0);
    EXPECT_EQ(displayArea(), (RECT{4, 4, 296, 196}));

    makeTabs(TCS_RAGGEDRIGHT, {"One", "Two", "Three"});
    const int32_t height = placeOf(0).height(), natural = placeOf(2).width();
    EXPECT_EQ(placeOf(0).left, 2);
    EXPECT_EQ(placeOf(0).top, 2);
    EXPECT_EQ(placeOf(1).left, placeOf(0).right);
    EXPECT_LT(placeOf(2).right, 200);
    EXPECT_EQ(displayArea(), (RECT{4, height + 4, 296, 196}));

    makeTabs(0, {"One", "Two", "Three"});
    EXPECT_GT(placeOf(2).width(), natural);
    EXPECT_EQ(placeOf(2).right, 298);

    makeTabs(TCS_FIXEDWIDTH, {"One", "Two", "Three"}, {0, 0, 305, 200});
    for (int32_t i = 0; i < 3; ++i) EXPECT_EQ(placeOf(i).width(), 301 / 3);
}

TEST_F(Tabs, StandInBalancedRowsAroundTheSelectedOne) {
    // In greedy rows the four wide tabs and the narrow ones need four rows.
    const char* wide = "As wide as more than half of it";
    makeTabs(TCS_MULTILINE, {wide, wide, wide, "a", wide}, {0, 0, 240, 200});
    EXPECT_EQ(send(TCM_GETROWCOUNT), 4);
    const int32_t height = placeOf(0).height();
    const auto slots = [&] {
        std::vector<int32_t> all;
        for (const int32_t top : tops()) all.push_back((top - 2) / height);
        return all;
    };
    EXPECT_EQ(slots(), (std::vector{3, 3, 2, 2, 1}));   // rows 0, 0, 1, 1, 2 from the display area outwards
    EXPECT_EQ(send(TCM_SETCURSEL, 2), -1);
    EXPECT_EQ(slots(), (std::vector{0, 0, 3, 3, 2}));
    EXPECT_EQ(displayArea().top, 4 * height + 4);
}

TEST_F(Tabs, StandOnEachSide) {
    const std::vector<const char*> five{"1", "2", "3", "4", "5"};
    struct Case {
        uint32_t style;
        std::vector<int32_t> first;   // tabs on the left or on top, when the third one is selected
    };
    for (const Case& each : {Case{TCSX_LEFT, {0, 1, 2, 3, 4}}, Case{TCSX_RIGHT, {}}, Case{0, {0, 1, 2, 3, 4}},
                             Case{TCSX_BOTTOM, {}}, Case{TCSX_LEFTRIGHT, {0, 1, 2}},
                             Case{TCSX_LEFTRIGHT | TCSX_SELECTEDSECOND, {0, 1}}, Case{TCSX_TOPBOTTOM, {0, 1, 2}}}) {
        makeTabs(each.style | TCS_RAGGEDRIGHT, five);
        send(TCM_SETCURSEL, 2);
        const bool isBeside = each.style & (TCSX_LEFT | TCSX_RIGHT | TCSX_LEFTRIGHT);
        const RECT display = displayArea();
        std::vector<int32_t> first;
        for (int32_t i = 0; i < 5; ++i) {
            const RECT place = placeOf(i);
            const int32_t from = isBeside ? place.left : place.top, to = isBeside ? place.right : place.bottom,
                          size = isBeside ? 300 : 200;
            EXPECT_TRUE(from == 2 || to == size - 2) << each.style << " " << i;
            EXPECT_TRUE(display.within(place).isEmpty()) << each.style << " " << i;
            if (from == 2) first.push_back(i);
        }
        EXPECT_EQ(first, each.first) << each.style;
    }
}

TEST_F(Tabs, KeepWhatTheyWereGiven) {
    makeTabs(0, {"Größe", "b"});
    char text[6] = "xxxxx", tip[9];
    TCITEMEXT read{.mask = TCIF_TEXT | TCIF_TIPTEXT | TCIF_TEXTCOLOR, .text = text, .textSize = 5, .tipText = tip};
    const auto readFirst = [&] { return send(TCM_GETITEMA, 0, reinterpret_cast<intptr_t>(&read)); };
    EXPECT_EQ(readFirst(), 1);
    EXPECT_EQ(std::string(text, 6), std::string("Gr\xC3\xB6\0\0", 6));   // whole characters
    EXPECT_EQ(read.tipText, nullptr);                                    // there is none
    send(TCM_SETTEXTCOLOR, 0, 0x123456);
    readFirst();
    EXPECT_EQ(read.textColor, 0x123456u);

    send(TCM_SETCURSEL, 0);
    EXPECT_EQ(add("new", 0), 0);
    EXPECT_EQ(send(TCM_GETCURSEL), 1);
    EXPECT_EQ(send(TCM_SETCURSEL, 3), -1);
    EXPECT_EQ(send(TCM_SETCURSEL, -2), -1);
    EXPECT_EQ(send(TCM_SETCURSEL, 1), 1);
    EXPECT_EQ(add("no place", 4), -1);
    EXPECT_EQ(send(TCM_DELETEITEM, 1), 1);
    EXPECT_EQ(send(TCM_GETCURSEL), -1);
    EXPECT_EQ(send(TCM_DELETEITEM, 2), 0);
    EXPECT_EQ(send(TCM_GETITEMA, 0), 0);   // no record
    EXPECT_TRUE(heard.empty());
}

TEST_F(Tabs, AreChosenByMouseAndKeysUnlessTheParentRefuses) {
    makeTabs(0, {"a", "b", "c", "d"});
    disable(1);
    change(2, {.mask = TCIF_VISIBLE, .visible = 0});
    click(middleOf(0));
    EXPECT_EQ(std::exchange(heard, {}), (std::vector<std::string>{"changing -1 to 0", "changed -1 to 0", "-2"}));
    EXPECT_NE(GetFocus(), control);
    click(middleOf(1));
    EXPECT_EQ(std::exchange(heard, {}), std::vector<std::string>{"-2"});
    click(middleOf(0));   // now it takes the focus
    EXPECT_EQ(GetFocus(), control);
    heard.clear();
    press({VK_RIGHT});
    EXPECT_EQ(std::exchange(heard, {}), (std::vector<std::string>{"key", "changing 0 to 3", "changed 0 to 3"}));
    press({VK_RIGHT, VK_RETURN});
    EXPECT_EQ(std::exchange(heard, {}), (std::vector<std::string>{"key", "-4", "key"}));
    refuses = true;
    press({VK_HOME});
    click(middleOf(0));
    EXPECT_EQ(send(TCM_GETCURSEL), 3);
    // This was the second of two clicks there.
    EXPECT_EQ(heard, (std::vector<std::string>{"key", "changing 3 to 0", "-3", "changing 3 to 0", "-2"}));
}

TEST_F(Tabs, TakeTheKeysByEachPressWhereTheStyleAsksForIt) {
    const HWND field = CreateWindowExA(0, "edit", "", WS_CHILD | WS_VISIBLE, 310, 10, 80, 20, parent, 3, nullptr, 0);
    for (const uint32_t style : {uint32_t{0}, TCS_FOCUSONBUTTONDOWN}) {
        makeTabs(style, {"a", "b"});
        send(TCM_SETCURSEL, 0);
        SetFocus(field);
        click(middleOf(1));
        EXPECT_EQ(send(TCM_GETCURSEL), 1);
        EXPECT_EQ(GetFocus(), style ? control : field);
    }
}

TEST_F(Tabs, ScrollWhenTheyDontFit) {
    makeTabs(0, {"Number 0", "Number 1", "Number 2", "Number 3", "Number 4", "Number 5", "Number 6"});
    const POINT next = at(290, 5), previous = at(270, 5);
    TCHITTESTINFO hit{{290, 5}, 0};
    send(TCM_HITTEST, 0, reinterpret_cast<intptr_t>(&hit));
    EXPECT_TRUE(hit.flags & TCHT_ONNEXTARROW);
    click(next);
    EXPECT_EQ(first(), 1);
    click(previous);
    EXPECT_EQ(first(), 0);
    click(previous);
    EXPECT_EQ(first(), 0);

    // The tab that lies behind an arrow isn't pressed: a field on the page keeps the keys.
    const HWND field = CreateWindowExA(0, "edit", "", WS_CHILD | WS_VISIBLE, 20, 60, 80, 20, control, 3, nullptr, 0);
    SetFocus(field);
    heard.clear();
    click(next);
    click(previous);
    EXPECT_EQ(heard, (std::vector<std::string>{"-2", "-2"}));
    EXPECT_EQ(GetFocus(), field);

    // Held down: the first tick only waits.
    pressButton(next);
    serveMessages();
    EXPECT_EQ(GetCapture(), control);
    for (int32_t i = 0; i < 3; ++i) send(WM_TIMER, 1000);
    EXPECT_EQ(first(), 2);
    moveMouse(previous);
    serveMessages();
    send(WM_TIMER, 1000);
    releaseButton(previous);
    serveMessages();
    EXPECT_EQ(first(), 2);
    EXPECT_EQ(GetCapture(), 0u);
    send(WM_LBUTTONDOWN, 0, static_cast<intptr_t>(platform::halves(290, 5)));
    send(WM_LBUTTONUP, 0, static_cast<intptr_t>(platform::halves(290, 100)));   // no longer on the arrow
    EXPECT_EQ(first(), 2);

    send(TCM_SETCURSEL, 6);
    EXPECT_LE(placeOf(6).right, 300 - 2 * GetSystemMetrics(SM_CXVSCROLL));
    send(TCM_SETCURSEL, 1);
    EXPECT_EQ(first(), 1);
    // A hidden one needs no room.
    change(6, {.mask = TCIF_VISIBLE, .visible = 0});
    send(TCM_SETCURSEL, 6);
    EXPECT_EQ(first(), 1);
    // One that is longer than the whole line is shown from its beginning.
    add("A label that is far longer than there is room for in the whole line of tabs");
    send(TCM_SETCURSEL, 7);
    EXPECT_EQ(first(), 7);
    // When the rest fits, all of it is seen again.
    for (int32_t i = 2; i < 8; ++i) change(i, {.mask = TCIF_VISIBLE, .visible = 0});
    EXPECT_EQ(first(), 0);
}

TEST_F(Tabs, MayBeDrawnByTheParent) {
    struct Drawn {
        uint32_t state;
        RECT face;
        uintptr_t value;
    };
    std::map<uint32_t, Drawn> drawn;
    own = [&](uint32_t message, uintptr_t word, intptr_t value) -> intptr_t {
        if (message != WM_DRAWITEM) return 0;
        const auto& item = *reinterpret_cast<const DRAWITEMSTRUCT*>(value);
        EXPECT_EQ(word, 7u);
        EXPECT_EQ(item.controlType, ODT_TAB);
        drawn[item.itemId] = {item.state, item.place, item.itemData};
        return 1;
    };
    makeTabs(TCS_OWNERDRAWFIXED, {"a", "b", "c"});
    disable(2);
    change(1, {.mask = TCIF_PARAM, .value = 99});
    send(TCM_SETCURSEL, 1);
    SetFocus(control);
    serveMessages();
    EXPECT_EQ(drawn[0].state, 0u);
    EXPECT_EQ(drawn[1].state, ODS_SELECTED | ODS_FOCUS);
    EXPECT_EQ(drawn[1].value, 99u);
    EXPECT_EQ(drawn[2].state, ODS_DISABLED);
    // The selected one reaches into the display area, the others keep away from their outline.
    const RECT plain = placeOf(0), selected = placeOf(1);
    EXPECT_EQ(drawn[0].face, (RECT{plain.left + 2, plain.top + 2, plain.right - 2, plain.bottom}));
    EXPECT_EQ(drawn[1].face, (RECT{selected.left, selected.top, selected.right, selected.bottom + 2}));
}

TEST_F(Tabs, HaveTips) {
    makeTabs(0, {"a", "b"});
    const auto tipOf = [&](uint32_t index) {
        NMTTDISPINFOA question{.header = {0, index, TTN_NEEDTEXTA}};
        question.text = question.buffer;
        send(WM_NOTIFY, index, reinterpret_cast<intptr_t>(&question));
        return std::string(question.text);
    };
    uintptr_t asked = 0;
    own = [&](uint32_t message, uintptr_t word, intptr_t value) -> intptr_t {
        if (message != WM_NOTIFY) return 0;
        asked = word;   // the tab, since it can't be seen otherwise
        reinterpret_cast<NMTTDISPINFOA*>(value)->text = "from the parent";
        return 0;
    };
    change(0, {.mask = TCIF_TIPTEXT, .tipText = const_cast<char*>("Größe")});
    EXPECT_EQ(tipOf(0), "Größe");
    EXPECT_EQ(asked, 0u);
    EXPECT_EQ(tipOf(1), "from the parent");
    EXPECT_EQ(asked, 1u);
    EXPECT_EQ(tipOf(2), "");

    // Each tab is a tool of the tip window, where it stands now.
    static std::vector<RECT> tools;
    tools.clear();
    const WNDCLASSA tips{.name = "tips",
                         .procedure = [](HWND window, uint32_t message, uintptr_t word, intptr_t value) {
                             const auto* tool = reinterpret_cast<const TOOLINFOA*>(value);
                             if (message == TTM_ADDTOOLA) tools.push_back(tool->place);
                             if (message == TTM_DELTOOLA && tool->id + 1 == tools.size()) tools.clear();
                             return DefWindowProcA(window, message, word, value);
                         }};
    RegisterClassA(&tips);
    const HWND window = CreateWindowA("tips", "", 0, nullptr);
    send(TCM_SETTOOLTIPS, 0, window);
    EXPECT_TRUE(tools.empty());   // not without the style
    send(TCM_SETFULLSTYLE, 0, TCSX_TIPS | TCSX_BOTTOM);
    EXPECT_EQ(tools, (std::vector{placeOf(0), placeOf(1)}));
    add("c");
    EXPECT_EQ(tools, (std::vector{placeOf(0), placeOf(1), placeOf(2)}));
    DestroyWindow(control);
    EXPECT_FALSE(IsWindow(window));
    UnregisterClassA("tips");
}

// A parent may do anything when it hears of something.
TEST_F(Tabs, MayBeEndedWhileTheyTell) {
    makeTabs(0, {"a", "b"});
    const auto usual = own;
    own = [this](uint32_t message, uintptr_t, intptr_t value) -> intptr_t {
        if (message == WM_NOTIFY && reinterpret_cast<const NMHDR*>(value)->code == TCN_SELCHANGING)
            DestroyWindow(control);
        return 0;
    };
    click(middleOf(1));
    EXPECT_FALSE(IsWindow(control));

    control = 0;
    makeTabs(0, {"a", "b"});
    own = [this](uint32_t message, uintptr_t, intptr_t value) -> intptr_t {
        if (message == WM_NOTIFY && reinterpret_cast<const NMHDR*>(value)->code == TCN_SELCHANGING)
            send(TCM_DELETEALLITEMS);
        return 0;
    };
    click(middleOf(1));
    EXPECT_EQ(send(TCM_GETCURSEL), -1);
}

}   // namespace
