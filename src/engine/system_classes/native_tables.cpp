// The tables of native methods of the groups that this library has in machine code (engine/calls/native_code.h).
//
// Which function of which class has which handler is told by the declarations in classes/, from which the build makes
// the table below. A handler that nobody has written is missed by the linker.
//
// Functions of presentations, graphs and rich text are entries of two engines, modules that are loaded when one of these is
// first called. Each of their rows has a forwarder, which looks its entry up once for the process.

#include <algorithm>
#include <array>
#include <atomic>
#include <utility>

#include "engine/calls/native_code.h"
#include "engine/system_classes/group_scripts.h"
#include "foundation/process/oscall.h"
#include "objmgr/groups/groups.h"
#include "objmgr/interpreter.h"
#include "objmgr/session/call_frames.h"
#include "objmgr/session/session_state.h"
#include "platform/lock.h"
#include "platform/memory.h"

namespace {

struct Handler {
    const char* name;
    OB_NATIVE_FUNC function;   // null for those of an engine
    const char* engine;        // the module that has it; null for this library
};
struct Method {
    uint16_t row, handler;
};

#include "system_methods.inc"

constexpr size_t method_count = std::size(methods);

// ---- registration

// A table's number in the process: taken once, by the first session that needs the table.
class TableNumber {
public:
    void note(obThis* session, uint32_t groupId) {
        SessionLocked sessionLocked(session);
        const auto id = static_cast<uint16_t>(groupId);
        sh_set_grwblk_item(session->heap, session->engine_groups, take(session), &id, nullptr);
    }
    // `no_group` when the session has not registered the table.
    uint16_t groupOf(const obThis* session) const {
        const uint32_t number = number_.load();
        return number < session->engine_groups->count ? static_cast<uint16_t*>(session->engine_groups->items)[number]
                                                      : no_group;
    }

private:
    uint32_t take(obThis* session) {
        Locked locked(lock_);   // two sessions may register a table for the first time together
        if (number_ == none) number_ = ob_group_get_next_index(session);
        return number_;
    }

    static constexpr uint32_t none = 0xFFFFFFFF;
    CRITICAL_SECTION lock_;
    std::atomic<uint32_t> number_ = none;
};

constinit TableNumber system_classes_number, default_application_number, context_keyword_number;

OB_GROUP* groupNumbered(obThis* session, const TableNumber& number) {
    const uint16_t id = number.groupOf(session);
    return id == no_group ? nullptr : ob_group_data_srch(session, id);
}

// ---- functions of the engines

constexpr bool isOfEngine(const Method& method) {
    return handlers[method.handler].engine != nullptr;
}

constexpr size_t forwarder_count = std::count_if(std::begin(methods), std::end(methods), isOfEngine);

// The handler of each forwarder, in the order of the table.
constexpr auto forwarded = [] {
    std::array<uint16_t, forwarder_count> all{};
    size_t next = 0;
    for (const Method& method : methods)
        if (isOfEngine(method)) all[next++] = method.handler;
    return all;
}();

using Entry = std::atomic<OB_NATIVE_FUNC>;

// A failure is an error for the script, and the next call tries again.
OB_NATIVE_FUNC bind(obThis* session, const Handler& handler, Entry& entry) {
    const auto found =
        reinterpret_cast<OB_NATIVE_FUNC>(ot_get_dll_funcptr_by_name(session, handler.engine, handler.name));
    if (!found) return nullptr;
    // The session's list lets the engine go at the end of the run, but the entry stays for the next one.
    int32_t ok, loaded;
    os_openlib(handler.engine, &ok, &loaded);
    entry.store(found, std::memory_order_release);
    return found;
}

// The engine reads the arguments itself, and finds classes by the system's own group.
int32_t forward(obThis* session, int32_t count, const Handler& handler, Entry& entry) {
    const CallInProgress counted(session);
    session->last_status = 0;
    const CurrentGroup group(session, groupNumbered(session, system_classes_number));
    OB_NATIVE_FUNC function = entry.load(std::memory_order_acquire);
    if (!function) function = bind(session, handler, entry);
    const int32_t answer = function ? function(session, count) : 0;
    return session->halt ? 0 : answer;
}

template <size_t Forwarder>
int32_t forwardTo(obThis* session, int32_t count) {
    static constinit Entry entry = nullptr;
    return forward(session, count, handlers[forwarded[Forwarder]], entry);
}

template <size_t... Forwarders>
constexpr std::array<OB_NATIVE_FUNC, forwarder_count> forwarders(std::index_sequence<Forwarders...>) {
    return {forwardTo<Forwarders>...};
}

// ---- the rows

std::array<OB_VTABLE_INFO_ENTRY, method_count + 1> makeRows() {
    constexpr auto forwarding = forwarders(std::make_index_sequence<forwarder_count>());
    std::array<OB_VTABLE_INFO_ENTRY, method_count + 1> rows{};
    auto nextForwarder = forwarding.begin();
    for (size_t i = 0; i < method_count; ++i) {
        const auto [row, number] = methods[i];
        const Handler& handler = handlers[number];
        rows[i + 1] = {row, handler.engine ? *nextForwarder++ : handler.function};
    }
    return rows;
}

}   // namespace

void getVtableInfo__typedef(obThis* session, uint32_t groupId, const OB_VTABLE_INFO** table) {
    LARGE_TABLE static const auto rows = makeRows();
    static const OB_VTABLE_INFO info = {rows.data(), classes};
    *table = &info;
    system_classes_number.note(session, groupId);
}

void getVtableInfo___kz_default_application(obThis* session, uint32_t groupId, const OB_VTABLE_INFO** table) {
    *table = &group_scripts::default_application;
    default_application_number.note(session, groupId);
}

void getVtableInfo_plugincontextkeyword(obThis* session, uint32_t groupId, const OB_VTABLE_INFO** table) {
    *table = &group_scripts::context_keyword;
    context_keyword_number.note(session, groupId);
}

OB_GROUP* group_scripts::registeredGroup(obThis* session, const OB_VTABLE_INFO& table) {
    return groupNumbered(session, &table == &default_application ? default_application_number : context_keyword_number);
}
