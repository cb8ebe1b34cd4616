// Text handed to a caller's buffer, as most calls of the platform do it.

#pragma once

#include <cstdint>
#include <cstring>
#include <string_view>

// Returns the length; when the text and its NUL do not fit, the size they need, and writes nothing.
inline uint32_t handOut(std::string_view text, char* buffer, uint32_t size) {
    if (text.size() >= size) return static_cast<uint32_t>(text.size()) + 1;
    std::memcpy(buffer, text.data(), text.size());
    buffer[text.size()] = 0;
    return static_cast<uint32_t>(text.size());
}
