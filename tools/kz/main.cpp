// kz: the command for people who write applications.
//
// It runs them; all else is done by `kz-commands` beside it, also compiling what has changed. Mostly nothing has, and then
// a small application is over before a program with the C++ library has begun. So this one does without.

#include <spawn.h>
#include <sys/wait.h>

#include "host/program.h"
#include "made.h"
#include "window/runtime.h"

namespace {

char programs[PATH_MAX];   // their folder

constexpr char no_commands[] = "The program kz-commands, which belongs beside this one, cannot be started.";

// The path of one of them. It lies on the stack, where the page for it is there already.
class Beside {
public:
    explicit Beside(const char* name) : found_(program::join(path_, programs, name) ? path_ : name) {}
    operator const char*() const { return found_; }

private:
    char path_[PATH_MAX];
    const char* found_;
};

int fail(const char* what) {
    std::fprintf(stderr, "kz: %s\n", what);
    return 1;
}

// 0 when the application in the folder is compiled. What is wrong has been said then.
int compile(char* folder) {
    char command[] = "kz-commands", compile[] = "compile";
    char* arguments[] = {command, compile, folder, nullptr};
    pid_t process;
    int status;
    if (posix_spawn(&process, Beside(command), nullptr, nullptr, arguments, environ) != 0 ||
        waitpid(process, &status, 0) != process)
        return fail(no_commands);
    return WIFEXITED(status) ? WEXITSTATUS(status) : 1;
}

int run(void* runTime, char* folder, const char* commandLine) {
    made::Record made;
    const bool isThere = chdir(folder) == 0;
    if (!isThere || !made.read() || !made.isCurrent(Beside("rodod80.dll"))) {
        char current[] = ".";
        if (const int status = compile(isThere ? current : folder)) return status;
        if (!made.read()) return fail("The application has been changed meanwhile.");
    }
    char here[PATH_MAX];
    if (!getcwd(here, sizeof here)) return fail("The folder has been removed.");
    auto runLibraries = reinterpret_cast<decltype(&FN_RunLibraries)>(dlsym(runTime, "FN_RunLibraries"));
    int32_t exitCode = 0, succeeded = 0;
    if (!runLibraries(here, made.firstLibrary(), made.application(), commandLine, &exitCode, &succeeded))
        return fail("The application cannot be loaded. It is compiled anew when its folder 'build' is gone.");
    return exitCode ? exitCode : !succeeded;
}

bool asksForHelp(const char* argument) {
    return !std::strcmp(argument, "--help") || !std::strcmp(argument, "-h");
}

}   // namespace

int main(int count, char** arguments) {
    void* runTime = program::openRunTime(programs);
    if (runTime && count > 2 && std::strcmp(arguments[1], "run") == 0 && !asksForHelp(arguments[2])) {
        char* commandLine = program::commandLineOf(count - 3, arguments + 3);
        const int status = run(runTime, arguments[2], commandLine);
        std::free(commandLine);
        return status;
    }
    execv(Beside("kz-commands"), arguments);
    return fail(no_commands);
}
