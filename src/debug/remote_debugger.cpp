/*
 * Forwards a session's remote debugging to a module that is loaded on first use, and translates
 * breakpoints to and from names. Each request looks up its entry by name in the one module shared
 * by the process; when the module or the entry is missing, the request does nothing or reports
 * failure. Scripts set up the connection, choose components and finally release, which also closes
 * the module. The translations by name need no module, just the session's groups.
 */
#include "debug/remote_debugger.h"

#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "foundation/process/oscall.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/classes.h"
#include "objmgr/classes/name_search.h"
#include "objmgr/classes/work_text.h"
#include "objmgr/groups/groups.h"
#include "objmgr/handlers/call.h"
#include "objmgr/session/session.h"
#include "objmgr/values/array_values.h"

namespace {

// The module and its entries, as far as they were asked for. All sessions of the process share it.
class ScriptDebugger {
public:
    // The caller states the signature, and nothing checks it against the module. Null means that
    // the module or the entry is missing, so callers test the result before they call it.
    template <class Function>
    Function* find(const char* name) {
        const std::lock_guard lock(mutex_);
        int32_t isFound = 0, isLoaded = 0;
        // A failed load leaves the handle null, so the next request tries again.
        if (!module_) module_ = os_openlib("kzscr80.dll", &isFound, &isLoaded);
        return module_ ? reinterpret_cast<Function*>(os_get_funcptr(name, module_)) : nullptr;
    }
    void release() {
        const std::lock_guard lock(mutex_);
        // The handle is cleared as the module is closed, so a second release does nothing and a
        // later find loads the module anew.
        if (module_) os_closelib(std::exchange(module_, nullptr));
    }

private:
    std::mutex mutex_;
    HMODULE module_ = nullptr;
};

ScriptDebugger debugger;

// ---- what the module offers

using Setup = int16_t(obThis* session, const char* server, uint32_t port, const char* first, const char* second,
                      const char* third);
using SelectComponents = int16_t(obThis* session, const char** packages, const char** components, uint32_t count,
                                 char** message);
using Release = int16_t(obThis* session);
using TellOfBreakpoint = int32_t(obThis* session, RT_DEBUG_LOCATION* location);   // 0 when it was accepted
using SetWatchpoint = int32_t(OB_VAR_INFO* variable, int32_t id, int32_t extra);
using ClearWatchpoint = int32_t(int32_t id);

// The module answers 0 for success, which becomes true here. A missing module or entry gives
// false, just like a refusal.
bool tellOfBreakpoint(const char* entry, obThis* session, RT_DEBUG_LOCATION* location) {
    auto* tell = debugger.find<TellOfBreakpoint>(entry);
    return tell && tell(session, location) == 0;
}

}   // namespace

bool remote_debugger::setBreakpoint(obThis* session, RT_DEBUG_LOCATION* location) {
    return tellOfBreakpoint("dbg_setRemoteBreakpoint", session, location);
}
bool remote_debugger::clearBreakpoint(obThis* session, RT_DEBUG_LOCATION* location) {
    return tellOfBreakpoint("dbg_unsetRemoteBreakpoint", session, location);
}
void remote_debugger::setWatchpoint(OB_VAR_INFO* variable, int32_t id, int32_t extra) {
    // There is no result to report through, so without the module the request is dropped silently.
    if (auto* set = debugger.find<SetWatchpoint>("dbg_setRemoteWatchpoint")) set(variable, id, extra);
}
void remote_debugger::clearWatchpoint(int32_t id) {
    if (auto* clear = debugger.find<ClearWatchpoint>("dbg_unsetRemoteWatchpoint")) clear(id);
}

// ---- for scripts

using namespace sysfunc;

SYSTEM_FUNCTION(rt_corvanedebugsetup) {
    auto* setup = debugger.find<Setup>("dbg_InitCorvaneDebug");
    if (!setup) return 0;
    Arguments arguments(session, count);
    // Arguments are taken one after the other, so these calls must keep the order in which scripts
    // pass them: server, port, then three texts.
    const char* server = arguments.textOrNull();
    const auto port = static_cast<uint32_t>(arguments.number());
    const char* texts[3];
    for (const char*& text : texts) text = arguments.textOrNull();
    return giveInteger(session, setup(session, server, port, texts[0], texts[1], texts[2]));
}

