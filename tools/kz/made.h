// What an application was compiled to, and what from.
//
// `kz-commands` writes it when it has compiled one, and `kz` starts the application from it, without a look at anything
// else but the times of what it names. It has names from the application's folder on, each with a NUL at its end: of the
// application, its libraries, nothing, and then, each after its stamp, of all folders and sources. An empty name there is the compiler's.
//
// A stamp is the time of the last change, which no program can set. It is zero for what changed while the work went on or right
// before, when a clock's tick may hide another change. What has another stamp now may still be the same, which `kz-commands` finds out.

#pragma once

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>

namespace made {

inline constexpr char file_name[] = "build/made";

// In nanoseconds since 1970; 0 for what isn't there.
inline int64_t changeTime(const char* path) {
    struct stat file;
    return stat(path, &file) == 0 ? file.st_ctim.tv_sec * int64_t{1'000'000'000} + file.st_ctim.tv_nsec : 0;
}

// All that decides what sources are compiled to. It lies beside `kz`.
inline constexpr const char* compiler_files[] = {"kz-commands", "rodod80.dll", "rari80.dll"};

// When one of them was replaced last. `folder` ends with a slash.
inline int64_t compilerChangeTime(const std::string& folder) {
    int64_t latest = 0;
    for (const char* file : compiler_files) latest = std::max(latest, changeTime((folder + file).c_str()));
    return latest;
}

inline constexpr size_t stamp_size = 16;
struct Stamp {
    explicit Stamp(int64_t time) { std::snprintf(text, sizeof text, "%016llx", static_cast<unsigned long long>(time)); }
    char text[stamp_size + 1];
};

class Record {
public:
    Record() = default;
    ~Record() { std::free(names_); }
    Record& operator=(Record&&) = delete;

    // That of the current directory. False when there is none.
    bool read() {
        const int file = open(file_name, O_RDONLY | O_CLOEXEC);
        struct stat information;
        const bool isThere = file >= 0 && fstat(file, &information) == 0;
        const size_t size = isThere ? static_cast<size_t>(information.st_size) : 0;
        std::free(names_);
        names_ = static_cast<char*>(std::calloc(size + stamp_size + 3, 1));   // also what was cut off has its ends
        const bool isRead = names_ && size && ::read(file, names_, size) == static_cast<ssize_t>(size);
        if (file >= 0) close(file);
        return isRead;
    }

    const char* application() const { return names_; }
    const char* firstLibrary() const { return after(names_); }   // an empty name comes after the last
    static const char* after(const char* name) { return name + std::strlen(name) + 1; }

    // Whether all is there and as it was, the compiler in that folder too.
    bool isCurrent(const std::string& compilerFolder) const {
        const char* name = firstLibrary();
        if (!*name) return false;
        for (; *name; name = after(name))
            if (access(name, R_OK) != 0) return false;
        for (name = after(name); *name; name = after(name)) {
            const char* path = name + stamp_size;
            const int64_t time = *path ? changeTime(path) : compilerChangeTime(compilerFolder);
            if (!time || std::memcmp(name, Stamp(time).text, stamp_size) != 0) return false;
        }
        return true;
    }

private:
    char* names_ = nullptr;
};

}   // namespace made
