// Texts between interfaces, which have 16-bit units, and all else.

#pragma once

#include <string>

#include "platform/text.h"

namespace platform::embedding {

inline std::u16string wideText(const std::string& text) {
    std::u16string result(widenText(nullptr, text.c_str(), 0), 0);
    widenText(result.data(), text.c_str(), static_cast<uint32_t>(result.size()) + 1);
    return result;
}
inline std::string utf8Text(const char16_t* text) {   // null is empty
    std::string result(text ? narrowText(nullptr, text, 0) : 0, 0);
    if (text) narrowText(result.data(), text, static_cast<uint32_t>(result.size()) + 1);
    return result;
}

}   // namespace platform::embedding
