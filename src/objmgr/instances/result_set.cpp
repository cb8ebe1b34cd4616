#include "objmgr/instances/result_set.h"

#include <unordered_set>

#include "class_fields.h"
#include "objmgr/instances/instance_fields.h"
#include "platform/lasting.h"
#include "platform/lock.h"
#include "platform/near.h"
#include "platform/within_memory.h"

namespace {

constexpr uint32_t field_of_rows = system_classes::ResultSet::Result;

// Of all sessions, since a ResultSet may go from one to another.
struct Kept {
    CRITICAL_SECTION lock;
    std::unordered_set<uint32_t> addresses;
};
Kept& kept() {
    return platform::lasting<Kept>();
}

}   // namespace

IResultSet* ob_get_result_set(obThis* session, ob_obinst* instance) {
    if (!instance) return nullptr;
    const uint32_t address = ob_get_ulong_field(session, instance, field_of_rows);
    const Locked locked(kept().lock);
    IResultSet* const rows = kept().addresses.contains(address) ? nearPointer<IResultSet>(address) : nullptr;
    if (rows) rows->AddRef();
    return rows;
}

int32_t ob_set_result_set(obThis* session, ob_obinst* instance, IResultSet* rows) {
    const bool isDone = withinMemory(false, [&] {
        const Locked locked(kept().lock);
        if (rows) kept().addresses.insert(nearAddress(rows));
        return true;
    });
    const uint32_t before = ob_get_ulong_field(session, instance, field_of_rows);
    ob_set_ulong_field(session, instance, field_of_rows, isDone ? nearAddress(rows) : 0);
    const bool wasKept = [&] {
        const Locked locked(kept().lock);
        return kept().addresses.erase(before) > 0;
    }();
    if (wasKept) nearPointer<IResultSet>(before)->Release();
    if (!isDone) rows->Release();
    return isDone;
}
