// Calls of the presentation engine for a document in place that it has.

#pragma once

#include "platform/types.h"

namespace presentation_objects {

void resized(HWND presentation);
void windowActivated(HWND presentation, bool active);

}   // namespace presentation_objects
