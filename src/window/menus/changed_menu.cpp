// A window gets another menu while it is open: by ChangeMenu, or because an item was shown or hidden.
//
// Frames show the menu of their active sheet or their own, and several sheets may share one. The frame changes over when it takes the
// posted WM_MDISETMENU, and only then may the old bar go: it is destroyed by a message behind that one. A sheet that has shown its
// frame's menu gets one of its own.

#include <algorithm>
#include <string>

#include "objmgr/classes/class_place.h"
#include "objmgr/classes/classes.h"
#include "objmgr/handlers/call.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/values/assignment.h"
#include "sessions/runtime_data.h"
#include "toolkit/menu.h"
#include "toolkit/sheets.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/events/believed_values.h"
#include "window/events/posted_events.h"
#include "window/menus/menu_items.h"
#include "window/object_fields.h"
#include "window/toolbars/toolbars.h"

using namespace sysfunc;
using namespace system_classes;

namespace {

int32_t positionOf(HMENU bar, HMENU popup) {
    for (int32_t i = 0; popup && i < GetMenuItemCount(bar); ++i)
        if (GetSubMenu(bar, i) == popup) return i;
    return -1;
}

// Where the sheets are listed: the menu at that position, else the last but one.
HMENU sheetMenuOf(HMENU bar, int32_t position) {
    if (HMENU menu = position >= 0 ? GetSubMenu(bar, position) : 0) return menu;
    return GetSubMenu(bar, std::max(GetMenuItemCount(bar) - 2, 0));
}

// Where the list of sheets stood in the old bar, which is gone when this is asked.
struct OldSheetMenu {
    OldSheetMenu() = default;
    OldSheetMenu(HMENU bar, HMENU sheetMenu) : position(positionOf(bar, sheetMenu)), count(GetMenuItemCount(bar)) {
        if (position < 0) return;
        text = menuText(bar, position);
        const int32_t first = firstPositionIn(bar);
        position -= first;
        count -= first;
    }

    int32_t position = -1, count = 0;
    std::string text;

    int32_t positionIn(HMENU bar) const {
        if (GetMenuItemCount(bar) == count) return position;
        for (int32_t i = 0; position >= 0 && i < GetMenuItemCount(bar); ++i)
            if (menuText(bar, i) == text) return i;
        return -1;
    }
};

bool removeWaiting(HWND window, uint32_t message) {
    MSG waiting;
    return PeekMessageA(&waiting, window, message, message, PM_REMOVE) != 0;
}

void give(WindowState& state, const WindowState& fresh) {
    state.menu = fresh.menu;
    state.sheetMenu = fresh.sheetMenu;
}

// All windows of the frame that show the old menu get the new one.
void giveToAll(HWND frame, HWND area, HMENU old, const WindowState& fresh) {
    if (WindowState* state = windowStateOf(frame); state && state->menu == old) give(*state, fresh);
    for (HWND sheet = GetWindow(area, GW_CHILD); sheet; sheet = GetWindow(sheet, GW_HWNDNEXT)) {
        WindowState* state = GetWindow(sheet, GW_OWNER) ? nullptr : windowStateOf(sheet);
        if (state && state->menu == old) give(*state, fresh);
    }
}

// The frame changes over when it should show the new menu. Whether it had not yet changed over to the old one.
bool showInFrame(HWND frame, HWND area, const WindowState& fresh) {
    const HWND active = activeSheetOf(frame);
    const WindowState* shown = windowStateOf(active ? active : frame);
    if (!shown || shown->menu != fresh.menu) return false;
    const bool wasWaiting = removeWaiting(area, WM_MDISETMENU);
    removeWaiting(frame, message_redraw_menu_bar);
    PostMessageA(area, WM_MDISETMENU, fresh.menu, static_cast<intptr_t>(fresh.sheetMenu));
    PostMessageA(frame, message_redraw_menu_bar, 0, 0);
    return wasWaiting;
}

}   // namespace

