#include "objmgr/instances/result_set.h"

#include <unordered_map>

#include "class_fields.h"
#include "objmgr/classes/ancestry.h"
#include "objmgr/groups/group_records.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/session/session.h"
#include "platform/lasting.h"
#include "platform/lock.h"
#include "platform/near.h"
#include "platform/within_memory.h"

namespace {

constexpr uint32_t field_of_rows = system_classes::ResultSet::Result;

// Of all sessions, since a ResultSet may go from one to another. Objects that are copies of each other have the same rows.
struct Kept {
    CRITICAL_SECTION lock;
    std::unordered_map<uint32_t, uint32_t> holders;   // by address; each has a reference
};
Kept& kept() {
    return platform::lasting<Kept>();
}

}   // namespace

IResultSet* ob_get_result_set(obThis* session, ob_obinst* instance) {
    if (!instance) return nullptr;
    const uint32_t address = ob_get_ulong_field(session, instance, field_of_rows);
    if (!address) return nullptr;
    const Locked locked(kept().lock);
    IResultSet* const rows = kept().holders.contains(address) ? nearPointer<IResultSet>(address) : nullptr;
    if (rows) rows->AddRef();
    return rows;
}

int32_t ob_set_result_set(obThis* session, ob_obinst* instance, IResultSet* rows) {
    const bool isDone = withinMemory(false, [&] {
        const Locked locked(kept().lock);
        if (rows) ++kept().holders[nearAddress(rows)];
        return true;
    });
    const uint32_t before = ob_get_ulong_field(session, instance, field_of_rows);
    ob_set_ulong_field(session, instance, field_of_rows, isDone ? nearAddress(rows) : 0);
    const bool wasKept = [&] {
        const Locked locked(kept().lock);
        const auto found = kept().holders.find(before);
        if (found == kept().holders.end()) return false;
        if (!--found->second) kept().holders.erase(found);
        return true;
    }();
    if (wasKept) nearPointer<IResultSet>(before)->Release();
    if (!isDone) rows->Release();
    return isDone;
}

void result_sets::holdCopied(obThis* session, ob_obinst* copy, const OB_RUNTIME_CLASS* type) {
    IResultSet* const rows = ob_get_result_set(session, copy);
    if (!rows) return;
    const ob_group_class_id result_set = {session->typedef_group_id, system_classes::ResultSet::class_code};
    const bool isHeld = ob_is_class_descendant(session, result_set, type->id()) && [&] {
        const Locked locked(kept().lock);
        const auto found = kept().holders.find(nearAddress(rows));
        if (found != kept().holders.end()) ++found->second;
        return found != kept().holders.end();
    }();
    if (!isHeld) rows->Release();
}
