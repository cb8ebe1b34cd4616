// The module through which a session's scripts are debugged in an application server, for tests: it notes who calls it with what.

#include <stdexcept>
#include <string>

#include "velmorandine/debugger.h"

namespace {

// Stands in for a debugger and writes down its calls. The functions append one line each, or
// several for components, to this one text, which takeNotes hands over and empties. Notes thus
// cover the time since they were last taken, in the order of the calls.
std::string notes;

void note(const std::string& text) {
    notes += text + "\n";
}
// A std::string can't be made from a null pointer, so null gets a word of its own.
std::string shown(const char* text) {
    return text ? text : "null";
}

}   // namespace

KZ_API const char* takeNotes() {
    // Static, so the returned pointer outlives the call. It is valid until the next takeNotes,
    // which overwrites the text.
    static std::string taken;
    taken = notes;
    notes.clear();
    return taken.c_str();
}

KZ_API int32_t outOfPaper(obThis*, int32_t) {   // a native function for scripts
    throw std::runtime_error("out of paper");
}

KZ_API int16_t dbg_InitCorvaneDebug(obThis*, const char* server, uint32_t port, const char* a, const char* b,
                                    const char* c) {
    note("begin " + shown(server) + " " + std::to_string(port) + " " + shown(a) + " " + shown(b) + " " + shown(c));
    return 7;
}
KZ_API int16_t dbg_SetComponents(obThis*, const char** packages, const char** components, uint32_t count,
                                 const char** answer) {
    // With a count of 0 the lists aren't touched, so they may be null. The next line notes whether
    // they were.
    for (uint32_t i = 0; i < count; ++i) note("component " + shown(packages[i]) + " " + shown(components[i]));
    if (!count) note(packages || components ? "no components, but lists" : "no components");
    *answer = "chosen";
    return static_cast<int16_t>(count);
}
KZ_API int16_t dbg_ReleaseCorvaneDebug(obThis*) {
    note("end");
    return 0;
}
KZ_API int32_t dbg_setRemoteBreakpoint(obThis*, RT_DEBUG_LOCATION* location) {
    note("breakpoint " + std::to_string(location->line));
    // Gives 1 for the hit target 99 and 0 for others.
    return location->hitTarget == 99;   // refused
}
KZ_API int32_t dbg_unsetRemoteBreakpoint(obThis*, RT_DEBUG_LOCATION* location) {
    note("no breakpoint " + std::to_string(location->line));
    return 0;
}
KZ_API void dbg_setRemoteWatchpoint(OB_VAR_INFO* variable, int32_t id, int32_t extra) {
    note("watch " + shown(variable->name) + " " + std::to_string(id) + " " + std::to_string(extra));
}
KZ_API void dbg_unsetRemoteWatchpoint(int32_t id) {
    note("no watch " + std::to_string(id));
}
