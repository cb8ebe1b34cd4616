// Memory for machine code that is made while the program runs.
//
// It is a file without a name, which only the process has: code is written to the file and runs where it is mapped. So no
// page can ever be both written and run, and what is written needs no pages of its own.

#pragma once

#include <cstddef>
#include <cstdint>

namespace platform {

struct CodeSpace {
    const uint8_t* run;   // below 4 GB
    uint32_t size;        // 0 when the system allows none
    int file;

    bool write(uint32_t offset, const void* bytes, size_t length) const;   // false when there is no memory

    // A process that forks shares the file with its child, and each would write over the other's code. So it makes a copy
    // before, of that many bytes, which the child then changes to. -1 and false when there is no memory.
    int copy(uint32_t used) const;
    bool changeTo(int copy);
    static void drop(int copy);
};
// Stays until the process ends. Takes memory only for what is written.
CodeSpace reserveCodeSpace(uint32_t size);
// A small one among the program's variables, where the processor has a page table already: making one takes as long as several
// page faults. Once.
CodeSpace firstCodeSpace();

bool canRound();   // whether the processor has an instruction that rounds numbers: not all that run our code do

}   // namespace platform
