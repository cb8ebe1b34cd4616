#include "objmgr/instances/result_set.h"

#include <unordered_set>

#include "class_fields.h"
#include "objmgr/instances/instance_fields.h"
#include "platform/lasting.h"
#include "platform/lock.h"
#include "platform/near.h"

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
    return kept().addresses.contains(address) ? nearPointer<IResultSet>(address) : nullptr;
}

void ob_set_result_set(obThis* session, ob_obinst* instance, IResultSet* rows) {
    IResultSet* const before = ob_get_result_set(session, instance);
    {
        const Locked locked(kept().lock);
        if (rows) kept().addresses.insert(nearAddress(rows));
        if (before) kept().addresses.erase(nearAddress(before));
    }
    ob_set_ulong_field(session, instance, field_of_rows, nearAddress(rows));
    if (before) before->Release();
}
