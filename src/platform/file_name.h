// Paths as text: their parts, and comparing the names in them.
//
// Either slash separates. Letters count without regard to case.

#pragma once

#include <algorithm>
#include <string>
#include <string_view>

namespace paths {

constexpr bool isSeparator(char character) {
    return character == '/' || character == '\\';
}
inline size_t firstSeparator(std::string_view path) {   // the path's size when there is none
    return std::min(path.find_first_of("/\\"), path.size());
}
inline size_t lastSeparator(std::string_view path) {   // npos when there is none
    return path.find_last_of("/\\");
}
inline bool endsInSeparator(std::string_view path) {
    return !path.empty() && isSeparator(path.back());
}

std::string_view driveOf(std::string_view path);       // `C:`, `\\server\share`, or nothing
std::string_view directoryOf(std::string_view path);   // without the separator after it, unless it is a root
std::string_view lastName(std::string_view path);      // after the directory or the drive

std::string joinPath(std::string_view directory, std::string_view name);
std::string withExtension(std::string_view path, std::string_view extension);   // added when there is none

bool sameName(std::string_view a, std::string_view b);

// `*` stands for any text and `?` for one character. ".*" at the end also matches a name that has no
// extension, so "*.*" matches every name.
bool matchesPattern(std::string_view name, std::string_view pattern);

// The order in which names are listed.
bool nameBefore(std::string_view a, std::string_view b);

}   // namespace paths
