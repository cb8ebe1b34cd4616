// Starting other programs. Nobody waits for them, and they outlive the one that started them.

#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace platform {

// The words of a command line. Blanks part them, but for what stands in quotes; \" is a quote itself. Nothing else has a
// meaning: no shell reads the line.
std::vector<std::string> commandWords(std::string_view commandLine);

// The program is the first word: a path in either form, or a name that is looked for as modules are (`findCode`).
// False when it can't be started.
bool startProgram(const std::vector<std::string>& words);

}   // namespace platform
