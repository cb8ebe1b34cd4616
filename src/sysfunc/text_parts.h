// Places within a text as scripts count them: from 1.

#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>

namespace sysfunc {

// Where a part begins that a script asks for: what lies before the text counts as its start, and what lies after it as
// its end.
inline size_t offsetOf(int32_t start, size_t length) {
    return start < 2 ? 0 : std::min(static_cast<size_t>(start - 1), length);
}

}   // namespace sysfunc
