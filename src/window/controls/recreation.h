// What is common to all ways in which a control gets another window while its object stays (recreation.cpp, presentations/making.cpp).

#pragma once

#include "window/descriptor.h"

namespace recreation {

void passFocus(const FN_CTLDATA& control, HWND fresh);   // also when the window around it gets the focus back
// The descriptor gets all that the fresh one has but its place among the others.
void takeOver(FN_CTLDATA& control, FN_CTLDATA& fresh);

}   // namespace recreation
