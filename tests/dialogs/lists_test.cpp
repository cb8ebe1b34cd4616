// Lists in dialogs: the Tab key passes through them, and while one is open its keys come before those of the buttons.

#include <gtest/gtest.h>

#include <string>

#include "platform/resources.h"
#include "toolkit/dialog.h"
#include "toolkit/input.h"
#include "toolkit/list_controls.h"
#include "toolkit/message.h"
#include "toolkit/testing_screen.h"
#include "toolkit/window.h"

using namespace testing_platform;

namespace {

// Drives a dialog with two combo boxes, 10 and 11, and a list, 12, by keys alone and checks which
// entry each one keeps. The procedure fills all three when the dialog begins and notes button
// commands in `pressed`. The test is one chain: each key starts from the focus and selection left
// by the one before, so its steps can't be reordered.
int32_t pressed;   // the button that was

intptr_t procedure(HWND dialog, uint32_t message, uintptr_t word, intptr_t) {
    const int32_t id = platform::lowHalf(static_cast<intptr_t>(word));
    // The lists send WM_COMMAND too, but with ids from 10 on, so they don't disturb this.
    if (message == WM_COMMAND && id <= 2) pressed = id;
    if (message != WM_INITDIALOG) return 0;
    for (const char* town : {"Łódź", "Lübeck", "東京"}) {
        for (const int32_t combo : {10, 11})
            SendMessageA(GetDlgItem(dialog, combo), CB_ADDSTRING, 0, reinterpret_cast<intptr_t>(town));
        SendMessageA(GetDlgItem(dialog, 12), LB_ADDSTRING, 0, reinterpret_cast<intptr_t>(town));
    }
    return 1;
}

TEST(ListsInDialogs, AreUsedByKeysAlone) {
    const HWND dialog = CreateDialogParamA(nullptr, platform::atomName(110), 0, procedure, 0);
    ShowWindow(dialog, SW_SHOW);
    const auto press = [&](int32_t key) {
        typeKey(key);
        for (MSG message; PeekMessageA(&message, 0, 0, 0, PM_REMOVE);)
            if (!IsDialogMessageA(dialog, &message)) DispatchMessageA(&message);
    };
    const auto textOf = [&](int32_t id) {
        char text[30];
        GetWindowTextA(GetDlgItem(dialog, id), text, sizeof text);
        return std::string(text);
    };
    constexpr int32_t f4 = VK_F1 + 3;
    pressed = 0;
    press(VK_DOWN);
    EXPECT_EQ(textOf(10), "Łódź");
    press(VK_TAB);
    EXPECT_EQ(GetFocus(), GetDlgItem(dialog, 11));
    // F4 opens the list, Down twice marks the second town, and Enter accepts it. `pressed` must
    // stay 0, as these keys belong to the open list and not to the buttons.
    for (const int32_t key : {f4, VK_DOWN, VK_DOWN, VK_RETURN}) press(key);
    EXPECT_EQ(textOf(11), "Lübeck");
    // Down marks the third town, but Escape closes the list and goes back to the second.
    for (const int32_t key : {f4, VK_DOWN, VK_ESCAPE}) press(key);
    EXPECT_EQ(textOf(11), "Lübeck");
    EXPECT_EQ(pressed, 0);
    for (const int32_t key : {f4, VK_DOWN, VK_TAB}) press(key);   // who goes on keeps what was marked
    EXPECT_EQ(textOf(11), "東京");
    press(VK_END);
    // Indexes start at 0, so End on three towns gives 2.
    EXPECT_EQ(SendMessageA(GetDlgItem(dialog, 12), LB_GETCURSEL, 0, 0), 2);
    press(VK_RETURN);
    EXPECT_EQ(pressed, 1);
    press(VK_ESCAPE);
    EXPECT_EQ(pressed, 2);
    DestroyWindow(dialog);
}

}   // namespace
