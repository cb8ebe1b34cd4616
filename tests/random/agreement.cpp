/*
 * Checks that the windows on screen agree with the fields of the objects behind them, and puts the
 * first difference found into words; an empty string stands for agreement throughout. The entry
 * point goes through the session's active objects, comparing each with its own window, and only
 * when all of them agree does it look at the focus, the active window and the order of sheets as a
 * whole. It keeps no state between calls. GetFocus and GetActiveWindow answer for the calling
 * thread, so it has to run on the thread that owns the windows.
 */
#include "agreement.h"

#include "class_fields.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/session/session_parts.h"
#include "toolkit/controls/control.h"
#include "toolkit/input.h"
#include "toolkit/layout_units.h"
#include "toolkit/list_controls.h"
#include "toolkit/menus/menu_loop.h"
#include "toolkit/sheets.h"
#include "toolkit/windows/paint_state.h"
#include "window/active_objects.h"
#include "window/windows/window_data.h"

using namespace system_classes;

namespace {

// Builds a dotted path by recursing through the parent windows: a control of class b in a window
// of class w gives "w.b". The test against the control itself ends the recursion if the parent
// handle leads back to it.
std::string nameOf(const FN_CTLDATA& control) {
    const char* name = nullptr;
    control.instance->getClassName(&name);
    const FN_CTLDATA* around = FN_CtlFromHwnd(control.parent);
    const std::string own = name ? name : "";
    return around && around != &control ? nameOf(*around) + "." + own : own;
}

bool isWaiting(HWND window) {   // for the answer to a question, or with its owner
    // GetParent gives the owner of a popup window, so this climbs through owners as well as
    // parents. A null window gives false.
    for (HWND each = window; each; each = GetParent(each))
        if (!IsWindowEnabled(each) || IsIconic(each)) return true;
    return false;
}

std::string compare(obThis* session, const FN_CTLDATA& control) {
    const HWND window = control.window;
    if (!IsWindow(window)) return "has no window";
    // The system can give a destroyed window's handle to a new one, so a valid handle alone
    // doesn't prove that it is still this object's.
    if (FN_CtlFromHwnd(window) != &control) return "has the window of another object";
    const auto number = [&](uint32_t field) { return ob_get_int_field(session, control.instance, field); };
    const auto style = static_cast<uint32_t>(GetWindowLongA(window, GWL_STYLE));
    // The window's own style bit is read because IsWindowVisible would also be false for a control
    // whose parent is hidden.
    const bool isWindow = control.type() == class_window, isShown = style & WS_VISIBLE;
    if (const WindowState* state = windowStateOf(&control); state && state->isClosing)
        return "";   // hidden, and its object goes with it once its scripts have ended
    const FN_CTLDATA* const around = FN_CtlFromHwnd(GetParent(window));
    // Returning here skips the place, text and children of a page too, not just its visibility.
    if (around && around->type() == class_tab_control)
        return "";   // the chosen page is shown, where there is room for it
    if (isShown != (number(GraphicObject::Visible) != 0) && !(isWindow && isWaiting(GetParent(window))))
        return isShown ? "is shown and not Visible" : "is Visible and not shown";

    RECT place{};
    GetWindowRect(window, &place);
    POINT corner{place.left, place.top};
    // A child's place counts from its parent's client area, others' from the screen: a child at
    // 130 on the screen, in a client area that starts at 100, has X 30.
    if (style & WS_CHILD) ScreenToClient(GetParent(window), &corner);
    const struct {
        const char* name;
        uint32_t field;   // windows have the same numbers
        int32_t seen, units;
    } places[] = {{"X", DraggableObject::X, corner.x, horizontal_units_to_pixels},
                  {"Y", DraggableObject::Y, corner.y, vertical_units_to_pixels},
                  {"Width", DraggableObject::Width, place.width(), horizontal_units_to_pixels},
                  {"Height", DraggableObject::Height, place.height(), vertical_units_to_pixels}};
    for (const auto& [name, field, seen, units] : places) {
        // The Height of a drop-down includes its opened list, while the window's rectangle covers
        // only the closed part.
        const bool isWithList = field == DraggableObject::Height && control.kind() == kind_drop_down;
        if (const int32_t told = FN_ConvertUnits(number(field), units); told != seen && !isWithList)
            return std::string(name) + " is " + std::to_string(seen) + " pixels, not " + std::to_string(told);
    }

    if (isWindow) {
        const int32_t state = IsIconic(window) ? 1 : IsZoomed(window) ? 2 : 0;
        if (number(Window::WindowState) != state) return "has the state " + std::to_string(state);
    }
    if (control.kind() == kind_edit || control.kind() == kind_drop_down) {
        const auto* text = static_cast<const char*>(ob_get_ptr_field(session, control.instance, TextField::Text));
        const std::string told = text ? text : "", seen = platform::controls::textOf(window);
        const bool isUntouched = control.type() == class_masked_field && told.empty();   // it shows what its mask has
        // A drop-down may stay empty when its Text matches no item: "Red" passes with the items
        // "Blue" and "Green", but is reported if "Red" is in the list. The -1 makes the search
        // cover the whole list.
        const bool isNoItem = control.kind() == kind_drop_down && seen.empty() &&
                              SendMessageA(window, CB_FINDSTRINGEXACT, static_cast<uintptr_t>(-1),
                                           reinterpret_cast<intptr_t>(told.c_str())) == CB_ERR;
        if (seen != told && !isUntouched && !isNoItem) return "shows \"" + seen + "\", not \"" + told + "\"";
    }
    for (const FN_CTLDATA* child = control.firstChild; child; child = child->nextSibling)
        if (child->kind() != kind_shape && GetParent(child->window) != window)
            return "has a control that lies elsewhere";
    return "";
}

// IsWindowVisible takes the parents into account, the other two calls look at this window alone.
// Null gives false, which callers rely on when there is no active sheet.
bool isUsable(HWND window) {
    return IsWindowVisible(window) && IsWindowEnabled(window) && !IsIconic(window);
}

bool looksActive(HWND window) {
    // The lock is held until the result is worked out, since the found entry belongs to the shared
    // table.
    Locked guard(platform::windows::tables_lock);
    const platform::windows::Window* found = platform::windows::find(window);
    return found && found->paint && found->paint->captionActive;
}

// Who looks active has the keys: the active window, and within a frame the sheet in front. Nobody has them where that one can't be used.
std::string keysAreWrong() {
    if (platform::menus::running()) return "";   // a script may have opened it while the keys went elsewhere
    const HWND focus = GetFocus(), active = GetActiveWindow(), area = active ? GetDlgItem(active, sheet_area_id) : 0;
    const HWND sheet = area ? static_cast<HWND>(SendMessageA(area, WM_MDIGETACTIVE, 0, 0)) : 0;
    if (focus && platform::topLevelAround(focus) != active)
        return nameOfControl(focus) + " has the keys, and " + nameOfControl(active) + " is active";
    if (focus && focus != area && platform::sheetAreaAround(focus) && platform::sheetAround(focus) != sheet)
        return nameOfControl(focus) + " has the keys, and " + nameOfControl(sheet) + " is in front";
    // Focus on the frame itself or on its sheet area counts as nobody having the keys. Without a
    // sheet, the active window may hold the focus itself, so only a missing focus is reported
    // then.
    if (active && isUsable(active) && (!focus || focus == active || focus == area) &&
        isUsable(sheet ? sheet : active) && (!focus || sheet))
        return "nobody has the keys, and " + nameOfControl(sheet ? sheet : active) + " is in front";
    // Goes from the topmost sheet down. hasFront is a mere flag, set at the first usable sheet:
    // with B active, the order A, B is reported at A, while B, A passes. The check for a second
    // active look goes on for the sheets below.
    for (HWND each = area ? GetWindow(area, GW_CHILD) : 0, hasFront = 0; each; each = GetWindow(each, GW_HWNDNEXT)) {
        if (!isUsable(each) || platform::sheetAround(each) != each) continue;
        if (each != sheet && looksActive(each))
            return nameOfControl(each) + " looks active, and " + nameOfControl(sheet) + " is";
        if (each != sheet && !hasFront && isUsable(sheet)) return nameOfControl(each) + " lies over the active sheet";
        hasFront = 1;
    }
    if (sheet && !looksActive(sheet)) return nameOfControl(sheet) + " is active and doesn't look so";
    if (!focus) return "";
    for (HWND each = active; each; each = GetParent(each))
        if (IsIconic(each) || !IsWindowVisible(each)) return "";   // nobody sees any of them
    // Climbs from the focus up to and including the active window, as one hidden or disabled level
    // is enough to make the control unusable.
    for (HWND each = focus; each; each = each == active ? 0 : GetParent(each)) {
        const FN_CTLDATA* control = FN_CtlFromHwnd(each);
        const bool isHidden = !(GetWindowLongA(each, GWL_STYLE) & WS_VISIBLE);
        if (isHidden && control && control->type() == class_window) return "";   // by a script that then leads there
        if (isHidden || !IsWindowEnabled(each)) return nameOfControl(focus) + " has the keys, and nobody can use it";
    }
    // HideCaret succeeds only if the given window owns the caret, which makes it a test for that.
    // ShowCaret must follow, because hiding adds up and the caret would otherwise stay hidden.
    if (isField(focus) && !(HideCaret(focus) && ShowCaret(focus)))
        return nameOfControl(focus) + " has the keys, and the caret is elsewhere";
    return "";
}

}   // namespace

bool isField(HWND window) {
    // Starts empty, so that a failed call matches neither class name.
    char kind[20] = "";
    GetClassNameA(window, kind, sizeof kind);
    return kind == std::string("edit") || kind == std::string("KZEDIT80");
}

// Climbs to the nearest window that has an object, so an inner window without one is reported
// under the name of the control around it.
std::string nameOfControl(HWND window) {
    while (window && !FN_CtlFromHwnd(window)) window = GetParent(window);
    return window ? nameOf(*FN_CtlFromHwnd(window)) : "nothing";
}

std::string disagreement(obThis* session) {
    for (const FN_CTLDATA* each : partOf<ActiveObjects>(session).all) {
        if (each->kind() == kind_shape || each->type() == class_sheet_area || each->type() == class_data_store)
            continue;
        if (const std::string wrong = compare(session, *each); !wrong.empty()) return nameOf(*each) + " " + wrong;
    }
    return keysAreWrong();
}
