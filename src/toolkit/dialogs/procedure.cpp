// What a dialog does with the messages that its own procedure leaves to it.

#include "toolkit/controls.h"
#include "toolkit/dialogs/dialog_window.h"
#include "toolkit/drawing.h"
#include "toolkit/input.h"
#include "toolkit/typed_text.h"
#include "toolkit/user.h"
#include "toolkit/windows/classes.h"

using namespace platform;
using namespace platform::dialogs;

namespace {

// For other messages a nonzero answer only means that the message was handled, and the result is
// what the procedure left in DWL_MSGRESULT.
bool isAnswerResult(uint32_t message) {                           // what the procedure answers is the result itself
    constexpr uint32_t key_to_item = 0x2E, char_to_item = 0x2F;   // of list boxes
    switch (message) {
    case WM_INITDIALOG:
    case WM_QUERYDRAGICON:
    case WM_COMPAREITEM:
    case key_to_item:
    case char_to_item: return true;
    default: return message >= WM_CTLCOLORMSGBOX && message <= WM_CTLCOLORSTATIC;
    }
}

intptr_t eraseBackground(HWND dialog, HDC context) {
    // The dialog asks itself, so its own procedure can choose the brush; this message lies in the
    // colour range of isAnswerResult, so the answer is the brush handle.
    const auto brush =
        static_cast<HBRUSH>(SendMessageA(dialog, WM_CTLCOLORDLG, context, static_cast<intptr_t>(dialog)));
    RECT client = clientArea(dialog);
    if (brush) FillRect(context, &client, brush);
    return 1;
}

void close(HWND dialog) {   // as Cancel does, if that is possible
    const HWND cancel = GetDlgItem(dialog, IDCANCEL);
    // A disabled Cancel button blocks closing with a beep; a dialog without one still gets the
    // command, with 0 as the control.
    if (cancel && !IsWindowEnabled(cancel)) return MessageBeep(0);
    // Posted, not sent, so the command is handled only after WM_CLOSE has returned.
    PostMessageA(dialog, WM_COMMAND, halves(IDCANCEL, BN_CLICKED), static_cast<intptr_t>(cancel));
}

void goToControl(HWND dialog, uintptr_t word, bool isControl) {
    // The word is a window handle if isControl is set, otherwise a direction: 0 goes to the next
    // tab stop, anything else to the previous one.
    const HWND next = isControl ? static_cast<HWND>(word) : GetNextDlgTabItem(dialog, GetFocus(), word != 0);
    if (!next) return;
    moveFocus(dialog, next);
    showDefault(dialog);
}

intptr_t handle(HWND dialog, uint32_t message, uintptr_t word, intptr_t value) {
    switch (message) {
    case WM_ERASEBKGND: return eraseBackground(dialog, static_cast<HDC>(word));
    case WM_SETFONT: setWord(dialog, font_word, static_cast<intptr_t>(word)); return 0;
    case WM_GETFONT: return GetWindowLongA(dialog, font_word);
    case WM_SETFOCUS:
        if (const HWND first = GetNextDlgTabItem(dialog, 0, 0)) SetFocus(first);
        return 0;
    case WM_CLOSE: close(dialog); return 0;
    case WM_NEXTDLGCTL: goToControl(dialog, word, lowHalf(value) != 0); return 0;
    case WM_NCDESTROY:
        // Only the font in own_font_word is deleted; one that came with WM_SETFONT is in font_word
        // and still belongs to its sender.
        if (const auto font = static_cast<HFONT>(GetWindowLongA(dialog, own_font_word))) DeleteObject(font);
        return DefWindowProcA(dialog, message, word, value);
    case DM_SETDEFID:
        // Cut to 16 bits, so that DM_GETDEFID can put DC_HASDEFID above it: id 1 is answered as
        // 0x534B0001.
        setWord(dialog, default_word, static_cast<uint16_t>(word));
        showDefault(dialog);
        return 1;
    case DM_GETDEFID: {
        const intptr_t id = GetWindowLongA(dialog, default_word);
        return id ? DC_HASDEFID << 16 | id : 0;
    }
    case message_has_letter: return hasLetter(dialog, static_cast<uint32_t>(word));
    default: return DefWindowProcA(dialog, message, word, value);
    }
}

const windows::SystemClasses dialog_class([] {
    const WNDCLASSA dialog{.name = class_name,
                           .procedure = DefDlgProcA,
                           .extraBytes = extra_bytes,
                           .style = CS_GLOBALCLASS | CS_DBLCLKS | CS_SAVEBITS,
                           .cursor = systemCursor(IDC_ARROW)};
    RegisterClassA(&dialog);
});

}   // namespace

// The dialog's own procedure is asked first, and handle does the rest when there is none or it
// answers 0.
intptr_t DefDlgProcA(HWND dialog, uint32_t message, uintptr_t word, intptr_t value) {
    if (const auto procedure = reinterpret_cast<DLGPROC>(GetWindowLongA(dialog, DWL_DLGPROC))) {
        // Messages may come within messages, each with a result of its own.
        const intptr_t outer = SetWindowLongA(dialog, DWL_MSGRESULT, 0);
        const intptr_t answer = procedure(dialog, message, word, value);
        // Fetches this message's result and puts the outer one back. If a procedure sets 5 and
        // then sends a message whose handling sets 7, the inner call returns 7 and the outer 5 is
        // still there.
        const intptr_t result = SetWindowLongA(dialog, DWL_MSGRESULT, outer);
        if (answer) return isAnswerResult(message) ? answer : result;
    }
    // The procedure may have destroyed the dialog, and then nothing is left to handle.
    return IsWindow(dialog) ? handle(dialog, message, word, value) : 0;
}
