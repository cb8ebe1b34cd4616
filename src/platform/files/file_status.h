// What the host knows of a file, in the system's words.

#pragma once

#include <sys/stat.h>

#include <string_view>

#include "platform/file.h"

namespace platform {

// A file that nobody may write is the system's read-only one.
inline bool isReadOnly(const struct stat& status) {
    return (status.st_mode & (S_IWUSR | S_IWGRP | S_IWOTH)) == 0;
}

inline uint32_t attributesOf(const struct stat& status, std::string_view name) {
    uint32_t attributes = S_ISDIR(status.st_mode) ? FILE_ATTRIBUTE_DIRECTORY : FILE_ATTRIBUTE_ARCHIVE;
    if (isReadOnly(status)) attributes |= FILE_ATTRIBUTE_READONLY;
    if (name.starts_with('.') && name != "." && name != "..") attributes |= FILE_ATTRIBUTE_HIDDEN;
    return attributes;
}

inline int64_t nanoseconds(const timespec& time) {
    return time.tv_sec * 1'000'000'000LL + time.tv_nsec;
}

}   // namespace platform
