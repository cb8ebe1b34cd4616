// Whole files, as documents need them.

#pragma once

#include <string>
#include <string_view>

namespace richtext::files {

bool isThere(const std::string& name);
bool hasExtension(std::string_view name, std::string_view extension);   // in small letters
bool read(const std::string& name, std::string& out);
// Takes the old file's place when all of it is written; else that one stays as it was.
bool write(const std::string& name, std::string_view text);

}   // namespace richtext::files
