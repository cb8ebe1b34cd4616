// The text form of type libraries (platform/type_library.h).

#pragma once

#include "platform/type_library.h"

namespace platform {

bool readTypeLibrary(const std::string& path,
                     TypeLibrary* out);   // false for a file that is none; throws without memory

}   // namespace platform
