// Painting: who draws which pixel, what has to be painted after a change, and what programs are told of it.

#include <gtest/gtest.h>

#include <atomic>
#include <fstream>
#include <iterator>
#include <map>
#include <random>
#include <string>
#include <thread>
#include <vector>

#include "../platform/no_memory.h"
#include "toolkit/drawing.h"
#include "toolkit/message.h"
#include "toolkit/testing_screen.h"
#include "toolkit/window.h"

namespace {

using testing_platform::shotOf;

// Lets windows fill themselves with a pattern that depends on their handle and the place, changes
// them, and compares a picture of the result with what should be seen. paintInOwnColor draws the
// pattern from pixelOf, while expectedAt finds the window at a point through the window tree
// alone, so the two check each other. Changes take effect on the picture once paintAll has emptied
// the thread's queue. The counts here last beyond a test, so a test clears them before the step
// that it counts.
std::map<HWND, int> painted;   // how often each window was painted

constexpr int32_t cell = 16;

// Windows have a pattern of cells of their own, so that a pixel in the wrong place is seen as well as one of another window.
uint32_t pixelOf(HWND window, int32_t x, int32_t y) {
    // Whole cells share a number: 20, 40 lies in column 1 and row 2, which gives 211 + 7142 =
    // 7353.
    const auto part = static_cast<uint32_t>(x / cell * 211 + y / cell * 3571);
    return (window * 2654435761u + part * 40503u) >> 8;
}

intptr_t paintInOwnColor(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    // The class has no background either, so nothing but the pattern below colors these windows.
    if (message != WM_PAINT) return DefWindowProcA(window, message, word, value);
    PAINTSTRUCT paint;
    const HDC context = BeginPaint(window, &paint);
    ++painted[window];
    // Starts at the edge of a cell, 32 for a top of 37. From 37 on, one brush would reach into the
    // next cell and give it a wrong color. What sticks out of the update region is clipped by the
    // context from BeginPaint.
    for (int32_t y = paint.paint.top / cell * cell; y < paint.paint.bottom; y += cell)
        for (int32_t x = paint.paint.left / cell * cell; x < paint.paint.right; x += cell) {
            const uint32_t pixel = pixelOf(window, x, y);
            // Pixels have red in the high byte and a COLORREF has it in the low one, so the outer
            // bytes change places: 0x010203 becomes 0x030201.
            const HBRUSH brush = CreateSolidBrush((pixel & 0xFF) << 16 | (pixel & 0xFF00) | pixel >> 16);
            const RECT place{x, y, x + cell, y + cell};
            FillRect(context, &place, brush);
            DeleteObject(brush);
        }
    EndPaint(window, &paint);
    return 0;
}

// Painting comes after other messages and ends when BeginPaint has emptied the update region, so
// on return this thread has nothing left to paint. Windows of other threads are not served.
void paintAll() {
    MSG message;
    while (PeekMessageA(&message, 0, 0, 0, PM_REMOVE)) DispatchMessageA(&message);
}

class Painting : public testing::Test {
protected:
    void SetUp() override {
        const WNDCLASSA colored{.name = "colored", .procedure = paintInOwnColor};
        ASSERT_TRUE(RegisterClassA(&colored));
        // Without a frame the window and its client area are the same rectangle, which wrongPixels
        // needs, as expectedAt knows no frames.
        top_ = make(0, {100, 50, 500, 450}, WS_POPUP | WS_VISIBLE | WS_CLIPCHILDREN);
    }

    static HWND make(HWND parent, const RECT& place, uint32_t style) {
        return CreateWindowExA(0, "colored", "", style, place.left, place.top, place.width(), place.height(), parent, 0,
                               nullptr, nullptr);
    }
    // The style takes the place of WS_CLIPCHILDREN instead of adding to it: passing 0 gives a
    // window that draws over its children. A parent of 0 means top_.
    HWND child(const RECT& place, HWND parent = 0, uint32_t style = WS_CLIPCHILDREN) {
        return make(parent ? parent : top_, place, WS_CHILD | WS_VISIBLE | WS_CLIPSIBLINGS | style);
    }

