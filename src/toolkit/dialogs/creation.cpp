// Making dialogs, and the loop of modal ones.
//
// Any message may end or destroy the dialog, so each step looks again whether it is there. A modal one disables the others
// before anything is seen of it, and enables them before it vanishes: else another program would get the focus.

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "platform/clock.h"
#include "platform/near.h"
#include "platform/thread.h"
#include "platform/within_memory.h"
#include "toolkit/controls.h"
#include "toolkit/dialogs/dialog_window.h"
#include "toolkit/dialogs/template.h"
#include "toolkit/drawing.h"
#include "toolkit/font.h"
#include "toolkit/held_keys.h"
#include "toolkit/input.h"
#include "toolkit/message.h"
#include "toolkit/screen.h"
#include "toolkit/typed_text.h"
#include "toolkit/user.h"
#include "toolkit/windows/activation.h"
#include "toolkit/windows/placing.h"
#include "toolkit/windows/thread_state.h"
#include "toolkit/windows/window_record.h"

using namespace platform;
using namespace platform::dialogs;

namespace {

struct Caller {
    HMODULE instance;
    HWND owner;
    DLGPROC procedure;
    intptr_t value;
};

HFONT fontOf(const Template& made) {
    constexpr int32_t points_per_inch = 72;
    if (!made.points) return 0;
    return CreateFontA(-MulDiv(made.points, screen_pixels_per_inch, points_per_inch), 0, 0, 0, FW_NORMAL, 0, 0, 0,
                       DEFAULT_CHARSET, 0, 0, 0, DEFAULT_PITCH | FF_DONTCARE, made.face.c_str());
}

// Counts from the owner's client area; a dialog stays on the screen.
RECT placeOf(const Item& dialog, uint32_t extendedStyle, const Units& units, HWND owner) {
    RECT place = units.toPixels({dialog.x, dialog.y, dialog.x + dialog.width, dialog.y + dialog.height});
    const POINT corner{place.left, place.top};
    AdjustWindowRectEx(&place, dialog.style, 0, extendedStyle);
    place = place.movedBy(corner.x - place.left, corner.y - place.top);
    if (windows::isChildStyle(dialog.style)) return place;
    const RECT work = workArea();
    if (dialog.style & DS_CENTER) {
        place = place.movedBy(work.left + (work.width() - place.width()) / 2 - place.left,
                              work.top + (work.height() - place.height()) / 2 - place.top);
    } else if (!(dialog.style & DS_ABSALIGN) && owner) {
        place = mapped(place, owner, 0);
    }
    const auto within = [](int32_t at, int32_t size, int32_t from, int32_t to) {
        return std::max(std::min(at, to - size), from);
    };
    return place.movedBy(within(place.left, place.width(), work.left, work.right) - place.left,
                         within(place.top, place.height(), work.top, work.bottom) - place.top);
}

HWND makeControl(HWND dialog, const Item& control, const Units& units, HFONT font, HMODULE instance) {
    const std::byte* const data = control.creationData.empty() ? nullptr : control.creationData.data();
    const RECT place = units.toPixels({control.x, control.y, control.x + control.width, control.y + control.height});
    const HWND made =
        CreateWindowExA(control.extendedStyle | WS_EX_NOPARENTNOTIFY, control.windowClass.text.c_str(),
                        control.title.text.c_str(), control.style | WS_CHILD, place.left, place.top, place.width(),
                        place.height(), dialog, control.id, instance, const_cast<std::byte*>(data));
    if (made && font) SendMessageA(made, WM_SETFONT, font, 0);
    return made;
}

HWND makeWindow(const Template& made, const Caller& caller, HFONT font, const Units& units) {
    const Item& dialog = made.dialog;
    uint32_t extendedStyle = dialog.extendedStyle;
    if (dialog.style & DS_MODALFRAME) extendedStyle |= WS_EX_DLGMODALFRAME;
    if (dialog.style & DS_CONTROL) extendedStyle |= WS_EX_CONTROLPARENT;
    const RECT place = placeOf(dialog, extendedStyle, units, caller.owner);
    const std::string& ownClass = dialog.windowClass.text;
    const HWND window = CreateWindowExA(extendedStyle, ownClass.empty() ? class_name : ownClass.c_str(),
                                        dialog.title.text.c_str(), dialog.style & ~WS_VISIBLE, place.left, place.top,
                                        place.width(), place.height(), caller.owner, 0, caller.instance, nullptr);
    if (!window) return 0;
    setWord(window, font_word, font);
    setWord(window, own_font_word, font);
    return window;
}

void start(HWND dialog, intptr_t value) {
    const HWND first = GetNextDlgTabItem(dialog, 0, 0);
    if (SendMessageA(dialog, WM_INITDIALOG, first, value) && IsWindow(dialog) && !GetWindowLongA(dialog, ended_word)) {
        // The procedure may have changed which controls can have it. A page within a dialog takes it from nobody.
        const HWND focus = GetNextDlgTabItem(dialog, 0, 0);
        if (!focus || windows::isChildStyle(styleOf(dialog))) return;
        windows::rememberFocus(focus);
        selectText(focus);
    }
}

// The dialog, hidden, with all that its template says; 0 when something of it can't be made.
HWND build(const Template& made, const Caller& caller) {
    const HFONT font = fontOf(made);
    const Units units = unitsOf(font);
    const HWND dialog = makeWindow(made, caller, font, units);
    if (!dialog) {
        if (font) DeleteObject(font);
        return 0;
    }
    SetWindowLongA(dialog, DWL_DLGPROC, reinterpret_cast<intptr_t>(caller.procedure));
    SendMessageA(dialog, WM_SETFONT, font, 0);
    for (const Item& control : made.controls) {
        const HWND window = IsWindow(dialog) ? makeControl(dialog, control, units, font, caller.instance) : 0;
        if (!window) {
            DestroyWindow(dialog);
            return 0;
        }
        if (codeOf(window) & DLGC_DEFPUSHBUTTON) {
            setWord(dialog, default_word, control.id);
            setWord(dialog, shown_word, window);
        }
    }
    return dialog;
}

HWND create(const Template& made, const Caller& caller) {
    const HWND dialog = build(made, caller);
    if (!dialog) return 0;
    start(dialog, caller.value);
    return IsWindow(dialog) ? dialog : 0;
}

// ---- modal ones ----------------------------------------------------------------------------------------------------------

// The owner of a dialog and the thread's other windows: disabled until it ends. Who worked on in one of them would lose the dialog
// behind it, and the keys of menus do nothing meanwhile, nor can scripts ask. Windows that open later can be used.
class WaitingWindows {
public:
    explicit WaitingWindows(HWND owner) : outer_(std::exchange(innermost_, this)) {
        if (owner) waiting_.push_back({owner, IsWindowEnabled(owner) != 0});
        for (const HWND each : windows::childrenOf(0))
            if (each != owner && GetWindowThreadId(each) == GetCurrentThreadId() && IsWindowVisible(each))
                waiting_.push_back({each, IsWindowEnabled(each) != 0});
        for (const Waiting& each : waiting_)
            if (each.isEnabledLater) EnableWindow(each.window, 0);
    }
    ~WaitingWindows() {
        enable();
        innermost_ = outer_;
    }
    WaitingWindows& operator=(WaitingWindows&&) = delete;
    void enable() {
        for (const Waiting& each : std::exchange(waiting_, {}))
            if (each.isEnabledLater && IsWindow(each.window)) EnableWindow(each.window, 1);
    }
    // False for a window that waits for no dialog. Of several the outermost one tells: it ends last.
    static bool enableLater(HWND window, bool enable) {
        Waiting* found = nullptr;
        for (WaitingWindows* dialog = innermost_; dialog; dialog = dialog->outer_)
            if (const auto own = std::ranges::find(dialog->waiting_, window, &Waiting::window);
                own != dialog->waiting_.end())
                found = &*own;
        if (found) found->isEnabledLater = enable;
        return found;
    }
    void waitFor(HWND dialog) { dialog_ = dialog; }
    static HWND dialogAround(HWND window) {   // 0: it lies in none
        for (const WaitingWindows* each = innermost_; each; each = each->outer_)
            if (each->dialog_ && (each->dialog_ == window || IsChild(each->dialog_, window))) return each->dialog_;
        return 0;
    }

private:
    struct Waiting {
        HWND window;
        bool isEnabledLater;
    };
    std::vector<Waiting> waiting_;
    HWND dialog_ = 0;
    WaitingWindows* const outer_;
    static inline thread_local WaitingWindows* innermost_ = nullptr;
};

bool (*menu_keys)(MSG& message) = nullptr;

thread_local HWND served_dialog = 0;       // by the innermost loop
thread_local bool only_messages = false;   // are served by it, though it is none of a dialog

bool isOpen(HWND dialog) {
    return IsWindow(dialog) && !GetWindowLongA(dialog, ended_word);
}

void enableOthers(HWND dialog) {
    const auto waiting = nearPointer<WaitingWindows>(static_cast<uint32_t>(GetWindowLongA(dialog, waiting_word)));
    setWord(dialog, waiting_word, 0);
    if (waiting) waiting->enable();
}

bool serve(HWND dialog, HWND owner) {   // false when the program is to quit
    const bool tellsOwner =
        owner && GetWindowThreadId(owner) == GetCurrentThreadId();   // another thread may be waiting
    MSG message;
    while (isOpen(dialog)) {
        if (!PeekMessageA(&message, 0, 0, 0, 0) && tellsOwner) SendMessageA(owner, WM_ENTERIDLE, 0, dialog);
        if (!isOpen(dialog)) break;
        if (!GetMessageA(&message, 0, 0, 0)) {
            enableOthers(dialog);
            PostQuitMessage(static_cast<int32_t>(message.word));   // for the loop that the dialog interrupted
            return false;
        }
        handOver(message);
    }
    return true;
}

}   // namespace

