// The pieces of path names. Either slash separates; the second byte of a double-byte character never does.

#pragma once

#include <string>
#include <string_view>

#include "platform/file_name.h"   // isSeparator, firstSeparator

namespace paths {

size_t lastSeparator(std::string_view path);   // npos when there is none
bool endsInSeparator(std::string_view path);

std::string_view driveOf(std::string_view path);       // `C:`, `\\server\share`, or nothing
std::string_view directoryOf(std::string_view path);   // without the separator after it, unless it is a root
std::string_view nameOf(std::string_view path);

std::string joinPath(std::string_view directory, std::string_view name);

}   // namespace paths
