// What programs share that do nothing but begin an application: finding the run time, and the command line as an
// application gets it.
//
// They link to nothing but the C library: a small application has ended before a loader has all parts of a larger program.

#pragma once

#include <dlfcn.h>
#include <sys/auxv.h>
#include <unistd.h>

#include <climits>
#include <cstdio>
#include <cstdlib>
#include <cstring>

namespace program {

inline constexpr char run_time[] = "rari80.dll";

// Writes the path of a file in a folder, which has a slash at its end. False when it is too long.
inline bool join(char (&path)[PATH_MAX], const char* folder, const char* name) {
    if (std::strlen(folder) + std::strlen(name) >= sizeof path) return false;
    std::strcpy(stpcpy(path, folder), name);
    return true;
}

// The run time in a folder; null when it isn't there. Functions of other libraries are looked up when they are called,
// since most programs call few of them.
inline void* openRunTimeIn(const char* folder) {
    char path[PATH_MAX];
    return join(path, folder, run_time) && access(path, R_OK) == 0 ? dlopen(path, RTLD_LAZY) : nullptr;
}

// Opens the one beside this program, and writes their folder.
inline void* openRunTime(char (&folder)[PATH_MAX]) {
    const auto cutName = [&] {
        char* name = std::strrchr(folder, '/');
        (name ? name + 1 : folder)[0] = 0;
        return name != nullptr;
    };
    // The path that it was started with leads there, unless a script names it as its interpreter. The host knows better, but
    // takes ten times as long to tell.
    const auto* started = reinterpret_cast<const char*>(getauxval(AT_EXECFN));
    void* module = started && realpath(started, folder) && cutName() ? openRunTimeIn(folder) : nullptr;
    if (module) return module;
    const ssize_t length = readlink("/proc/self/exe", folder, sizeof folder - 1);
    folder[length > 0 ? length : 0] = 0;
    return cutName() ? openRunTimeIn(folder) : nullptr;
}

// The arguments with a blank between them, in memory of the C library; null when there is none.
inline char* commandLineOf(int count, char** arguments) {
    size_t length = 1;
    for (int i = 0; i < count; ++i) length += std::strlen(arguments[i]) + 1;
    char* text = static_cast<char*>(std::malloc(length));
    if (!text) return nullptr;
    char* end = text;
    for (int i = 0; i < count; ++i) {
        if (i > 0) *end++ = ' ';
        end = stpcpy(end, arguments[i]);
    }
    *end = 0;
    return text;
}

}   // namespace program
