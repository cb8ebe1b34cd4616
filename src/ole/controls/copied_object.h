// A copy of a control's object, as the clipboard gets it and as it is dragged. It has a storage of its own, and its last picture: so no
// program runs for it.

#pragma once

#include "ole/controls/control.h"

namespace ole {

enum class CopyFor { clipboard, dragging };
int32_t copyObject(KZROICONTROL& control, CopyFor purpose, platform::Counted<IDataObject>* out);

}   // namespace ole
