// Who may use a file at the same time, among all programs of this system.
//
// Whoever opens a file says what it will do (read, write) and what others may do meanwhile. Both are
// kept as locks of the kernel on the open file, far beyond any data, so they end with the file or with
// the process, and two openings in one process count like those of two.

#pragma once

#include <cstdint>

namespace platform {

// False when another holder forbids it, or does what this one would forbid. Never waits for a holder.
bool claimFile(int descriptor, uint32_t access, uint32_t share);

}   // namespace platform
