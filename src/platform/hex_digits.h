// Hexadecimal digits, and the bytes that addresses have as such: "%20" is a blank.

#pragma once

#include <cstdint>
#include <string_view>

namespace platform {

constexpr int32_t hexDigit(char digit) {   // its value; -1 for any other character
    const char small = static_cast<char>(digit | 0x20);
    return digit >= '0' && digit <= '9' ? digit - '0' : small >= 'a' && small <= 'f' ? small - 'a' + 10 : -1;
}

constexpr int32_t percentByte(std::string_view text) {   // that the text begins with; -1 when it begins otherwise
    const int32_t high = text.size() > 2 && text[0] == '%' ? hexDigit(text[1]) : -1;
    const int32_t low = high < 0 ? -1 : hexDigit(text[2]);
    return low < 0 ? -1 : high * 16 + low;
}

}   // namespace platform
