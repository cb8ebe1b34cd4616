// The text form of type libraries (platform/type_library.h).

#pragma once

#include <istream>

#include "platform/type_library.h"

namespace platform {

// False for a text that is none. Throws without memory.
bool readTypeLibrary(std::istream& text, TypeLibrary* out);
HRESULT typeLibraryOfModule(const std::string& path, ITypeLib** out);

}   // namespace platform
