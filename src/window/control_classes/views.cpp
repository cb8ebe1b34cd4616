#include "window/control_classes/views.h"

using system_classes::ListViewControl;
using system_classes::TreeViewControl;

namespace views {

static_assert(uint32_t{ListViewControl::BorderStyle} == TreeViewControl::BorderStyle);   // and all before it

void fill(filling::Fields& fields, const char* windowClass) {
    fields.begin(windowClass, 0);
    fields.appearance<ListViewControl>();
    fields.control().accelerator = static_cast<uint32_t>(fields.number(ListViewControl::Accelerator));
    fields.borderIf(ListViewControl::Border, ListViewControl::BorderStyle);
}

intptr_t answer(const control_messages::Message& message) {
    switch (message.number) {
    case WM_SETFOCUS:
    case WM_CHAR:   // finds an item
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK: return message.byEvent();   // the view notices a drag itself
    default: return control_messages::answerUsual(message);
    }
}

}   // namespace views
