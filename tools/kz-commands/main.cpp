// kz-commands: what `kz` doesn't do itself, which is all but running an application that is compiled.
//
// It is thin: each command calls the library's exported functions and says in words what came of it. What goes wrong is
// said on the standard error stream, and the exit status is then 1, or 2 for a command that was not understood.

#include <cstdio>
#include <cstring>

#include "commands.h"
#include "foundation/process/oscall.h"

namespace {

constexpr char help[] =
    "Usage: kz run FOLDER [ARGUMENT ...]\n"
    "       kz build FOLDER -o NAME\n"
    "       kz dump FOLDER OBJECT\n"
    "       kz lib COMMAND ...\n"
    "\n"
    "`kz run` compiles the application in a folder, if it has changed, and runs it.\n"
    "`kz build` makes an executable of it, which runs by itself.\n"
    "`kz dump` shows what the compiler has made of an object.\n"
    "`kz lib` works with library files, which hold the parts of an application; `kz lib --help` lists its commands.\n";

int run(int count, char** arguments) {
    if (count > 1 && std::strcmp(arguments[1], "lib") == 0) return libraryCommand(count - 2, arguments + 2);
    if (count > 1 && std::strcmp(arguments[1], "run") == 0) return runHelp(count - 2);
    if (count > 1 && std::strcmp(arguments[1], "compile") == 0) return compileCommand(count - 2, arguments + 2);
    if (count > 1 && std::strcmp(arguments[1], "build") == 0) return buildCommand(count - 2, arguments + 2);
    if (count > 1 && std::strcmp(arguments[1], "dump") == 0) return dumpCommand(count - 2, arguments + 2);
    const bool asked = count > 1 && (std::strcmp(arguments[1], "--help") == 0 || std::strcmp(arguments[1], "-h") == 0);
    if (count > 1 && !asked) std::fprintf(stderr, "kz: there is no command '%s'.\n\n", arguments[1]);
    std::fputs(help, asked ? stdout : stderr);
    return asked ? 0 : 2;
}

}   // namespace

int main(int count, char** arguments) {
    struct Call {
        int count;
        char** arguments;
        int result;
    } call = {count, arguments, 1};
    const int32_t isCalled = os_call_near(
        [](void* argument) {
            auto* call = static_cast<Call*>(argument);
            call->result = run(call->count, call->arguments);
        },
        &call);
    if (!isCalled) std::fputs("kz: there is not enough memory.\n", stderr);
    return call.result;
}
