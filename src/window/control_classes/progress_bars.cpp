// Progress bars, which show how far a piece of work is.

#include "toolkit/bars.h"
#include "toolkit/window.h"
#include "window/control_classes/bars.h"
#include "window/control_classes/control_class.h"
#include "window/controls/creation.h"
#include "window/controls/set_up.h"
#include "window/controls/updates.h"

using namespace updates;
using filling::Fields;
using Bar = system_classes::HorizontalProgressBar;
static_assert(Bar::field_count == system_classes::VerticalProgressBar::field_count);

namespace {

void fill(Fields& fields) {
    const bool isUpright = fields.control().type() == class_vertical_progress_bar;
    BarData& data = bars::fill(fields, "msctls_progress32", isUpright ? PBS_VERTICAL : 0);
    data.minimum = fields.number(Bar::Minimum);
    data.maximum = fields.number(Bar::Maximum);
    data.position = fields.number(Bar::Position);
    data.step = fields.number(Bar::Step);
    fields.style(PBS_SMOOTH, fields.isSet(Bar::Smooth));
}

void setUp(obThis*, FN_CTLDATA& control) {
    const auto& data = dataOf<BarData>(control);
    if (data.minimum || data.maximum) tell(control, PBM_SETRANGE, 0, bars::rangeOf(data));
    if (data.step) tell(control, PBM_SETSTEP, static_cast<uintptr_t>(data.step));
    if (data.position) tell(control, PBM_SETPOS, static_cast<uintptr_t>(data.position));
}

void settings(obThis* session, FN_CTLDATA* control, uint32_t field) {
    FN_CtlRefill(session, control);
    const BarData& data = dataOf<BarData>(*control);
    if (field == Bar::Position)
        SendMessageA(control->window, PBM_SETPOS, static_cast<uintptr_t>(data.position), 0);
    else if (field == Bar::Step)
        SendMessageA(control->window, PBM_SETSTEP, static_cast<uintptr_t>(data.step), 0);
    else
        SendMessageA(control->window, PBM_SETRANGE, 0, bars::rangeOf(data));
}

constexpr ChangedFields changes[] = {
    {Bar::Pointer, FN_UpdPointer},
    {Bar::Minimum, Bar::Step, settings},
    {Bar::Smooth, recreate},
};
static_assert(control_classes::haveRows<Bar, changes>());

}   // namespace

inline namespace application {

CONTROL_PROCEDURE(FN_ProgressBarWnd) {
    switch (message.number) {
    case WM_MOVE:
    case WM_SETFOCUS:
    case WM_KILLFOCUS: return message.byEvent();
    default: return control_messages::answerUsual(message);
    }
}

}   // namespace application

namespace control_classes {
namespace {

constexpr ControlClass progressBars(FN_SYSCLASS type) {
    return {.type = type,
            .kind = kind_progress,
            .fill = fill,
            .procedure = FN_ProgressBarWnd,
            .changes = changes,
            .ancestor = &draggable_object,
            .setUp = setUp};
}

}   // namespace

extern constexpr ControlClass horizontal_progress_bar = progressBars(class_horizontal_progress_bar);
extern constexpr ControlClass vertical_progress_bar = progressBars(class_vertical_progress_bar);

}   // namespace control_classes
