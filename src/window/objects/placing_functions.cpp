// What scripts do with anything that is seen: show and hide it, move it, give it the focus, and ask where it is.
//
// Places and sizes are in layout units. Results are 1 for success and -1 for failure. Shapes have no window of their own: the
// window that they lie in draws them anew.

#include "objmgr/handlers/call.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "toolkit/input.h"
#include "toolkit/layout_units.h"
#include "toolkit/sheets.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/control_data.h"
#include "window/controls/updates.h"
#include "window/embedding/ole_controls.h"
#include "window/menus/menu_items.h"
#include "window/object_fields.h"
#include "window/objects/visibility.h"
#include "window/pictures/drawing.h"
#include "window/presentations/presentations.h"
#include "window/tabs/tab_pages.h"
#include "window/windows/opening.h"

using namespace sysfunc;
using namespace system_classes;

extern "C" [[gnu::visibility("hidden")]] const char __ehdr_start;   // the linker's: this program's first byte in memory

namespace {

constexpr uint16_t graphic_object = GraphicObject::class_code;

FN_CTLDATA* calledControl(obThis* session) {
    return FN_CtlFromInst(session, calledObject(session));
}

bool isTabPage(FN_CTLDATA& control) {
    return control.type() == class_user_object && control.state && stateOf<UserObjectState>(control).isTabPage;
}

// The window's menu is made anew. While it is about to open it stays as it is.
int32_t showMenuItem(obThis* session, MenuItem& item, bool isVisible) {
    if (session->window_data->runsMenuPopup || item.isVisible == isVisible) return 1;
    FN_CTLDATA* window = FN_CtlFromHwnd(item.owner);
    ob_obinst* menu = windowStateOf(window) ? FN_FieldGetObjectOrName(session, window->instance) : nullptr;
    if (!menu) return -1;
    const HeldObject object(session, item.instance);
    ob_set_int_field(session, object, GraphicObject::Visible, isVisible);
    const int32_t changed = FN_WndChangeMenu(session, window, menu, 0, -1);
    if (changed == -1 && object) ob_set_int_field(session, object, GraphicObject::Visible, !isVisible);
    return changed;
}

int32_t show(obThis* session, int32_t command) {
    ob_obinst* object = calledObject(session);
    if (!object) return giveNull(session, type_integer);
    if (FN_CTLDATA* control = FN_CtlFromInst(session, object))
        return giveInteger(session, FN_CtlShow(session, control, command));
    MenuItem* item = FN_MenuItemFindInst(session, object);
    return giveInteger(session, item ? showMenuItem(session, *item, command == SW_SHOW) : -1);
}

int32_t givePointer(obThis* session, bool isAcross) {
    if (!calledObject(session)) return giveNull(session, type_integer);
    const FN_CTLDATA* control = calledControl(session);
    if (!control) return giveInteger(session, -1);
    const POINT point = platform::mapped(platform::pointerPlace(), 0, control->window);
    return giveInteger(session, isAcross ? FN_ConvertUnits(point.x, horizontal_pixels_to_units)
                                         : FN_ConvertUnits(point.y, vertical_pixels_to_units));
}

}   // namespace

int32_t application::FN_CtlShow(obThis* session, FN_CTLDATA* control, int32_t command) {
    const bool isShown = command != SW_HIDE;
    if (control->kind() == kind_shape) {
        (isShown ? FN_DrawObjShow : FN_DrawObjHide)(session, control, 1);
        return 1;
    }
    if (const WindowState* state = windowStateOf(control); state && state->kind == window_sheet) return -1;
    if (control->type() == class_ole_control) {
        int32_t isInvisible = 0;
        KZROI_ControlGetInvisibleAtRuntime(FN_OleObjectOf(control), &isInvisible);
        if (isInvisible) return -1;
    }
    if (control->type() != class_data_store)
        ob_set_int_field(session, control->instance, GraphicObject::Visible, isShown);
    const HWND window = control->window;
    const bool losesFocus = !isShown && control->type() != class_window && hasFocus(window);
    if (isShown && control->type() != class_group_frame) BringWindowToTop(window);   // that one lies behind the others
    if (!FN_ActObjCheck(session, control)) return 1;                                 // an event has closed it
    if (isShown && control->type() == class_window) {
        const int32_t shape = ob_get_int_field(session, control->instance, Window::WindowState);
        command = shape == shape_minimized ? SW_SHOWMINIMIZED : shape == shape_maximized ? SW_SHOWMAXIMIZED : command;
    }
    control->style = isShown ? control->style | WS_VISIBLE : control->style & ~WS_VISIBLE;
    if (isTabPage(*control)) {
        FN_TabUpdatePage(session, control, GraphicObject::Visible);
    } else {
        ShowWindow(window, command);
        UpdateWindow(window);
    }
    if (FN_ActObjCheck(session, control) && (control->tabOrder || losesFocus)) {
        const HWND first = FN_TabOrderBuild(session, control->parent);
        if (losesFocus && first) SetFocus(first);
    }
    return 1;
}

