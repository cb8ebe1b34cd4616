#include "platform/files/successor.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <atomic>

#include "platform/files/host_error.h"
#include "platform/files/host_file.h"
#include "platform/path.h"

namespace platform {

Successor::Successor(const std::string& path) : path_(withoutLinks(path)) {
    struct stat old;
    const bool replaces = stat(path_.c_str(), &old) == 0 && S_ISREG(old.st_mode);
    const mode_t rights = replaces ? old.st_mode & ACCESSPERMS : 0666;   // nobody reads it who may not read the old one
    const std::string folder = hostFolder(path_);
    file_ = Descriptor(open(folder.empty() ? "." : folder.c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, rights));
    if (file_) return;
    makeNamed([&](const char* name) {
        file_ = Descriptor(open(name, O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, rights));
        return static_cast<bool>(file_);
    });
}

Successor::~Successor() {
    if (!name_.empty()) unlink(name_.c_str());
}

// Under the first name that is free. `make` sets `errno` when it fails.
template <class Make>
bool Successor::makeNamed(Make make) {
    static std::atomic<uint32_t> made;
    do {
        name_ = hostFolder(path_) + ".new-" + std::to_string(getpid()) + "-" + std::to_string(++made);
        if (make(name_.c_str())) return true;
    } while (errno == EEXIST);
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
    if (!hasName()) return hostCallFailed(path_);
    if (!putInPlace(*file_, name_, path_)) return false;
    name_.clear();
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
