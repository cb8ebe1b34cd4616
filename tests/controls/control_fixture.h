// A window with controls: what they tell it, and what it answers when they ask.

#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <vector>

#include "platform/testing.h"
#include "toolkit/controls.h"
#include "toolkit/input.h"
#include "toolkit/list_controls.h"
#include "toolkit/testing_screen.h"
#include "toolkit/window.h"

namespace {

// Gives each test a parent window at 100, 100 and helpers that make a control in it, send it
// messages and feed it mouse and keyboard input. What the control tells its parent arrives in
// procedure, which notes the codes of WM_COMMAND in told and then asks own. Both are static
// because a window procedure has no object, so the constructor resets them for each test. A test
// sets own before make if it has to answer messages sent during creation; control is still 0 then.
class ControlTest : public testing::Test {
protected:
    // Asked first, with each message to the parent; 0 leaves it to the system.
    static inline std::function<intptr_t(uint32_t message, uintptr_t word, intptr_t value)> own;
    static inline std::vector<uint16_t> told;   // the notifications of WM_COMMAND

    static intptr_t procedure(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
        if (message == WM_COMMAND) told.push_back(platform::highHalf(static_cast<intptr_t>(word)));
        // An answer of 0 cannot be told from no answer, so the system's procedure runs then, too.
        if (const intptr_t answer = own ? own(message, word, value) : 0) return answer;
        return DefWindowProcA(window, message, word, value);
    }

    ControlTest() {
        const WNDCLASSA plain{.name = "with controls", .procedure = procedure, .background = COLOR_BTNFACE + 1};
        RegisterClassA(&plain);
        own = nullptr;
        parent = CreateWindowExA(0, "with controls", "", WS_POPUP | WS_VISIBLE | WS_CLIPCHILDREN, 100, 100, 400, 300, 0,
                                 0, nullptr, nullptr);
        told.clear();
    }
    ~ControlTest() override {
        own = nullptr;   // it may know the test's variables
        if (IsWindow(parent)) DestroyWindow(parent);
        UnregisterClassA("with controls");   // each test file has a procedure of its own
    }

    HWND make(const char* name, uint32_t style, const RECT& place = {10, 10, 130, 110}, uint32_t extendedStyle = 0) {
        control = CreateWindowExA(extendedStyle, name, "", WS_CHILD | WS_VISIBLE | style, place.left, place.top,
                                  place.width(), place.height(), parent, 7, nullptr, nullptr);
        return control;
    }
    intptr_t send(uint32_t message, intptr_t word = 0, intptr_t value = 0) const {
        return SendMessageA(control, message, static_cast<uintptr_t>(word), value);
    }
    intptr_t send(uint32_t message, intptr_t word, const char* text) const {
        return send(message, word, reinterpret_cast<intptr_t>(text));
    }
    // Gives ? if the control reports an error. The buffer holds 99 bytes and the end mark, and the
    // message is not told its size.
    std::string textOf(uint32_t message, intptr_t index) const {
        char text[100] = "";
        return send(message, index, text) < 0 ? "?" : text;
    }
    // Counts on the place where the constructor puts the parent; it does not follow a parent that
    // is moved.
    static POINT at(int32_t x, int32_t y) { return {100 + x, 100 + y}; }   // of the parent, on the screen
    static void press(std::initializer_list<int32_t> keys) {
        for (const int32_t key : keys) testing_platform::typeKey(key);
        testing_platform::serveMessages();
    }
    static void click(POINT point) {
        testing_platform::click(point);
        testing_platform::serveMessages();
    }
    uint32_t pixelAt(int32_t x, int32_t y) const {   // in the parent
        testing_platform::serveMessages();
        return testing_platform::shotOf(parent).at(x, y) & 0xFFFFFF;
    }
    // A system color has red in the lowest byte, a pixel of a shot has it in the third: 0x0000FF
    // becomes 0xFF0000.
    static uint32_t pixelOf(int32_t systemColor) {
        const COLORREF color = GetSysColor(systemColor);
        return (color & 0xFF) << 16 | (color & 0xFF00) | (color >> 16 & 0xFF);
    }

    HWND parent = 0, control = 0;
};

}   // namespace