SYSTEM_FUNCTION(fnShow) {
    return show(session, SW_SHOW);
}
SYSTEM_FUNCTION(fnHide) {
    return show(session, SW_HIDE);
}

SYSTEM_FUNCTION(fnMove) {
    Arguments arguments(session, count);
    const int32_t x = FN_ConvertUnits(arguments.shortNumber(), horizontal_units_to_pixels);
    const int32_t y = FN_ConvertUnits(arguments.shortNumber(), vertical_units_to_pixels);
    if (arguments.anyNull() || !calledObject(session)) return giveNull(session, type_integer);
    FN_CTLDATA* control = calledControl(session);
    if (!control) return giveInteger(session, -1);
    if (control->kind() == kind_shape) {
        FN_DrawObjMove(session, control, x, y, 1);
        return giveInteger(session, 1);
    }
    if (IsZoomed(control->window)) return giveInteger(session, -1);
    control->x = x;
    control->y = y;
    if (WindowState* state = windowStateOf(control)) state->createdAt.reset();
    SetWindowPos(control->window, 0, x, y, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
    return giveInteger(session, 1);
}

SYSTEM_FUNCTION(fnResize) {
    Arguments arguments(session, count);
    const int32_t widthInUnits = arguments.shortNumber(), heightInUnits = arguments.shortNumber();
    if (arguments.anyNull() || !calledObject(session)) return giveNull(session, type_integer);
    FN_CTLDATA* control = calledControl(session);
    if (!control) return giveInteger(session, -1);
    if (control->kind() == kind_drop_down) {   // its window is as high as its field alone
        ob_set_int_field(session, control->instance, DraggableObject::Width, widthInUnits);
        ob_set_int_field(session, control->instance, DraggableObject::Height, heightInUnits);
    }
    const int32_t width = FN_ConvertUnits(widthInUnits, horizontal_units_to_pixels);
    const int32_t height = FN_ConvertUnits(heightInUnits, vertical_units_to_pixels);
    if (control->kind() == kind_shape) {
        FN_DrawObjResize(session, control, width, height, 1);
        return giveInteger(session, 1);
    }
    const HWND window = control->window;
    if (IsZoomed(window) || IsIconic(window)) return giveInteger(session, -1);
    const RECT now = platform::windowPlace(window);
    if (now.right - now.left == width && now.bottom - now.top == height) return giveInteger(session, 1);
    SetWindowPos(window, 0, 0, 0, width, height, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
    if (!FN_ActObjCheck(session, control) || control->type() == class_window) return giveInteger(session, 1);
    if (control->type() == class_picture_box || control->type() == class_link_picture) {
        control->width = width;
        control->height = height;
    }
    updates::showResized(session, *control);
    return giveInteger(session, 1);
}

SYSTEM_FUNCTION(fnSetPosition) {
    Arguments arguments(session, count);
    const auto position = static_cast<int16_t>(arguments.item());
    ob_obinst* other = arguments.hasMore() ? arguments.object() : nullptr;
    if (arguments.anyNull() || !calledObject(session)) return giveNull(session, type_integer);
    FN_CTLDATA* control = calledControl(session);
    if (!control) return giveInteger(session, -1);
    constexpr int16_t behind_other = 2, topmost = -1, no_longer_topmost = -2;
    auto after = static_cast<HWND>(int32_t{position});
    if (position == behind_other) {
        const FN_CTLDATA* neighbour = FN_CtlFromInst(session, other);
        if (!neighbour || !IsWindow(neighbour->window)) return giveInteger(session, -1);
        after = neighbour->window;
    } else if (position == topmost || position == no_longer_topmost) {
        const WindowState* state = windowStateOf(control);
        if (!state || state->kind == window_child || state->kind == window_sheet) return giveInteger(session, -1);
    } else if (position != 0 && position != 1) {
        return giveInteger(session, -1);
    }
    SetWindowPos(control->window, after, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
    return giveInteger(session, 1);
}

SYSTEM_FUNCTION(fnSetFocus) {
    if (!calledObject(session)) return giveNull(session, type_integer);
    FN_CTLDATA* control = calledControl(session);
    if (!control) return giveInteger(session, -1);
    // A field that refuses to be left would get the keyboard, lose it and say so again, until its window is gone.
    const WindowState* around = windowStateOf(FN_FindFrameWindow(control->window));
    const HWND window = windowForKeys(*control);
    if (around && around->isClosing) return giveInteger(session, -1);
    if (WindowState* parent = windowStateOf(control->parent)) parent->controlToFocus = window;
    // Nobody types on a page that isn't shown.
    if (around && isHiddenIn(FN_FindFrameWindow(window), GetParent(window))) return giveInteger(session, -1);
    const bool isInSheet = around && around->kind == window_sheet;
    if (isInSheet && around->waitsForFocus && platform::sheetBehind(window)) {   // a script has opened others after it
        FN_WndSetLastFocus(window);
        return giveInteger(session, -1);
    }
    SetFocus(window);
    return giveInteger(session, hasFocus(window) ? 1 : -1);
}

SYSTEM_FUNCTION(fnGetFocus) {
    const FN_CTLDATA* control = nullptr;
    for (HWND window = GetFocus(); window && !control; window = GetParent(window))
        control = FN_ActObjFindHwnd(session, window);
    return control ? giveObject(session, control->instance, static_cast<uint16_t>(control->type()))
                   : giveNull(session, graphic_object);
}

SYSTEM_FUNCTION(fnSetRedraw) {
    Arguments arguments(session, count);
    const int32_t redraw = arguments.item();
    if (arguments.anyNull() || !calledObject(session)) return giveNull(session, type_integer);
    const FN_CTLDATA* control = calledControl(session);
    if (!control || !(control->style & WS_VISIBLE)) return giveInteger(session, -1);
    const HWND window = control->window;
    SendMessageA(window, WM_SETREDRAW, redraw != 0, 0);
    if (redraw)
        RedrawWindow(window, nullptr, 0, RDW_INVALIDATE | RDW_ERASE | RDW_FRAME | RDW_ALLCHILDREN | RDW_UPDATENOW);
    return giveInteger(session, 1);
}

SYSTEM_FUNCTION(fnPointerX) {
    return givePointer(session, true);
}
SYSTEM_FUNCTION(fnPointerY) {
    return givePointer(session, false);
}

SYSTEM_FUNCTION(fnHandle) {
    Arguments arguments(session, count);
    ob_obinst* object = arguments.object();
    const int32_t previous = arguments.hasMore() ? arguments.shortNumber() : 0;
    if (arguments.anyNull()) return giveNull(session, type_long);
    const FN_RUNTIME_DATA* data = session->window_data;
    if (data && object && object == data->application) {
        const void* instance = previous ? data->previousInstance : data->hostInstance;
        if (!instance && !previous) instance = &__ehdr_start;   // where the program begins
        return giveLong(session, static_cast<int32_t>(reinterpret_cast<uintptr_t>(instance)));
    }
    if (const MenuItem* item = FN_MenuItemFindInst(session, object))
        return giveLong(session, static_cast<int32_t>(item->popup ? item->popup : item->menu));
    if (object && systemClassOf(session, object) == class_rowscape_child)
        return giveLong(session, static_cast<int32_t>(FN_RSGetHandle(session, object)));
    const FN_CTLDATA* control = FN_CtlFromInst(session, object);
    return giveLong(session,
                    control && control->type() != class_data_store ? static_cast<int32_t>(control->window) : 0);
}
