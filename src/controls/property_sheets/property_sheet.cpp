// How a property sheet runs, and its keys. What moves the focus within a dialog does so here too, since the pages are parts of
// the sheet.

#include "controls/property_sheets/property_sheet.h"

#include <utility>

#include "controls/property_sheets/sheet_window.h"
#include "controls/tabs/tab_control.h"
#include "platform/near.h"
#include "platform/thread.h"
#include "platform/within_memory.h"
#include "toolkit/dialogs/dialog_window.h"
#include "toolkit/drawing.h"
#include "toolkit/input.h"
#include "toolkit/typed_text.h"

using namespace platform;

namespace property_sheets {

namespace {

// Opens a sheet's dialog, runs its message loop and hands out its keys and messages. `run` gives
// the Sheet's address to the dialog; KZPSProc keeps it as a property of the window and passes
// messages on to `Sheet::handle` until WM_NCDESTROY takes the property away. `window_` is set at
// WM_INITDIALOG and becomes 0 at the end, which also ends the loop in `serve`. `run` and `handle`
// each hold a Use of the Sheet while they touch its members.
constexpr uint16_t sheet_dialog = 1098, wizard_dialog = 1099;
constexpr char sheet_property[] = "PropertySheetAtom";

}   // namespace

Sheet::Sheet(const PROPSHEETHEADERA& header) : header_(header) {
    for (uint32_t i = 0; header.pages && i < header.pageCount; ++i) {
        PropSheetPage* const page =
            is(PSH_PROPSHEETPAGE) ? KZCreatePropertySheetPage(header.descriptions + i) : header.pages[i];
        // A description of the wrong size gives null and is left out, so the pages after it move
        // up: with three descriptions and a bad second one, the third takes the second place.
        if (page) waiting_.emplace_back(page);
    }
}

Sheet::~Sheet() {
    if (ownIcon_) DestroyIcon(ownIcon_);
}

intptr_t Sheet::run() {
    const Use use(*this);
    if (is(PSH_USECALLBACK) && header_.callback) header_.callback(0, PSCB_PRECREATE, 0);
    const HWND sheet = CreateDialogParamA(nullptr, atomName(is(PSH_WIZARD) ? wizard_dialog : sheet_dialog),
                                          header_.owner, KZPSProc, static_cast<intptr_t>(nearAddress(this)));
    if (!sheet) return -1;
    if (!is(PSH_MODELESS)) opensUnasked(sheet);
    ShowWindow(sheet, SW_SHOW);
    focusPage();
    if (is(PSH_MODELESS)) return window_;
    const HWND owner = dialogs::topOf(header_.owner);
    // EnableWindow tells whether the window was disabled before. Only an owner that this sheet has
    // disabled is remembered, so one that was already disabled stays so at the end.
    if (owner && !EnableWindow(owner, 0)) disabledOwner_ = owner;
    serve();
    enableOwner();   // a page may have ended the window itself
    return result_;
}

void Sheet::serve() {
    // The owner may belong to another thread, which may be waiting for this one.
    const bool tellsOwner = header_.owner && GetWindowThreadId(header_.owner) == GetCurrentThreadId();
    MSG message;
    while (IsWindow(window_)) {
        // PeekMessageA only looks here and removes nothing. The owner's answer to WM_ENTERIDLE may
        // destroy the sheet, hence the second test: GetMessageA could otherwise wait with no sheet
        // left.
        if (!PeekMessageA(&message, 0, 0, 0, 0) && tellsOwner) SendMessageA(header_.owner, WM_ENTERIDLE, 0, window_);
        if (!IsWindow(window_)) return;
        if (!GetMessageA(&message, 0, 0, 0)) {   // the program is to quit, and nobody has confirmed anything
            result_ = 0;
            close();
            // GetMessageA has taken WM_QUIT from the queue, so it is posted again with its code
            // for the loop outside this one.
            PostQuitMessage(static_cast<int32_t>(message.word));
            return;
        }
        handOver(message, [&] { return handleKey(message); });
    }
}

bool Sheet::handleKey(const MSG& message) {
    if (message.window != window_ && !IsChild(window_, message.window)) return false;
    // The release of a key goes the way of its press: after Ctrl+Tab the focus may be on another
    // page, which would otherwise get a key-up without its key-down. The exchange clears the mark,
    // so one release is swallowed.
    if (message.message == WM_KEYUP && std::exchange(eatsKeyUp_, false)) return true;
    const bool isHandled = serveKey(message);
    if (message.message == WM_KEYDOWN) eatsKeyUp_ = isHandled;
    return isHandled;
}

bool Sheet::serveKey(const MSG& message) {
    if (message.message == WM_KEYDOWN) {
        const auto press = [&](int32_t button) {
            return PostMessageA(window_, WM_COMMAND, static_cast<uintptr_t>(button), 0) != 0;
        };
        switch (message.word) {
        case VK_ESCAPE: return press(cancel_button);
        case VK_F1: return press(help_button);
        case VK_TAB:
            // The steps of a wizard can't be left out.
            if (GetKeyState(VK_CONTROL) >= 0 || is(PSH_WIZARD)) break;
            goToNextTab(GetKeyState(VK_SHIFT) < 0);
            return true;
        default: break;
        }
    }
    return dialogs::serveKey(window_, message);
}

void Sheet::goToNextTab(bool backwards) {
    for (int32_t step = 1; step < count(); ++step) {
        // Adding the count keeps the backward sum from going below 0. With 4 pages and page 1
        // current, the steps give 2, 3, 0 forwards and 0, 3, 2 backwards. If no other page can be
        // shown, nothing happens.
        const int32_t next = (current_ + (backwards ? count() - step : step)) % count();
        if (!(page(next).flags & (hidden_page | disabled_page))) {
            goTo(next);
            return;
        }
    }
}

intptr_t Sheet::handle(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    const Use use(*this);
    auto* const notification = reinterpret_cast<const NMHDR*>(value);
    // What a dialog's procedure returns tells just that the message was handled; the sender gets
    // what is in DWL_MSGRESULT.
    const auto answerWith = [&](intptr_t result) {
        SetWindowLongA(window, DWL_MSGRESULT, result);
        return 1;
    };
    switch (message) {
    case WM_INITDIALOG:
        window_ = window;
        begin();
        // 0 keeps the dialog from setting the focus itself; `run` calls `focusPage` once the sheet
        // is shown.
        return 0;
    case WM_COMMAND: {
        const int32_t button = lowHalf(static_cast<intptr_t>(word));
        if (button == apply_button) return answerWith(apply(false));
        press(button);
        return 1;
    }
    case WM_CLOSE: press(cancel_button); return 1;
    case WM_NOTIFY:
        if (word != tab_control) return 0;
        if (notification->code == TCN_SELCHANGING) return answerWith(!mayLeaveCurrent());
        if (notification->code == TCN_SELCHANGE)
            goTo(static_cast<int32_t>(SendMessageA(notification->window, TCM_GETCURSEL, 0, 0)), true);
        return 1;
    case WM_CTLCOLORBTN:
    case WM_CTLCOLORDLG:
        SetBkColor(static_cast<HDC>(word), GetSysColor(COLOR_BTNFACE));
        // The brush is returned directly: for the WM_CTLCOLOR messages DWL_MSGRESULT isn't used.
        return GetSysColorBrush(COLOR_BTNFACE);
    case WM_DESTROY: end(); return 0;
    case WM_NCDESTROY:
        RemovePropA(window, sheet_property);
        window_ = 0;
        return 0;
    case SHTM_PAGEINDEX: {   // who calls the procedure itself gets it too
        const intptr_t index = answer(message, word, value);
        answerWith(index);
        return index;
    }
    default:
        if ((message >= PSM_SETCURSEL && message <= PSM_GETCURRENTPAGEHWND) ||
            (message >= SHTM_ENABLEPAGE && message <= SHTM_SHOWPAGE))
            return answerWith(answer(message, word, value));
        return 0;
    }
}

}   // namespace property_sheets

using property_sheets::Sheet;

intptr_t KZPropertySheet(const PROPSHEETHEADERA* header) {
    if (!header || header->size != sizeof *header) return -1;
    return withinMemory(intptr_t{-1}, [&] { return (new Sheet(*header))->run(); });
}

intptr_t KZPSProc(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    // Must come before the lookup, so that WM_INITDIALOG already reaches the Sheet. Messages
    // before it find no property and get 0.
    if (message == WM_INITDIALOG) SetPropA(window, property_sheets::sheet_property, static_cast<uint32_t>(value));
    auto* const sheet = nearPointer<Sheet>(GetPropA(window, property_sheets::sheet_property));
    if (!sheet) return 0;
    return withinMemory(intptr_t{0}, [&] { return sheet->handle(window, message, word, value); });
}
