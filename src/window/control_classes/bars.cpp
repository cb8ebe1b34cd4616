#include "window/control_classes/bars.h"

#include "toolkit/input.h"

using namespace control_messages;
using system_classes::HorizontalScrollBar;

namespace bars {

BarData& fill(filling::Fields& fields, const char* windowClass, uint32_t style) {
    fields.begin(windowClass, style);
    fields.pointer(HorizontalScrollBar::Pointer);
    return fields.data<BarData>();
}

intptr_t rangeOf(const BarData& data) {
    return static_cast<intptr_t>(static_cast<uint16_t>(data.minimum) |
                                 static_cast<uint32_t>(static_cast<uint16_t>(data.maximum)) << 16);
}

intptr_t answer(const Message& message) {
    if (message.number == WM_SETFOCUS) FN_CtlNotifyParent(message.window, bar_focused);
    if (message.number == WM_KILLFOCUS) FN_CtlNotifyParent(message.window, bar_left);
    return answerUsual(message);
}

}   // namespace bars
