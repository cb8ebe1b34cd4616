// What scripts ask of a frame: its toolbars, its line of help, and the room that is left between the toolbars.
//
// Scripts count toolbars from 1 to 16, and their rows and places from 1.

#include "objmgr/handlers/call.h"
#include "toolkit/layout_units.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/toolbars/toolbars.h"
#include "window/windows/opening.h"

using namespace sysfunc;

namespace {

constexpr uint16_t toolbar_alignment = system_enumerations::ToolbarAlignment;

FN_CTLDATA* calledWindow(obThis* session) {
    FN_CTLDATA* control = FN_CtlFromInst(session, calledObject(session));
    return windowStateOf(control) ? control : nullptr;
}

bool isToolbar(int32_t number) {
    return number >= 1 && number <= 16;
}

// A toolbar of the window that a script changes; null when there is none of that number.
struct Toolbar {
    Toolbar(obThis* session, int32_t number) {
        const WindowState* state = windowStateOf(FN_CtlFromInst(session, calledObject(session)));
        if (!state || !isToolbar(number) || !state->toolbarGroups[static_cast<size_t>(number) - 1]) return;
        set = state->toolbars;
        group = state->toolbarGroups[static_cast<size_t>(number) - 1];
    }
    FN_TOOLSET* set = nullptr;
    uint32_t group = 0;
};

enum Edge { left, top, right, bottom };

int32_t barAt(obThis* session, const FN_CTLDATA& window, Edge edge) {
    return FN_WorkSpaceHasToolbar(session, window.window) ? FN_WorkSpaceRect(session, window.window, edge) : 0;
}

}   // namespace

SYSTEM_FUNCTION(fnGetToolbar) {
    Arguments arguments(session, count);
    const int32_t number = arguments.shortNumber();
    OT_REFPAK* visible = arguments.variable();
    OT_REFPAK* alignment = arguments.hasMore() ? arguments.variable() : nullptr;
    OT_REFPAK* title = arguments.hasMore() ? arguments.variable() : nullptr;
    if (arguments.anyNull()) return giveNull(session, type_integer);
    const FN_CTLDATA* window = calledWindow(session);
    int32_t isVisible = 0, where = 0;
    const char* caption = nullptr;
    if (!window || !isToolbar(number) ||
        !FN_ToolBarGetInfo(session, window->window, static_cast<uint32_t>(number) - 1, &isVisible, &where, &caption))
        return giveInteger(session, -1);
    if (visible) ot_assign_ref_bool(session, visible, isVisible != 0, 0);
    if (alignment) ot_assign_ref_enum(session, alignment, static_cast<uint16_t>(where), 0, toolbar_alignment);
    if (title) assignText(session, title, caption ? caption : "");
    return giveInteger(session, 1);
}

SYSTEM_FUNCTION(fnGetToolbarFixedPos) {
    Arguments arguments(session, count);
    const int32_t number = arguments.shortNumber();
    OT_REFPAK *row = arguments.variable(), *offset = arguments.variable();
    if (arguments.anyNull()) return giveNull(session, type_integer);
    const FN_CTLDATA* window = calledWindow(session);
    int32_t at = 0, place = 0;
    if (!window || !isToolbar(number) ||
        !FN_ToolBarGetFixedPos(session, window->window, static_cast<uint32_t>(number) - 1, &at, &place))
        return giveInteger(session, -1);
    if (row) ot_assign_ref_int(session, row, static_cast<int16_t>(at + 1), 0);
    if (offset) ot_assign_ref_int(session, offset, static_cast<int16_t>(place + 1), 0);
    return giveInteger(session, 1);
}

SYSTEM_FUNCTION(fnGetToolbarFloatPos) {
    Arguments arguments(session, count);
    const int32_t number = arguments.shortNumber();
    OT_REFPAK* variables[4];
    for (OT_REFPAK*& variable : variables) variable = arguments.variable();
    if (arguments.anyNull()) return giveNull(session, type_integer);
    const FN_CTLDATA* window = calledWindow(session);
    RECT place{};   // x, y, width and height
    if (!window || !isToolbar(number) ||
        !FN_ToolBarGetFloatPos(session, window->window, static_cast<uint32_t>(number) - 1, &place))
        return giveInteger(session, -1);
    const int32_t values[] = {place.left, place.top, place.right, place.bottom};
    for (int i = 0; i < 4; ++i)
        if (variables[i]) ot_assign_ref_int(session, variables[i], static_cast<int16_t>(values[i]), 0);
    return giveInteger(session, 1);
}

