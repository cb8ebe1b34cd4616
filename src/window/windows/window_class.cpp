// Windows of applications as a class of controls: from the object's fields to the descriptor, and what happens when a script changes
// them. How they open, and what they do with messages, stands beside this.

#include <string>

#include "controls/dialog_helpers.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/values/assignment.h"
#include "toolkit/layout_units.h"
#include "toolkit/menu.h"
#include "toolkit/window.h"
#include "window/control_classes/control_class.h"
#include "window/controls/control_messages.h"
#include "window/controls/filling.h"
#include "window/controls/updates.h"
#include "window/menus/menu_items.h"
#include "window/object_fields.h"
#include "window/toolbars/toolbars.h"
#include "window/windows/opening.h"

using namespace updates;
using system_classes::Window;

namespace {

void fill(filling::Fields& fields) {
    constexpr filling::StyleOfField styles[] = {
        {Window::Visible, WS_VISIBLE},     {Window::Enabled, WS_DISABLED, true},  {Window::TitleBar, WS_CAPTION},
        {Window::ControlMenu, WS_SYSMENU}, {Window::MinimizeBox, WS_MINIMIZEBOX}, {Window::MaximizeBox, WS_MAXIMIZEBOX},
        {Window::HScrollBar, WS_HSCROLL},  {Window::VScrollBar, WS_VSCROLL},      {Window::Resizable, WS_THICKFRAME},
        {Window::Border, WS_BORDER}};
    constexpr filling::StyleOfField extendedStyles[] = {
        {Window::RightToLeft, WS_EX_RIGHT | WS_EX_RTLREADING | WS_EX_LEFTSCROLLBAR},
        {Window::SunkenClient, WS_EX_CLIENTEDGE},
        {Window::ToolWindow, WS_EX_TOPMOST | WS_EX_TOOLWINDOW | WS_EX_WINDOWEDGE},
        {Window::ContextHelp, WS_EX_CONTEXTHELP}};
    FN_CTLDATA& control = fields.control();
    auto& data = fields.data<WindowData>();
    data.type = static_cast<WindowType>(fields.number(Window::WindowType));
    const bool isPopup = data.type == type_popup || data.type == type_response;
    control.windowClass = isPopup ? "FNWNS380" : "FNWND380";
    control.style = WS_CLIPSIBLINGS | WS_CLIPCHILDREN | stylesOf(fields, styles);
    fields.style(WS_CHILD, data.type == type_child);
    fields.style(WS_POPUP, isPopup);
    control.extendedStyle = stylesOf(fields, extendedStyles);
    fields.place(Window::X);
    fields.pointer(Window::Pointer);
    control.tag = fields.text(Window::Tag);
    control.text = fields.text(Window::Title);
    control.backColor = fields.word(Window::BackColor);
    control.isBroughtToTop = fields.isSet(Window::BringToTop);
    control.fontWanted = {.height = -1};
    data.shape = static_cast<WindowShape>(fields.number(Window::WindowState));
    data.icon = fields.text(Window::Icon);
    if (!data.icon || !*data.icon) data.icon = "appicon!";
    data.steps = stepsAt(fields, Window::UnitsPerLine);
    data.isCentered = fields.isSet(Window::Centered);
    fields.state<WindowState>();
}

WindowState& stateOfWindow(FN_CTLDATA* window) {
    return stateOf<WindowState>(*window);
}

void visible(obThis* session, FN_CTLDATA* window, uint32_t field) {   // a sheet can't be hidden, and its field tells so
    const WindowKind kind = stateOfWindow(window).kind;
    if (kind == window_sheet) {
        ob_set_int_field(session, window->instance, field, (window->style & WS_VISIBLE) != 0);
        return;
    }
    const HWND handle = window->window;
    FN_UpdVisible(session, window, field);
    if (kind == window_child && IsWindowVisible(handle) && GetFocus() == GetParent(handle))
        SetFocus(handle);   // the window around it had it meanwhile
}

// One that is maximised stays where it is, and its fields tell so.
void position(obThis* session, FN_CTLDATA* window, uint32_t field) {
    const HWND handle = window->window;
    if (IsZoomed(handle)) return FN_CtlMoved(handle, Window::X, Window::Y);
    const RECT place = platform::windowPlace(handle);
    POINT corner{place.left, place.top};
    WindowState& state = stateOfWindow(window);
    state.createdAt.reset();
    if (state.kind == window_child || state.kind == window_sheet) ScreenToClient(GetParent(handle), &corner);
    const POINT before = corner;
    const int32_t units = ob_get_int_field(session, window->instance, field);
    if (field == Window::X)
        corner.x = FN_ConvertUnits(units, horizontal_units_to_pixels);
    else
        corner.y = FN_ConvertUnits(units, vertical_units_to_pixels);
    if (corner.x != before.x || corner.y != before.y)
        SetWindowPos(handle, 0, corner.x, corner.y, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void size(obThis* session, FN_CTLDATA* window, uint32_t field) {
    const HWND handle = window->window;
    if (IsZoomed(handle) || IsIconic(handle)) return FN_CtlSized(handle, Window::Width, Window::Height);
    const RECT place = platform::windowPlace(handle);
    int32_t width = place.width(), height = place.height();
    const int32_t units = ob_get_int_field(session, window->instance, field);
    if (field == Window::Width)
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
    const HMENU menu = std::exchange(state.menu, 0);
    SetMenu(handle, 0);
    setTextField(session, window->instance, field, "");
    const HeldObject object(session, ob_get_inst_field(session, window->instance, Window::MenuObject));
    FN_MenuItemsRemove(session, handle);
    DestroyMenu(menu);
    if (OB_DATA_NODE* place = ob_instance_lv(session, window->instance, Window::MenuObject))
        ot_assign_lvalue_obinst(session, place, nullptr, 0);   // it names no object then, which is not the same as null
    if (object) endMenu(session, object);
}

void scrollBar(obThis* session, FN_CTLDATA* window, uint32_t field) {
    if (stateOfWindow(window).kind == window_frame) return readOnly(session, window, field);
    const uint32_t bar = field == Window::HScrollBar ? WS_HSCROLL : WS_VSCROLL;
    FN_CtlSetStyleBits(session, window, isSet(session, window, field) ? bar : 0, bar);
}

void shape(obThis* session, FN_CTLDATA* window, uint32_t field) {
    const HWND handle = window->window;
    const int32_t wanted = ob_get_int_field(session, window->instance, field);
    const bool isShaped = IsIconic(handle) || IsZoomed(handle);
    constexpr uint32_t states = WS_MINIMIZE | WS_MAXIMIZE;
    const uint32_t state = wanted == shape_minimized ? WS_MINIMIZE : wanted == shape_maximized ? WS_MAXIMIZE : 0;
    window->style = (window->style & ~states) | state;
    const auto style = platform::styleOf(handle);
    if (!(style & WS_VISIBLE)) {   // itself: a sheet changes also while its frame is only opening
        SetWindowLongA(handle, GWL_STYLE, static_cast<intptr_t>((style & ~states) | state));
        return;
    }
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
    const WindowState& state = stateOfWindow(window);
    const uint32_t group = state.toolbarGroups[0];
    if (!state.toolbars || !group) return;
    const auto number = [&](uint32_t which) { return ob_get_int_field(session, window->instance, which); };
    if (field == Window::ToolbarVisible) {
        FN_ToolGroupShow(state.toolbars, group, number(field), 0);
    } else if (field == Window::ToolbarAlignment) {
        FN_ToolGroupMove(state.toolbars, group, static_cast<uint32_t>(number(field)));
    } else {
        const RECT place{number(Window::ToolbarX), number(Window::ToolbarY), number(Window::ToolbarWidth),
                         number(Window::ToolbarHeight)};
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

constexpr ChangedFields changes[] = {
    {Window::Visible, visible},
    {Window::TitleBar, read_when_needed},
    {Window::WindowType, read_when_needed},
    {Window::Control, read_when_needed},
    {Window::X, Window::Y, position},
    {Window::Width, Window::Height, size},
    {Window::Enabled, FN_UpdEnabled},
    {Window::Title, FN_UpdText},
    {Window::MenuName, menuName},
    {Window::MenuObject, readOnly},
    {Window::ControlMenu, Window::MaximizeBox, restyle},
    {Window::HScrollBar, Window::VScrollBar, scrollBar},
    {Window::Resizable, Window::Border, restyle},
    {Window::WindowState, shape},
    {Window::BackColor, FN_UpdBackColor},
    {Window::Icon, icons},
    {Window::Pointer, FN_UpdPointer},
    {Window::UnitsPerLine, Window::ColumnsPerPage, scrollSteps},
    {Window::BringToTop, FN_UpdBringToTop},
    {Window::ToolbarVisible, Window::ToolbarHeight, toolbar},
    {Window::RightToLeft, Window::Setting37, restyle},
    {Window::SunkenClient, extendedStyle<WS_EX_CLIENTEDGE>},
    {Window::ToolWindow, extendedStyle<WS_EX_TOPMOST | WS_EX_TOOLWINDOW | WS_EX_WINDOWEDGE>},
    {Window::ContextHelp, extendedStyle<WS_EX_CONTEXTHELP>},
    {Window::Centered, centered},
};
static_assert(control_classes::haveRows<Window, changes>());

}   // namespace

namespace control_classes {

extern constexpr ControlClass window{
    .fill = fill,
    .changes = changes,
    .controlsField = Window::Control,
    .hasBackground = true,
};

}   // namespace control_classes
