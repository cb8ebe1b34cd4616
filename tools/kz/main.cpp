// kz: the command for people who write applications.
//
// It is thin: each command calls the library's exported functions and says in words what came of it. What goes wrong is
// said on the standard error stream, and the exit status is then 1, or 2 for a command that was not understood.

#include <cstdio>
#include <cstring>

#include "lib.h"

namespace {

constexpr char help[] =
    "Usage: kz lib COMMAND ...\n"
    "\n"
    "Works with library files, which hold the classes, sources and other parts of an application.\n"
    "`kz lib --help` lists the commands.\n";

}   // namespace

int main(int count, char** arguments) {
    if (count > 1 && std::strcmp(arguments[1], "lib") == 0) return libraryCommand(count - 2, arguments + 2);
    const bool asked = count > 1 && (std::strcmp(arguments[1], "--help") == 0 || std::strcmp(arguments[1], "-h") == 0);
    if (count > 1 && !asked) std::fprintf(stderr, "kz: there is no command '%s'.\n\n", arguments[1]);
    std::fputs(help, asked ? stdout : stderr);
    return asked ? 0 : 2;
}
