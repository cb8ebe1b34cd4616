// A file is opened as it is, then claimed, and only then cut, so that nobody loses data to an opening that
// fails. Between opening and claiming, someone may have deleted, moved or replaced the file: the path is then
// looked at again.

#include "platform/files/host_file.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <cstdlib>

#include "platform/files/file_status.h"
#include "platform/files/host_error.h"
#include "platform/files/sharing.h"
#include "platform/path.h"

using namespace platform;

namespace {

constexpr int most_openings = 10;   // of a path that names another file each time

int openingFlags(uint32_t access, uint32_t disposition, uint32_t flags) {
    int opening = O_CLOEXEC | O_NOCTTY;
    if (access & FILE_APPEND_DATA) opening |= O_APPEND;
    if (disposition == CREATE_NEW) opening |= O_CREAT | O_EXCL;
    if (disposition == CREATE_ALWAYS || disposition == OPEN_ALWAYS) opening |= O_CREAT;
    if (flags & FILE_FLAG_WRITE_THROUGH) opening |= O_DSYNC;
    return opening;
}

// Writers open for reading as well, since marks of sharing need it, unless the file's rights forbid that.
ClaimedFile openOnHost(const std::string& path, bool writes, int flags) {
    ClaimedFile file(open(path.c_str(), flags | (writes ? O_RDWR : O_RDONLY), 0666));
    if (!file && writes && errno == EACCES) return ClaimedFile(open(path.c_str(), flags | O_WRONLY, 0666));
    return file;
}

bool isStillAt(const std::string& path, const struct stat& opened) {
    struct stat named;
    return stat(path.c_str(), &named) == 0 && named.st_ino == opened.st_ino && named.st_dev == opened.st_dev;
}

// Why an opened file may not be used, or ERROR_SUCCESS. Devices are shared by everyone.
uint32_t refusal(int descriptor, const struct stat& status, uint32_t access, uint32_t share) {
    if (S_ISDIR(status.st_mode)) return ERROR_ACCESS_DENIED;
    if (!S_ISREG(status.st_mode)) return ERROR_SUCCESS;
    if ((access & GENERIC_WRITE) && isReadOnly(status)) return ERROR_ACCESS_DENIED;
    return claimFile(descriptor, access, share) ? ERROR_SUCCESS : ERROR_SHARING_VIOLATION;
}

ClaimedFile notOpened(uint32_t error) {
    SetLastError(error);
    return ClaimedFile();
}

ClaimedFile notOpened(const std::string& path) {
    hostCallFailed(path);
    return notOpened(GetLastError() == ERROR_ALREADY_EXISTS ? ERROR_FILE_EXISTS : GetLastError());
}

bool flushFolderOf(const std::string& path) {
    Descriptor folder(open(hostFolder(path).c_str(), O_RDONLY | O_CLOEXEC));
    return folder && fsync(*folder) == 0;
}

}   // namespace

ClaimedFile platform::openClaimed(const std::string& path, uint32_t access, uint32_t share, uint32_t disposition,
                                  uint32_t flags) {
    for (int opening = 0; opening < most_openings; ++opening) {
        ClaimedFile file = openOnHost(path, (access & GENERIC_WRITE) != 0, openingFlags(access, disposition, flags));
        struct stat status;
        if (!file || fstat(*file, &status) != 0) return notOpened(path);
        if (uint32_t error = refusal(*file, status, access, share)) return notOpened(error);
        if (!isStillAt(path, status)) continue;
        if (disposition == CREATE_ALWAYS && S_ISREG(status.st_mode) && ftruncate(*file, 0) != 0) return notOpened(path);
        return file;
    }
    return notOpened(ERROR_SHARING_VIOLATION);
}

std::string platform::withoutLinks(const std::string& path) {
    char* real = realpath(path.c_str(), nullptr);
    std::string found = real ? real : path;
    std::free(real);
    return found;
}

bool platform::writeAll(int descriptor, std::string_view data) {
    while (!data.empty()) {
        ssize_t part = uninterrupted([&] { return write(descriptor, data.data(), data.size()); });
        if (part <= 0) return false;
        data.remove_prefix(static_cast<size_t>(part));
    }
    return true;
}

bool platform::readAll(int descriptor, uint64_t offset, char* out, uint32_t size) {
    while (size > 0) {
        ssize_t part = uninterrupted([&] { return pread(descriptor, out, size, static_cast<off_t>(offset)); });
        if (part <= 0) return false;
        out += part;
        offset += static_cast<uint64_t>(part);
        size -= static_cast<uint32_t>(part);
    }
    return true;
}

bool platform::renameToNew(const std::string& from, const std::string& to) {
    if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return true;
    return errno == EINVAL && link(from.c_str(), to.c_str()) == 0 && unlink(from.c_str()) == 0;
}

bool platform::finishFor(int finished, const std::string& to) {
    struct stat old;
    if (stat(to.c_str(), &old) == 0) {
        if (!S_ISREG(old.st_mode)) {   // a device or a pipe is written to, never replaced
            errno = EACCES;
            return hostCallFailed();
        }
        static_cast<void>(fchown(finished, old.st_uid, old.st_gid));   // only the superuser can give files away
        fchmod(finished, old.st_mode & ACCESSPERMS);
    }
    return fsync(finished) == 0 || hostCallFailed(to);
}

bool platform::giveName(const std::string& from, const std::string& to) {
    return (rename(from.c_str(), to.c_str()) == 0 && flushFolderOf(to)) || hostCallFailed(to);
}
