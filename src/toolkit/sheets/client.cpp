// The "mdiclient": making, activating and ending sheets.
//
// The active sheet is the one in front. Each change of it is told to both, and procedures may change it again meanwhile:
// then the inner change holds.
//
// A frame may have controls beside its sheets. Who chooses a sheet, also the active one, types there; what comes unasked leaves the keys
// where they are:
//
//     what happens                                                    who has the keys
//     a press in a sheet, Ctrl+F6, the window menu                    that sheet
//     a script opens or shows another sheet                           that sheet, until it closes when a timer did so
//     the active sheet closes while somebody types beside it          the control beside it
//     the last sheet closes                                           the frame, for its own controls
//     the frame becomes active, or works again                        who had them (windows/activation.cpp)

#include "toolkit/sheets/client.h"
#include "toolkit/leaving.h"

#include <algorithm>

#include "platform/within_memory.h"
#include "toolkit/drawing.h"
#include "toolkit/input.h"
#include "toolkit/look.h"
#include "toolkit/menu.h"
#include "toolkit/windows/activation.h"
#include "toolkit/windows/classes.h"
#include "toolkit/windows/placing.h"

using namespace platform;
using namespace platform::sheets;

namespace {

constexpr int32_t id_of_ended = -1;   // of a sheet that is being destroyed

HWND create(HWND client, const MDICREATESTRUCTA& wish) {
    mayLeaveFor(0);   // its scripts look at what was typed; one that was refused takes the focus back later
    constexpr uint32_t always = WS_CHILD | WS_CLIPSIBLINGS, usual = WS_OVERLAPPEDWINDOW | WS_CLIPCHILDREN,
                       chosen = WS_MINIMIZE | WS_MAXIMIZE | WS_VISIBLE | WS_HSCROLL | WS_VSCROLL | WS_DISABLED;
    const bool isFree = styleOf(client) & MDIS_ALLCHILDSTYLES;
    uint32_t style = always | (isFree ? wish.style & ~WS_POPUP : usual | WS_VISIBLE | (wish.style & chosen));
    const HWND before = wordOf(client, active_word);
    if (before && IsZoomed(before) && style & WS_MAXIMIZEBOX && style & WS_VISIBLE && !(style & WS_MINIMIZE))
        style |= WS_MAXIMIZE;
    const RECT free = nextPlace(client);   // for what the caller leaves open
    const bool isAnywhere = wish.x == CW_USEDEFAULT, hasAnySize = wish.width == CW_USEDEFAULT;
    const POINT corner{isAnywhere ? free.left : wish.x, isAnywhere ? free.top : wish.y};
    const SIZE size{hasAnySize ? free.width() : wish.width, hasAnySize ? free.height() : wish.height};
    const auto id = static_cast<uint32_t>(wordOf(client, first_id_word) + sheetsOf(client).size());
    const HWND sheet =
        CreateWindowExA(WS_EX_MDICHILD, wish.className, wish.title, style & ~WS_VISIBLE, corner.x, corner.y, size.cx,
                        size.cy, client, id, wish.owner, const_cast<MDICREATESTRUCTA*>(&wish));
    if (!sheet) return 0;
    if (style & WS_VISIBLE) {
        ShowWindow(sheet, style & WS_MINIMIZE ? SW_SHOWMINNOACTIVE : style & WS_MAXIMIZE ? SW_SHOWMAXIMIZED : SW_SHOW);
        if (IsWindow(sheet) && (!(style & WS_MINIMIZE) || !before)) activate(client, sheet);
    }
    listSheets(client);
    showBars(client);
    return IsWindow(sheet) ? sheet : 0;
}

// Towards the back, or from there towards the front; 0 when there is no other one.
HWND nextSheet(HWND sheet, bool previous) {
    const auto step = [=](HWND from) { return GetWindow(from, previous ? GW_HWNDPREV : GW_HWNDNEXT); };
    const HWND end = GetWindow(sheet, previous ? GW_HWNDLAST : GW_HWNDFIRST);
    for (HWND each = step(sheet) ? step(sheet) : end; each != sheet; each = step(each) ? step(each) : end)
        if (canBeActive(each)) return each;
    return 0;
}

void tellActive(HWND sheet, HWND before, HWND now) {
    if (!IsWindow(sheet)) return;
    SendMessageA(sheet, WM_NCACTIVATE, sheet == now, 0);   // also when the frame itself isn't active yet
    SendMessageA(sheet, WM_MDIACTIVATE, before, static_cast<intptr_t>(now));
}

void giveFocus(HWND client) {   // if the frame, or something within it, has it
    const HWND frame = GetParent(client), focus = GetFocus(), sheet = wordOf(client, active_word);
    if (focus == client) {
        SendMessageA(client, WM_SETFOCUS, 0, 0);
    } else if (GetActiveWindow() == frame || (focus && IsChild(frame, focus))) {
        windows::noteInterrupted(sheet, focus);
        SetFocus(sheet && !IsIconic(sheet) ? sheet : client);
    }
    if (const HWND left = sheetBehind(GetFocus())) windows::giveUpFocus(left);   // the frame waits, or a field refuses
}

bool isBeside(HWND client, HWND control) {
    return IsChild(GetParent(client), control) && !windows::isInside(control, client);
}

// Somebody chooses this sheet. Within the one that has the keys nothing is left: a press may be in the very field, or on a scroll bar.
void goTo(HWND client, HWND sheet, bool (*mayGo)(HWND) = mayLeaveFor) {
    const bool isActive = wordOf(client, active_word) == sheet;
    if ((isActive && windows::isInside(GetFocus(), sheet)) || !mayGo(sheet)) return;
    if (wordOf(client, active_word) != sheet)
        activate(client, sheet);
    else if (isBeside(client, GetFocus()))
        giveFocus(client);
}

void pressed(HWND client, POINT point) {
    const HWND sheet = ChildWindowFromPoint(client, point);
    if (sheet && sheet != client) goTo(client, sheet, windows::letsGo);
}

intptr_t begin(HWND client, const CREATESTRUCTA& created) {
    if (const auto* wish = static_cast<const CLIENTCREATESTRUCT*>(created.creationData)) {
        setWord(client, window_menu_word, wish->windowMenu);
        setWord(client, first_id_word, static_cast<int32_t>(wish->firstChild));
    }
    const uint32_t bars = created.style & (WS_HSCROLL | WS_VSCROLL);
    setWord(client, bars_word, static_cast<int32_t>(bars));
    setEdgeLook(client, EdgeLook::around_windows);
    showBars(client);
    return 0;
}

HWND handleOf(uintptr_t word) {
    return static_cast<HWND>(word);
}

intptr_t handle(HWND client, uint32_t message, uintptr_t word, intptr_t value) {
    switch (message) {
    case WM_CREATE: return begin(client, *reinterpret_cast<const CREATESTRUCTA*>(value));
    case WM_DESTROY: setWord(client, active_word, 0); return 0;
    case WM_NCDESTROY:
        if (const HBITMAP picture = wordOf(client, entry_picture_word)) DeleteObject(picture);
        return DefWindowProcA(client, message, word, value);
    case WM_SIZE: fitToClient(client); return 0;
    case WM_SETFOCUS:
        if (const HWND sheet = wordOf(client, active_word); !sheet)
            SetFocus(GetParent(client));
        else if (!IsIconic(sheet))
            SetFocus(sheet);
        return 0;
    case WM_PARENTNOTIFY:
        if (const uint16_t what = lowHalf(static_cast<intptr_t>(word)); what != WM_CREATE && what != WM_DESTROY)
            pressed(client, pointOf(value));
        return 0;
    case WM_HSCROLL: scroll(client, SB_HORZ, lowHalf(static_cast<intptr_t>(word))); return 0;
    case WM_VSCROLL: scroll(client, SB_VERT, lowHalf(static_cast<intptr_t>(word))); return 0;

    case WM_MDICREATE: return create(client, *reinterpret_cast<const MDICREATESTRUCTA*>(value));
    case WM_MDIDESTROY:
        if (GetParent(handleOf(word)) == client) DestroyWindow(handleOf(word));
        return 0;
    case WM_MDIACTIVATE:
        if (GetParent(handleOf(word)) == client) goTo(client, handleOf(word));
        return 0;
    case WM_MDIGETACTIVE: {
        const HWND active = wordOf(client, active_word);
        if (value) *reinterpret_cast<int32_t*>(value) = active && IsZoomed(active);
        return active;
    }
    case WM_MDINEXT: activateNext(client, handleOf(word), value != 0); return 0;
    case WM_MDIRESTORE: ShowWindow(handleOf(word), SW_SHOWNORMAL); return 0;
    case WM_MDIMAXIMIZE: ShowWindow(handleOf(word), SW_SHOWMAXIMIZED); return 0;
    case WM_MDITILE: tile(client, word); return 1;
    case WM_MDICASCADE: cascade(client, word); return 1;
    case WM_MDIICONARRANGE: arrangeIcons(client); return 0;
    case WM_MDISETMENU: {
        const HMENU before = GetMenu(GetParent(client));
        setFrameMenu(client, static_cast<HMENU>(word), static_cast<HMENU>(value));
        return before;
    }
    case WM_MDIREFRESHMENU: listSheets(client); return GetMenu(GetParent(client));
    default: return DefWindowProcA(client, message, word, value);
    }
}

intptr_t clientProcedure(HWND client, uint32_t message, uintptr_t word, intptr_t value) {
    return withinMemory(intptr_t{0}, [&] { return handle(client, message, word, value); });
}

const windows::SystemClasses client_class([] {
    const WNDCLASSA client{.name = "mdiclient",
                           .procedure = clientProcedure,
                           .extraBytes = extra_bytes,
                           .style = CS_GLOBALCLASS,
                           .cursor = systemCursor(IDC_ARROW),
                           .background = COLOR_APPWORKSPACE + 1};
    RegisterClassA(&client);
});

}   // namespace

