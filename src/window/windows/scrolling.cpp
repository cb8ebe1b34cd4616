// Scrolling windows and user objects that are larger than what is seen of them.

#include <utility>

#include "toolkit/current_field.h"
#include "toolkit/layout_units.h"
#include "toolkit/messages/after_click.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/controls/procedures.h"
#include "window/pictures/drawing.h"
#include "window/windows/opening.h"

namespace {

struct Direction {
    int32_t bar;
    uint32_t style;
    bool isHorizontal;
};
constexpr Direction across{SB_HORZ, WS_HSCROLL, true}, down{SB_VERT, WS_VSCROLL, false};

ScrollRange* rangeOf(FN_CTLDATA& control, const Direction& direction) {
    const auto pick = [&](auto& state) { return direction.isHorizontal ? &state.horizontal : &state.vertical; };
    if (control.type() == class_window) return pick(stateOf<WindowState>(control));
    return control.type() == class_user_object ? pick(stateOf<UserObjectState>(control)) : nullptr;
}

const ScrollSteps& stepsOf(FN_CTLDATA& control) {
    return control.type() == class_window ? dataOf<WindowData>(control).steps : dataOf<UserObjectData>(control).steps;
}

void scrollTo(FN_CTLDATA& control, const Direction& direction, int32_t wanted) {
    const HWND window = control.window;
    ScrollRange& range = *rangeOf(control, direction);
    wanted = std::clamp(wanted, 0, range.maximum);
    const int32_t move = wanted - range.position;
    if (move == 0) return;
    range.position = wanted;
    FN_DrawObjScroll(window, direction.isHorizontal, -move);
    ScrollWindow(window, direction.isHorizontal ? -move : 0, direction.isHorizontal ? 0 : -move, nullptr, nullptr);
    SetScrollPos(window, direction.bar, wanted, 1);
    UpdateWindow(window);
}

// The window's own style has lost the bar while there is nothing to scroll. A response window has none, and a
// frame gives them to the area for sheets.
bool wantsBar(FN_CTLDATA& control, const Direction& direction) {
    const bool mayScroll = control.type() != class_window || dataOf<WindowData>(control).type < type_response;
    return mayScroll && control.style & direction.style;
}

void setRange(FN_CTLDATA& control, const Direction& direction) {
    constexpr int32_t lines_in_all = 100, usual_lines_per_page = 10;
    ScrollRange& range = *rangeOf(control, direction);
    const ScrollSteps& steps = stepsOf(control);
    const int32_t units = direction.isHorizontal ? steps.unitsPerColumn : steps.unitsPerLine;
    int32_t lines = direction.isHorizontal ? steps.columnsPerPage : steps.linesPerPage;
    if (units) {
        range.line =
            FN_ConvertUnits(units, direction.isHorizontal ? horizontal_units_to_pixels : vertical_units_to_pixels);
        range.maximum = lines_in_all * range.line;
    } else {
        const RECT inside = platform::clientArea(control.window), outside = platform::windowPlace(control.window);
        range.line = (direction.isHorizontal ? inside.width() : inside.height()) / lines_in_all;
        range.maximum = direction.isHorizontal ? control.width - outside.width() : control.height - outside.height();
        const WindowState* state = windowStateOf(&control);
        if (!direction.isHorizontal && state && state->kind == window_sheet && state->menu)
            range.maximum -= GetSystemMetrics(SM_CYMENU);
    }
    range.line = std::max(range.line, 1);
    range.maximum = std::max(range.maximum, 0);
    if (lines < 1 || lines > lines_in_all) lines = usual_lines_per_page;
    range.page = lines * range.line;
    const HWND window = control.window;
    SetScrollRange(window, direction.bar, 0, range.maximum, 0);
    if (FN_CtlFromHwnd(window) != &control)
        return;                                     // the bar has changed the size, and a script has closed the window
    scrollTo(control, direction, range.position);   // back, where there is more room now
    SetScrollPos(window, direction.bar, range.position, 1);
}

void scroll(HWND window, uintptr_t code, const Direction& direction) {
    FN_CTLDATA* control = FN_CtlFromHwnd(window);
    ScrollRange* range = control ? rangeOf(*control, direction) : nullptr;
    if (!range) return;
    const auto thumb = static_cast<int32_t>(code >> 16 & 0xFFFF);
    int32_t wanted = range->position;
    switch (code & 0xFFFF) {
    case SB_LINEUP: wanted -= range->line; break;
    case SB_LINEDOWN: wanted += range->line; break;
    case SB_PAGEUP: wanted -= range->page; break;
    case SB_PAGEDOWN: wanted += range->page; break;
    case SB_THUMBTRACK: wanted = thumb; break;
    case SB_TOP: wanted = 0; break;
    case SB_BOTTOM: wanted = range->maximum; break;
    default: return;
    }
    scrollTo(*control, direction, wanted);
}

RECT placeWithin(HWND around, HWND window) {
    return platform::mapped(platform::windowPlace(window), 0, around);
}

// The next window or user object around this one that has scroll bars; 0 for none.
HWND scrollingAround(HWND window) {
    while (window && GetWindowLongA(window, GWL_STYLE) & WS_CHILD) {
        window = GetParent(window);
        FN_CTLDATA* control = FN_CtlFromHwnd(window);
        if (control && control->style & (WS_HSCROLL | WS_VSCROLL) && rangeOf(*control, down)) return window;
    }
    return 0;
}

// What has the keyboard: a window, or a field that a Rowscape paints. Its events aren't for this question.
RECT placeOfKeys(HWND around, HWND focus) {
    RECT field;
    const FN_CTLDATA* control = FN_CtlFromHwnd(focus);
    const WNDPROC own = control && control->type() == class_rowscape ? control_procedures::previous(focus) : nullptr;
    if (!own || !CallWindowProcA(own, focus, platform::message_place_of_field, 0, reinterpret_cast<intptr_t>(&field)))
        return placeWithin(around, focus);
    return platform::mapped(field, focus, around);
}

// The whole control if there is room for it, else the part that has the keyboard.
void scrollToFocus(FN_CTLDATA& around, const Direction& direction, HWND focus) {
    const auto from = [&](const RECT& place) { return direction.isHorizontal ? place.left : place.top; };
    const auto to = [&](const RECT& place) { return direction.isHorizontal ? place.right : place.bottom; };
    const RECT seen = platform::clientArea(around.window);
    const FN_CTLDATA* control = controlAround(focus);
    if (!control) return;   // a script has closed it
    RECT place = placeWithin(around.window, control->window);
    if (to(place) - from(place) > to(seen)) place = placeOfKeys(around.window, focus).within(place);
    if (place.isEmpty()) return;   // a list has scrolled it away
    const int32_t move = std::min(std::max(to(place) - to(seen), 0), from(place));
    scrollTo(around, direction, rangeOf(around, direction)->position + move);
}

}   // namespace