int32_t application::FN_WndChangeMenu(obThis* session, FN_CTLDATA* window, ob_obinst* menu, int32_t isWanted,
                                      int32_t sheetMenuPosition) {
    WindowState& state = *windowStateOf(window);
    if (!menu || state.isClosing) return -1;   // its menu ends before the last scripts of its objects
    const HWND handle = window->window;
    const bool isInFrame = state.kind == window_frame || state.kind == window_sheet;
    const HWND area = state.kind == window_frame   ? GetDlgItem(handle, sheet_area_id)
                      : state.kind == window_sheet ? GetParent(handle)
                                                   : 0;
    const HWND frame = area ? GetParent(area) : 0;
    const HMENU oldMenu = state.menu;
    const HeldObject fresh(session, menu),
        old(session, ob_get_inst_field(session, window->instance, Window::MenuObject));
    const bool ownedOldMenu = oldMenu && old;   // else it is the frame's
    if (ownedOldMenu) FN_MenuItemsRemove(session, handle);
    OldSheetMenu oldSheetMenu;
    if (oldMenu && isInFrame) {
        if (!isWanted) oldSheetMenu = OldSheetMenu(oldMenu, state.sheetMenu);
        FN_ToolBarRemoveAll(session, handle);
    }
    WindowState next;
    next.menu = FN_MenuBarBuild(session, fresh);
    takeMenu(*window, next.menu);
    setTextField(session, window->instance, Window::MenuName,
                 ob_class_name(session, ob_get_obinst_runtime_class(fresh)->id()));
    ob_set_obinst_field(session, window->instance, Window::MenuObject, fresh);

    bool wasWaiting = false;
    if (isInFrame) {
        FN_ToolBarBuildFromMenu(session, handle, next.menu);
        FN_ToolBarDropEmptyGroups(session, handle);
        next.sheetMenu = sheetMenuOf(next.menu, isWanted ? sheetMenuPosition : oldSheetMenu.positionIn(next.menu));
        if (ownedOldMenu || state.kind == window_frame) giveToAll(frame, area, oldMenu, next);
        give(state, next);
        wasWaiting = showInFrame(frame, area, next);
    } else {
        give(state, next);
        SetMenu(handle, next.menu);
    }
    if (!ownedOldMenu) return 1;
    if (!isInFrame || wasWaiting)
        DestroyMenu(oldMenu);
    else
        believed_values::postOwn(frame, message_destroy_menu, static_cast<intptr_t>(oldMenu));
    if (old && old != fresh) endMenu(session, old);   // its script may close the window
    return 1;
}

SYSTEM_FUNCTION(fnChangeMenu) {
    Arguments arguments(session, count);
    OB_DATA_NODE* variable = arguments.cell();
    const bool isNothing = arguments.lastWasNull();
    const int32_t position = arguments.hasMore() ? std::max(arguments.number() - 1, 0) : -1;
    if (arguments.lastWasNull() && !isNothing) return giveNull(session, type_integer);
    FN_CTLDATA* window = FN_CtlFromInst(session, calledObject(session));
    const OT_REFPAK* packet = variable->isReference() ? variable->reference.get() : nullptr;
    const classes::ClassPlace declared =
        packet ? classes::definitionOf(session, {packet->group, packet->type}) : classes::no_place;
    const bool isOfApplication = declared && !declared.isSystem();
    if (!window || isNothing || !isOfApplication || (window->style & WS_CAPTION) != WS_CAPTION)
        return giveInteger(session, -1);
    const HeldObject menu(session, ot_create_obinst_at_lval(session, variable, nullptr, nullptr));
    if (!menu) return fail(session, error_null_object);
    if (session->window_data->runsMenuPopup) return giveInteger(session, -1);
    const int32_t changed = FN_WndChangeMenu(session, window, menu, 1, position);
    if (changed == -1 && menu) ob_destroy_obinst(session, menu);
    return giveInteger(session, changed);
}
