// The notepad without a display, driven by injected input.

#include "notepad.h"

#include <gtest/gtest.h>

#include <string>

#include "toolkit/controls.h"
#include "toolkit/input.h"
#include "toolkit/testing_screen.h"
#include "toolkit/user.h"
#include "toolkit/window.h"

using namespace testing_platform;

namespace {

std::string textOf(HWND window) {
    char text[200];
    GetWindowTextA(window, text, sizeof text);
    return text;
}

void typeWithControl(int32_t key) {
    pressKey(VK_CONTROL);
    typeKey(key);
    releaseKey(VK_CONTROL);
    serveMessages();
}

TEST(NotepadInMemory, IsWrittenInClosedAndGivesEverythingBack) {
    const LiveCounts before = [] {   // without what the first window makes for all
        DestroyWindow(notepad::open());
        serveMessages();
        return liveCounts();
    }();
    const HWND window = notepad::open(), edit = notepad::editOf(window);
    ASSERT_NE(edit, 0u);
    EXPECT_EQ(GetFocus(), edit);
    typeText("first line\rsecond");
    serveMessages();
    EXPECT_EQ(textOf(edit), "first line\r\nsecond");
    EXPECT_EQ(textOf(window), "Untitled* - Notepad");

    typeKey(VK_HOME);
    pressKey(VK_SHIFT);
    typeKey(VK_UP);
    releaseKey(VK_SHIFT);
    serveMessages();
    typeWithControl('X');
    EXPECT_EQ(textOf(edit), "second");
    typeKey(VK_END);
    serveMessages();
    typeWithControl('V');
    EXPECT_EQ(textOf(edit), "secondfirst line\r\n");
    typeWithControl('Z');
    EXPECT_EQ(textOf(edit), "second");

    showBoxes(true);   // the question whether the text may be lost
    SendMessageA(edit, EM_SETMODIFY, 0, 0);
    SendMessageA(window, WM_CLOSE, 0, 0);
    EXPECT_FALSE(IsWindow(window));
    MSG quit;
    while (PeekMessageA(&quit, 0, 0, 0, PM_REMOVE) && quit.message != WM_QUIT) {
    }
    EXPECT_EQ(liveCounts(), before);
}

}   // namespace
