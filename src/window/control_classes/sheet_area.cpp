// A frame's client window, in which its sheets lie (toolkit/sheets.h).

#include "objmgr/instances/instance_fields.h"
#include "sessions/runtime_data.h"
#include "toolkit/menu.h"
#include "toolkit/sheets.h"
#include "toolkit/window.h"
#include "window/control_classes/control_class.h"
#include "window/controls/control_messages.h"
#include "window/controls/creation.h"
#include "window/controls/filling.h"
#include "window/controls/updates.h"
#include "window/windows/opening.h"
#include "window/windows/window_data.h"

using namespace control_messages;
using namespace updates;
using filling::Fields;
using system_classes::SheetArea;

namespace {

// Creates a frame's MDI client window, keeps its fields up to date and steps in where the standard
// handling of sheets needs help. createSheetArea takes the sheet menu, scroll bars and reading
// direction from the frame, so the frame's control has to exist before its area. The procedure
// then watches sizes, the closing and switching of sheets and the setting of menus, and passes the
// rest on to the control. Windows numbers the sheets upwards from first_sheet.
constexpr uint32_t first_sheet = 200;   // ids of the sheets in a frame

void fill(Fields& fields) {
    FN_CTLDATA& control = fields.control();
    control.windowClass = "mdiclient";
    // MDIS_ALLCHILDSTYLES lets sheets have any window style; without it, the MDI client restricts
    // what they may use.
    control.style = WS_CHILD | WS_VISIBLE | WS_CLIPSIBLINGS | WS_CLIPCHILDREN | MDIS_ALLCHILDSTYLES;
    control.extendedStyle = 0;
    control.tag = fields.text(SheetArea::Tag);
    control.backColor = fields.word(SheetArea::BackColor);
    control.isBroughtToTop = fields.isSet(SheetArea::BringToTop);
    control.fontWanted = {.height = -1};
}

HWND createSheetArea(obThis* session, FN_CTLDATA& control, HWND parent) {
    FN_CTLDATA* frame = FN_CtlFromHwnd(parent);
    CLIENTCREATESTRUCT area{0, first_sheet};
    // The wish holds the address of area, so the menu set below still reaches the window. area
    // must live until createWith returns.
    WindowWish wish{control.style, control.extendedStyle | WS_EX_CLIENTEDGE, control.text, &area};
    // Without an active window layer or a parent of the window type, the area is created without a
    // sheet menu and without the frame's scroll bars.
    if (session->window_data->isActive && frame && frame->type() == class_window) {
        area.windowMenu = stateOf<WindowState>(*frame).sheetMenu;
        wish.style |= frame->style & (WS_HSCROLL | WS_VSCROLL);
        const bool isFromRight = ob_get_int_field(session, frame->instance, system_classes::Window::RightToLeft);
        // The left side matters only if there is a vertical scroll bar at all.
        if (isFromRight && wish.style & WS_VSCROLL) wish.extendedStyle |= WS_EX_LEFTSCROLLBAR;
    }
    return createWith(session, control, wish, parent);
}

constexpr ChangedFields changes[] = {
    {SheetArea::Visible, FN_UpdVisible},       {SheetArea::X, SheetArea::Height, FN_UpdGeometry},
    {SheetArea::BackColor, FN_UpdBackColor},   {SheetArea::MicroHelpHeight, readOnly},
    {SheetArea::BringToTop, FN_UpdBringToTop},
};
static_assert(control_classes::haveRows<SheetArea, changes>());

HWND activeSheet(HWND area) {
    return static_cast<HWND>(SendMessageA(area, WM_MDIGETACTIVE, 0, 0));
}

// The list of sheets is made when a menu replaces another one: the frame's own, set once more, must be replaced first.
void setSameMenu(const Message& message) {
    const HMENU stand_in = CreateMenu(), list = CreatePopupMenu();
    AppendMenuA(stand_in, MF_POPUP | MF_STRING, list, "Window");
    FN_CallOldProc(control_procedures::previous(message.window), message.window, WM_MDISETMENU, stand_in, list);
    message.toControl();
    DestroyMenu(stand_in);
}

}   // namespace

CONTROL_PROCEDURE(FN_MDIClientWnd) {
    const HWND area = message.window;
    switch (message.number) {
    case WM_MOVE:
    case WM_SIZE: keepFields(message); break;   // a script may change one of them alone
    case WM_ERASEBKGND:
        if (FN_CtlEraseBkgnd(area, static_cast<HDC>(message.word))) return 1;
        break;
    case WM_MDIDESTROY: {
        const HWND sheet = static_cast<HWND>(message.word);
        platform::returnFrom(sheet);
        // The next sheet is activated before the active one goes, but only if the area has the
        // focus.
        if (sheet == activeSheet(area) && hasFocus(area))
            SendMessageA(area, WM_MDINEXT, 0, 0);   // who is beside it stays there
        const WindowState* state = windowStateOf(sheet);
        // Sheets that were opened or are visible, and windows without a state, are closed in the
        // standard way. Only one that was never opened and can't be seen is destroyed directly.
        if (!state || state->isOpened || IsWindowVisible(sheet)) break;
        DestroyWindow(sheet);   // it was never one of those that are listed
        return 0;
    }
    case WM_MDINEXT: {
        // The switch comes first, so activeSheet then gives the new sheet, which is repainted in
        // full at once.
        const intptr_t answer = message.toControl();
        const HWND sheet = activeSheet(area);
        InvalidateRect(sheet, nullptr, 1);
        UpdateWindow(sheet);
        return answer;
    }
    case WM_MDISETMENU:
        // A null menu or one that differs from the frame's present menu needs no detour.
        if (!message.word || GetMenu(GetParent(area)) != static_cast<HMENU>(message.word)) break;
        setSameMenu(message);
        return 0;
    default: break;
    }
    return message.toControl();
}

namespace control_classes {

extern constexpr ControlClass sheet_area{
    .fill = fill,
    .procedure = FN_MDIClientWnd,
    .changes = changes,
    .create = createSheetArea,
    .hasBackground = true,
};

}   // namespace control_classes