inline namespace application {

void FN_WndHScroll(HWND window, uintptr_t code) {
    scroll(window, code, across);
}

void FN_WndVScroll(HWND window, uintptr_t code) {
    scroll(window, code, down);
}

KeysPlace KeysPlace::now() {
    const HWND focus = GetFocus();
    const FN_CTLDATA* control = controlAround(focus);
    if (!control) return {};
    const RECT place = scrollingAround(focus) ? placeOfKeys(control->window, focus) : RECT{};
    return {FN_FindFrameWindow(focus), focus, {place.left, place.top}};
}

void FN_WndShowFocus() {
    const HWND focus = GetFocus();
    for (HWND each = scrollingAround(focus); each; each = scrollingAround(each)) {
        for (const Direction& direction : {across, down}) {
            FN_CTLDATA* control = FN_CtlFromHwnd(each);
            if (control && control->style & direction.style) scrollToFocus(*control, direction, focus);
        }
    }
}

void FN_WndFollowKeys(KeysPlace& last, bool isKey) {
    const KeysPlace now = KeysPlace::now();
    const KeysPlace before = std::exchange(last, now);
    const bool hasMoved = now.focus != before.focus || (isKey && now.within != before.within);
    if (hasMoved && now.around && now.around == before.around && !platform::isClicking()) FN_WndShowFocus();
}

void FN_WndScrollRange(HWND window) {
    for (const Direction& direction : {across, down}) {
        FN_CTLDATA* control = FN_CtlFromHwnd(window);
        if (control && rangeOf(*control, direction) && wantsBar(*control, direction)) setRange(*control, direction);
    }
}

}   // namespace application
