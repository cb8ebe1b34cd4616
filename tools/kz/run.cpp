/*
 * Compiles an application where needed and runs it within this process. Entering the folder fills
 * the project, compiling brings its libraries up to date, and only then does a session open them
 * and the engine start the application.
 */
#include "commands.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>

#include "objmgr/groups/library_list.h"
#include "objmgr/session/session.h"
#include "project.h"
#include "window/runtime.h"

int runCommand(int count, char** arguments) {
    const bool isAsked = count && (!std::strcmp(arguments[0], "--help") || !std::strcmp(arguments[0], "-h"));
    // Help that was asked for is a success on stdout; a missing folder is an error with status 2.
    if (!count || isAsked) {
        std::fputs(
            "Usage: kz run FOLDER [ARGUMENT ...]\n\nCompiles the application in the folder, if it has changed, and "
            "runs it there.\n",
            isAsked ? stdout : stderr);
        return isAsked ? 0 : 2;
    }
    project::Project application;
    if (!project::enter(arguments[0], application) || !project::compile(application)) return 1;
    std::string commandLine;
    for (int i = 1; i < count; ++i) commandLine += (i > 1 ? " " : "") + std::string(arguments[i]);

    const project::Session session(project::filesOf(application));
    ob_set_default_appl(session.session, application.libraries[0].file.c_str(), application.name.c_str());
    int32_t exitCode = 0, succeeded = 0;
    const int32_t isLinked =
        FN_RunApplicationChecked(session.session, application.libraries[0].file.c_str(), application.name.c_str(),
                                 commandLine.c_str(), &exitCode, &succeeded);
    if (!isLinked) std::fprintf(stderr, "kz: the application can't be loaded\n");
    // The application's own nonzero code wins. With code 0, a failed load or run still gives 1.
    const int result = exitCode ? exitCode : !isLinked || !succeeded;
#ifndef KZ_SANITIZE
    // Exiting here skips the session's destructor, which runs only when KZ_SANITIZE is defined.
    std::exit(result);   // the process gives all memory back at once, while a session that ends visits every class
#endif
    return result;
}
