// The one place where paths are translated.
//
// The system speaks of `C:\data\x.ini`, the people on this machine of `/data/x.ini`. Both are
// understood everywhere, also mixed: drive C is `/`, both slashes separate, other drives are folders
// that a setting maps. A name that is missing as written is looked up without regard to case,
// component by component; a name that is to be created keeps its case.

#pragma once

#include <string>
#include <string_view>

#include "platform/types.h"

namespace platform {

// The path to hand to the operating system. Empty for a path on a drive that does not exist.
std::string hostPath(std::string_view path);

// The two parts of such a path: the folder with its slash, and the name in it.
inline std::string hostFolder(const std::string& path) {
    return path.substr(0, path.rfind('/') + 1);
}
inline std::string hostName(const std::string& path) {
    return path.substr(path.rfind('/') + 1);
}

// The system's own form of a path of this machine: `C:\data\x.ini`.
std::string systemPath(std::string_view path);

}   // namespace platform

#pragma GCC visibility push(default)   // modules beside the library call these, too

// A buffer for as many characters as `path_size` has bytes: most letters take two or three.
inline constexpr uint32_t long_path_size = 4 * path_size;

// Full path in the system's form, against the current directory, without looking at the disk.
// Returns the length; when it does not fit, the size needed (with its NUL) and nothing is written.
uint32_t GetFullPathNameA(const char* path, uint32_t size, char* buffer, char** fileName);

// Looks for a file in the current directory, beside the program, beside this library, then along PATH. `path` null
// means all of these. 0 when it is nowhere.
uint32_t SearchPathA(const char* path, const char* name, const char* extension, uint32_t size, char* buffer,
                     char** fileName);

uint32_t GetCurrentDirectoryA(uint32_t size, char* buffer);
int32_t SetCurrentDirectoryA(const char* path);
uint32_t GetTempPathA(uint32_t size, char* buffer);   // ends in a backslash
uint32_t GetLogicalDrives();                          // bit 0 is drive A

#pragma GCC visibility pop
