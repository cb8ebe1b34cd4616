// The program that an application's executable begins with.
//
// Behind its code lies a library with the application (objmgr/development/build.h). All that it does is to find the run
// time and hand over: whoever copies an executable, its libraries and `rari80.dll` into a folder has it run there.
//
// It is built before the run time, which carries it as a resource.

#include "host/program.h"
#include "window/runtime.h"

namespace {

// Beside the program first, then along the search path and where the machine keeps its libraries. The current directory
// comes last: the folder of a document must not slip in another run time.
void* openRunTime() {
    char folder[PATH_MAX];
    void* module = program::openRunTime(folder);
    const char* place = std::getenv("PATH");
    while (!module && place && *place) {
        const size_t length = std::strcspn(place, ":");
        if (length && length < sizeof folder - 1) {
            std::snprintf(folder, sizeof folder, "%.*s/", static_cast<int>(length), place);
            module = program::openRunTimeIn(folder);
        }
        place += length + (place[length] == ':');
    }
    if (!module) module = dlopen(program::run_time, RTLD_LAZY);
    return module ? module : program::openRunTimeIn("./");
}

}   // namespace

int main(int count, char** arguments) {
    void* module = openRunTime();
    auto run = module ? reinterpret_cast<decltype(&FN_RunExecutableChecked)>(dlsym(module, "FN_RunExecutableChecked"))
                      : nullptr;
    if (!run) {
        std::fprintf(stderr, "%s: the run time %s can't be loaded: %s\n", arguments[0], program::run_time, dlerror());
        return 1;
    }
    char* commandLine = program::commandLineOf(count - 1, arguments + 1);
    FN_EXECUTABLE executable = {};
    executable.commandLine = commandLine;
    int32_t succeeded = 0;
    const int32_t exitCode = run(&executable, &succeeded);
    std::free(commandLine);
    return exitCode ? exitCode : !succeeded;
}
