// Whether somebody has written a file since it was last looked at.

#pragma once

#include <string>

namespace platform {

// Another text after each change, also when another file has taken its place; "" while there is none.
std::string stateOfFile(const char* path);

}   // namespace platform
