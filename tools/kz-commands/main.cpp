// kz-commands: what `kz` doesn't do itself, which is all but running an application that is compiled.
//
// It is thin: each command calls the library's exported functions and says in words what came of it. What goes wrong is
// said on the standard error stream, and the exit status is then 1, or 2 for a command that was not understood.

#include <cstdio>
#include <cstring>
#include <filesystem>

#include "commands.h"
#include "console.h"
#include "foundation/process/oscall.h"

namespace {

constexpr char help[] =
    "Usage: kz run FOLDER [ARGUMENT ...]\n"
    "       kz build FOLDER -o NAME\n"
    "       kz dump FOLDER OBJECT\n"
    "       kz proxy FOLDER CLASS\n"
    "       kz lib COMMAND ...\n"
    "\n"
    "`kz run` compiles the application in a folder, if it has changed, and runs it.\n"
    "`kz build` makes an executable of it, which runs by itself.\n"
    "`kz dump` shows what the compiler has made of an object.\n"
    "`kz proxy` prints what a client needs to use objects of a class in a server.\n"
    "`kz lib` works with library files, which hold the parts of an application; `kz lib --help` lists its commands.\n";

struct Command {
    const char* name;
    int (*run)(int count, char** arguments);
    const char* usage;   // null for one with a help of its own
};
constexpr Command commands[] = {
    {"run", [](int, char**) { return misunderstood; },   // with a folder `kz` has done it
     "Usage: kz run FOLDER [ARGUMENT ...]\n\n"
     "Compiles the application in the folder, if it has changed, and runs it there.\n"},
    {"compile", compileCommand,
     "Usage: kz compile FOLDER\n\n"
     "Compiles the application in the folder, if it has changed.\n"},
    {"build", buildCommand,
     "Usage: kz build FOLDER -o NAME\n\n"
     "Compiles the application in the folder and builds NAME.exe, with the libraries that it needs beside it.\n"
     "The folder of NAME is all that has to be copied to another machine.\n"},
    {"dump", dumpCommand,
     "Usage: kz dump FOLDER OBJECT\n\n"
     "Compiles the application in the folder, if it has changed, and shows what an object of it became:\n"
     "its names, constants, classes and code. The object is named without an extension.\n"},
    {"proxy", proxyCommand,
     "Usage: kz proxy FOLDER CLASS\n\n"
     "Compiles the application in the folder, if it has changed, and prints what others may use of a class, as a "
     "source\n"
     "without code. Put it into a file CLASS.srx of the client.\n"},
    {"lib", libraryCommand, nullptr},
};

int run(const Command& command, int count, char** arguments) {
    if (command.usage && count == 1 && isHelp(arguments[0])) {
        std::fputs(command.usage, stdout);
        return 0;
    }
    const int status = command.run(count, arguments);
    if (command.usage && status == misunderstood) std::fputs(command.usage, stderr);
    return status;
}

int run(int count, char** arguments) {
    if (count > 1 && isHelp(arguments[1])) {
        std::fputs(help, stdout);
        return 0;
    }
    for (const Command& command : commands)
        if (count > 1 && std::strcmp(arguments[1], command.name) == 0) return run(command, count - 2, arguments + 2);
    if (count > 1) failed("There is no command " + inQuotes(arguments[1]) + ".\n");
    std::fputs(help, stderr);
    return misunderstood;
}

// Whoever knows the cause of a failure tells it. Here end those that nobody expected.
int runToTheEnd(int count, char** arguments) try {
    const int status = run(count, arguments);
    const bool isWritten = std::fflush(stdout) == 0 && !std::ferror(stdout);
    return status != 0 || isWritten ? status : cannotWrite("The output");
} catch (const std::filesystem::filesystem_error& error) {
    return failed(inQuotes(error.path1().string()) + " cannot be used: " + error.code().message() + ".");
} catch (const std::exception&) {
    return failed("There is not enough memory.");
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
            call->result = runToTheEnd(call->count, call->arguments);
        },
        &call);
    if (!isCalled) std::fputs("kz: There is not enough memory.\n", stderr);
    return call.result;
}