namespace {

// "package::component": what the colons part. The second is null when there is none.
struct Component {
    std::string package, name;

    // Any run of colons separates, and leading ones are skipped. "a::b" gives a and b, "a" gives a
    // and an empty name, and of "a::b::c" the last part is dropped. At the end of the text both
    // loops stop, so a missing part stays empty.
    explicit Component(const char* text) {
        const auto isColon = [](char c) { return c == ':'; };
        for (std::string* part : {&package, &name}) {
            while (isColon(*text)) ++text;
            while (*text && !isColon(*text)) part->push_back(*text++);
        }
    }
};

}   // namespace

SYSTEM_FUNCTION(rt_setselectedcomponents) {
    auto* select = debugger.find<SelectComponents>("dbg_SetComponents");
    if (!select) return 0;
    Arguments arguments(session, count);
    ob_narray* chosen = arrayIn(session, arguments.cell());
    OT_REFPAK* message = arguments.variable();

    std::vector<Component> components;
    // Items are asked for by numbers from 1, while the loop counts from 0. Without an array the
    // list stays empty, and the module is still called, with null lists and a count of 0.
    for (uint32_t i = 0; chosen && i < chosen->itemCount(); ++i)
        components.emplace_back(std::string(bytesOf(session, ob_array_item(session, chosen, i + 1))).c_str());
    // Pointers are taken only after all components are in place. Taken while the first list was
    // still growing, they could be left dangling when it moves its strings.
    std::vector<const char*> packages, names;
    for (const Component& component : components) {
        packages.push_back(component.package.c_str());
        names.push_back(component.name.empty() ? nullptr : component.name.c_str());
    }
    char* answer = nullptr;
    const int16_t result =
        select(session, components.empty() ? nullptr : packages.data(), components.empty() ? nullptr : names.data(),
               static_cast<uint32_t>(components.size()), &answer);
    // The script's variable keeps its value when the module gives no message.
    if (answer && message) assignText(session, message, answer);
    return giveInteger(session, result);
}

SYSTEM_FUNCTION(rt_corvanedebugrelease) {
    auto* release = debugger.find<Release>("dbg_ReleaseCorvaneDebug");
    // Must run before the module is closed below, since the function called lies in it. The module
    // is closed even when this entry is missing.
    const int16_t result = release ? release(session) : int16_t{0};
    debugger.release();
    return release ? giveInteger(session, result) : 0;
}

// ---- breakpoints by names

int32_t rt_translateStringToBreak(obThis* session, const char* className, const char* entry, ob_vtable_id row,
                                  uint32_t line, int32_t serial, RT_DEBUG_LOCATION* location) {
    // A null name or a failed step leaves the next result null, so every failure arrives at
    // no_class. The location is then left untouched.
    const char* library = className && entry ? ob_find_library_of_entry(session, entry) : nullptr;
    OB_GROUP* group = library ? ob_load_group(session, library, entry, group_unlocked, 0) : nullptr;
    const ob_class_hndl type =
        group ? ob_type_reference(session, group, classes::LowerName(session, className)) : no_class;
    if (type == no_class) return E_FAIL;
    *location = {{group->id, type}, row, line, nullptr, 0, 0, nullptr, serial, session};
    return 0;
}

// The way back always succeeds: a group number beyond the session's table gives a null entry
// instead of an error. The row is cut to 16 bits.
int32_t rt_translateBreakToString(obThis* session, const RT_DEBUG_LOCATION* location, const char** className,
                                  const char** entry, uint16_t* row, uint32_t* line, int32_t* serial) {
    *className = ob_class_name(session, location->type);
    *entry = location->type.group < session->group_count ? session->groups[location->type.group].name : nullptr;
    *row = static_cast<uint16_t>(location->row);
    *line = location->line;
    *serial = location->serial;
    return 0;
}
