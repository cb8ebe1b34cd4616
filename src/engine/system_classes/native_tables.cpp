// The tables of native methods of the groups that this library has in machine code (engine/calls/native_code.h).
//
// Which function of which class has which handler is told by the declarations in classes/, from which the build makes
// the table below. A handler that no part of the library has yet is a null there. Its rows get a function that raises an
// error with the handler's name, as the same call does in sessions that look handlers up by name.

#include <array>
#include <utility>

#include "engine/calls/native_code.h"
#include "engine/system_classes/group_scripts.h"
#include "objmgr/errors.h"
#include "objmgr/groups/groups.h"
#include "objmgr/session/session_state.h"
#include "platform/lock.h"
#include "platform/memory.h"

namespace {

struct Handler {
    const char* name;
    OB_NATIVE_FUNC function;   // null when there is none
};
struct Method {
    uint16_t row, handler;
};

#include "system_methods.inc"

constexpr size_t handler_count = std::size(handlers), method_count = std::size(methods);

template <size_t Handler>
int32_t raiseMissing(obThis* session, int32_t) {
    _rt_formatted_error(session, error_dll_entry_missing, handlers[Handler].name);
    return 0;
}

template <size_t... Handlers>
constexpr std::array<OB_NATIVE_FUNC, handler_count> missingFunctions(std::index_sequence<Handlers...>) {
    return {raiseMissing<Handlers>...};
}

std::array<OB_VTABLE_INFO_ENTRY, method_count + 1> makeRows() {
    constexpr auto missing = missingFunctions(std::make_index_sequence<handler_count>());
    std::array<OB_VTABLE_INFO_ENTRY, method_count + 1> rows{};
    for (size_t i = 0; i < method_count; ++i) {
        const auto [row, handler] = methods[i];
        rows[i + 1] = {row, handlers[handler].function ? handlers[handler].function : missing[handler]};
    }
    return rows;
}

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
    const TableNumber& number = &table == &default_application ? default_application_number : context_keyword_number;
    const uint16_t id = number.groupOf(session);
    return id == no_group ? nullptr : ob_group_data_srch(session, id);
}
