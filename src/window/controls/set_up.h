// What several classes of controls are told when their window is there.

#pragma once

#include <vector>

#include "toolkit/window.h"
#include "window/descriptor.h"

inline intptr_t tell(const FN_CTLDATA& control, uint32_t message, uintptr_t word = 0, intptr_t value = 0) {
    return SendMessageA(control.window, message, word, value);
}

template <class Value>
intptr_t addressOf(const Value* value) {
    return reinterpret_cast<intptr_t>(value);
}

void showRightEnd(const FN_CTLDATA& control);   // where texts that run from the right begin
void setTabStops(const FN_CTLDATA& control, uint32_t message, const std::vector<int32_t>& stops);
