// Blanks: spaces, tabs and line ends.

#pragma once

#include <string_view>

namespace platform {

constexpr bool isBlank(char character) {
    return character == ' ' || (character >= '\t' && character <= '\r');
}

constexpr std::string_view trimmed(std::string_view text) {   // without those before and after it
    while (!text.empty() && isBlank(text.front())) text.remove_prefix(1);
    while (!text.empty() && isBlank(text.back())) text.remove_suffix(1);
    return text;
}

}   // namespace platform
