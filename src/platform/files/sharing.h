// Who may use a file at the same time, among all programs of this system.
//
// Whoever opens a file says what it will do (read, write) and what others may do meanwhile. Both are
// kept as locks of the kernel on the open file, far beyond any data, so they end with the file or with
// the process, and two openings in one process count like those of two.

#pragma once

#include <cstdint>
#include <utility>

#include "platform/files/descriptor.h"

namespace platform {

// False when another holder forbids it, or does what this one would forbid. Never waits for a holder.
bool claimFile(int descriptor, uint32_t access, uint32_t share);
void withdrawClaim(int descriptor);

// Withdraws its claim before it is closed. A program that another thread is just starting has all our files open until it begins, and the
// locks would last as long: what was written a moment ago could not be moved or opened.
class ClaimedFile : public Descriptor {
public:
    explicit ClaimedFile(int number = -1) : Descriptor(number) {}
    ClaimedFile(ClaimedFile&&) = default;
    ClaimedFile& operator=(ClaimedFile&&) = default;
    ~ClaimedFile() {
        if (*this) withdrawClaim(**this);
    }
};

}   // namespace platform
