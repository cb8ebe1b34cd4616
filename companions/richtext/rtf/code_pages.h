// Old RTF has its letters beyond ASCII in the code page of their font.

#pragma once

#include <string>
#include <string_view>

namespace richtext::rtf {

int32_t codePageOfCharset(int32_t charset);   // 0 for none of its own
std::string decoded(std::string_view bytes, int32_t codePage);
void addCharacter(std::string& text, uint32_t code);   // one that no text can have becomes U+FFFD

}   // namespace richtext::rtf
