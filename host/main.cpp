// The program that an application's executable begins with.
//
// Behind its code lies a library with the application (development/build.h). All that it does is to find the run
// time and hand over: whoever copies an executable, its libraries and `rari80.dll` into a folder has it run there.
//
// It is built before the run time, which carries it as a resource. It links to nothing but the C library: a small application
// has ended before a loader has all parts of a larger program.

#include <dlfcn.h>
#include <unistd.h>

#include <climits>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "platform/output.h"
#include "platform/whole_library.h"
#include "window/runtime.h"

namespace {

constexpr char run_time[] = "rari80.dll";

// Writes the path of the run time in this program's folder. False when it isn't there.
bool findRunTimeBesideThis(char (&path)[PATH_MAX]) {
    const ssize_t length = readlink("/proc/self/exe", path, sizeof path - 1);
    path[length > 0 ? length : 0] = 0;
    char* name = std::strrchr(path, '/');
    if (!name || static_cast<size_t>(name + 1 - path) + sizeof run_time > sizeof path) return false;
    std::strcpy(name + 1, run_time);
    return access(path, R_OK) == 0;
}

// The arguments with a blank between them, in memory of the C library; null when there is none.
char* commandLineOf(int count, char** arguments) {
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

// Beside the program, or else where the machine keeps its libraries. Never in the current directory: the folder of a document
// must not slip in another run time. Functions of other libraries are looked up when they are called, since most programs call few
// of them.
void* openRunTime(const char*& fault /* of the file; else the loader tells it */) {
    char path[PATH_MAX];
    const bool isHere = findRunTimeBesideThis(path);
    if (isHere && !platform::isWholeLibrary(path)) return fault = platform::part_is_missing, nullptr;
    return dlopen(isHere ? path : run_time, RTLD_LAZY);
}

}   // namespace

int main(int count, char** arguments) {
    const char* fault = nullptr;
    void* module = openRunTime(fault);
    auto run = module ? reinterpret_cast<decltype(&FN_RunExecutableChecked)>(dlsym(module, "FN_RunExecutableChecked"))
                      : nullptr;
    if (!run) {
        std::fprintf(stderr, "%s: the run time %s can't be loaded: %s\n", arguments[0], run_time,
                     fault ? fault : dlerror());
        return 1;
    }
    char* commandLine = commandLineOf(count - 1, arguments + 1);
    constexpr int32_t as_wished = -1;   // the application's first window
    FN_EXECUTABLE executable = {};
    executable.showCommand = as_wished;
    executable.commandLine = commandLine;
    int32_t succeeded = 0;
    const int32_t exitCode = run(&executable, &succeeded);
    std::free(commandLine);
    const bool isWritten = platform::flushOutput(arguments[0]);
    return exitCode ? exitCode : !succeeded || !isWritten;
}
