#include "toolkit/sheets/menu_buttons.h"

#include "toolkit/drawing.h"
#include "toolkit/menus/menu_bar.h"
#include "toolkit/message.h"
#include "toolkit/window.h"
#include "toolkit/windows/mouse_loop.h"

namespace platform::sheets {

namespace {

constexpr char sheet_property[] = "MaximisedSheet";
constexpr int32_t button_width = 25;

struct Button {
    uint32_t sign, command, style;   // that the sheet needs for it
};
constexpr Button buttons[] = {
    // from the right end
    {DFCS_CAPTIONCLOSE, SC_CLOSE, WS_SYSMENU},
    {DFCS_CAPTIONRESTORE, SC_RESTORE, 0},
    {DFCS_CAPTIONMIN, SC_MINIMIZE, WS_MINIMIZEBOX},
};

HWND sheetOf(HWND frame) {
    const HWND sheet = GetPropA(frame, sheet_property);
    return sheet && IsWindow(sheet) ? sheet : 0;
}

template <class Visit>   // `visit(button, its place)` for those that the sheet has; ends when it returns true
bool anyButton(HWND frame, const RECT& bar, Visit visit) {
    const HWND sheet = sheetOf(frame);
    if (!sheet) return false;
    const auto style = styleOf(sheet);
    RECT place{bar.right - button_width, bar.top, bar.right, bar.bottom};
    for (const Button& each : buttons) {
        if ((style & each.style) != each.style) continue;
        if (visit(each, place)) return true;
        place = place.movedBy(-button_width, 0);
    }
    return false;
}

}   // namespace

void showButtonsOf(HWND frame, HWND sheet) {
    if (sheet)
        SetPropA(frame, sheet_property, sheet);
    else
        RemovePropA(frame, sheet_property);
}

void paintMenuButtons(HWND frame, HDC context, const RECT& bar) {
    anyButton(frame, bar, [&](const Button& button, const RECT& place) {
        return !DrawFrameControl(context, &place, DFC_CAPTION, button.sign);
    });
}

bool pressMenuButton(HWND frame, POINT point) {
    const RECT bar = menus::barOnScreen(frame);
    return anyButton(frame, bar, [&](const Button& button, const RECT& place) {
        if (!place.contains(point)) return false;
        POINT released{};
        const bool ended = windows::withMouse(frame, [&](const MSG& message, POINT pointer) {
            released = pointer;
            return message.message != WM_LBUTTONUP;
        });
        if (ended && place.contains(released)) PostMessageA(sheetOf(frame), WM_SYSCOMMAND, button.command, 0);
        return true;
    });
}

}   // namespace platform::sheets