    HWND top_ = 0;
};

// The pixel at a point of the screen, found from the outside by place and z-order.
uint32_t expectedAt(HWND window, POINT screen) {
    // Goes from the front to the back, so the first visible child that contains the point is the
    // one seen there. Parts of a child outside its parent are never reached, because the parent
    // has to contain the point first.
    for (HWND child = GetWindow(window, GW_CHILD); child; child = GetWindow(child, GW_HWNDNEXT)) {
        RECT place;
        GetWindowRect(child, &place);
        if (IsWindowVisible(child) && place.contains(screen)) return expectedAt(child, screen);
    }
    ScreenToClient(window, &screen);
    return pixelOf(window, screen.x, screen.y);
}

// Pixels per unit of window coordinates. It has to change together with setScreenScale, as
// wrongPixels divides by it.
int32_t screen_scale = 1;

int wrongPixels(HWND top) {
    const auto shot = shotOf(top);
    RECT place;
    GetWindowRect(top, &place);
    const int32_t scale = screen_scale;
    EXPECT_EQ(shot.width, place.width() * scale);
    EXPECT_EQ(shot.height, place.height() * scale);
    int wrong = 0;
    // At scale 2 the pixels 0 and 1 both belong to unit 0, so each point is checked for all the
    // pixels that show it.
    for (int32_t y = 0; y < shot.height; ++y)
        for (int32_t x = 0; x < shot.width; ++x)
            wrong += shot.at(x, y) != expectedAt(top, {place.left + x / scale, place.top + y / scale});
    return wrong;
}

TEST_F(Painting, EveryPixelIsDrawnByTheWindowThatIsSeenThere) {
    // A fixed seed gives the same windows and changes on every run, so a failure can be repeated.
    std::mt19937 random(7);
    const auto upTo = [&](int32_t limit) { return static_cast<int32_t>(random() % static_cast<uint32_t>(limit)); };
    std::vector<HWND> windows{top_};
    while (windows.size() < 200) {
        // Any window made so far may become the parent, which makes a tree of uneven depth.
        const HWND parent = windows[static_cast<size_t>(upTo(static_cast<int32_t>(windows.size())))];
        RECT inside;
        GetClientRect(parent, &inside);
        // Also keeps upTo from dividing by zero in an empty client area.
        if (inside.width() < 20 || inside.height() < 20) continue;
        // Up to 10 units to the left of and above the parent's client area, and at least 15 wide
        // and high: many children overlap each other or are cut off by the parent.
        const int32_t left = upTo(inside.width()) - 10, top = upTo(inside.height()) - 10;
        const RECT place{left, top, left + 15 + upTo(inside.width()), top + 15 + upTo(inside.height())};
        windows.push_back(child(place, parent, upTo(3) ? WS_CLIPCHILDREN : 0));   // the others draw over their children
    }
    paintAll();
    EXPECT_EQ(wrongPixels(top_), 0);

    for (int round = 0; round < 300; ++round) {
        // Never picks top_, which has index 0 and changes in the default case below.
        const HWND window = windows[1 + static_cast<size_t>(upTo(199))];
        // Width and height may be 0, so windows without any area occur too.
        const int32_t x = upTo(300) - 20, y = upTo(300) - 20, width = upTo(200), height = upTo(200);
        switch (upTo(6)) {
        case 0: SetWindowPos(window, 0, x, y, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE); break;
        case 1: SetWindowPos(window, 0, x, y, width, height, SWP_NOZORDER | SWP_NOACTIVATE); break;
        case 2: SetWindowPos(window, HWND_TOP, 0, 0, 0, 0, SWP_NOSIZE | SWP_NOMOVE | SWP_NOACTIVATE); break;
        case 3: SetWindowPos(window, HWND_BOTTOM, 0, 0, 0, 0, SWP_NOSIZE | SWP_NOMOVE | SWP_NOACTIVATE); break;
        case 4: ShowWindow(window, IsWindowVisible(window) ? SW_HIDE : SW_SHOWNA); break;
        default:
            SetWindowPos(top_, 0, 0, 0, 300 + upTo(200), 300 + upTo(200), SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
        }
        // Paints a single window while others still wait, so that old and new changes mix. The
        // picture is compared every 30 rounds, after everything has been painted.
        if (round % 3 == 0) UpdateWindow(windows[static_cast<size_t>(upTo(200))]);
        if (round % 7 == 0) paintAll();
        if (round % 30 == 0) {
            paintAll();
            ASSERT_EQ(wrongPixels(top_), 0) << "after " << round << " changes";
        }
    }
}

// Its inside has another place, and nobody draws it anew.
TEST_F(Painting, AThinnerFrameLeavesThePixelsInTheirWindows) {
    const uint32_t thick = WS_CAPTION | WS_THICKFRAME | WS_VISIBLE | WS_CLIPCHILDREN;
    // child uses top_ as the parent, so the framed window has to take its place before inner is
    // made.
    top_ = make(0, {100, 50, 500, 450}, thick);
    const HWND inner = child({10, 10, 110, 110});
    paintAll();
    for (const uint32_t style : {thick & ~WS_THICKFRAME, thick}) {
        SetWindowLongA(top_, GWL_STYLE, static_cast<int32_t>(style));
        // The new style moves the client area only with SWP_FRAMECHANGED.
        SetWindowPos(top_, 0, 0, 0, 0, 0, SWP_FRAMECHANGED | SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
        paintAll();
        const auto shot = shotOf(top_);
        // The first and last pixel of the first cell, the first of the next cell, and the last
        // pixel of inner, which is 100 wide.
        for (const int32_t corner : {0, cell - 1, cell, 99}) {
            EXPECT_EQ(shot.at(10 + corner, 10 + corner), pixelOf(inner, corner, corner) & 0xFFFFFF) << corner;
            // From 150 on the points lie to the right of inner, which ends at 110, and show the
            // parent's own pattern.
            EXPECT_EQ(shot.at(150 + corner, corner), pixelOf(top_, 150 + corner, corner) & 0xFFFFFF) << corner;
        }
    }
}

TEST_F(Painting, AWindowThatMovesKeepsItsPixels) {
    testing_platform::setScreenScale(screen_scale = 2);
    ShowWindow(top_, SW_HIDE);   // it gets a picture of the new scale
    ShowWindow(top_, SW_SHOW);
    const HWND moved = child({10, 10, 110, 110}), other = child({200, 10, 260, 60});
    paintAll();
    painted.clear();
    // Its new place ends at 160 and doesn't touch the other child, which begins at 200. Both keep
    // their pixels, so neither may get a WM_PAINT.
    SetWindowPos(moved, 0, 60, 90, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
    paintAll();
    EXPECT_EQ(painted[moved], 0);
    EXPECT_EQ(painted[other], 0);
    EXPECT_EQ(painted[top_], 1);   // where it was before
    EXPECT_EQ(wrongPixels(top_), 0);
}

TEST_F(Painting, UpdateRegionsGrowShrinkAndAreTold) {
    paintAll();
    RECT update;
    EXPECT_FALSE(GetUpdateRect(top_, &update));
    const RECT one{10, 10, 40, 40}, two{60, 20, 80, 30};
    InvalidateRect(top_, &one, 0);
    InvalidateRect(top_, &two, 0);
    EXPECT_TRUE(GetUpdateRect(top_, &update));
    // One rectangle around both parts, with the smallest left and top and the largest right and
    // bottom.
    EXPECT_EQ(update, (RECT{10, 10, 80, 40}));
    ValidateRect(top_);
    EXPECT_FALSE(GetUpdateRect(top_, &update));

    painted.clear();
    // Without an update region there is no WM_PAINT to send. The same holds for the second of the
    // two calls below, since the first has painted everything.
    UpdateWindow(top_);
    EXPECT_EQ(painted[top_], 0);
    InvalidateRect(top_, &one, 0);
    UpdateWindow(top_);
    UpdateWindow(top_);
    EXPECT_EQ(painted[top_], 1);
}

TEST_F(Painting, WhatIsNotInTheUpdateRegionStays) {
    paintAll();
    const HDC context = GetDC(top_);
    const RECT mark{0, 0, 20, 20}, next{10, 0, 30, 20};
    FillRect(context, &mark, GetSysColorBrush(COLOR_WINDOWTEXT));
    ReleaseDC(top_, context);
    InvalidateRect(top_, &next, 0);
    paintAll();
    const auto shot = shotOf(top_);
    // paintInOwnColor fills the whole cell from 0 to 15, so the mark survives at 9 only because
    // the context is clipped to the update region, which begins at 10.
    EXPECT_EQ(shot.at(9, 5), 0u);
    EXPECT_EQ(shot.at(10, 5), pixelOf(top_, 10, 5));
}

TEST_F(Painting, ReachesWhatIsMadeWithinASiblingInFront) {
    child({20, 20, 200, 200});
    paintAll();
    // The point 60, 60 lies in both children and must show the new one, at its own 10, 10.
    const HWND inside = make(top_, {50, 50, 90, 80}, WS_CHILD | WS_VISIBLE);   // does not mind its siblings
    paintAll();
    EXPECT_EQ(shotOf(top_).at(60, 60), pixelOf(inside, 10, 10));
}

TEST_F(Painting, ThousandsOfWindowsLeaveNothingBehind) {
    const auto makeAndEnd = [&](int count) {
        for (int i = 0; i < count; ++i) {
            const HWND top = make(0, {0, 0, 200, 100}, WS_OVERLAPPEDWINDOW | WS_VISIBLE);
            child({10, 10, 60, 40}, top, WS_BORDER | WS_VSCROLL);
            child({40, 20, 90, 60}, top, WS_THICKFRAME);
            // The first of every 50 windows is painted and the others end with their painting
            // still due, so both ways of ending are counted.
            if (i % 50 == 0) paintAll();
            DestroyWindow(top);
        }
    };
    // What is made once and then kept has to exist before the first count, or it would look like a
    // leak.
    makeAndEnd(1);
    const auto before = testing_platform::liveCounts();
    makeAndEnd(700);
    EXPECT_EQ(testing_platform::liveCounts(), before);
}

TEST_F(Painting, ScrollingMovesPixelsAndPaintsTheRest) {
    const HWND window = child({0, 0, 200, 200}), control = child({100, 100, 140, 140}, window);
    paintAll();
    const auto mark = [&] {
        const HDC context = GetDC(window);
        const RECT place{20, 50, 40, 60};
        FillRect(context, &place, GetSysColorBrush(COLOR_WINDOWTEXT));
        ReleaseDC(window, context);
    };
    mark();
    painted.clear();
    // Moves everything up by 30, the control included, as no rectangle is given. The mark goes
    // from 50 to 20, and only the lowest 30 rows have to be painted.
    ScrollWindow(window, 0, -30, nullptr, nullptr);
    RECT update;
    EXPECT_TRUE(GetUpdateRect(window, &update));
    EXPECT_EQ(update, (RECT{0, 170, 200, 200}));
    paintAll();
    EXPECT_EQ(painted[control], 0);
    RECT place;
    GetWindowRect(control, &place);
    // The window's top is at 50 on the screen, and the control went from 100 to 70 within it.
    EXPECT_EQ(place.top, 50 + 70);
    auto shot = shotOf(window);
    EXPECT_EQ(shot.at(25, 25), 0u);
    // Shows what was drawn at 85, which proves that the pixels were copied and not painted anew.
    EXPECT_EQ(shot.at(25, 55), pixelOf(window, 25, 85));
    EXPECT_EQ(shot.at(110, 75), pixelOf(control, 10, 5));

    // Only a strip, and only what stays within the clip; the control stays and is not smeared.
    const RECT strip{0, 0, 200, 100}, clip{0, 0, 200, 50};
    // With a rectangle the children stay. The mark goes on from 20 to 30, and row 29 now shows
    // what was at 19 and, before the first scroll, at 49.
    ScrollWindow(window, 0, 10, &strip, &clip);
    EXPECT_TRUE(GetUpdateRect(window, &update));
    EXPECT_EQ(update, (RECT{0, 0, 200, 10}));
    paintAll();
    shot = shotOf(window);
    EXPECT_EQ(shot.at(25, 31), 0u);
    EXPECT_EQ(shot.at(25, 29), pixelOf(window, 25, 49));
    EXPECT_EQ(shot.at(110, 70), pixelOf(control, 10, 0));
}

TEST_F(Painting, NothingShowsWhileRedrawingIsOff) {
    const HWND window = child({0, 0, 100, 100}), inner = child({10, 10, 30, 30}, window);
    paintAll();
    // Holds for the children as well: fill draws into both windows, and neither may change in the
    // picture.
    SendMessageA(window, WM_SETREDRAW, 0, 0);
    const auto fill = [&](HWND in) {
        const HDC context = GetDC(in);
        const RECT all{0, 0, 100, 100};
        FillRect(context, &all, GetSysColorBrush(COLOR_WINDOWTEXT));
        ReleaseDC(in, context);
    };
    fill(window);
    fill(inner);
    InvalidateRect(inner, nullptr, 1);
    painted.clear();
    paintAll();
    // The painting is put off, not lost: it comes once redrawing is on again, at the end.
    EXPECT_EQ(painted[inner], 0);
    EXPECT_EQ(wrongPixels(top_), 0);
    const HDC dragged = GetDCEx(window, DCX_LOCKWINDOWUPDATE);   // what is dragged over it
    SetPixel(dragged, 50, 50, RGB(1, 2, 3));
    ReleaseDC(window, dragged);
    // Shots have red in the high byte, so RGB(1, 2, 3) reads 0x010203 here.
    EXPECT_EQ(shotOf(window).at(50, 50), 0x010203u);
    SendMessageA(window, WM_SETREDRAW, 1, 0);
    paintAll();
    EXPECT_EQ(painted[inner], 1);
}

TEST_F(Painting, AContextThatIsKeptFollowsItsWindow) {
    const HWND window = child({10, 10, 60, 60}), cover = child({100, 100, 160, 160});
    // Taken before the window moves and kept to the end, so its origin and clipping must follow
    // each later change of place and order.
    const HDC context = GetDC(window);
    // The window now fills 110 to 160, wholly within the cover's 100 to 160.
    SetWindowPos(window, 0, 110, 110, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
    SetWindowPos(cover, HWND_TOP, 0, 0, 0, 0, SWP_NOSIZE | SWP_NOMOVE | SWP_NOACTIVATE);
    paintAll();
    const RECT all{0, 0, 50, 50};
    FillRect(context, &all, GetSysColorBrush(COLOR_WINDOWTEXT));
    EXPECT_EQ(wrongPixels(top_), 0);   // all of it is covered
    SetWindowPos(cover, HWND_BOTTOM, 0, 0, 0, 0, SWP_NOSIZE | SWP_NOMOVE | SWP_NOACTIVATE);
    FillRect(context, &all, GetSysColorBrush(COLOR_WINDOWTEXT));
    EXPECT_EQ(shotOf(window).at(49, 49), 0u);
    ReleaseDC(window, context);
}

TEST_F(Painting, ThreadsPaintAtTheSameTime) {
    // A background is a system color plus one, because 0 would mean none.
    const WNDCLASSA dark{.name = "dark", .procedure = DefWindowProcA, .background = COLOR_WINDOWTEXT + 1},
        light{.name = "light", .procedure = DefWindowProcA, .background = COLOR_WINDOW + 1};
    ASSERT_TRUE(RegisterClassA(&dark) && RegisterClassA(&light));
    std::atomic<int> wrong{0};
    // Each thread makes, paints and ends windows of its own; wrong is what they share, hence
    // atomic. Results are counted here and checked after the threads have joined.
    const auto work = [&] {
        for (int i = 0; i < 100; ++i) {
            const HWND top = CreateWindowExA(0, "light", "", WS_POPUP | WS_VISIBLE | WS_CLIPCHILDREN, 0, 0, 100, 100, 0,
                                             0, nullptr, nullptr);
            const HWND inner =
                CreateWindowExA(0, "dark", "", WS_CHILD | WS_VISIBLE, 10, 10, 20, 20, top, 0, nullptr, nullptr);
            UpdateWindow(top);
            MoveWindow(inner, 60, 60, 20, 20, 1);
            paintAll();
            const auto shot = shotOf(top);
            // 15, 15 lies where inner was before it moved and must be white again; 65, 65 lies in
            // its new place and must be dark.
            wrong += shot.at(15, 15) != 0xFFFFFF || shot.at(65, 65) != 0;
            DestroyWindow(top);
        }
    };
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i) threads.emplace_back(work);
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(wrong, 0);
}

TEST_F(Painting, GoesOnAfterMemoryHasRunOut) {
#ifdef KZ_SANITIZE
    GTEST_SKIP() << "the sanitizers need memory of their own";
#endif
    // Made beforehand, because no window can be made in the block below: make is expected to give
    // 0 there.
    const HWND window = child({10, 10, 200, 200}), cover = child({100, 100, 160, 160});
    child({20, 20, 50, 50}, window);
    paintAll();
    {
        const NoMemory none;
        InvalidateRect(window, nullptr, 1);
        UpdateWindow(top_);
        MoveWindow(window, 50, 40, 150, 170, 1);
        MoveWindow(top_, 0, 0, 700, 600, 1);
        SetWindowPos(cover, HWND_BOTTOM, 0, 0, 0, 0, SWP_NOSIZE | SWP_NOMOVE | SWP_NOACTIVATE);
        ScrollWindow(window, 5, 5, nullptr, nullptr);
        // The first range brings a scroll bar and the second takes it away, so the client area
        // changes twice.
        SetScrollRange(cover, SB_VERT, 0, 100, 1);
        SetScrollRange(cover, SB_VERT, 0, 0, 1);
        ReleaseDC(window, GetDC(window));
        EXPECT_EQ(make(top_, {0, 0, 10, 10}, WS_CHILD | WS_VISIBLE), 0u);
        paintAll();
    }
    // Invalidates everything, frames and children too, so the picture doesn't depend on what could
    // be drawn in the block.
    RedrawWindow(top_, nullptr, 0, RDW_INVALIDATE | RDW_ERASE | RDW_FRAME | RDW_ALLCHILDREN);
    paintAll();
    EXPECT_EQ(wrongPixels(top_), 0);
}

TEST_F(Painting, AParentThatDrawsOverItsChildrenIsPaintedFirst) {
    const HWND window = make(top_, {0, 0, 100, 100}, WS_CHILD | WS_VISIBLE);   // without WS_CLIPCHILDREN
    const HWND inner = child({10, 10, 30, 30}, window);
    paintAll();
    painted.clear();
    InvalidateRect(window, nullptr, 1);
    // Asks for the child alone, but the parent has to paint before it. Painted later, the parent
    // would cover the child's pixels.
    UpdateWindow(inner);
    EXPECT_EQ(painted[window], 1);
    EXPECT_EQ(painted[inner], 1);
    EXPECT_EQ(wrongPixels(top_), 0);
}

TEST_F(Painting, IsReadFromTheScreenAsAPersonSeesIt) {
    const HWND framed = make(0, {300, 200, 700, 600}, WS_OVERLAPPEDWINDOW | WS_VISIBLE);
    paintAll();
    const HDC screen = GetDC(0), copy = CreateCompatibleDC(screen);
    const HBITMAP bitmap = CreateCompatibleBitmap(screen, 600, 400);
    const HGDIOBJ before = SelectObject(copy, bitmap);
    EXPECT_TRUE(BitBlt(copy, 0, 0, 600, 400, screen, 50, 40, SRCCOPY));
    // Takes points of the screen, of which the copy begins at 50, 40, and puts red into the high
    // byte as in shots.
    const auto at = [&](int32_t x, int32_t y) {
        const COLORREF color = GetPixel(copy, x - 50, y - 40);
        return (color & 0xFF) << 16 | (color & 0xFF00) | color >> 16;
    };
    const auto systemPixel = [](int32_t index) {
        const COLORREF color = GetSysColor(index);
        return (color & 0xFF) << 16 | (color & 0xFF00) | color >> 16;
    };
    // Left of and above both windows, so the desktop shows.
    EXPECT_EQ(at(60, 45), systemPixel(COLOR_BACKGROUND));
    EXPECT_EQ(at(150, 100), expectedAt(top_, {150, 100}));
    EXPECT_EQ(at(302, 202), systemPixel(COLOR_ACTIVECAPTION));
    EXPECT_EQ(at(400, 300), expectedAt(framed, {400, 300}));   // which lies in front of the other
    // A bitmap can't be deleted while it is selected into a context, so the former one goes back
    // first.
    SelectObject(copy, before);
    DeleteObject(bitmap);
    DeleteDC(copy);
    ReleaseDC(0, screen);
}

TEST_F(Painting, AChildThatIsTooLargeCoversNoFrame) {
    // Two points in the last column, which belongs to the frame: one beside the child, one above
    // it. They must have the same color, although the child is wide enough to reach past both.
    constexpr int32_t right = 199, beside_child = 90, beside_ground = 30;
    const HWND framed =
        make(top_, {0, 0, 200, 100}, WS_CHILD | WS_VISIBLE | WS_CAPTION | WS_THICKFRAME | WS_CLIPCHILDREN);
    child({10, 30, 300, 300}, framed);
    paintAll();
    const testing_platform::Shot shot = testing_platform::shotOf(top_);
    EXPECT_EQ(shot.at(right, beside_child), shot.at(right, beside_ground));
}

// Stands outside the Painting fixture, whose SetUp makes a visible window. The child has
// WS_VISIBLE but its parent is hidden, so none of these calls has anything to draw.
TEST(HiddenWindows, NeedNoDrawingLibraries) {
    const WNDCLASSA hidden{.name = "hidden", .procedure = DefWindowProcA, .background = COLOR_WINDOW + 1};
    ASSERT_TRUE(RegisterClassA(&hidden));
    const HWND top =
        CreateWindowExA(0, "hidden", "title", WS_OVERLAPPEDWINDOW | WS_VSCROLL, 0, 0, 300, 200, 0, 0, nullptr, nullptr);
    const HWND child = CreateWindowExA(0, "hidden", "", WS_CHILD | WS_VISIBLE, 0, 0, 50, 50, top, 1, nullptr, nullptr);
    SetScrollRange(top, SB_VERT, 0, 0, 1);
    MoveWindow(child, 10, 10, 60, 60, 1);
    InvalidateRect(child, nullptr, 1);
    UpdateWindow(top);
    ScrollWindow(top, 0, 5, nullptr, nullptr);
    ReleaseDC(child, GetDC(child));
    paintAll();
    DestroyWindow(top);
    // Lists the files mapped into the whole process, so a library that an earlier test in the same
    // process had loaded would be found too.
    std::ifstream maps("/proc/self/maps");
    const std::string loaded(std::istreambuf_iterator<char>(maps), {});
    EXPECT_EQ(loaded.find("pixman"), std::string::npos);
    EXPECT_EQ(loaded.find("cairo"), std::string::npos);
}

}   // namespace
