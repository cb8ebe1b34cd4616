// The dialog for a printer's settings.

#pragma once

#include "toolkit/printing/devices.h"

namespace platform::printing {

// False, with the settings as they were, when the person cancels or nobody can be asked.
bool changeSettings(HWND owner, const Device& device, DEVMODEA& settings);

}   // namespace platform::printing
