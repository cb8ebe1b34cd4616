// Frames of child windows: their parts, and moving, sizing and closing them with the mouse.

#include <gtest/gtest.h>

#include "toolkit/drawing.h"
#include "toolkit/input.h"
#include "toolkit/message.h"
#include "toolkit/testing_screen.h"
#include "toolkit/window.h"

namespace {

using namespace testing_platform;

// Drives a resizable child window with simulated mouse and key input and compares where it ends up
// with exact rectangles. SetUp puts the child at 50, 50 in a parent at 100, 100 on the screen, so
// the helpers add or subtract these offsets and the tests can think in parent coordinates. Input
// is queued first and takes effect when messages are served. The child's procedure reads the
// globals below to set its smallest width and whether it snaps while being sized.
int32_t narrowest = 60;
bool snaps = false;   // widths are multiples of 10

intptr_t floating(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    if (message == WM_GETMINMAXINFO) {
        reinterpret_cast<MINMAXINFO*>(value)->minimumTrack = {narrowest, 40};
        return 0;
    }
    // WM_SIZING hands over the proposed screen rectangle for the procedure to change in place; the
    // 1 reports that it did. Only the right edge gives way: a width of 87 becomes 87 / 10 * 10 =
    // 80.
    if (message == WM_SIZING && snaps) {
        auto* place = reinterpret_cast<RECT*>(value);
        place->right = place->left + place->width() / 10 * 10;
        return 1;
    }
    return DefWindowProcA(window, message, word, value);
}

class Frames : public testing::Test {
protected:
    void SetUp() override {
        const WNDCLASSA plain{.name = "plain", .procedure = DefWindowProcA, .background = COLOR_WINDOW + 1};
        const WNDCLASSA bar{.name = "bar", .procedure = floating, .background = COLOR_BTNFACE + 1};
        ASSERT_TRUE(RegisterClassA(&plain) && RegisterClassA(&bar));
        top_ = CreateWindowExA(0, "plain", "", WS_POPUP | WS_VISIBLE | WS_CLIPCHILDREN, 100, 100, 400, 300, 0, 0,
                               nullptr, nullptr);
        bar_ = CreateWindowExA(WS_EX_TOOLWINDOW, "bar", "",
                               WS_CHILD | WS_VISIBLE | WS_CLIPSIBLINGS | WS_CAPTION | WS_SYSMENU | WS_THICKFRAME, 50,
                               50, 150, 100, top_, 1, nullptr, nullptr);
        // Serves what creating the windows has left behind, so that a test starts with nothing
        // waiting.
        serveMessages();
    }
    RECT place() const {   // in the parent
        RECT place;
        GetWindowRect(bar_, &place);
        return place.movedBy(-100, -100);
    }
    // The child's corner lies at 150, 150 on the screen, the parent's 100 plus its own 50.
    // Negative values ask about points outside it.
    int32_t hit(int32_t x, int32_t y) const {   // from the window's corner
        return static_cast<int32_t>(SendMessageA(bar_, WM_NCHITTEST, 0, platform::halves(150 + x, 150 + y)));
    }
    // The release is queued before anything is served, so a loop that tracks the mouse finds its
    // end in the queue.
    void drag(POINT from, POINT to) {   // in the parent
        pressButton({100 + from.x, 100 + from.y});
        moveMouse({100 + to.x, 100 + to.y});
        releaseButton({100 + to.x, 100 + to.y});
        serveMessages();
    }

