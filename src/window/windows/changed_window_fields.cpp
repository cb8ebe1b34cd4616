// What a window does when a script has changed a field of its object.

#include <string>

#include "controls/dialog_helpers.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "toolkit/input.h"
#include "toolkit/layout_units.h"
#include "toolkit/menu.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/controls/control_messages.h"
#include "window/controls/creation.h"
#include "window/controls/updates.h"
#include "window/menus/menu_items.h"
#include "window/object_fields.h"
#include "window/toolbars/toolbars.h"
#include "window/windows/opening.h"

namespace updates {
namespace {

constexpr uint32_t x_field = 3, y_field = 4, width_field = 5, height_field = 6, menu_object_field = 11;

WindowState& stateOfWindow(FN_CTLDATA* window) {
    return stateOf<WindowState>(*window);
}
bool isSet(obThis* session, const FN_CTLDATA* window, uint32_t field) {
    return ob_get_int_field(session, window->instance, field) != 0;
}

void visible(obThis* session, FN_CTLDATA* window, uint32_t field) {
    if (stateOfWindow(window).kind != window_sheet) FN_UpdVisible(session, window, field);
}

// One that is maximised stays where it is, and its fields tell so.
void position(obThis* session, FN_CTLDATA* window, uint32_t field) {
    const HWND handle = window->window;
    if (IsZoomed(handle)) return FN_CtlMoved(handle, x_field, y_field);
    RECT place{};
    GetWindowRect(handle, &place);
    POINT corner{place.left, place.top};
    const WindowKind kind = stateOfWindow(window).kind;
    if (kind == window_child || kind == window_sheet) ScreenToClient(GetParent(handle), &corner);
    const POINT before = corner;
    const int32_t units = ob_get_int_field(session, window->instance, field);
    if (field == x_field)
        corner.x = FN_ConvertUnits(units, horizontal_units_to_pixels);
    else
        corner.y = FN_ConvertUnits(units, vertical_units_to_pixels);
    if (corner.x != before.x || corner.y != before.y)
        SetWindowPos(handle, 0, corner.x, corner.y, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void size(obThis* session, FN_CTLDATA* window, uint32_t field) {
    const HWND handle = window->window;
    if (IsZoomed(handle) || IsIconic(handle)) return FN_CtlSized(handle, width_field, height_field);
    RECT place{};
    GetWindowRect(handle, &place);
    int32_t width = place.width(), height = place.height();
    const int32_t units = ob_get_int_field(session, window->instance, field);
    if (field == width_field)
        width = FN_ConvertUnits(units, horizontal_units_to_pixels);
    else
        height = FN_ConvertUnits(units, vertical_units_to_pixels);
    if (width != place.width() || height != place.height())
        SetWindowPos(handle, 0, 0, 0, width, height, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

// Blanks take the menu away. Another one comes only by ChangeMenu, and a frame always has one.
void menuName(obThis* session, FN_CTLDATA* window, uint32_t field) {
    WindowState& state = stateOfWindow(window);
    const char* given = static_cast<const char*>(ob_get_ptr_field(session, window->instance, field));
    const bool isBlank = !given || std::string_view(given).find_first_not_of(' ') == std::string_view::npos;
    if (!state.menu || !isBlank || state.kind == window_frame || state.kind == window_sheet)
        return readOnly(session, window, field);
    const HWND handle = window->window;
    const HMENU menu = state.menu;
    const HACCEL accelerators = state.accelerators;
    state.menu = 0;
    state.accelerators = 0;
    if (session->window_data->accelerators == accelerators) session->window_data->accelerators = 0;
    SetMenu(handle, 0);
    setTextField(session, window->instance, field, "");
    const HeldObject object(session, ob_get_inst_field(session, window->instance, menu_object_field));
    ob_set_obinst_field(session, window->instance, menu_object_field, nullptr);
    FN_MenuItemsRemove(session, handle);
    DestroyMenu(menu);
    if (accelerators) DestroyAcceleratorTable(accelerators);
    if (object) ob_destroy_obinst(session, object);
}

void scrollBar(obThis* session, FN_CTLDATA* window, uint32_t field) {
    constexpr uint32_t horizontal_field = 15;
    if (stateOfWindow(window).kind == window_frame) return readOnly(session, window, field);
    const uint32_t bar = field == horizontal_field ? WS_HSCROLL : WS_VSCROLL;
    FN_CtlSetStyleBits(session, window, isSet(session, window, field) ? bar : 0, bar);
}

void shape(obThis* session, FN_CTLDATA* window, uint32_t field) {
    const HWND handle = window->window;
    const int32_t wanted = ob_get_int_field(session, window->instance, field);
    const bool isShaped = IsIconic(handle) || IsZoomed(handle);
    window->style &= ~(WS_MINIMIZE | WS_MAXIMIZE);
    if (wanted == shape_minimized) window->style |= WS_MINIMIZE;
    if (wanted == shape_maximized) window->style |= WS_MAXIMIZE;
    if (!IsWindowVisible(handle)) {
        SetWindowLongA(handle, GWL_STYLE, static_cast<intptr_t>(window->style));
        return;
    }
    if (wanted == shape_minimized) FN_WndSaveFocus(handle);
    ShowWindow(handle, wanted == shape_minimized   ? SW_SHOWMINIMIZED
                       : wanted == shape_maximized ? SW_SHOWMAXIMIZED
                       : isShaped                  ? SW_RESTORE
                                                   : SW_SHOW);
    redraw(handle, true);
}

void scrollSteps(obThis* session, FN_CTLDATA* window, uint32_t) {
    FN_CtlRefill(session, window);
    FN_WndScrollRange(window->window);
}

void toolbar(obThis* session, FN_CTLDATA* window, uint32_t field) {
    constexpr uint32_t visible_field = 30, alignment_field = 31;
    const WindowState& state = stateOfWindow(window);
    const uint32_t group = state.toolbarGroups[0];
    if (!state.toolbars || !group) return;
    const auto number = [&](uint32_t which) { return ob_get_int_field(session, window->instance, which); };
    if (field == visible_field) {
        FN_ToolGroupShow(state.toolbars, group, number(field), 0);
    } else if (field == alignment_field) {
        FN_ToolGroupMove(state.toolbars, group, static_cast<uint32_t>(number(field)));
    } else {
        const RECT place{number(32), number(33), number(34), number(35)};
        FN_ToolBarSetFloatPos(state.toolbars, group, &place);
    }
}

template <uint32_t bits>
void extendedStyle(obThis* session, FN_CTLDATA* window, uint32_t field) {
    FN_CtlSetExStyleBits(session, window, isSet(session, window, field) ? bits : 0, bits);
}

void centered(obThis* session, FN_CTLDATA* window, uint32_t field) {
    FN_CtlRefill(session, window);
    if (!isSet(session, window, field)) return;
    shCenterWindow(window->window);
    redraw(window->window, false);
}

constexpr ChangedFields window_fields[] = {
    {2, 2, visible},
    {3, 4, position},
    {5, 6, size},
    {7, 7, FN_UpdEnabled},
    {9, 9, FN_UpdText},
    {10, 10, menuName},
    {11, 11, readOnly},
    {12, 14, restyle},
    {15, 16, scrollBar},
    {17, 18, restyle},
    {20, 20, shape},
    {22, 22, FN_UpdBackColor},
    {23, 23, icons},
    {24, 24, FN_UpdPointer},
    {25, 28, scrollSteps},
    {29, 29, FN_UpdBringToTop},
    {30, 35, toolbar},
    {36, 37, restyle},
    {38, 38, extendedStyle<WS_EX_CLIENTEDGE>},
    {39, 39, extendedStyle<WS_EX_TOPMOST | WS_EX_TOOLWINDOW | WS_EX_WINDOWEDGE>},
    {40, 40, extendedStyle<WS_EX_CONTEXTHELP>},
    {41, 41, centered},
};

}   // namespace

void windowChanged(obThis* session, FN_CTLDATA* window, uint32_t field) {
    for (const ChangedFields& row : window_fields)
        if (field >= row.first && field <= row.last) return row.act(session, window, field);
}

}   // namespace updates
