// The host's error numbers as the system knows them.

#pragma once

#include <string>

#include "platform/types.h"

namespace platform {

// Sets the last error from `errno` and returns 0, the platform's word for failure. With the path that
// could not be used, a missing file is told from a missing folder.
int32_t hostCallFailed();
int32_t hostCallFailed(const std::string& hostPath);

}   // namespace platform
