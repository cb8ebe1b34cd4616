// What "~" stands for in the texts of scripts and expressions: ~n, ~t and the like, the character of a number (~065, ~h41, ~o101), and
// any other sign itself.

#pragma once

#include <algorithm>
#include <charconv>
#include <string_view>

namespace text {

// `at` is the place of the "~", and afterwards of what follows the character. Something has to follow the "~".
inline char readEscaped(std::string_view text, size_t& at) {
    const auto code = [&](int base, size_t most) {
        unsigned value = 0;
        const char* const begin = text.data() + at;
        at += static_cast<size_t>(std::from_chars(begin, begin + std::min(most, text.size() - at), value, base).ptr -
                                  begin);
        return static_cast<char>(value);
    };
    const char c = text[++at];
    if (c >= '0' && c <= '9') return code(10, 3);
    ++at;
    switch (c) {
    case 't': return '\t';
    case 'n': return '\n';
    case 'r': return '\r';
    case 'b': return '\b';
    case 'v': return '\v';
    case 'f': return '\f';
    case 'h': return code(16, 2);
    case 'o': return code(8, 3);
    default: return c;
    }
}

}   // namespace text
