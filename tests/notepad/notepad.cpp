/*
 * Opens a window with a menu and one edit control that fills it, and runs its messages until it is
 * closed. Menu entries and keys both arrive as WM_COMMAND and end in the same function, which
 * mostly passes them on to the edit control. The control holds all the state there is: the text,
 * its undo step and the mark of a change, from which the title and the question before losing text
 * are derived. The control is found by its id each time, so nothing is kept in variables.
 */
#include "notepad.h"

#include <cstring>
#include <string>

#include "toolkit/controls.h"
#include "toolkit/drawing.h"
#include "toolkit/font.h"
#include "toolkit/input.h"
#include "toolkit/menu.h"
#include "toolkit/user.h"
#include "toolkit/window.h"

namespace notepad {

namespace {

constexpr uint32_t edit_id = 1;

// What follows the tab is only shown beside the entry. The keys themselves come from makeKeys, or,
// for those not in its table, from the edit control that has the focus.
HMENU makeMenu() {
    const HMENU file = CreatePopupMenu(), edit = CreatePopupMenu(), help = CreatePopupMenu(), bar = CreateMenu();
    AppendMenuA(file, MF_STRING, command_new, "&New\tCtrl+N");
    AppendMenuA(file, MF_SEPARATOR, 0, nullptr);
    AppendMenuA(file, MF_STRING, command_quit, "&Quit\tCtrl+Q");
    AppendMenuA(edit, MF_STRING, command_undo, "&Undo\tCtrl+Z");
    AppendMenuA(edit, MF_SEPARATOR, 0, nullptr);
    AppendMenuA(edit, MF_STRING, command_cut, "Cu&t\tCtrl+X");
    AppendMenuA(edit, MF_STRING, command_copy, "&Copy\tCtrl+C");
    AppendMenuA(edit, MF_STRING, command_paste, "&Paste\tCtrl+V");
    AppendMenuA(edit, MF_STRING, command_select_all, "Select &all\tCtrl+A");
    AppendMenuA(help, MF_STRING, command_about, "&About Notepad");
    AppendMenuA(bar, MF_POPUP, file, "&File");
    AppendMenuA(bar, MF_POPUP, edit, "&Edit");
    AppendMenuA(bar, MF_POPUP, help, "&Help");
    return bar;
}

// A key here sends the same command as its menu entry, so both take one path through act.
HACCEL makeKeys() {
    constexpr ACCEL keys[] = {{FVIRTKEY | FCONTROL, 'N', command_new},
                              {FVIRTKEY | FCONTROL, 'Q', command_quit},
                              {FVIRTKEY | FCONTROL, 'A', command_select_all}};
    return CreateAcceleratorTableA(keys, std::size(keys));
}

void showTitle(HWND window) {
    const bool changed = SendMessageA(editOf(window), EM_GETMODIFY, 0, 0);
    SetWindowTextA(window, changed ? "Untitled* - Notepad" : "Untitled - Notepad");
}

// True when nothing would be lost, or the person does not mind.
bool mayLoseText(HWND window) {
    // The box appears only if there are changes, since the first half decides the rest.
    return !SendMessageA(editOf(window), EM_GETMODIFY, 0, 0) ||
           MessageBoxA(window, "The text was changed. Do you want to lose the changes?", "Notepad",
                       MB_YESNO | MB_ICONEXCLAMATION) == IDYES;
}

void act(HWND window, uint16_t command) {
    const HWND edit = editOf(window);
    switch (command) {
    case command_new:
        // Setting the text clears the mark of a change, but a control of several lines doesn't
        // report EN_CHANGE for it. The title is therefore renewed by hand.
        if (mayLoseText(window)) SetWindowTextA(edit, "");
        showTitle(window);
        break;
    // Goes through WM_CLOSE, so that quitting asks the same question as closing the window does.
    case command_quit: SendMessageA(window, WM_CLOSE, 0, 0); break;
    case command_undo: SendMessageA(edit, EM_UNDO, 0, 0); break;
    case command_cut: SendMessageA(edit, WM_CUT, 0, 0); break;
    case command_copy: SendMessageA(edit, WM_COPY, 0, 0); break;
    case command_paste: SendMessageA(edit, WM_PASTE, 0, 0); break;
    case command_select_all: SendMessageA(edit, EM_SETSEL, 0, -1); break;
    case command_about:
        MessageBoxA(window, "A small notepad.\nIt shows what windows can do.", "About Notepad",
                    MB_OK | MB_ICONASTERISK);
        break;
    default: break;
    }
}

intptr_t procedure(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    switch (message) {
    case WM_CREATE: {
        // Without ES_AUTOHSCROLL long lines are wrapped at the edge.
        constexpr uint32_t style = WS_CHILD | WS_VISIBLE | WS_VSCROLL | ES_MULTILINE | ES_AUTOVSCROLL | ES_WANTRETURN;
        // It has no size yet; the WM_SIZE that follows the creation of the window gives it one.
        const HWND edit =
            CreateWindowExA(WS_EX_CLIENTEDGE, "edit", "", style, 0, 0, 0, 0, window, edit_id, nullptr, nullptr);
        SendMessageA(edit, WM_SETFONT, platform::messageFont(), 0);
        SendMessageA(edit, EM_SETMARGINS, EC_LEFTMARGIN | EC_RIGHTMARGIN,
                     static_cast<intptr_t>(platform::halves(6, 6)));
        return 0;
    }
    case WM_SIZE: MoveWindow(editOf(window), 0, 0, platform::lowHalf(value), platform::highHalf(value), 1); return 0;
    // The frame itself takes no text, so it hands the focus on to the control.
    case WM_SETFOCUS: SetFocus(editOf(window)); return 0;
    case WM_COMMAND: {
        const uint16_t notification = platform::highHalf(static_cast<intptr_t>(word));
        // Menus and keys send no window handle, so value is 0. Notifications from the control
        // carry its handle, and their kind is in the high half of word.
        if (!value)
            act(window, platform::lowHalf(static_cast<intptr_t>(word)));
        else if (notification == EN_CHANGE)
            showTitle(window);
        return 0;
    }
    case WM_INITMENUPOPUP: {
        // Asked each time a menu opens, because whether there is something to undo changes while
        // typing.
        const uint32_t state = SendMessageA(editOf(window), EM_CANUNDO, 0, 0) ? MF_ENABLED : MF_GRAYED;
        EnableMenuItem(GetMenu(window), command_undo, MF_BYCOMMAND | state);
        return 0;
    }
    case WM_CLOSE:
        // If the person refuses, nothing is destroyed and the window stays. The default handling
        // would close it without asking.
        if (mayLoseText(window)) DestroyWindow(window);
        return 0;
    // Makes GetMessageA return 0, which ends the loop in run.
    case WM_DESTROY: PostQuitMessage(0); return 0;
    default: return DefWindowProcA(window, message, word, value);
    }
}

}   // namespace

HWND open() {
    // The class is registered at the first call only, and the outcome is remembered: after a
    // failure later calls return 0 too.
    static const bool registered = [] {
        // The background is a colour number plus 1, because 0 would mean that there is none.
        const WNDCLASSA notepad{.name = "Notepad",
                                .procedure = procedure,
                                .cursor = platform::systemCursor(IDC_ARROW),
                                .background = COLOR_WINDOW + 1,
                                .icon = platform::systemIcon(IDI_APPLICATION)};
        return RegisterClassA(&notepad) != 0;
    }();
    if (!registered) return 0;
    return CreateWindowExA(0, "Notepad", "Untitled - Notepad", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 100, 80, 480, 320, 0,
                           makeMenu(), nullptr, nullptr);
}

HWND editOf(HWND window) {
    return GetDlgItem(window, edit_id);
}

int32_t run() {
    const HWND window = open();
    const HACCEL keys = makeKeys();
    MSG message;
    while (GetMessageA(&message, 0, 0, 0)) {
        // A key that became a command must not be dispatched as well, or its letter would also
        // reach the edit control.
        if (TranslateAcceleratorA(window, keys, &message)) continue;
        TranslateMessage(&message);
        DispatchMessageA(&message);
    }
    DestroyAcceleratorTable(keys);
    // The message is WM_QUIT by now, and its word is the code given to PostQuitMessage.
    return static_cast<int32_t>(message.word);
}

}   // namespace notepad
