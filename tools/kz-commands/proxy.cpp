// A proxy is the source of a class without code: what others may call. A client compiles it among its own, and its objects live in the
// server. The library makes it as an entry of a library file, which lies in the folder `build` for that moment.

#include <cstdio>
#include <filesystem>
#include <string>

#include "commands.h"
#include "console.h"
#include "development/compile.h"
#include "objmgr/classes/ancestry.h"
#include "objmgr/classes/name_search.h"
#include "objmgr/library/open.h"
#include "objmgr/session/session.h"
#include "project.h"

namespace {

bool writeSource(const char* file, std::string entry) {
    const library::OpenLibrary library(memory(), file, lmi_read);
    std::string source;
    const bool isRead = library::readWhole(library.get(), std::move(entry), source) == 0;
    for (const char byte : source)
        if (byte && byte != '\r') std::putchar(byte);
    return isRead;
}

}   // namespace

int proxyCommand(int count, char** arguments) {
    if (count != 2) return misunderstood;
    project::Project application;
    if (!project::enter(arguments[0], application) || !project::compile(application)) return 1;
    const std::string name = arguments[1];
    const std::filesystem::path file = application.folder / "build" / "proxy.tmp";
    std::error_code none;
    std::filesystem::remove(file, none);
    bool isWritten = false;
    {
        const project::Session opened(project::filesOf(application));
        obThis* session = opened.session;
        ob_group_class_id type = no_class_id;
        type.handle = ob_search_class_in_liblist(session, lowerCase(name).c_str(), &type.group);
        if (type.handle == no_class || type.group == session->typedef_group_id)
            return failed("The application has no class " + inQuotes(name) + ".");
        ob_group_class_id served = no_class_id;
        served.handle = ob_search_class_in_liblist(session, "nonvisualobject", &served.group);
        if (!ob_is_class_descendant(session, served, type))
            return failed(inQuotes(name) +
                          " is no NonVisualObject, and only these live in a server. Clients of a structure " +
                          "need its own source.");
        isWritten = LMI_CreateLibrary(memory(), file.c_str(), "") == 0 &&
                    ob_create_interface_class(session, type, name.c_str(), file.c_str(), "", name.c_str()) >= 0;
    }
    isWritten = isWritten && writeSource(file.c_str(), lowerCase(name) + ".srx");
    std::filesystem::remove(file, none);
    return isWritten ? 0 : failed("No proxy can be made of " + inQuotes(name) + ".");
}
