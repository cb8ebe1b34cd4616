// Programs send lists any message at any time, also while these ask them to draw, compare or free an item, and may end them
// there. The numbers that come back stay true.

#include <random>

#include "control_fixture.h"
#include "toolkit/bars.h"
#include "toolkit/messages/dispatching.h"

namespace {

using namespace testing_platform;

// Sends random messages and input to a list box or combo box that is remade again and again. The
// range from first to last belongs to the present control, and first also tells which of the two
// kinds it is.
struct AnyMessage : ControlTest {
    // Gives 0 to limit - 1, so upTo(12) - 2 lies between -2 and 9. The limit must not be 0.
    int32_t upTo(uint32_t limit) { return static_cast<int32_t>(random() % limit); }

    void remake() {
        if (IsWindow(control)) DestroyWindow(control);
        const bool isList = upTo(2);
        const uint32_t styles = static_cast<uint32_t>(upTo(0x8000)) & ~0x200u;   // every one that there is, or none
        const uint32_t bars = (upTo(2) ? WS_VSCROLL : 0) | (upTo(2) ? WS_HSCROLL : 0);
        // A combo box has its lowest bit always set, so its lowest two bits are 1 or 3, never 0 or
        // 2.
        make(isList ? "listbox" : "combobox", (isList ? styles : styles | 1) | bars, {10, 10, 130, 20 + upTo(100)});
        first = isList ? LB_ADDSTRING : CB_GETEDITSEL;
        last = isList ? LB_ITEMFROMPOINT : CB_SETDROPPEDWIDTH;
    }

    void act() {
        const platform::Unprompted timer(upTo(2) != 0);
        constexpr const char* texts[] = {"", "a", "Müller", "東京", "a rather long text that needs room"};
        const uint32_t message = first + static_cast<uint32_t>(upTo(last - first + 1));
        const int32_t index = upTo(12) - 2;
        // What an address is expected in gets one; there nothing is longer than the longest text.
        static int32_t numbers[64];
        const bool takesText = message == LB_ADDSTRING || message == LB_INSERTSTRING || message == LB_FINDSTRING ||
                               message == LB_FINDSTRINGEXACT || message == LB_SELECTSTRING || message == CB_ADDSTRING ||
                               message == CB_INSERTSTRING || message == CB_FINDSTRING ||
                               message == CB_FINDSTRINGEXACT || message == CB_SELECTSTRING;
        // The room is 256 bytes, and the longest text needs 35 with its end. For LB_GETSELITEMS
        // and LB_SETTABSTOPS the index is a count, which is at most 9 here and so stays within the
        // 64 numbers.
        const bool takesRoom = message == LB_GETTEXT || message == LB_GETSELITEMS || message == LB_SETTABSTOPS ||
                               message == LB_GETITEMRECT || message == CB_GETLBTEXT ||
                               message == CB_GETDROPPEDCONTROLRECT;
        if (message == CB_GETEDITSEL) return;
        const intptr_t value = takesText   ? reinterpret_cast<intptr_t>(texts[upTo(5)])
                               : takesRoom ? reinterpret_cast<intptr_t>(numbers)
                                           : upTo(40) - 2;
        send(message, index, value);
    }

    void actAsPerson() {
        constexpr int32_t keys[] = {VK_UP,    VK_DOWN,   VK_PRIOR,  VK_NEXT,  VK_END,
                                    VK_SPACE, VK_RETURN, VK_ESCAPE, VK_F1 + 3};
        const POINT point = at(10 + upTo(130), 10 + upTo(150));
        switch (upTo(5)) {
        case 0: testing_platform::click(point); break;
        case 1: moveMouse(point); break;
        case 2: typeKey(keys[upTo(9)]); break;
        case 3: typeText(upTo(2) ? "m" : "a"); break;
        // The control gets the focus two times out of three, else the parent, so that lists also
        // lose it.
        default: SetFocus(upTo(3) ? control : parent);
        }
        serveMessages();
    }

    // The fixed seed repeats the same choices in each run, so a step that is told by a failure can
    // be reached again.
    std::mt19937 random{20261224};
    uint32_t first = 0, last = 0;
};

TEST_F(AnyMessage, LeavesListsWhole) {
    int32_t depth = 0;
    own = [&](uint32_t message, uintptr_t, intptr_t) -> intptr_t {
        // Messages sent from here may lead back here. Depths 0, 1 and 2 go on and anything deeper
        // is only answered, which ends the recursion.
        if (depth > 2 || (message != WM_COMMAND && message != WM_DRAWITEM && message != WM_COMPAREITEM &&
                          message != WM_DELETEITEM && message != WM_MEASUREITEM && message != WM_CTLCOLORLISTBOX))
            return 0;
        ++depth;
        if (upTo(8) == 0 && IsWindow(control)) act();
        // The question is asked again because the act before it may already have ended the
        // control.
        if (upTo(400) == 0 && IsWindow(control)) DestroyWindow(control);
        --depth;
        // Comparisons get -1, 0 or 1 by chance, so sorting has to end even when the answers
        // contradict each other.
        return message == WM_COMPAREITEM ? upTo(3) - 1 : message == WM_DRAWITEM;
    };
    // Taken before the first control exists, so that whatever the many controls leave behind shows
    // up at the end.
    const LiveCounts before = liveCounts();
    for (int32_t step = 0; step < 30'000; ++step) {
        if (!IsWindow(control) || upTo(200) == 0) remake();
        if (upTo(4))
            act();
        else
            actAsPerson();
        // The messages below are those of list boxes, so combo boxes only have to survive.
        if (!IsWindow(control) || first != LB_ADDSTRING) continue;
        const intptr_t count = send(LB_GETCOUNT);
        intptr_t selected = 0;
        for (intptr_t index = 0; index < count; ++index) selected += send(LB_GETSEL, index) == 1;
        const intptr_t told = send(LB_GETSELCOUNT);
        // A list with single selection answers LB_ERR and may have one selected row at most. With
        // multiple selection the number told must equal the rows counted one by one.
        ASSERT_EQ(told == LB_ERR ? selected <= 1 : told == selected, true) << step;
        // An empty list may answer 0 or LB_ERR. With 5 rows, 4 is the highest index allowed.
        ASSERT_LT(send(LB_GETCURSEL), std::max<intptr_t>(count, 1)) << step;
        ASSERT_LT(send(LB_GETTOPINDEX), std::max<intptr_t>(count, 1)) << step;
    }
    if (IsWindow(control)) DestroyWindow(control);
    serveMessages();
    EXPECT_EQ(liveCounts().windows, before.windows);
    EXPECT_EQ(liveCounts().contexts, before.contexts);
}

}   // namespace