    HWND top_ = 0, bar_ = 0;
};

TEST_F(Frames, HavePartsInTheSizesOfTheSystem) {
    const int32_t border = GetSystemMetrics(SM_CXFRAME), caption = GetSystemMetrics(SM_CYSMCAPTION);
    RECT client;
    GetClientRect(bar_, &client);
    // The tool window style gives the caption its small height, hence SM_CYSMCAPTION. The frame is
    // taken off on both sides, the caption once.
    EXPECT_EQ(client, (RECT{0, 0, 150 - 2 * border, 100 - 2 * border - caption}));
    const struct {
        int32_t x, y, answer;
    } cases[] = {{1, 1, HTTOPLEFT},        {75, 1, HTTOP},      {149, 50, HTRIGHT},
                 {148, 99, HTBOTTOMRIGHT}, {40, 10, HTCAPTION}, {150 - border - 5, 10, HTCLOSE},
                 {75, 60, HTCLIENT},       {-1, 5, HTNOWHERE}};
    for (const auto& [x, y, answer] : cases) EXPECT_EQ(hit(x, y), answer) << x << ", " << y;

    // With the scroll bar on the left, the client area begins behind the border of 1 and the bar's
    // width, but only 1 below the top.
    const HWND mirrored = CreateWindowExA(WS_EX_LEFTSCROLLBAR, "plain", "", WS_CHILD | WS_VSCROLL | WS_BORDER, 0, 0,
                                          100, 50, top_, 2, nullptr, nullptr);
    POINT corner;
    MapWindowPoints(mirrored, top_, &corner, 1);
    EXPECT_EQ(corner, (POINT{1 + GetSystemMetrics(SM_CXVSCROLL), 1}));

    RECT around{0, 0, 100, 50};
    AdjustWindowRectEx(&around, WS_CHILD | WS_BORDER, 0, WS_EX_CLIENTEDGE);
    // A plain border of 1 and a client edge of 2 add 3 on each side.
    EXPECT_EQ(around, (RECT{-3, -3, 103, 53}));
}

TEST_F(Frames, OpenTheirMenuWhereAnIconIsSeen) {
    const HWND sheet = CreateWindowExA(0, "bar", "Orders", WS_CHILD | WS_VISIBLE | WS_CAPTION | WS_SYSMENU, 0, 0, 200,
                                       100, top_, 2, nullptr, nullptr);
    const auto hitBeginning = [&] { return SendMessageA(sheet, WM_NCHITTEST, 0, platform::halves(110, 110)); };
    EXPECT_EQ(hitBeginning(), HTCAPTION);
    // The same point, 10, 10 within the sheet, changes from caption to system menu once there is
    // an icon.
    SendMessageA(sheet, WM_SETICON, 0, platform::systemIcon(IDI_APPLICATION));
    EXPECT_EQ(hitBeginning(), HTSYSMENU);
}

TEST_F(Frames, AreMovedByTheirCaption) {
    // The caption is dragged by 30, 40, and both corners move by just that, so the size stays.
    drag({100, 60}, {130, 100});
    EXPECT_EQ(place(), (RECT{80, 90, 230, 190}));
}

TEST_F(Frames, AreSizedWithinTheirLimits) {
    drag({199, 100}, {249, 100});
    EXPECT_EQ(place(), (RECT{50, 50, 250, 150}));
    drag({51, 51}, {400, 70});   // by the corner, far too narrow
    // The pull of 349 to the right would put the left edge at 399. It stops at 250 - 60 = 190,
    // while the top follows freely from 50 to 69.
    EXPECT_EQ(place(), (RECT{190, 69, 250, 150}));
    snaps = true;
    drag({249, 100}, {276, 100});
    // Pulling by 27 proposes a width of 60 + 27 = 87, which the procedure cuts to 80.
    EXPECT_EQ(place().width(), 80);
}

TEST_F(Frames, KeepTheirTitleBarInReach) {
    // What has to stay visible: the height of a title bar with its frame at the lower edge, and
    // five times that at the sides.
    const int32_t title = GetSystemMetrics(SM_CYFRAME) + GetSystemMetrics(SM_CYCAPTION), seen = 5 * title;
    const struct {
        POINT from, to, corner;
    } cases[] = {{{100, 60}, {100, -80}, {50, 0}},
                 {{100, 60}, {100, 600}, {50, 300 - title}},
                 {{100, 60}, {-600, 60}, {seen - 300, 50}},
                 {{100, 60}, {900, 60}, {400 - seen, 50}},
                 {{200, 51}, {200, -80}, {50, 0}}};   // by the upper edge
    for (const auto& [from, to, corner] : cases) {
        // Puts the window back for the next case, now 300 wide. Dragged far left, its right edge
        // stops at seen, so its left is seen - 300.
        SetWindowPos(bar_, 0, 50, 50, 300, 100, SWP_NOZORDER);
        rest();   // no double click
        drag(from, to);
        EXPECT_EQ((POINT{place().left, place().top}), corner) << to.x << ", " << to.y;
    }
}

TEST_F(Frames, EscapePutsAWindowBack) {
    pressButton({200, 160});
    moveMouse({260, 200});
    typeKey(VK_ESCAPE);
    // The button has not been released here: Escape alone has to end the drag, restore the old
    // place and give up the capture.
    serveMessages();
    EXPECT_EQ(place(), (RECT{50, 50, 200, 150}));
    EXPECT_EQ(GetCapture(), 0u);
}

TEST_F(Frames, CloseOnlyWhenTheButtonIsReleasedOverIt) {
    const POINT close{200 - GetSystemMetrics(SM_CXFRAME) - 5, 60};
    // Pressed on the button but released over the client area, so nothing closes.
    drag(close, {100, 100});
    EXPECT_TRUE(IsWindow(bar_));
    drag(close, close);
    EXPECT_FALSE(IsWindow(bar_));
}

}   // namespace
