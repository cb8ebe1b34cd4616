// Who uses this computer, and what it is called.

#pragma once

#include <string>

namespace platform {

// Empty when they can't be found out.
std::string computerName();
std::string userName();

}   // namespace platform
