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
#include "platform/files/file_status.h"
#include "platform/files/host_error.h"
#include "platform/files/host_file.h"
#include "platform/files/host_text.h"
#include "platform/files/sharing.h"
#include "platform/hand_out.h"
#include "platform/path.h"

namespace {

int32_t failed(uint32_t error) {
    SetLastError(error);
    return 0;
}

std::string folderOf(const std::string& path) {
    return path.substr(0, path.rfind('/') + 1);
}

// Holds a file for as long as the descriptor lives. One that may not be read cannot be held.
bool hold(Descriptor& file, const std::string& path, uint32_t access, uint32_t share) {
    file = Descriptor(open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
    return !file || claimFile(*file, access, share);
}

bool holdAlone(Descriptor& file, const std::string& path) {
    return hold(file, path, GENERIC_READ | GENERIC_WRITE, 0);
}

// Fails when the target exists, also where the file system cannot promise that for a renaming.
bool renameToNew(const std::string& from, const std::string& to) {
    if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return true;
    return errno == EINVAL && link(from.c_str(), to.c_str()) == 0 && unlink(from.c_str()) == 0;
}

// A file may be moved to its own name in other letters.
std::string targetOfMove(const char* to, const std::string& from) {
    std::string target = hostPath(to);
    if (target != from) return target;
    std::vector<char> full(target.size() + 260);
    char* name = nullptr;
    GetFullPathNameA(to, static_cast<uint32_t>(full.size()), full.data(), &name);
    return name ? folderOf(target) + hostText(name) : target;
}

bool copyContent(HANDLE from, HANDLE to) {
    std::vector<char> buffer(256 * 1024);
    for (;;) {
        uint32_t count, written;
        if (!ReadFile(from, buffer.data(), static_cast<uint32_t>(buffer.size()), &count)) return false;
        if (count == 0) return true;
        if (!WriteFile(to, buffer.data(), count, &written)) return false;
    }
}

void copyStatus(const std::string& from, const std::string& to) {
    struct stat status;
    if (stat(from.c_str(), &status) != 0) return;
    const timespec times[] = {status.st_atim, status.st_mtim};
    utimensat(AT_FDCWD, to.c_str(), times, 0);
    chmod(to.c_str(), status.st_mode & ACCESSPERMS);
}

}   // namespace

uint32_t GetFileAttributesA(const char* path) {
    std::string host = hostPath(path);
    struct stat status;
    if (stat(host.c_str(), &status) == 0) return attributesOf(status, host.substr(host.rfind('/') + 1));
    hostCallFailed(host);
    return 0xFFFFFFFF;
}

int32_t SetFileAttributesA(const char* path, uint32_t attributes) {
    std::string host = hostPath(path);
    struct stat status;
    if (stat(host.c_str(), &status) != 0) return hostCallFailed(host);
    mode_t rights = status.st_mode & ACCESSPERMS;
    if (attributes & FILE_ATTRIBUTE_READONLY) rights &= ~(S_IWUSR | S_IWGRP | S_IWOTH);
    else rights |= S_IWUSR;
    return chmod(host.c_str(), rights) == 0 ? 1 : hostCallFailed(host);
}

int32_t DeleteFileA(const char* path) {
    std::string host = hostPath(path);
    struct stat status;
    if (lstat(host.c_str(), &status) != 0) return hostCallFailed(host);
    if (isReadOnly(status)) return failed(ERROR_ACCESS_DENIED);
    Descriptor held;
    if (S_ISREG(status.st_mode) && !holdAlone(held, host)) return failed(ERROR_SHARING_VIOLATION);
    return unlink(host.c_str()) == 0 ? 1 : hostCallFailed(host);
}

int32_t MoveFileA(const char* from, const char* to) {
    std::string source = hostPath(from), target = targetOfMove(to, source);
    struct stat status;
    if (lstat(source.c_str(), &status) != 0) return hostCallFailed(source);
    {
        Descriptor held;
        if (S_ISREG(status.st_mode) && !holdAlone(held, source)) return failed(ERROR_SHARING_VIOLATION);
        if (renameToNew(source, target)) return 1;
    }
    if (errno != EXDEV || !S_ISREG(status.st_mode)) return hostCallFailed(target);
    return CopyFileA(from, to, 1) && DeleteFileA(from);
}

int32_t ReplaceFileA(const char* target, const char* replacement) {
    std::string to = hostPath(target), from = hostPath(replacement);
    struct stat old;
    bool replaces = stat(to.c_str(), &old) == 0;
    if (replaces && isReadOnly(old)) return failed(ERROR_ACCESS_DENIED);

    Descriptor heldTarget, heldReplacement;
    if (replaces && !hold(heldTarget, to, GENERIC_WRITE, FILE_SHARE_READ)) return failed(ERROR_SHARING_VIOLATION);
    if (!holdAlone(heldReplacement, from)) return failed(ERROR_SHARING_VIOLATION);
    if (!heldReplacement) return hostCallFailed(from);
    return putInPlace(*heldReplacement, from, to);
}

int32_t CopyFileA(const char* from, const char* to, int32_t failIfExists) {
    HANDLE source = CreateFileA(from, GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_EXISTING);
    if (source == INVALID_HANDLE_VALUE) return 0;
    HANDLE target = CreateFileA(to, GENERIC_WRITE, 0, failIfExists ? CREATE_NEW : CREATE_ALWAYS);
    bool copied = target != INVALID_HANDLE_VALUE && copyContent(source, target);
    uint32_t error = GetLastError();
    CloseHandle(source);
    if (target != INVALID_HANDLE_VALUE) {
        CloseHandle(target);
        if (!copied) DeleteFileA(to);
    }
    if (!copied) return failed(error);
    copyStatus(hostPath(from), hostPath(to));
    return 1;
}

int32_t allowToRun(const char* path) {
    std::string host = hostPath(path);
    struct stat status;
    if (stat(host.c_str(), &status) != 0) return hostCallFailed(host);
    const mode_t readers = status.st_mode & (S_IRUSR | S_IRGRP | S_IROTH);
    return chmod(host.c_str(), (status.st_mode & ACCESSPERMS) | (readers >> 2)) == 0 ? 1 : hostCallFailed(host);
}

int32_t CreateDirectoryA(const char* path) {
    std::string host = hostPath(path);
    return mkdir(host.c_str(), 0777) == 0 ? 1 : hostCallFailed(host);
}

int32_t RemoveDirectoryA(const char* path) {
    std::string host = hostPath(path);
    return rmdir(host.c_str()) == 0 ? 1 : hostCallFailed(host);
}

uint32_t GetTempFileNameA(const char* directory, const char* prefix, uint32_t unique, char* buffer) {
    constexpr uint32_t size = 260;
    constexpr int attempts = 100000;
    std::string folder = systemPath(std::string(directory) + "/");
    for (int attempt = 0; attempt < attempts; ++attempt) {
        uint16_t number = static_cast<uint16_t>(unique);
        if (unique == 0 && getrandom(&number, sizeof number, 0) != sizeof number) return hostCallFailed();
        if (number == 0) continue;
        char digits[16];
        std::snprintf(digits, sizeof digits, "%04X.TMP", number);
        std::string path = folder + prefix + digits;
        if (handOut(path, buffer, size) >= size) return failed(ERROR_BUFFER_OVERFLOW);
        if (unique != 0) return number;
        std::string host = hostPath(path);
        if (Descriptor(open(host.c_str(), O_CREAT | O_EXCL | O_RDWR | O_CLOEXEC, 0600))) return number;
        if (errno != EEXIST) return hostCallFailed(host);
    }
    return failed(ERROR_FILE_EXISTS);
}
