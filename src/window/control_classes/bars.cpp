// Bars that stand for a number in a range: scroll bars by themselves, track bars, which choose it by a slider, and progress bars, which show how
// far a piece of work is. Each comes in two classes, with the same fields.

#include "toolkit/bars.h"
#include "toolkit/controls.h"
#include "window/control_classes/control_class.h"
#include "window/controls/control_messages.h"
#include "window/controls/filling.h"
#include "window/controls/set_up.h"
#include "window/controls/updates.h"

using namespace control_messages;
using namespace updates;
using filling::Fields;
using platform::halves;
using system_classes::HorizontalProgressBar;
using system_classes::HorizontalScrollBar;
using system_classes::HorizontalTrackBar;

static_assert(HorizontalScrollBar::field_count == system_classes::VerticalScrollBar::field_count);
static_assert(HorizontalTrackBar::field_count == system_classes::VerticalTrackBar::field_count);
static_assert(HorizontalProgressBar::field_count == system_classes::VerticalProgressBar::field_count);

namespace {

template <class Bar>
BarData& fill(Fields& fields, const char* windowClass, uint32_t style) {
    fields.begin(windowClass, style);
    fields.pointer(Bar::Pointer);
    auto& data = fields.data<BarData>();
    data.minimum = fields.number(Bar::Minimum);
    data.maximum = fields.number(Bar::Maximum);
    data.position = fields.number(Bar::Position);
    return data;
}

intptr_t answer(const Message& message) {   // tells the window of the focus
    if (message.number == WM_SETFOCUS) FN_CtlNotifyParent(message.window, bar_focused);
    if (message.number == WM_KILLFOCUS) FN_CtlNotifyParent(message.window, bar_left);
    return answerUsual(message);
}

// ---- scroll bars

void fillScrollBar(Fields& fields) {
    const bool isUpright = fields.control().type() == class_vertical_scroll_bar;
    BarData& data = fill<HorizontalScrollBar>(fields, "scrollbar", isUpright ? SBS_VERT : 0);
    data.hasStandardSize = fields.isSet(HorizontalScrollBar::StandardSize);
}

void setUpScrollBar(obThis*, FN_CTLDATA& control) {
    const auto& data = dataOf<BarData>(control);
    if (data.hasStandardSize) {
        const bool isUpright = control.type() == class_vertical_scroll_bar;
        const int32_t width = isUpright ? GetSystemMetrics(SM_CXVSCROLL) : control.width;
        const int32_t height = isUpright ? control.height : GetSystemMetrics(SM_CYHSCROLL);
        MoveWindow(control.window, control.x, control.y, width, height, 0);
    }
    SetScrollRange(control.window, SB_CTL, data.minimum, data.maximum, 0);
    SetScrollPos(control.window, SB_CTL, data.position, 0);
}

void scrollBar(obThis* session, FN_CTLDATA* control, uint32_t field) {
    FN_CtlRefill(session, control);
    const BarData& data = dataOf<BarData>(*control);
    if (field != HorizontalScrollBar::Position) SetScrollRange(control->window, SB_CTL, data.minimum, data.maximum, 1);
    SetScrollPos(control->window, SB_CTL, data.position, 1);
}

constexpr ChangedFields scroll_bar_changes[] = {
    {HorizontalScrollBar::Pointer, FN_UpdPointer},
    {HorizontalScrollBar::StandardSize, recreate},
    {HorizontalScrollBar::Minimum, HorizontalScrollBar::Position, scrollBar},
};
static_assert(control_classes::haveRows<HorizontalScrollBar, scroll_bar_changes>());

// ---- track bars

void fillTrackBar(Fields& fields) {
    using Bar = HorizontalTrackBar;
    constexpr uint32_t marks[] = {0, TBS_TOP, TBS_BOTH, TBS_NOTICKS};
    const bool isUpright = fields.control().type() == class_vertical_track_bar;
    BarData& data =
        fill<Bar>(fields, "msctls_trackbar32", TBS_AUTOTICKS | TBS_ENABLESELRANGE | (isUpright ? TBS_VERT : TBS_HORZ));
    data.tickFrequency = fields.number(Bar::TickFrequency);
    data.page = fields.number(Bar::PageSize);
    data.line = fields.number(Bar::LineSize);
    data.sliderSize = fields.number(Bar::SliderSize);
    fields.style(TBS_FIXEDLENGTH, data.sliderSize != 0);
    fields.style(TBS_NOTHUMB, !fields.isSet(Bar::SliderShown));
    fields.style(marks[fields.choice(Bar::TickMarks, std::size(marks) - 1)]);
}

void setUpTrackBar(obThis*, FN_CTLDATA& control) {
    const auto& data = dataOf<BarData>(control);
    if (data.minimum || data.maximum) tell(control, TBM_SETRANGE, 1, halves(data.minimum, data.maximum));
    if (data.line) tell(control, TBM_SETLINESIZE, 0, data.line);
    if (data.tickFrequency) tell(control, TBM_SETTICFREQ, static_cast<uintptr_t>(data.tickFrequency));
    if (data.page) tell(control, TBM_SETPAGESIZE, 0, data.page);
    if (data.sliderSize) tell(control, TBM_SETTHUMBLENGTH, static_cast<uintptr_t>(data.sliderSize));
    if (data.position) tell(control, TBM_SETPOS, 1, data.position);
}

void trackBar(obThis* session, FN_CTLDATA* control, uint32_t field) {
    using Bar = HorizontalTrackBar;
    const bool isStyle = field >= Bar::SliderSize;   // so are the slider and the marks
    isStyle ? FN_CtlRestyle(session, control) : refill(session, control, field);
    const BarData& data = dataOf<BarData>(*control);
    switch (field) {
    case Bar::Minimum:
    case Bar::Maximum: tell(*control, TBM_SETRANGE, 1, halves(data.minimum, data.maximum)); [[fallthrough]];
    case Bar::Position: tell(*control, TBM_SETPOS, 1, data.position); break;
    case Bar::TickFrequency: tell(*control, TBM_SETTICFREQ, static_cast<uintptr_t>(data.tickFrequency)); break;
    case Bar::PageSize: tell(*control, TBM_SETPAGESIZE, 0, data.page); break;
    case Bar::LineSize: tell(*control, TBM_SETLINESIZE, 0, data.line); break;
    case Bar::SliderSize: tell(*control, TBM_SETTHUMBLENGTH, static_cast<uintptr_t>(data.sliderSize)); break;
    default: break;
    }
}

constexpr ChangedFields track_bar_changes[] = {
    {HorizontalTrackBar::Pointer, FN_UpdPointer},
    {HorizontalTrackBar::Minimum, HorizontalTrackBar::TickMarks, trackBar},
};
static_assert(control_classes::haveRows<HorizontalTrackBar, track_bar_changes>());

// ---- progress bars

void fillProgressBar(Fields& fields) {
    using Bar = HorizontalProgressBar;
    const bool isUpright = fields.control().type() == class_vertical_progress_bar;
    BarData& data = fill<Bar>(fields, "msctls_progress32", isUpright ? PBS_VERTICAL : 0);
    data.step = fields.number(Bar::Step);
    fields.style(PBS_SMOOTH, fields.isSet(Bar::Smooth));
}

void setUpProgressBar(obThis*, FN_CTLDATA& control) {
    const auto& data = dataOf<BarData>(control);
    if (data.minimum || data.maximum) tell(control, PBM_SETRANGE, 0, halves(data.minimum, data.maximum));
    if (data.step) tell(control, PBM_SETSTEP, static_cast<uintptr_t>(data.step));
    if (data.position) tell(control, PBM_SETPOS, static_cast<uintptr_t>(data.position));
}

void progressBar(obThis* session, FN_CTLDATA* control, uint32_t field) {
    FN_CtlRefill(session, control);
    const BarData& data = dataOf<BarData>(*control);
    if (field == HorizontalProgressBar::Step) {
        tell(*control, PBM_SETSTEP, static_cast<uintptr_t>(data.step));
        return;
    }
    if (field != HorizontalProgressBar::Position) tell(*control, PBM_SETRANGE, 0, halves(data.minimum, data.maximum));
    tell(*control, PBM_SETPOS, static_cast<uintptr_t>(data.position));
}

constexpr ChangedFields progress_bar_changes[] = {
    {HorizontalProgressBar::Pointer, FN_UpdPointer},
    {HorizontalProgressBar::Minimum, HorizontalProgressBar::Step, progressBar},
    {HorizontalProgressBar::Smooth, recreate},
};
static_assert(control_classes::haveRows<HorizontalProgressBar, progress_bar_changes>());

}   // namespace

