// The person's side: the window of class "kzrs80", its keys and its mouse, the field that is being edited. All of it works for a
// presentation without a window, too, whose scripts do what a person would.

#pragma once

#include <string>

#include "platform/types.h"

namespace presentation {

struct Presentation;

// Send RowChanging, RowChanged and ItemChangeFocus, and take over what was typed before. 1, or -1 when it is refused.
int32_t goToRow(Presentation& presentation, uint32_t row);
int32_t goToColumn(Presentation& presentation, uint32_t column);

// Makes an item of what stands in the current field (rows/entering.h). 1, also when there is nothing; -1 when it is refused.
int32_t acceptText(Presentation& presentation);

// 1312 and its kin, from a window message or `rsSendMessage`.
intptr_t handleRequest(Presentation& presentation, uint32_t request, uintptr_t word, intptr_t value);

void repaint(Presentation& presentation);   // after a change of the description; rows tell by themselves

}   // namespace presentation
