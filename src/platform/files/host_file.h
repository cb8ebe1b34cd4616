// Steps on files of the host that several services share. Paths are the host's own.

#pragma once

#include <cerrno>
#include <string>
#include <string_view>

#include "platform/file.h"
#include "platform/files/sharing.h"

namespace platform {

// Opens a file and claims it (platform/files/sharing.h), with the words of `CreateFileA`. Empty, with the last error
// set, when that fails. Nothing in the file is cut before it is claimed.
ClaimedFile openClaimed(const std::string& path, uint32_t access, uint32_t share, uint32_t disposition,
                        uint32_t flags = 0);

// Where a path leads in the end: a symbolic link stays one, and the file that it names is replaced.
std::string withoutLinks(const std::string& path);

// `transfer()` reads or writes and returns as the host's calls do.
template <class Transfer>
ssize_t uninterrupted(Transfer transfer) {
    ssize_t count;
    do count = transfer();
    while (count < 0 && errno == EINTR);
    return count;
}

bool writeAll(int descriptor, std::string_view data);                      // false when not all was written
bool readAll(int descriptor, uint64_t offset, char* out, uint32_t size);   // false when the file does not give them all

// Fails when the target exists, also where the file system cannot promise that for a renaming. Sets `errno`.
bool renameToNew(const std::string& from, const std::string& to);

// A file that takes the place of another one, which need not exist, in two steps. After a power failure the name stands for the old file
// or for the new one, never for less: the text must be on the disk before the name points to it, and the name before anyone relies on
// it. False, with the last error set, when it fails.
bool finishFor(int finished, const std::string& to);   // with that one's owner and rights; takes the disk's time
bool giveName(const std::string& from, const std::string& to);

}   // namespace platform
