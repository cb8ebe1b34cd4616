// What the classes of fields for text have in common: with one line, with several, and masked ones.
//
// A field has its characters itself: none of them stands for another control. Tab, Enter and Escape belong to the window, unless
// a field with several lines takes them.

#pragma once

#include "window/control_classes/control_class.h"
#include "window/controls/control_messages.h"
#include "window/controls/filling.h"

namespace control_classes {

extern const ControlClass text_area;   // the ancestor of masked fields

}   // namespace control_classes

namespace text_fields {

void fillTextCase(filling::Fields& fields, uint32_t field);
void fillSeveralLines(filling::Fields& fields, TextAreaData& data);
void displayOnly(obThis* session, FN_CTLDATA* control, uint32_t field);   // when a script changes it

bool isForWindow(const control_messages::Message& message);        // a key
bool refusesKey(const control_messages::Message& message);         // that would change the text while nobody may
bool refusesCharacter(const control_messages::Message& message);   // with a beep
intptr_t answerLine(const control_messages::Message& message);
intptr_t endField(const control_messages::Message& message);   // the field still finds its descriptor while it ends

}   // namespace text_fields
