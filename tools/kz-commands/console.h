// What `kz` says to people, and what it takes from them.

#pragma once

#include <cstdint>
#include <cstring>
#include <optional>
#include <string>

#include "foundation/memory/storage.h"

// Say on the standard error stream what went wrong, and return the exit status 1.
int failed(const std::string& what);
int cannotWrite(const std::string& title);   // with the cause that `errno` has
int failedOnDisk(
    const std::string& what);   // a sentence without its full stop: it ends with the cause when the disk is full
std::string inQuotes(const std::string& name);

inline bool isHelp(const char* argument) {
    return std::strcmp(argument, "--help") == 0 || std::strcmp(argument, "-h") == 0;
}

std::string lowerCase(std::string text);      // of plain letters
std::string shown(const std::string& text);   // whatever it holds, it can't steer a terminal

inline constexpr uint64_t largest_library = INT32_MAX / 512 * 502;   // of each block, so much is data

// All of a file, or of the input when there is no path. None after saying why; what no library could hold isn't read.
std::optional<std::string> contentOf(const char* path);

STG_CONTEXT* memory();   // of this program, until it ends
