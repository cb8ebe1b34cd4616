// The object manager prints groups to its debug trace. That goes to a file, and from there to the standard output, as
// people read it here: with plain line ends, and without what would steer a terminal.

#include "commands.h"

#include <cstdio>
#include <filesystem>
#include <string>

#include "console.h"
#include "development/dump.h"
#include "foundation/process/trace.h"
#include "objmgr/classes/name_search.h"
#include "objmgr/groups/group_records.h"
#include "objmgr/groups/library_list.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/values/arguments.h"
#include "project.h"

namespace {

void show(const std::filesystem::path& file) {
    for (const char byte : contentOf(file.c_str()).value_or(""))
        if (byte != '\r')
            std::putchar((byte >= 0 && byte < ' ' && byte != '\n' && byte != '\t') || byte == 127 ? '.' : byte);
}

// The application is no class that others find by its name.
uint16_t findGroup(obThis* session, const project::Project& application, const std::string& name) {
    uint16_t group = no_group;
    if (name == lowerCase(application.name)) {
        ob_set_default_appl(session, application.libraries[0].file.c_str(), application.name.c_str());
        ob_class_hndl type = no_class;
        const OB_GROUP* found = ob_get_appl_info(session, &type);
        return found ? found->id : group;
    }
    ob_search_class_in_liblist(session, name.c_str(), &group);
    return group;
}

}   // namespace

int dumpCommand(int count, char** arguments) {
    if (count != 2) return misunderstood;
    project::Project application;
    if (!project::enter(arguments[0], application) || !project::compile(application)) return 1;
    const project::Session opened(project::filesOf(application));
    obThis* session = opened.session;
    const uint16_t group = findGroup(session, application, lowerCase(arguments[1]));
    if (group == no_group || group == session->typedef_group_id)
        return failed("The application has no object " + inQuotes(arguments[1]) + ".");

    SH_DBG* trace = session->trace_ctx;
    const std::filesystem::path file = application.folder / "build" / "dump.txt";
    std::error_code none;
    std::filesystem::remove(file, none);
    sh_dbg_outfile(trace, file.c_str());
    sh_dbg_header(trace, 0);
    sh_dbg_indent(trace, 1);
    sh_dbg_on(trace);
    OB_DATA_NODE values[] = {
        {{nearAddress(ob_dup_string(session, session->groups[group].name))}, pointer_flags, type_string},
        {{2}, long_flags, type_long}};
    ot_set_arglist(session, values, nullptr);
    ob_extern_dump_group(session, 2);
    sh_dbg_off(trace);
    show(file);
    std::filesystem::remove(file, none);
    return 0;
}
