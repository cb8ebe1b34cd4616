/*
 * Sums up a file's device, inode, size and modification time as text, so that a later text can be
 * compared with it; a failed `stat` gives an empty one.
 */
#include "platform/file_change.h"

#include <sys/stat.h>

#include "platform/path.h"

std::string platform::stateOfFile(const char* path) {
    struct stat status;
    if (stat(hostPath(path).c_str(), &status) != 0) return "";
    std::string state;
    for (const int64_t part : {int64_t(status.st_dev), int64_t(status.st_ino), int64_t{status.st_size},
                               int64_t{status.st_mtim.tv_sec}, int64_t{status.st_mtim.tv_nsec}})
        state += std::to_string(part) + " ";
    return state;
}
