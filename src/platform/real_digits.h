// Floating-point numbers as texts that people read, and programs in any country: with a point, and with the fewest digits that give the
// same number again.

#pragma once

#include <charconv>
#include <cmath>
#include <iterator>
#include <string>

namespace platform {

template <class Number>
std::string digitsOfReal(Number number) {   // 1000000, and not 1e+06
    const Number size = std::abs(number);
    const bool isPlain = size == 0 || (size >= Number(1e-6) && size < Number(1e15));
    char text[64];
    const auto format = isPlain ? std::chars_format::fixed : std::chars_format::scientific;
    return {text, std::to_chars(text, std::end(text), number, format).ptr};
}

}   // namespace platform