HWND platform::dialogs::topOf(HWND window) {
    while (window && windows::isChildStyle(styleOf(window))) window = GetParent(window);
    return IsWindow(window) ? window : 0;
}

intptr_t platform::dialogs::runModal(HWND owner, const std::function<HWND()>& make, intptr_t value) {
    const auto others = std::make_unique<WaitingWindows>(owner);   // where a window's word reaches
    const HWND dialog = make();
    if (!dialog) return -1;
    others->waitFor(dialog);
    setWord(dialog, waiting_word, reinterpret_cast<intptr_t>(others.get()));
    start(dialog, value);
    if (isOpen(dialog)) {
        setWord(dialog, noticed_word, GetTickCount() + time_to_notice);
        if (!isUnprompted()) windows::thread_state.typed.end();   // what he answers is no part of it
        opensUnasked(dialog);
        ShowWindow(dialog, SW_SHOW);
    }
    const HWND outer = std::exchange(served_dialog, dialog);
    const bool ended = serve(dialog, owner);
    served_dialog = outer;
    noteAnswered();
    const intptr_t result = ended ? GetWindowLongA(dialog, result_word) : 0;
    if (IsWindow(dialog)) DestroyWindow(dialog);
    return result;
}

void platform::handOver(MSG& message, const std::function<bool()>& takesKey) {
    const HWND dialog = WaitingWindows::dialogAround(message.window);
    const uint32_t noticed = dialog ? static_cast<uint32_t>(GetWindowLongA(dialog, noticed_word)) : 0;
    if (loseText(message, noticed && isInputBefore(message.time, noticed))) {
        if (dialog && !isKeyHeld() && !windows::thread_state.typed.letter) forgetChoice(dialog);
        return;
    }
    if (takesKey && takesKey()) return;
    if (dialog && isOpen(dialog) && IsDialogMessageA(dialog, &message)) return;
    if (menu_keys && menu_keys(message)) return;
    TranslateMessage(&message);
    DispatchMessageA(&message);
}

