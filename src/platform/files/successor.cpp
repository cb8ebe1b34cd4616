#include "platform/files/successor.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>

#include <functional>

#include "platform/files/host_error.h"
#include "platform/files/host_file.h"
#include "platform/path.h"

namespace platform {

namespace {

// Whoever writes a successor has it locked. So the name is free again when its process was killed before it was done.
bool lockAlone(int file) {
    return flock(file, LOCK_EX | LOCK_NB) == 0;
}
bool removeAbandoned(const char* name) {
    const Descriptor left(open(name, O_RDONLY | O_CLOEXEC | O_NOFOLLOW));
    return left && lockAlone(*left) && unlink(name) == 0;
}
bool hasLinks(int file) {
    struct stat status;
    return fstat(file, &status) == 0 && status.st_nlink > 0;
}

}   // namespace

Successor::Successor(const std::string& path) : path_(withoutLinks(path)) {
    struct stat old;
    const bool replaces = stat(path_.c_str(), &old) == 0 && S_ISREG(old.st_mode);
    const mode_t rights = replaces ? old.st_mode & ACCESSPERMS : 0666;   // nobody reads it who may not read the old one
    const std::string folder = hostFolder(path_);
    file_ = Descriptor(open(folder.empty() ? "." : folder.c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, rights));
    if (file_) {
        lockAlone(*file_);
        return;
    }
    makeNamed([&](const char* name) {
        file_ = Descriptor(open(name, O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, rights));
        if (!file_ || (lockAlone(*file_) && hasLinks(*file_))) return static_cast<bool>(file_);
        errno = EEXIST;   // somebody took it for an abandoned one
        return false;
    });
}

Successor::~Successor() {
    if (!name_.empty()) unlink(name_.c_str());
}

// Under the first name that is free of those for this path. `make` sets `errno` when it fails.
template <class Make>
bool Successor::makeNamed(Make make) {
    const std::string start = hostFolder(path_) + ".new-" + std::to_string(std::hash<std::string>()(path_)) + "-";
    for (uint32_t number = 1;;) {
        name_ = start + std::to_string(number);
        if (make(name_.c_str())) return true;
        if (errno != EEXIST) break;
        if (!removeAbandoned(name_.c_str())) ++number;
    }
    name_.clear();
    return false;
}

bool Successor::hasName() {
    const std::string open = "/proc/self/fd/" + std::to_string(*file_);
    return !name_.empty() || makeNamed([&](const char* name) {
        return linkat(AT_FDCWD, open.c_str(), AT_FDCWD, name, AT_SYMLINK_FOLLOW) == 0;
    });
}

bool Successor::replace() {
    if (!finishFor(*file_, path_)) return false;
    // A process that is killed now leaves a file behind, so this is all that is left to do.
    if (!hasName()) return hostCallFailed(path_);
    if (!giveName(name_, path_)) return false;
    name_.clear();
    flock(*file_, LOCK_UN);
    return true;
}

bool Successor::reachDisk() {
    return fsync(*file_) == 0 || hostCallFailed(path_);
}

bool Successor::takeName(const std::string& path) {
    if (!hasName() || !renameToNew(name_, path)) return hostCallFailed(path);
    name_.clear();
    return true;
}

}   // namespace platform
