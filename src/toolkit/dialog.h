// Dialogs: windows made from a template, with a procedure that only answers what concerns it.
//
// A dialog's procedure gets every message first, from WM_SETFONT on, and answers 1 for what it has handled; the message's
// own result then stands in the word DWL_MSGRESULT. Colours, WM_INITDIALOG and questions of lists answer directly. What it
// leaves goes to `DefDlgProcA`: closing, the focus, the default button.
//
// Templates come from the resources, by number (`atomName` in place of a name), or from memory. The build makes them of the
// texts in `*.dialogs` (cmake/dialogs.py tells how these are written). Places are in dialog units: a quarter of the average
// letter's width and an eighth of its height in the dialog's font, so that texts fit whatever the font.
//
// Keys: Tab goes through controls with WS_TABSTOP, arrows through a group, which begins with WS_GROUP. Enter presses the
// button with the focus, else the default one; Escape means IDCANCEL; a letter underlined in a label leads to the control.
// A control that wants a key says so by WM_GETDLGCODE, which has the key as word and its MSG as value. So it gets it before menus, too.

#pragma once

#include <functional>
#include <span>

#include "toolkit/message.h"

#pragma GCC visibility push(default)   // modules beside the library call these, too

inline constexpr uint32_t DS_ABSALIGN = 0x1, DS_3DLOOK = 0x4, DS_SETFONT = 0x40, DS_MODALFRAME = 0x80,
                          DS_CONTROL = 0x400, DS_CENTER = 0x800;

// A dialog's own words for `GetWindowLongA`. Its procedure has its whole address, like a window's.
inline constexpr int32_t DWL_MSGRESULT = 0, DWL_USER = 8, DWL_DLGPROC = -64;

inline constexpr uint32_t DM_GETDEFID = WM_USER, DM_SETDEFID = WM_USER + 1;   // the default button's id
inline constexpr intptr_t DC_HASDEFID = 0x534B;                               // the high half of DM_GETDEFID's answer

using DLGPROC = WNDPROC;

// Modal: the owner is disabled until the dialog ends. Returns what `EndDialog` was given; -1 when there is no such template
// or it can't be made, 0 when the program is to quit. `value` comes with WM_INITDIALOG, whose procedure answers 0 when it
// has given the focus to a control itself. The dialog may end there already.
intptr_t DialogBoxParamA(HMODULE instance, const char* name, HWND owner, DLGPROC procedure, intptr_t value);
int32_t EndDialog(HWND dialog, intptr_t result);

// Modeless: it lasts until `DestroyWindow`, and the caller's loop gives its messages to `IsDialogMessageA`.
HWND CreateDialogParamA(HMODULE instance, const char* name, HWND owner, DLGPROC procedure, intptr_t value);
int32_t IsDialogMessageA(HWND dialog, MSG* message);   // 1: it was the dialog's, and has been handled

intptr_t DefDlgProcA(HWND dialog, uint32_t message, uintptr_t word, intptr_t value);

// ---- its controls --------------------------------------------------------------------------------------------------------

HWND GetNextDlgTabItem(HWND dialog, HWND control, int32_t previous);   // 0 as control: the first one
HWND GetNextDlgGroupItem(HWND dialog, HWND control, int32_t previous);
int32_t MapDialogRect(HWND dialog, RECT* rectangle);   // from dialog units to pixels
intptr_t SendDlgItemMessageA(HWND dialog, int32_t id, uint32_t message, uintptr_t word, intptr_t value);
int32_t SetDlgItemTextA(HWND dialog, int32_t id, const char* text);
int32_t GetDlgItemTextA(HWND dialog, int32_t id, char* text, int32_t size);
int32_t CheckDlgButton(HWND dialog, int32_t id, uint32_t check);
uint32_t IsDlgButtonChecked(HWND dialog, int32_t id);

namespace platform {

using DialogTemplate = std::span<const std::byte>;   // empty: the error is set, and there is no dialog

// One that lies in memory. With a known size nothing beyond it is read, and one that is cut off gives an error.
DialogTemplate dialogResource(const char* name);
DialogTemplate dialogInMemory(const void* bytes);   // of a caller who doesn't tell its size
intptr_t dialogBox(HMODULE instance, DialogTemplate bytes, HWND owner, DLGPROC procedure, intptr_t value);
HWND createDialog(HMODULE instance, DialogTemplate bytes, HWND owner, DLGPROC procedure, intptr_t value);
// As a part of another dialog, whatever its own style says: a child without a frame, hidden, in the order of the Tab key.
HWND createPage(HMODULE instance, DialogTemplate bytes, HWND dialog, DLGPROC procedure, intptr_t value);

// What each loop does with a message that it has taken, whatever it waits for: keys lead through a modal dialog or choose in menus, and all
// else goes to its window. `takesKey` is asked first, but not for what was typed without looking (typed_text.h).
void handOver(MSG& message, const std::function<bool()>& takesKey = {});
void handMenuKeysTo(bool (*takesMenuKey)(MSG& message));   // once, by whoever has menus

// Like `EnableWindow`, for scripts that run while a modal dialog is open: a window that waits for it is enabled or not when it has ended.
void enableBesideDialogs(HWND window, bool enable);

// Whether this thread's innermost loop dispatches messages and serves nothing else, as that of a modal dialog does.
bool servesOnlyMessages();

class OtherLoop {   // while it lives, the innermost one is none of a dialog
public:
    explicit OtherLoop(bool servesOnlyMessages = false);
    ~OtherLoop();
    OtherLoop& operator=(OtherLoop&&) = delete;

private:
    const HWND outer_;
    const bool wasOnlyForMessages_;
};

}   // namespace platform

#pragma GCC visibility pop
