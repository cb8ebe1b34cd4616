// The caret: it blinks over a window's pixels and leaves them as they were.

#include <gtest/gtest.h>

#include "platform/testing.h"
#include "toolkit/drawing.h"
#include "toolkit/input.h"
#include "toolkit/testing_screen.h"
#include "toolkit/window.h"

namespace {

using namespace testing_platform;

// Paints a pattern that differs from row to row.
intptr_t procedure(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    if (message != WM_PAINT) return DefWindowProcA(window, message, word, value);
    PAINTSTRUCT paint;
    const HDC context = BeginPaint(window, &paint);
    for (int32_t y = 0; y < 100; ++y) {
        const HBRUSH brush = CreateSolidBrush(RGB(static_cast<uint8_t>(2 * y), 100, 200));
        const RECT row{0, y, 200, y + 1};
        FillRect(context, &row, brush);
        DeleteObject(brush);
    }
    EndPaint(window, &paint);
    return 0;
}

TEST(Caret, BlinksAndLeavesThePixelsAsTheyWere) {
    setClock(2020, 1, 1);
    const WNDCLASSA ownClass{"caret_test", procedure};
    RegisterClassA(&ownClass);
    const HWND window =
        CreateWindowExA(0, "caret_test", "", WS_POPUP | WS_VISIBLE, 50, 50, 200, 100, 0, 0, nullptr, nullptr);
    serveMessages();
    const Shot plain = shotOf(window);
    const auto inverted = [&] {   // the box of pixels that are not as they were, which all have to be inverted
        const Shot shot = shotOf(window);
        RECT box;
        int32_t count = 0;
        for (int32_t y = 0; y < shot.height; ++y)
            for (int32_t x = 0; x < shot.width; ++x)
                if ((shot.at(x, y) ^ plain.at(x, y)) & 0xFFFFFF) {
                    EXPECT_EQ((shot.at(x, y) ^ plain.at(x, y)) & 0xFFFFFF, 0xFFFFFFu);
                    box = box.with({x, y, x + 1, y + 1});
                    ++count;
                }
        EXPECT_EQ(count, box.width() * box.height());
        return box;
    };
    ASSERT_TRUE(CreateCaret(window, 2, 13));
    SetCaretPos(20, 30);
    EXPECT_EQ(inverted(), RECT{});   // it begins hidden
    ShowCaret(window);
    EXPECT_EQ(inverted(), (RECT{20, 30, 22, 43}));
    SetCaretPos(40, 35);
    const RECT there{40, 35, 42, 48};
    EXPECT_EQ(inverted(), there);

    const RECT half{0, 0, 200, 40};   // painting over a part of it
    InvalidateRect(window, &half, 0);
    UpdateWindow(window);
    EXPECT_EQ(inverted(), there);

    advanceClock(GetCaretBlinkTime());
    serveMessages();
    EXPECT_EQ(inverted(), RECT{});
    advanceClock(GetCaretBlinkTime());
    serveMessages();
    EXPECT_EQ(inverted(), there);

    HideCaret(window);
    HideCaret(window);
    ShowCaret(window);   // as often as it was hidden
    EXPECT_EQ(inverted(), RECT{});
    ShowCaret(window);
    EXPECT_EQ(inverted(), there);
    DestroyCaret();
    EXPECT_EQ(inverted(), RECT{});
    DestroyWindow(window);
}

}   // namespace