void platform::handMenuKeysTo(bool (*takesMenuKey)(MSG& message)) {
    menu_keys = takesMenuKey;
}

void platform::enableBesideDialogs(HWND window, bool enable) {
    if (!WaitingWindows::enableLater(window, enable)) EnableWindow(window, enable);
}

bool platform::servesOnlyMessages() {
    return only_messages || (served_dialog && isOpen(served_dialog));
}

platform::OtherLoop::OtherLoop(bool servesOnlyMessages)
    : outer_(std::exchange(served_dialog, 0)), wasOnlyForMessages_(std::exchange(only_messages, servesOnlyMessages)) {}

platform::OtherLoop::~OtherLoop() {
    served_dialog = outer_;
    only_messages = wasOnlyForMessages_;
}

intptr_t platform::dialogBox(HMODULE instance, DialogTemplate bytes, HWND owner, DLGPROC procedure, intptr_t value) {
    return withinMemory(intptr_t{-1}, [&]() -> intptr_t {
        const std::optional<Template> read = readTemplate(bytes);
        if (!read) return -1;
        const Caller caller{instance, topOf(owner), procedure, value};
        return runModal(
            caller.owner, [&] { return build(*read, caller); }, value);
    });
}

HWND platform::createDialog(HMODULE instance, DialogTemplate bytes, HWND owner, DLGPROC procedure, intptr_t value) {
    return withinMemory(0u, [&] {
        const std::optional<Template> read = readTemplate(bytes);
        if (!read) return 0u;
        const bool isChild = windows::isChildStyle(read->dialog.style);
        const HWND dialog = create(*read, {instance, isChild ? owner : topOf(owner), procedure, value});
        if (dialog && read->dialog.style & WS_VISIBLE && isOpen(dialog)) ShowWindow(dialog, SW_SHOW);
        return IsWindow(dialog) ? dialog : 0u;
    });
}

