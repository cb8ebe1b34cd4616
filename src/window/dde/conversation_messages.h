// Messages by which programs link their data and send each other commands.

#pragma once

#include "platform/types.h"
#include "toolkit/dde.h"

inline namespace application {   // within the library

void FN_DdeMessage(HWND window, uint32_t message, uintptr_t word, intptr_t value);

}   // namespace application
