// kz: the command for people who write applications.
//
// It runs them; all else is done by `kz-commands` beside it, also compiling what has changed. Mostly nothing has, and then a
// small application is over in the time that a loader needs for a large library. So this program has the run time in itself.

#include <spawn.h>
#include <sys/auxv.h>
#include <sys/wait.h>

#include <climits>
#include <cstdio>
#include <cstdlib>
#include <string>

#include "engine/loop/interpreter.h"
#include "made.h"
#include "platform/module.h"
#include "platform/output.h"
#include "window/runtime.h"

namespace {

constexpr char no_commands[] = "The program kz-commands, which belongs beside this one, cannot be started.";

int fail(const char* what) {
    std::fprintf(stderr, "kz: %s\n", what);
    return 1;
}

std::string currentFolder() {
    char folder[PATH_MAX];
    return getcwd(folder, sizeof folder) ? folder : "";
}

// The path that this program was started with leads there, unless it is a link. The host knows better, but takes ten times as
// long to tell.
std::string compilerFolder() {
    std::string path = reinterpret_cast<const char*>(getauxval(AT_EXECFN));
    if (!path.starts_with('/')) path = currentFolder() + '/' + path;
    path.erase(path.rfind('/') + 1);
    return access((path + "rodod80.dll").c_str(), R_OK) == 0 ? path : platform::programFolder();
}

std::string commands() {
    return platform::programFolder() + "kz-commands";
}

// 0 when the application in the folder is compiled. What is wrong has been said then.
int compile(char* folder) {
    char command[] = "kz-commands", compile[] = "compile";
    char* arguments[] = {command, compile, folder, nullptr};
    pid_t process;
    int status;
    if (posix_spawn(&process, commands().c_str(), nullptr, nullptr, arguments, environ) != 0 ||
        waitpid(process, &status, 0) != process)
        return fail(no_commands);
    return WIFEXITED(status) ? WEXITSTATUS(status) : 1;
}

int run(char* folder, const std::string& commandLine) {
    made::Record made;
    const std::string ownCompiler = compilerFolder();
    const bool isThere = chdir(folder) == 0;
    if (!isThere || !made.read() || !made.isCurrent(ownCompiler)) {
        char current[] = ".";
        if (const int status = compile(isThere ? current : folder)) return status;
        if (!made.read()) return fail("The application has been changed meanwhile.");
    }
    const std::string here = currentFolder();
    if (here.empty()) return fail("The folder has been removed.");
    // The application's own modules lie beside its sources. The run time never looks in the current folder, which may be anybody's.
    const char* path = std::getenv("PATH");
    setenv("PATH", (here + (path ? ":" : "") + (path ? path : "")).c_str(), 1);
    interpreter::readWantedForms();
    int32_t exitCode = 0, succeeded = 0;
    if (!FN_RunLibraries(here.c_str(), made.firstLibrary(), made.application(), commandLine.c_str(), &exitCode,
                         &succeeded))
        return fail("The application cannot be loaded. Delete its folder 'build', and it is compiled anew.");
    const bool isWritten = platform::flushOutput("kz");
    return exitCode ? exitCode : !succeeded || !isWritten;
}

}   // namespace

int main(int count, char** arguments) {
    const std::string command = count > 2 ? arguments[1] : "", folder = count > 2 ? arguments[2] : "";
    if (command == "run" && folder != "--help" && folder != "-h") {
        std::string commandLine;
        for (int i = 3; i < count; ++i) commandLine.append(i > 3 ? " " : "").append(arguments[i]);
        return run(arguments[2], commandLine);
    }
    execv(commands().c_str(), arguments);
    return fail(no_commands);
}