HWND platform::createPage(HMODULE instance, DialogTemplate bytes, HWND dialog, DLGPROC procedure, intptr_t value) {
    return withinMemory(0u, [&] {
        std::optional<Template> read = readTemplate(bytes);
        if (!read) return 0u;
        Item& page = read->dialog;
        constexpr uint32_t kept = WS_CLIPSIBLINGS | WS_CLIPCHILDREN | (0xFFFF & ~DS_MODALFRAME);
        page.style = (page.style & kept) | WS_CHILD | DS_3DLOOK | DS_CONTROL;
        page.extendedStyle &= ~(WS_EX_WINDOWEDGE | WS_EX_DLGMODALFRAME);
        return create(*read, {instance, dialog, procedure, value});
    });
}

intptr_t DialogBoxParamA(HMODULE instance, const char* name, HWND owner, DLGPROC procedure, intptr_t value) {
    return dialogBox(instance, dialogResource(name), owner, procedure, value);
}

HWND CreateDialogParamA(HMODULE instance, const char* name, HWND owner, DLGPROC procedure, intptr_t value) {
    return createDialog(instance, dialogResource(name), owner, procedure, value);
}

int32_t EndDialog(HWND dialog, intptr_t result) {
    if (!IsWindow(dialog)) return 0;
    setWord(dialog, result_word, result);
    setWord(dialog, ended_word, 1);
    enableOthers(dialog);
    ShowWindow(dialog, SW_HIDE);
    PostMessageA(dialog, WM_NULL, 0, 0);   // the loop may be waiting, when another thread's message ends the dialog
    return 1;
}
