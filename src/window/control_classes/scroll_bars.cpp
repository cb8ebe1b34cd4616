// Scroll bars that stand by themselves.

#include "toolkit/bars.h"
#include "toolkit/controls.h"
#include "toolkit/screen.h"
#include "toolkit/window.h"
#include "window/control_classes/bars.h"
#include "window/control_classes/control_class.h"
#include "window/controls/set_up.h"
#include "window/controls/updates.h"

using namespace updates;
using filling::Fields;
using Bar = system_classes::HorizontalScrollBar;
// Fills, sets up and updates horizontal and vertical scroll bars with one set of functions. The
// horizontal class's field numbers serve for both, which is why the field counts must agree; the
// control's type tells the direction where it matters. Filling puts the values into BarData, setUp
// applies them to the new window, and later changes refill the data before passing it on.
static_assert(Bar::field_count == system_classes::VerticalScrollBar::field_count);

namespace {

void fill(Fields& fields) {
    const bool isUpright = fields.control().type() == class_vertical_scroll_bar;
    BarData& data = bars::fill(fields, "scrollbar", isUpright ? SBS_VERT : 0);
    data.hasStandardSize = fields.isSet(Bar::StandardSize);
    data.minimum = fields.number(Bar::Minimum);
    data.maximum = fields.number(Bar::Maximum);
    data.position = fields.number(Bar::Position);
}

void setUp(obThis*, FN_CTLDATA& control) {
    const auto& data = dataOf<BarData>(control);
    if (data.hasStandardSize) {
        const bool isUpright = control.type() == class_vertical_scroll_bar;
        // Only the thickness is standard: an upright bar takes the system's width and keeps its
        // own height, a lying one the other way round.
        const int32_t width = isUpright ? GetSystemMetrics(SM_CXVSCROLL) : control.width;
        const int32_t height = isUpright ? control.height : GetSystemMetrics(SM_CYHSCROLL);
        MoveWindow(control.window, control.x, control.y, width, height, 0);
    }
    // The range must come before the position, because Windows cuts a position to the current
    // range. A new bar's range is 0 to 0, so a position of 40 set first would end up as 0.
    SetScrollRange(control.window, SB_CTL, data.minimum, data.maximum, 0);
    SetScrollPos(control.window, SB_CTL, data.position, 0);
}

void position(obThis* session, FN_CTLDATA* control, uint32_t) {
    FN_CtlRefill(session, control);
    // Unlike in setUp, the last argument asks for a redraw, as the bar may already be on the
    // screen.
    SetScrollPos(control->window, SB_CTL, dataOf<BarData>(*control).position, 1);
}

void range(obThis* session, FN_CTLDATA* control, uint32_t) {
    FN_CtlRefill(session, control);
    const BarData& data = dataOf<BarData>(*control);
    SetScrollRange(control->window, SB_CTL, data.minimum, data.maximum, 1);
}

// The standard size is applied in setUp alone, so changing it means creating the bar anew.
constexpr ChangedFields changes[] = {
    {Bar::Pointer, FN_UpdPointer},
    {Bar::StandardSize, recreate},
    {Bar::Minimum, Bar::Maximum, range},
    {Bar::Position, position},
};
static_assert(control_classes::haveRows<Bar, changes>());

}   // namespace

CONTROL_PROCEDURE(FN_HScrollBarWnd) {
    return bars::answer(message);
}
CONTROL_PROCEDURE(FN_VScrollBarWnd) {
    return bars::answer(message);
}

namespace control_classes {
namespace {

// The two classes differ only in their type and their window procedure, and both procedures hand
// their messages to bars::answer.
constexpr ControlClass scrollBars(FN_SYSCLASS type, WNDPROC procedure) {
    return {.type = type,
            .kind = kind_bar,
            .fill = fill,
            .procedure = procedure,
            .changes = changes,
            .ancestor = &draggable_object,
            .setUp = setUp};
}

}   // namespace

extern constexpr ControlClass horizontal_scroll_bar = scrollBars(class_horizontal_scroll_bar, FN_HScrollBarWnd);
extern constexpr ControlClass vertical_scroll_bar = scrollBars(class_vertical_scroll_bar, FN_VScrollBarWnd);

}   // namespace control_classes
