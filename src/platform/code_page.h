// Text that comes from files, or goes into them. The system itself works with UTF-8 alone (text.h); some formats prescribe
// code pages with one byte for each character, and old files are written so.

#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace platform {

enum class CodePage { western = 1252, old_western = 850 };

#pragma GCC visibility push(default)            // modules beside the library call this, too
uint32_t codeOf(uint8_t byte, CodePage page);   // its number in Unicode
#pragma GCC visibility pop
std::string inCodePage(std::string_view text, CodePage page);   // with "?" for what it lacks; no UTF-8 any more
std::string fromCodePage(std::string_view bytes, CodePage page);

// A text may have bytes that belong to no character, such as one half of an "é". A file that is to be read as UTF-8 again
// must not: in it these are characters of their own.
bool isUtf8(const std::string& text);
std::string inUtf8(const std::string& text);

}   // namespace platform
