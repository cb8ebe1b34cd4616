// Floating-point operations raise no signal: their thread only notes that a result was out of range.

#pragma once

#include <cerrno>
#include <cfenv>

namespace process {

// Whether there was such a result since the last call. `errno` is then ERANGE.
inline bool takeRangeError() {
    if (!std::fetestexcept(FE_OVERFLOW | FE_DIVBYZERO)) return false;
    std::feclearexcept(FE_ALL_EXCEPT);
    errno = ERANGE;
    return true;
}

}   // namespace process
