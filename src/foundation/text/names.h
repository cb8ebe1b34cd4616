// Whether two names are the same. Those of classes, variables, library entries and parts of a text have two cases for A to Z alone.

#pragma once

#include <string_view>

#include "foundation/text/multibyte.h"

namespace text {

inline bool isSameName(const char* a, const char* b) {   // null is no name
    return a && b && compareTextNoCase(a, b) == 0;
}
inline bool isSameName(std::string_view a, std::string_view b) {
    return a.size() == b.size() && _strnicmp(a.data(), b.data(), static_cast<uint32_t>(a.size())) == 0;
}

}   // namespace text
