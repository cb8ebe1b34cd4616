// A library that was copied only in part, since the disk was full or the copy was broken off. The loader takes it as it is, and whoever reads the missing part
// ends by a signal without a word.
#pragma once

#include <elf.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {

inline constexpr char part_is_missing[] = "a part of the file is missing, so it has to be copied again";

// False when the file ends before its table of sections, which is its last part. What can't be read is left to the loader, who tells why.
inline bool isWholeLibrary(const char* path) {
    const int file = open(path, O_RDONLY | O_CLOEXEC);
    if (file < 0) return true;
    Elf64_Ehdr head;
    struct stat status;
    const bool isRead = pread(file, &head, sizeof head, 0) == sizeof head && fstat(file, &status) == 0;
    close(file);
    return !isRead || head.e_shoff + uint64_t{head.e_shnum} * head.e_shentsize <= static_cast<uint64_t>(status.st_size);
}

}   // namespace platform
