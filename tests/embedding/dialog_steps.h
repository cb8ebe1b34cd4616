// Dialogs as a person uses them: each step of a test is taken when the dialog has nothing else to do.

#pragma once

#include <deque>
#include <functional>

#include "sample_object.h"
#include "toolkit/controls.h"
#include "toolkit/dialog.h"
#include "toolkit/list_controls.h"
#include "toolkit/testing_screen.h"
#include "toolkit/window.h"

inline HWND dialog;                               // the one that is open
inline std::deque<std::function<void()>> steps;   // each is taken when the dialog has nothing else to do
inline std::vector<uint32_t> commands;            // that the owner got

inline intptr_t ownerProcedure(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    if (message == WM_COMMAND) commands.push_back(static_cast<uint32_t>(word));
    if (message != WM_ENTERIDLE) return DefWindowProcA(window, message, word, value);
    dialog = static_cast<HWND>(value);
    if (steps.empty()) return EndDialog(dialog, IDCANCEL);   // it should have ended
    const auto step = std::move(steps.front());
    steps.pop_front();
    step();
    return PostMessageA(dialog, WM_NULL, 0, 0);
}

class EmbeddingDialogs : public Notes {
protected:
    EmbeddingDialogs() {
        const WNDCLASSA owner{.name = "owner", .procedure = ownerProcedure};
        RegisterClassA(&owner);
        owner_ = CreateWindowExA(0, "owner", "", WS_POPUP | WS_VISIBLE, 0, 0, 100, 100, 0, 0, nullptr, nullptr);
        testing_platform::showBoxes(true);
        steps.clear();
        commands.clear();
    }
    ~EmbeddingDialogs() override {
        testing_platform::showBoxes(false);
        DestroyWindow(owner_);
    }
    static void press(int32_t id) { SendMessageA(GetDlgItem(dialog, id), BM_CLICK, 0, 0); }
    static std::string textOf(int32_t id) {
        char text[300] = "";
        GetDlgItemTextA(dialog, id, text, sizeof text);
        return text;
    }
    static std::string line(int32_t id) {
        char text[300] = "";
        SendDlgItemMessageA(dialog, id, LB_GETTEXT, 0, reinterpret_cast<intptr_t>(text));
        return text;
    }

    HWND owner_;
};
