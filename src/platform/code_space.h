// Memory for machine code that is made while the program runs.
//
// It is seen at two addresses: code is written at one and runs at the other, so no page can ever be both written and run.

#pragma once

#include <cstddef>
#include <cstdint>

namespace platform {

struct CodeSpace {
    uint8_t* written;
    uint8_t* run;    // below 4 GB
    uint32_t size;   // 0 when the system allows none
};
// Stays until the process ends. Takes memory only for what is written.
CodeSpace reserveCodeSpace(uint32_t size);

bool canRound();   // whether the processor has an instruction that rounds numbers: not all that run our code do

}   // namespace platform
