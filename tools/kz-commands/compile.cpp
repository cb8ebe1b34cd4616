#include <cstdio>

#include "commands.h"
#include "project.h"

int compileCommand(int count, char** arguments) {
    project::Project application;
    return !(count == 1 && project::enter(arguments[0], application) && project::compile(application));
}

int runHelp(int count) {
    std::fputs(
        "Usage: kz run FOLDER [ARGUMENT ...]\n\nCompiles the application in the folder, if it has changed, and runs it "
        "there.\n",
        count ? stdout : stderr);
    return count ? 0 : 2;
}
