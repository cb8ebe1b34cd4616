// Starting other programs, and being asked to end. Nobody waits for them, and they outlive the one that started them.

#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace platform {

// The words of a command line. Blanks part them, but for what stands in quotes; \" is a quote itself. Nothing else has a
// meaning: no shell reads the line.
std::vector<std::string> commandWords(std::string_view commandLine);

// The program is the first word: a path in either form, or a name that is looked for as modules are (`findCode`). Other words
// that are full paths reach it in the machine's form, but for applications (`.exe`), which know both. False when it can't be started.
bool startProgram(const std::vector<std::string>& words);

// When the machine or a person at the terminal asks this program to end (SIGTERM, Ctrl+C), the function is called, on a thread of its
// own, and the program ends itself. Ctrl+C for the second time ends it at once.
void whenAskedToEnd(void (*act)());
void endWhenAsked();   // at once, as before that call

}   // namespace platform
