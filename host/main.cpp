// The program that an application's executable begins with.
//
// Behind its code lies a library with the application (objmgr/development/build.h). All that it does is to find the run
// time and hand over: whoever copies an executable, its libraries and `rari80.dll` into a folder has it run there.
//
// It is built before the run time, which carries it as a resource, so it links to nothing but the C library.

#include <dlfcn.h>
#include <unistd.h>

#include <climits>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "window/runtime.h"

namespace {

constexpr char run_time[] = "rari80.dll";

void* openIn(const char* folder, size_t length) {
    char path[PATH_MAX];
    if (!length || length + sizeof run_time + 1 > sizeof path) return nullptr;
    std::snprintf(path, sizeof path, "%.*s/%s", static_cast<int>(length), folder, run_time);
    return access(path, R_OK) == 0 ? dlopen(path, RTLD_NOW) : nullptr;
}

// Beside the program first, then along the search path and where the machine keeps its libraries. The current directory
// comes last: the folder of a document must not slip in another run time.
void* openRunTime() {
    char program[PATH_MAX];
    const ssize_t length = readlink("/proc/self/exe", program, sizeof program - 1);
    program[length > 0 ? length : 0] = 0;
    const char* name = std::strrchr(program, '/');
    void* module = name ? openIn(program, static_cast<size_t>(name - program)) : nullptr;
    const char* folder = std::getenv("PATH");
    while (!module && folder && *folder) {
        const size_t end = std::strcspn(folder, ":");
        module = openIn(folder, end);
        folder += end + (folder[end] == ':');
    }
    if (!module) module = dlopen(run_time, RTLD_NOW);
    return module ? module : openIn(".", 1);
}

// The arguments with a blank between them, as an application gets them.
char* commandLineOf(int count, char** arguments) {
    size_t length = 1;
    for (int i = 1; i < count; ++i) length += std::strlen(arguments[i]) + 1;
    char* text = static_cast<char*>(std::malloc(length));
    if (!text) return nullptr;
    char* end = text;
    for (int i = 1; i < count; ++i) {
        if (i > 1) *end++ = ' ';
        end = stpcpy(end, arguments[i]);
    }
    *end = 0;
    return text;
}

}   // namespace

int main(int count, char** arguments) {
    void* module = openRunTime();
    auto run = module ? reinterpret_cast<decltype(&FN_RunExecutableChecked)>(dlsym(module, "FN_RunExecutableChecked"))
                      : nullptr;
    if (!run) {
        std::fprintf(stderr, "%s: the run time %s can't be loaded: %s\n", arguments[0], run_time, dlerror());
        return 1;
    }
    char* commandLine = commandLineOf(count, arguments);
    FN_EXECUTABLE executable = {};
    executable.commandLine = commandLine;
    int32_t succeeded = 0;
    const int32_t exitCode = run(&executable, &succeeded);
    std::free(commandLine);
    return exitCode ? exitCode : !succeeded;
}
