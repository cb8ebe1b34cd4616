// The system classes as the library has them ready are those that its stored group declares.
//
// Both are written to a trace, the ready ones before and after the others, and the traces must be the same.

#include <cstdio>
#include <fstream>
#include <sstream>
#include <string>

#include "foundation/process/oscall.h"
#include "foundation/process/trace.h"
#include "sessions/lifetime.h"

KZ_API int32_t ob_open_typedef_group(obThis* session, const char* library, const char* entry, int32_t create);

namespace {

constexpr int32_t names = 43, classes = 44, routines = 45, whole_groups = 46;

// The trace of loading them from that library. `module` is the first library of the session; null for the usual one.
std::string traceOf(const char* module, const char* library) {
    const std::string file = "system_classes.trace";
    std::remove(file.c_str());
    STG_CONTEXT* memory = kzstg_begin(0);
    SH_DBG* trace = sh_dbg_init(memory);
    sh_dbg_outfile(trace, file.c_str());
    for (int32_t id : {names, classes, routines, whole_groups}) sh_dbg_set(trace, id);
    sh_dbg_header(trace, 0);
    sh_dbg_open(trace);
    sh_dbg_on(trace);
    obThis* session = ob_mgr_init_ex(trace, memory, module);
    const bool isOpen = ob_open_typedef_group(session, library, "_typedef.grp", 0);
    ob_mgr_terminate(session);
    sh_dbg_close(trace);
    sh_dbg_term(trace);
    kzstg_end(memory);
    std::ostringstream text;
    text << std::ifstream(file).rdbuf();
    std::remove(file.c_str());
    return isOpen ? text.str().substr(text.str().find('\n')) : "";   // the first line names the library
}

}   // namespace

int main(int, char** arguments) {
    static char* stored = arguments[1];
    static int result = 1;
    os_call_near(
        [](void*) {
            const std::string ready = traceOf(nullptr, "rari80.dll"), read = traceOf(stored, stored),
                              again = traceOf(nullptr, "rari80.dll");
            result = ready.size() < 100000 || ready != read || ready != again;
        },
        nullptr);
    return result;
}
