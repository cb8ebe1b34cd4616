// Track bars, which choose a number by a slider.

#include "toolkit/bars.h"
#include "toolkit/window.h"
#include "window/control_classes/bars.h"
#include "window/control_classes/control_class.h"
#include "window/controls/creation.h"
#include "window/controls/set_up.h"
#include "window/controls/updates.h"

using namespace updates;
using filling::Fields;
using Bar = system_classes::HorizontalTrackBar;
static_assert(Bar::field_count == system_classes::VerticalTrackBar::field_count);

namespace {

void fill(Fields& fields) {
    constexpr uint32_t marks[] = {0, TBS_TOP, TBS_BOTH, TBS_NOTICKS};
    const bool isUpright = fields.control().type() == class_vertical_track_bar;
    BarData& data =
        bars::fill(fields, "msctls_trackbar32", TBS_AUTOTICKS | TBS_ENABLESELRANGE | (isUpright ? TBS_VERT : TBS_HORZ));
    data.minimum = fields.number(Bar::Minimum);
    data.maximum = fields.number(Bar::Maximum);
    data.position = fields.number(Bar::Position);
    data.tickFrequency = fields.number(Bar::TickFrequency);
    data.page = fields.number(Bar::PageSize);
    data.line = fields.number(Bar::LineSize);
    data.sliderSize = fields.number(Bar::SliderSize);
    fields.style(TBS_FIXEDLENGTH, data.sliderSize != 0);
    fields.style(TBS_NOTHUMB, !fields.isSet(Bar::SliderShown));
    fields.style(marks[fields.choice(Bar::TickMarks, std::size(marks) - 1)]);
}

void setUp(obThis*, FN_CTLDATA& control) {
    const auto& data = dataOf<BarData>(control);
    if (data.minimum || data.maximum) tell(control, TBM_SETRANGE, 1, bars::rangeOf(data));
    if (data.line) tell(control, TBM_SETLINESIZE, 0, data.line);
    if (data.tickFrequency) tell(control, TBM_SETTICFREQ, static_cast<uintptr_t>(data.tickFrequency));
    if (data.page) tell(control, TBM_SETPAGESIZE, 0, data.page);
    if (data.sliderSize) tell(control, TBM_SETTHUMBLENGTH, static_cast<uintptr_t>(data.sliderSize));
    if (data.position) tell(control, TBM_SETPOS, 1, data.position);
}

void settings(obThis* session, FN_CTLDATA* control, uint32_t field) {
    FN_CtlRefill(session, control);
    const BarData& data = dataOf<BarData>(*control);
    const HWND window = control->window;
    switch (field) {
    case Bar::Minimum:
    case Bar::Maximum: SendMessageA(window, TBM_SETRANGE, 1, bars::rangeOf(data)); break;
    case Bar::Position: SendMessageA(window, TBM_SETPOS, 1, data.position); break;
    case Bar::TickFrequency: SendMessageA(window, TBM_SETTICFREQ, static_cast<uintptr_t>(data.tickFrequency), 0); break;
    case Bar::PageSize: SendMessageA(window, TBM_SETPAGESIZE, 0, data.page); break;
    case Bar::LineSize: SendMessageA(window, TBM_SETLINESIZE, 0, data.line); break;
    case Bar::SliderSize:
        FN_CtlRestyle(session, control);
        SendMessageA(window, TBM_SETTHUMBLENGTH, static_cast<uintptr_t>(dataOf<BarData>(*control).sliderSize), 0);
        break;
    default: FN_CtlRestyle(session, control);   // the slider and the marks are styles
    }
}

constexpr ChangedFields changes[] = {
    {Bar::Pointer, FN_UpdPointer},
    {Bar::Minimum, Bar::TickMarks, settings},
};
static_assert(control_classes::haveRows<Bar, changes>());

}   // namespace

inline namespace application {

CONTROL_PROCEDURE(FN_TrackBarWnd) {
    return bars::answer(message);
}

}   // namespace application

namespace control_classes {
namespace {

constexpr ControlClass trackBars(FN_SYSCLASS type) {
    return {.type = type,
            .kind = kind_bar,
            .fill = fill,
            .procedure = FN_TrackBarWnd,
            .changes = changes,
            .ancestor = &draggable_object,
            .setUp = setUp};
}

}   // namespace

extern constexpr ControlClass horizontal_track_bar = trackBars(class_horizontal_track_bar);
extern constexpr ControlClass vertical_track_bar = trackBars(class_vertical_track_bar);

}   // namespace control_classes