std::vector<HWND> platform::sheets::sheetsOf(HWND client) {
    std::vector<HWND> sheets = windows::childrenOf(client);
    std::ranges::sort(sheets, {}, GetDlgCtrlID);
    return sheets;
}

namespace {

// False when a script has chosen another one meanwhile.
bool change(HWND client, HWND sheet) {
    const HWND before = wordOf(client, active_word);
    setWord(client, active_word, static_cast<int32_t>(sheet));
    const bool wasMaximised = before && IsZoomed(before);
    tellActive(before, before, sheet);
    if (wordOf(client, active_word) != sheet) return false;
    if (sheet) {
        SetWindowPos(sheet, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
        if (wasMaximised && styleOf(sheet) & WS_MAXIMIZEBOX && !IsZoomed(sheet)) ShowWindow(sheet, SW_SHOWMAXIMIZED);
        tellActive(sheet, before, sheet);
    }
    if (wordOf(client, active_word) != sheet) return false;
    if (wasMaximised && IsWindowVisible(before)) windows::setState(before, 0, SWP_NOACTIVATE | SWP_NOZORDER);
    showInFrame(client);
    listSheets(client);
    return true;
}

}   // namespace

void platform::sheets::activate(HWND client, HWND sheet) {
    if (wordOf(client, active_word) == sheet || GetDlgCtrlID(sheet) == id_of_ended)
        return;   // a script of its controls may open it again
    if (change(client, sheet)) giveFocus(client);
}

void platform::sheets::activateNext(HWND client, HWND sheet, bool previous) {
    const HWND active = wordOf(client, active_word), from = sheet ? sheet : active;
    if (!from || GetParent(from) != client) return;
    const HWND next = nextSheet(from, previous);
    if (next || from == active) goTo(client, next ? next : active);
    // Going on leads through all of them: the one that was left comes last, unless its scripts have led back to it.
    if (!previous && from == active && wordOf(client, active_word) != from)
        SetWindowPos(from, HWND_BOTTOM, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
}

void platform::sheets::sheetEnds(HWND client, HWND sheet) {
    if (wordOf(client, active_word) == sheet && change(client, nextSheet(sheet, false)) &&
        !isBeside(client, GetFocus()))
        giveFocus(client);
    const int32_t id = GetDlgCtrlID(sheet);
    for (const HWND each : sheetsOf(client))
        if (const int32_t number = GetDlgCtrlID(each); number > id) SetWindowLongA(each, GWL_ID, number - 1);
    SetWindowLongA(sheet, GWL_ID, id_of_ended);
    listSheets(client);
}
