// What a thread does while another program works for it: windows are painted, what a person types into them after a while is dropped,
// and a call that lasts longer than the thread's time-out ends with an error.

#pragma once

#include "platform/components.h"

namespace ole {

// Registers the filter with the thread, for as long as the application is begun.
HRESULT beginWaiting();
void endWaiting();

// The other program is busy: waits before the next try. False when the time-out has passed since the first.
bool waitToTryAgain(uint32_t elapsed);

}   // namespace ole
