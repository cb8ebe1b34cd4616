// For measurements that show windows.

#pragma once

#include <cstdio>

#include "platform/near_stack.h"
#include "toolkit/presenter.h"

inline int measureOnDisplay(void (*measure)()) {   // what `main` answers
    if (!platform::presenting::presenter()) {
        std::puts("There is no display.");
        return 1;
    }
    onNearStack(measure);
    return 0;
}
