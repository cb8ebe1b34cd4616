// Text handed to a caller's buffer, as most calls of the platform do it.

#pragma once

#include <cstdint>
#include <cstring>
#include <string_view>

#include "platform/text.h"

namespace platform {

// Returns the length; when the text and its NUL do not fit, the size they need, and writes nothing.
inline uint32_t handOut(std::string_view text, char* buffer, uint32_t size) {
    if (text.size() >= size) return static_cast<uint32_t>(text.size()) + 1;
    text.copy(buffer, text.size());
    buffer[text.size()] = 0;
    return static_cast<uint32_t>(text.size());
}

// Returns the length copied: what does not fit is cut off, after a whole character.
inline uint32_t handOutCut(std::string_view text, char* buffer, uint32_t size) {
    if (!buffer || size == 0) return 0;
    uint32_t length = static_cast<uint32_t>(text.size());
    if (length >= size) length = wholeCharacters(text.data(), size - 1);
    text.copy(buffer, length);
    buffer[length] = 0;
    return length;
}

}   // namespace platform
