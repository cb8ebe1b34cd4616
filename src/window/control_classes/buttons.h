// What the classes of buttons have in common, and those that are buttons to the platform: labels, pictures, graphs.

#pragma once

#include "window/controls/control_messages.h"

namespace buttons {

inline constexpr uint32_t right_aligned = 0x200;   // a style: the text of a button

void tellFocus(const control_messages::Message& message);   // to the window around it
intptr_t answer(const control_messages::Message& message);
// Of a label or a picture: nobody types there. When nobody comes to it but by a click, the field before has the keys again.
intptr_t answerAsText(const control_messages::Message& message);

// When a script changes a field.
void borderedText(obThis* session, FN_CTLDATA* control, uint32_t field);   // a border is drawn around the text

}   // namespace buttons
