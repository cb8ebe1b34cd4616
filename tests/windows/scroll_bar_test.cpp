// Scroll bars of windows: range, page and position, the client area that they leave, and scrolling with the mouse.

#include <gtest/gtest.h>

#include <vector>

#include "platform/testing.h"
#include "toolkit/input.h"
#include "toolkit/message.h"
#include "toolkit/testing_screen.h"
#include "toolkit/window.h"

namespace {

// Gives a window of 200 by 200 a scroll bar and checks its position, the client area left over and
// the messages from presses along the bar. The window procedure notes scroll messages and sizes in
// globals, which the tests compare and partly empty. It can also let the mouse button go in the
// middle of a press, since a held button keeps sending messages while they are served.
std::vector<std::pair<uint16_t, uint16_t>> scrolled;   // code and position
std::vector<SIZE> sizes;
// 0 never matches, as the count is at least 1 when it is compared.
size_t releaseAfter = 0;   // so many messages the person lets the button go

intptr_t scrolling(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    if (message == WM_VSCROLL) {
        const auto at = static_cast<intptr_t>(word);
        scrolled.emplace_back(platform::lowHalf(at), platform::highHalf(at));
        if (scrolled.size() == releaseAfter) testing_platform::releaseButton({292, 105});
    }
    if (message == WM_SIZE) sizes.push_back({platform::lowHalf(value), platform::highHalf(value)});
    return DefWindowProcA(window, message, word, value);
}

class ScrollBars : public testing::Test {
protected:
    void SetUp() override {
        const WNDCLASSA scrollable{.name = "scrolling", .procedure = scrolling};
        ASSERT_TRUE(RegisterClassA(&scrollable));
        window_ =
            CreateWindowExA(0, "scrolling", "", WS_POPUP | WS_VISIBLE, 100, 100, 200, 200, 0, 0, nullptr, nullptr);
        // Creation has already sent a WM_SIZE, which would spoil the counts.
        sizes.clear();
    }
    void set(int32_t minimum, int32_t maximum, uint32_t page, int32_t position, uint32_t more = 0) {
        const SCROLLINFO info{SIF_ALL | more, minimum, maximum, page, position, 0};
        SetScrollInfo(window_, SB_VERT, &info, 1);
    }
    RECT client() const {
        RECT client;
        GetClientRect(window_, &client);
        return client;
    }
    // Presses at a place along the bar, moves and releases.
    void drag(int32_t from, int32_t to) {
        // 8 units inside the right edge, at 292, which is on the bar.
        const int32_t x = 100 + 200 - 8;
        testing_platform::pressButton({x, 100 + from});
        if (to != from) testing_platform::moveMouse({x, 100 + to});
        testing_platform::releaseButton({x, 100 + to});
        // Messages are served only now, with the release already waiting, so a press doesn't
        // repeat.
        testing_platform::serveMessages();
    }

    HWND window_ = 0;
};

TEST_F(ScrollBars, ComeAndGoWithTheirRange) {
    const int32_t bar = GetSystemMetrics(SM_CXVSCROLL);
    set(0, 99, 20, 0);
    EXPECT_EQ(client().width(), 200 - bar);
    EXPECT_EQ(sizes, (std::vector<SIZE>{{200 - bar, 200}}));   // before the call returned
    set(0, 99, 100, 0);
    // A page of 100 holds all the values from 0 to 99, so there is nothing to scroll and the bar
    // goes, unless SIF_DISABLENOSCROLL keeps it.
    EXPECT_EQ(client().width(), 200);
    EXPECT_EQ(sizes.size(), 2u);
    set(0, 99, 100, 0, SIF_DISABLENOSCROLL);
    EXPECT_EQ(client().width(), 200 - bar);
    SetScrollRange(window_, SB_VERT, 0, 0, 1);
    EXPECT_EQ(client().width(), 200);
    ShowScrollBar(window_, SB_BOTH, 1);
    EXPECT_EQ(client(), (RECT{0, 0, 200 - bar, 200 - bar}));
}

TEST_F(ScrollBars, KeepThePositionWithinTheRange) {
    set(0, 99, 20, 200);
    // The last position still shows a full page: 99 - 20 + 1 = 80. SetScrollPos returns the
    // position before, hence 80 again.
    EXPECT_EQ(GetScrollPos(window_, SB_VERT), 80);
    EXPECT_EQ(SetScrollPos(window_, SB_VERT, -5, 1), 80);
    EXPECT_EQ(GetScrollPos(window_, SB_VERT), 0);
    set(INT32_MIN, INT32_MAX, 0, 7);
    SCROLLINFO info{SIF_ALL, 0, 0, 0, 0, 0};
    EXPECT_TRUE(GetScrollInfo(window_, SB_VERT, &info));
    // The span of this range doesn't fit into 32 signed bits, yet its ends must come back
    // unchanged.
    EXPECT_EQ(info.minimum, INT32_MIN);
    EXPECT_EQ(info.maximum, INT32_MAX);
    EXPECT_EQ(info.position, 7);
}

TEST_F(ScrollBars, ScrollWithTheMouse) {
    set(0, 99, 20, 40);
    using Seen = std::vector<std::pair<uint16_t, uint16_t>>;
    drag(5, 5);
    EXPECT_EQ(std::exchange(scrolled, {}), (Seen{{SB_LINEUP, 0}, {SB_ENDSCROLL, 0}}));
    drag(195, 195);
    EXPECT_EQ(std::exchange(scrolled, {}), (Seen{{SB_LINEDOWN, 0}, {SB_ENDSCROLL, 0}}));
    // Between the upper arrow and the thumb. The window procedure never sets a position, so the
    // thumb stays at 40 of 80, in the middle, where the next drag takes hold of it.
    drag(20, 20);
    EXPECT_EQ(std::exchange(scrolled, {}), (Seen{{SB_PAGEUP, 0}, {SB_ENDSCROLL, 0}}));
    drag(100, 400);   // the thumb, to the end
    // Dragged far beyond the end, the thumb stops at the last position, 80.
    EXPECT_EQ(std::exchange(scrolled, {}), (Seen{{SB_THUMBTRACK, 80}, {SB_THUMBPOSITION, 80}, {SB_ENDSCROLL, 0}}));
    EXPECT_EQ(GetCapture(), 0u);
}

TEST_F(ScrollBars, RepeatWhileTheButtonIsHeld) {
    set(0, 99, 20, 40);
    releaseAfter = 3;
    testing_platform::pressButton({292, 105});
    testing_platform::serveMessages();
    // Three repeats, the third of which releases the button, and the end.
    EXPECT_EQ(scrolled.size(), 4u);
    EXPECT_EQ(scrolled.front().first, SB_LINEUP);
    EXPECT_EQ(scrolled[2].first, SB_LINEUP);
    EXPECT_EQ(scrolled.back().first, SB_ENDSCROLL);
}

}   // namespace
