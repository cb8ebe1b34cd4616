// The pointer says "wait" as long as this lives.

#pragma once

#include "toolkit/drawing.h"
#include "toolkit/input.h"

namespace ole {

class WaitPointer {
public:
    WaitPointer() : before_(SetCursor(platform::systemCursor(IDC_WAIT))) {}
    ~WaitPointer() { SetCursor(before_); }
    WaitPointer& operator=(WaitPointer&&) = delete;

private:
    HCURSOR before_;
};

}   // namespace ole
