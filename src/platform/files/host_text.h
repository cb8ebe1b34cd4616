// Names in the two forms that they have: people here write UTF-8, the system its code page.
//
// Text that is UTF-8 already is taken for what it is, whichever side it comes from: hardly any word of a code page
// looks like it. So a name may pass here twice, and a path may mix both. What the other form cannot express stays.

#pragma once

#include <string>
#include <string_view>

namespace platform {

bool isUtf8(std::string_view text);              // also when it has no byte above 127
std::string hostText(std::string_view text);     // UTF-8
std::string systemText(std::string_view text);   // in the code page

// Adds one unit of wide text that stands for a whole character. Returns the place after its bytes, at most three.
char* putUtf8(char* out, char16_t unit);

}   // namespace platform
