// Windows for tests, named by a letter, and what arrives at them as text.

#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <string>

#include "toolkit/input.h"
#include "toolkit/message.h"
#include "toolkit/testing_screen.h"
#include "toolkit/window.h"

namespace {

class WindowTest : public testing::Test {
protected:
    static inline std::function<intptr_t(HWND, uint32_t, uintptr_t, intptr_t)> own;   // asked first, if there is one

    WindowTest() {
        registerClass("plain", 0);
        registerClass("double", CS_DBLCLKS);
        own = nullptr;
    }

    static intptr_t procedure(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
        return own ? own(window, message, word, value) : DefWindowProcA(window, message, word, value);
    }
    static void registerClass(const char* name, uint32_t style) {
        const WNDCLASSA values{.name = name, .procedure = procedure, .extraBytes = 4, .style = style};
        RegisterClassA(&values);
    }

    HWND make(char name, HWND parent, uint32_t style, const RECT& place = {10, 20, 110, 80}, const char* kind = "plain",
              uint32_t extendedStyle = 0) {
        const HWND window = CreateWindowExA(extendedStyle, kind, std::string(1, name).c_str(), style, place.left,
                                            place.top, place.width(), place.height(), parent, 0, nullptr, nullptr);
        names_[window] = name;
        return window;
    }
    HWND makeTop(char name, const RECT& place = {100, 100, 300, 250}, HWND owner = 0) {
        return make(name, owner, WS_POPUP | WS_VISIBLE, place);
    }

    std::string nameOf(HWND window) {
        const auto found = names_.find(window);
        return window == 0 ? "-" : found == names_.end() ? "?" : std::string(1, found->second);
    }

    // "a:SIZE b:MOVE …": the messages that arrive while `run` runs, without those of `leftOut`.
    std::string messagesWhile(const std::function<void()>& run, const std::string& leftOut = "") {
        std::string text;
        for (const auto& seen : testing_platform::messagesOf(0, run)) {
            const std::string name = testing_platform::nameOfMessage(seen.message).substr(3);
            if ((" " + leftOut + " ").find(" " + name + " ") != std::string::npos) continue;
            text += (text.empty() ? "" : " ") + nameOf(seen.window) + ":" + name;
        }
        return text;
    }

    std::map<HWND, char> names_;
};

}   // namespace
