// What list views and trees have in common.

#pragma once

#include "window/controls/control_messages.h"
#include "window/controls/filling.h"
#include "window/controls/updates.h"

namespace views {

void fill(filling::Fields& fields, const char* windowClass);
intptr_t answer(const control_messages::Message& message);

// When a script changes a field that stands for a bit of the style, as the table says.
template <const auto& styles>
void styleBit(obThis* session, FN_CTLDATA* control, uint32_t field) {
    for (const auto& [each, bit, whenNot] : styles)
        if (each == field)
            FN_CtlSetStyleBits(session, control, updates::isSet(session, control, field) != whenNot ? bit : 0, bit);
}

}   // namespace views
