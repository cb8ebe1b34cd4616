// What a dialog's window remembers, in its extra words.

#pragma once

#include <functional>

#include "toolkit/dialog.h"
#include "toolkit/window.h"

namespace platform::dialogs {

inline constexpr char class_name[] = "#32770";

enum Word : int32_t {
    font_word = 12,
    own_font_word = 16,   // the same if the dialog deletes it at its end, else 0
    default_word = 20,    // the default button's id, 0 for none
    shown_word = 24,      // the button that looks like it: that with the focus, or the default one
    focus_word = 28,      // the focus, when `shown_word` was last set
    waiting_word = 32,    // of a modal one: who is enabled when it ends
    result_word = 36,
    ended_word = 40,
    noticed_word = 44,   // of a modal one: the tick from which on keys are surely meant for its buttons
    warning_word = 48,   // the tick from which on it tells of a problem; 0 for none
    chosen_word = 52,    // the button from which somebody has gone right before
    extra_bytes = 56,
};
inline constexpr uint32_t time_to_notice = 500;   // from when it is shown

inline HWND windowIn(HWND dialog, Word word) {
    return static_cast<HWND>(GetWindowLongA(dialog, word));
}
inline void setWord(HWND dialog, Word word, intptr_t value) {
    SetWindowLongA(dialog, word, value);
}

struct Units {   // how many pixels 4 units across and 8 units down are
    int32_t across, down;
    RECT toPixels(const RECT& place) const;
};
Units unitsOf(HFONT font);   // 0: the system's

inline intptr_t codeOf(HWND control, const MSG* key = nullptr) {
    return SendMessageA(control, WM_GETDLGCODE, key ? key->word : 0, reinterpret_cast<intptr_t>(key));
}

HWND topOf(HWND window);   // whom its dialogs belong to; 0 for no window

// The whole life of a modal dialog: disables the owner and the thread's other windows, lets `make` make the dialog, hidden, and returns
// what `EndDialog` was given. -1 when `make` returns 0; 0 when the program is to quit.
intptr_t runModal(HWND owner, const std::function<HWND()>& make, intptr_t value);

// A field that a person comes to by keys has its text selected, so that typing replaces it.
void selectText(HWND control);
void moveFocus(HWND dialog, HWND control);   // as the Tab key does
// The button with the focus looks like the default one, else the default button does.
void showDefault(HWND dialog);
// As `IsDialogMessageA`, but a message that is nothing to the dialog is left to the caller: false.
bool serveKey(HWND dialog, const MSG& message);
bool hasLetter(HWND dialog, uint32_t letter);
void forgetChoice(HWND dialog);   // by Tab: that was the beginning of a text

}   // namespace platform::dialogs
