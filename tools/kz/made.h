// What an application was compiled to, and what from.
//
// `kz-commands` writes it when it has compiled one, and `kz` starts the application from it, without a look at anything
// else but the times of what it names. They are names from the application's folder on, each with a NUL at its end: of the
// application, its libraries, nothing, and then of all folders and sources.
//
// The file is as old as the beginning of the work. So what was saved meanwhile is newer.

#pragma once

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>

namespace made {

inline constexpr char file_name[] = "build/made";

class Record {
public:
    Record() = default;
    ~Record() { std::free(names_); }
    Record(const Record&) = delete;
    Record& operator=(const Record&) = delete;

    // That of the current directory. False when there is none.
    bool read() {
        const int file = open(file_name, O_RDONLY | O_CLOEXEC);
        struct stat information;
        const bool isThere = file >= 0 && fstat(file, &information) == 0;
        const size_t size = isThere ? static_cast<size_t>(information.st_size) : 0;
        std::free(names_);
        names_ = static_cast<char*>(std::calloc(size + 3, 1));   // also what was cut off has its ends
        const bool isRead = names_ && size && ::read(file, names_, size) == static_cast<ssize_t>(size);
        if (file >= 0) close(file);
        if (isRead) time_ = information.st_mtim;
        return isRead;
    }

    const char* application() const { return names_; }
    const char* firstLibrary() const { return after(names_); }   // an empty name comes after the last
    static const char* after(const char* name) { return name + std::strlen(name) + 1; }

    // Whether all is there and as it was, the compiler too.
    bool isCurrent(const char* compiler) const {
        const char* name = firstLibrary();
        if (!*name) return false;
        for (; *name; name = after(name))
            if (access(name, R_OK) != 0) return false;
        for (name = after(name); *name; name = after(name))
            if (isNewer(name)) return false;
        return !isNewer(compiler);
    }

private:
    bool isNewer(const char* name) const {
        struct stat file;
        if (stat(name, &file) != 0) return true;
        const timespec& time = file.st_mtim;
        return time.tv_sec != time_.tv_sec ? time.tv_sec > time_.tv_sec : time.tv_nsec > time_.tv_nsec;
    }

    char* names_ = nullptr;
    timespec time_{};
};

}   // namespace made
