// What is done to files by name: attributes, deleting, moving, replacing, copying, folders, new names.
//
// Whoever deletes or moves a file holds it alone meanwhile. So these fail while anyone has it open, as the
// system expects, and nobody gets hold of a file that is just going.

#include <fcntl.h>
#include <sys/random.h>
#include <sys/stat.h>

#include <cerrno>
#include <cstdio>
#include <vector>

#include "platform/file.h"
#include "platform/file_name.h"
#include "platform/files/file_status.h"
#include "platform/files/host_error.h"
#include "platform/files/host_file.h"
#include "platform/files/sharing.h"
#include "platform/files/successor.h"
#include "platform/hand_out.h"
#include "platform/path.h"
#include "platform/within_memory.h"

using namespace platform;

namespace {

// Holds a file for as long as the descriptor lives. One that may not be read cannot be held.
bool hold(ClaimedFile& file, const std::string& path, uint32_t access, uint32_t share) {
    file = ClaimedFile(open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
    return !file || claimFile(*file, access, share);
}

bool holdAlone(ClaimedFile& file, const std::string& path) {
    return hold(file, path, GENERIC_READ | GENERIC_WRITE, 0);
}

// Devices, pipes and sockets are for reading and writing alone: `nul` must never be deleted, moved or locked away.
bool isDevice(const struct stat& status) {
    return !S_ISREG(status.st_mode) && !S_ISDIR(status.st_mode) && !S_ISLNK(status.st_mode);
}

// A file may be moved to its own name in other letters.
std::string targetOfMove(const char* to, const std::string& from) {
    std::string target = hostPath(to), written = systemPath(to);
    std::string_view name = paths::lastName(written);
    return target == from && !name.empty() ? hostFolder(target) + std::string(name) : target;
}

bool copyContent(int from, int to) {
    std::vector<char> buffer(256 * 1024);
    ssize_t count;
    while ((count = uninterrupted([&] { return read(from, buffer.data(), buffer.size()); })) > 0)
        if (!writeAll(to, {buffer.data(), static_cast<size_t>(count)})) return false;
    return count == 0;
}

void copyTimesAndRights(const struct stat& from, int to) {
    const timespec times[] = {from.st_atim, from.st_mtim};
    if (futimens(to, times) == 0) fchmod(to, from.st_mode & ACCESSPERMS);
}

// An old file stays until the copy is whole, if its folder has room for both.
int32_t copyFile(const std::string& from, const std::string& to, bool mayReplace) {
    ClaimedFile source = openClaimed(from, GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_EXISTING);
    struct stat status, copyStatus;
    if (!source || fstat(*source, &status) != 0) return 0;
    ClaimedFile copy = openClaimed(to, GENERIC_WRITE, 0, mayReplace ? OPEN_EXISTING : CREATE_NEW);
    const bool isNew = !mayReplace || (!copy && GetLastError() == ERROR_FILE_NOT_FOUND);
    if (!copy && mayReplace && isNew) copy = openClaimed(to, GENERIC_WRITE, 0, CREATE_NEW);
    if (!copy || fstat(*copy, &copyStatus) != 0) return 0;
    const bool isFile = S_ISREG(copyStatus.st_mode);
    if (isFile && !isNew) {
        Successor next(to);
        if (next) {
            if (!copyContent(*source, *next)) return hostCallFailed();
            if (!next.replace()) return 0;
            copyTimesAndRights(status, *next);
            return 1;
        }
        if (!Successor::isFolderClosed() || ftruncate(*copy, 0) != 0) return hostCallFailed(to);
    }
    if (!copyContent(*source, *copy)) {
        hostCallFailed();
        if (isNew) unlink(withoutLinks(to).c_str());
        return 0;
    }
    if (isFile) copyTimesAndRights(status, *copy);
    return 1;
}

int32_t removeFile(const std::string& path) {
    struct stat status;
    if (lstat(path.c_str(), &status) != 0) return hostCallFailed(path);
    if (isReadOnly(status) || isDevice(status)) return refuse(ERROR_ACCESS_DENIED);
    ClaimedFile held;
    if (S_ISREG(status.st_mode) && !holdAlone(held, path)) return refuse(ERROR_SHARING_VIOLATION);
    return unlink(path.c_str()) == 0 ? 1 : hostCallFailed(path);
}

// A file can be renamed within its file system only.
int32_t renameFile(const std::string& from, const std::string& to) {
    struct stat status;
    if (lstat(from.c_str(), &status) != 0) return hostCallFailed(from);
    if (isDevice(status)) return refuse(ERROR_ACCESS_DENIED);
    ClaimedFile held;
    if (S_ISREG(status.st_mode) && !holdAlone(held, from)) return refuse(ERROR_SHARING_VIOLATION);
    return renameToNew(from, to) ? 1 : hostCallFailed(to);
}

// As a copy, which goes again when the file itself cannot. A read-only file may move here as it may be renamed.
int32_t moveToOtherDevice(const std::string& from, const std::string& to) {
    struct stat status;
    if (lstat(from.c_str(), &status) != 0 || !S_ISREG(status.st_mode)) return refuse(ERROR_NOT_SAME_DEVICE);
    if (!copyFile(from, to, false)) return 0;
    if (unlink(from.c_str()) == 0) return 1;
    hostCallFailed(from);
    unlink(to.c_str());
    return 0;
}

int32_t replaceFile(const std::string& target, const std::string& replacement) {
    struct stat old;
    const bool replaces = stat(target.c_str(), &old) == 0;
    if (replaces && isReadOnly(old)) return refuse(ERROR_ACCESS_DENIED);

    ClaimedFile heldTarget, held;
    if (replaces && !hold(heldTarget, target, GENERIC_WRITE, FILE_SHARE_READ)) return refuse(ERROR_SHARING_VIOLATION);
    if (!holdAlone(held, replacement)) return refuse(ERROR_SHARING_VIOLATION);
    return held ? finishFor(*held, target) && giveName(replacement, target) : hostCallFailed(replacement);
}

uint32_t makeTemporaryFile(const std::string& beginning, uint32_t unique, char* buffer) {
    constexpr int attempts = 100000;
    for (int attempt = 0; attempt < attempts; ++attempt) {
        uint16_t number = static_cast<uint16_t>(unique);
        if (unique == 0 && getrandom(&number, sizeof number, 0) != sizeof number) return hostCallFailed();
        if (number == 0) continue;
        char digits[16];
        std::snprintf(digits, sizeof digits, "%04X.TMP", number);
        std::string path = beginning + digits;
        if (handOut(path, buffer, path_size) >= path_size) return refuse(ERROR_BUFFER_OVERFLOW);
        if (unique != 0) return number;
        std::string host = hostPath(path);
        if (Descriptor(open(host.c_str(), O_CREAT | O_EXCL | O_RDWR | O_CLOEXEC, 0600))) return number;
        if (errno != EEXIST) return hostCallFailed(host);
    }
    return refuse(ERROR_FILE_EXISTS);
}

}   // namespace

uint32_t GetFileAttributesA(const char* path) {
    constexpr uint32_t none = 0xFFFFFFFF;
    return withinMemory(none, [&] {
        std::string host = hostPath(path);
        struct stat status;
        if (stat(host.c_str(), &status) == 0) return attributesOf(status, hostName(host));
        hostCallFailed(host);
        return none;
    });
}

int32_t platform::allowToRun(const char* path) {
    return withinMemory(0, [&] {
        const std::string host = hostPath(path);
        struct stat status;
        if (stat(host.c_str(), &status) != 0) return hostCallFailed(host);
        if (isDevice(status)) return refuse(ERROR_ACCESS_DENIED);
        const mode_t rights = status.st_mode & ACCESSPERMS, reading = rights & (S_IRUSR | S_IRGRP | S_IROTH);
        return chmod(host.c_str(), rights | reading >> 2) == 0 ? 1 : hostCallFailed(host);
    });
}

int32_t DeleteFileA(const char* path) {
    return withinMemory(0, [&] { return removeFile(hostPath(path)); });
}

int32_t MoveFileA(const char* from, const char* to) {
    return withinMemory(0, [&] {
        std::string source = hostPath(from), target = targetOfMove(to, source);
        if (renameFile(source, target)) return 1;
        return GetLastError() == ERROR_NOT_SAME_DEVICE ? moveToOtherDevice(source, target) : 0;
    });
}

int32_t ReplaceFileA(const char* target, const char* replacement) {
    return withinMemory(0, [&] { return replaceFile(withoutLinks(hostPath(target)), hostPath(replacement)); });
}

int32_t CopyFileA(const char* from, const char* to, int32_t failIfExists) {
    return withinMemory(0, [&] { return copyFile(hostPath(from), hostPath(to), !failIfExists); });
}

int32_t CreateDirectoryA(const char* path) {
    return withinMemory(0, [&] {
        std::string host = hostPath(path);
        return mkdir(host.c_str(), 0777) == 0 ? 1 : hostCallFailed(host);
    });
}

int32_t RemoveDirectoryA(const char* path) {
    return withinMemory(0, [&] {
        std::string host = hostPath(path);
        return rmdir(host.c_str()) == 0 ? 1 : hostCallFailed(host);
    });
}

uint32_t GetTempFileNameA(const char* directory, const char* prefix, uint32_t unique, char* buffer) {
    return withinMemory(
        0u, [&] { return makeTemporaryFile(systemPath(std::string(directory) + "/") + prefix, unique, buffer); });
}
