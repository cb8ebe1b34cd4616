// Arrays of the broker have a limit, since strangers could take all memory with them (small_arrays.cpp).

#pragma once

#include "platform/meanwhile.h"

namespace small_arrays {

// While one lives, the thread's arrays may have any size: they are made for values that are there already.
struct Unlimited : platform::Meanwhile<bool> {
    Unlimited();
};

}   // namespace small_arrays
