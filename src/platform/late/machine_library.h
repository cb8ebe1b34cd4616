// Libraries of the machine, which not every machine has: whoever misses one learns its name and the package that installs it.

#pragma once

#include <string>

namespace platform {

// Opens a library, or a module of ours that needs some, for as long as the process runs or until `dlclose`. When it can't be used,
// the terminal is told why, once for each library.
void* openLibrary(const char* file);

// The same for a library that was found, but hasn't got what it should have.
void tellIncomplete(const char* file);

std::string packageOf(const std::string& library);   // empty for an unknown one

// Ends the process at once, with all that it has written: it can't go on, as the terminal has been told.
[[noreturn]] void endWithoutLibrary();

// Why a module could not be opened, in a sentence; empty when that has not been tried.
std::string whyNotOpened(const std::string& module);

}   // namespace platform