CONTROL_PROCEDURE(FN_HScrollBarWnd) {
    return answer(message);
}
CONTROL_PROCEDURE(FN_VScrollBarWnd) {
    return answer(message);
}

inline namespace application {

CONTROL_PROCEDURE(FN_TrackBarWnd) {
    return answer(message);
}
CONTROL_PROCEDURE(FN_ProgressBarWnd) {
    switch (message.number) {
    case WM_MOVE:
    case WM_SETFOCUS:
    case WM_KILLFOCUS: return message.byEvent();
    default: return answerUsual(message);
    }
}

}   // namespace application

namespace control_classes {

extern constexpr ControlClass horizontal_scroll_bar{
    .kind = kind_bar,
    .fill = fillScrollBar,
    .procedure = FN_HScrollBarWnd,
    .changes = scroll_bar_changes,
    .ancestor = &draggable_object,
    .setUp = setUpScrollBar,
};
extern constexpr ControlClass vertical_scroll_bar{
    .kind = kind_bar,
    .fill = fillScrollBar,
    .procedure = FN_VScrollBarWnd,
    .changes = scroll_bar_changes,
    .ancestor = &draggable_object,
    .setUp = setUpScrollBar,
};
extern constexpr ControlClass track_bar{
    .kind = kind_bar,
    .fill = fillTrackBar,
    .procedure = FN_TrackBarWnd,
    .changes = track_bar_changes,
    .ancestor = &draggable_object,
    .setUp = setUpTrackBar,
};
extern constexpr ControlClass progress_bar{
    .kind = kind_progress,
    .fill = fillProgressBar,
    .procedure = FN_ProgressBarWnd,
    .changes = progress_bar_changes,
    .ancestor = &draggable_object,
    .setUp = setUpProgressBar,
};

}   // namespace control_classes
