// The controls of one window, for objects that ask who else is there (document_window.cpp).

#pragma once

#include "ole/controls/records.h"
#include "platform/counted.h"
#include "velmorandine/embedding.h"

namespace ole {

// Each control enters its window when it is made and leaves it at its end. The window goes with the last one.
int32_t enterDocumentWindow(HWND window, KZROICONTROL& control);   // the place, from 1, or a code
void leaveDocumentWindow(KZROICONTROL& control);
platform::Counted<IOleContainer> containerOf(HWND window);   // empty for a window without controls

}   // namespace ole