SYSTEM_FUNCTION(fnSetToolbar) {
    Arguments arguments(session, count);
    const int32_t number = arguments.shortNumber();
    const int32_t visible = arguments.item();
    const bool moves = arguments.hasMore();
    const int32_t alignment = moves ? arguments.item() : 0;
    const char* title = arguments.hasMore() ? arguments.text().data() : nullptr;
    if (arguments.anyNull()) return giveNull(session, type_integer);
    const Toolbar toolbar(session, number);
    if (!toolbar.set) return giveInteger(session, -1);
    FN_ToolGroupShow(toolbar.set, toolbar.group, visible != 0, 1);
    if (moves) FN_ToolGroupMove(toolbar.set, toolbar.group, static_cast<uint32_t>(alignment));
    if (title) FN_ToolGroupSetCaption(toolbar.set, toolbar.group, title);
    return giveInteger(session, 1);
}

SYSTEM_FUNCTION(fnSetToolbarFixedPos) {
    Arguments arguments(session, count);
    const int32_t number = arguments.shortNumber(), row = arguments.shortNumber(), offset = arguments.shortNumber();
    const int32_t insert = arguments.item();
    if (arguments.anyNull()) return giveNull(session, type_integer);
    const Toolbar toolbar(session, number);
    if (!toolbar.set) return giveInteger(session, -1);
    FN_ToolGroupSetRow(toolbar.set, toolbar.group, row - 1, offset - 1, insert != 0);
    return giveInteger(session, 1);
}

SYSTEM_FUNCTION(fnSetToolbarFloatPos) {
    Arguments arguments(session, count);
    const int32_t number = arguments.shortNumber();
    const int32_t x = arguments.shortNumber(), y = arguments.shortNumber();
    const int32_t width = arguments.shortNumber(), height = arguments.shortNumber();
    if (arguments.anyNull()) return giveNull(session, type_integer);
    const Toolbar toolbar(session, number);
    if (!toolbar.set) return giveInteger(session, -1);
    const RECT place{x, y, width, height};
    FN_ToolBarSetFloatPos(toolbar.set, toolbar.group, &place);
    return giveInteger(session, 1);
}

SYSTEM_FUNCTION(fnSetMicroHelp) {
    Arguments arguments(session, count);
    const char* text = arguments.text().data();
    if (arguments.anyNull()) return giveNull(session, type_integer);
    const FN_CTLDATA* window = calledWindow(session);
    return giveInteger(session, window ? FN_MicroHelpSet(window->window, text) : -1);
}

// ---- the room between the toolbars, in layout units; -1 for a window that isn't open

namespace {

int32_t giveRoom(obThis* session, bool isAcross, bool isPlace) {
    const FN_CTLDATA* window = calledWindow(session);
    if (!window) return giveInteger(session, -1);
    const Edge before = isAcross ? left : top, after = isAcross ? right : bottom;
    int32_t pixels;
    if (isPlace && FN_WorkSpaceHasToolbar(session, window->window)) {
        pixels = barAt(session, *window, before);
    } else if (isPlace) {
        const POINT corner = platform::mapped(POINT{}, window->window, 0);
        pixels = isAcross ? corner.x : corner.y;
    } else {
        const RECT client = platform::clientArea(window->window);
        pixels = (isAcross ? client.right : client.bottom) - barAt(session, *window, before) -
                 barAt(session, *window, after);
    }
    return giveInteger(session,
                       FN_ConvertUnits(pixels, isAcross ? horizontal_pixels_to_units : vertical_pixels_to_units));
}

}   // namespace

SYSTEM_FUNCTION(fnWorkSpaceX) {
    return giveRoom(session, true, true);
}
SYSTEM_FUNCTION(fnWorkSpaceY) {
    return giveRoom(session, false, true);
}
SYSTEM_FUNCTION(fnWorkSpaceWidth) {
    return giveRoom(session, true, false);
}
SYSTEM_FUNCTION(fnWorkSpaceHeight) {
    return giveRoom(session, false, false);
}
