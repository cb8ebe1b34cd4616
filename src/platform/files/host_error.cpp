/*
 * Translates `errno` into the system's last error by a table of pairs. The variant with a path
 * first settles whether the file or its folder is missing, then goes the same way as the plain
 * one.
 */
#include "platform/files/host_error.h"

#include <sys/stat.h>

#include <cerrno>

#include "platform/path.h"

using namespace platform;

namespace {

struct ErrorPair {
    int host;
    uint32_t number;
};

constexpr ErrorPair known_errors[] = {
    {ENOENT, ERROR_FILE_NOT_FOUND},      {ENOTDIR, ERROR_PATH_NOT_FOUND},
    {EMFILE, ERROR_TOO_MANY_OPEN_FILES}, {ENFILE, ERROR_TOO_MANY_OPEN_FILES},
    {EACCES, ERROR_ACCESS_DENIED},       {EPERM, ERROR_ACCESS_DENIED},
    {EROFS, ERROR_ACCESS_DENIED},        {EISDIR, ERROR_ACCESS_DENIED},
    {EBADF, ERROR_INVALID_HANDLE},       {EXDEV, ERROR_NOT_SAME_DEVICE},
    {ETXTBSY, ERROR_SHARING_VIOLATION},  {EBUSY, ERROR_SHARING_VIOLATION},
    {EEXIST, ERROR_ALREADY_EXISTS},      {ENOSPC, ERROR_DISK_FULL},
    {EDQUOT, ERROR_DISK_FULL},           {EFBIG, ERROR_DISK_FULL},
    {ENAMETOOLONG, ERROR_INVALID_NAME},  {ENOTEMPTY, ERROR_DIR_NOT_EMPTY},
    {ELOOP, ERROR_PATH_NOT_FOUND},       {ENOMEM, ERROR_NOT_ENOUGH_MEMORY},
};

uint32_t numberOf(int hostError) {
    for (const ErrorPair& error : known_errors)
        if (error.host == hostError) return error.number;
    // An error without a pair in the table ends up here.
    return ERROR_INVALID_PARAMETER;
}

bool folderExists(const std::string& path) {
    struct stat status;
    return stat(hostFolder(path).c_str(), &status) == 0;   // without a slash the empty text, which is no folder
}

}   // namespace

int32_t platform::hostCallFailed() {
    return refuse(numberOf(errno));
}

int32_t platform::hostCallFailed(const std::string& hostPath) {
    // The host says ENOENT in both cases; ENOTDIR leads to ERROR_PATH_NOT_FOUND in the table.
    // `errno` is tested first, since the `stat` in `folderExists` may change it.
    if (errno == ENOENT && !folderExists(hostPath)) errno = ENOTDIR;
    return hostCallFailed();
}
