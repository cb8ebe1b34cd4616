// The window in which a person chooses files or a folder.

#pragma once

#include <string>

#include "toolkit/common_dialogs.h"

namespace platform::choosing {

enum class Kind : uint8_t { open, save, folder };

// The chosen path; or the folder and the names in it, each followed by a NUL. Empty when it was cancelled.
std::string showFileWindow(Kind kind, OPENFILENAMEA& record);

}   // namespace platform::choosing
