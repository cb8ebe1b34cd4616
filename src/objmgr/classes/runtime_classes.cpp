// Run-time classes: through them objects are made and routines called (class_tables.h).
//
// Loading a group makes those of all its classes. One that is made later belongs to a group that is being compiled, which
// no other session has.

#include <algorithm>

#include "foundation/text/storage_text.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/groups/group_loader.h"
#include "objmgr/groups/group_records.h"
#include "objmgr/instances/instance.h"
#include "objmgr/session/session.h"
#include "objmgr/session/session_memory.h"

namespace {

constexpr uint32_t longest_chain = 1000;   // of ancestors; a damaged library could make a ring of them

const char* nameOf(const OB_GROUP* group, ob_class_hndl type) {
    const OB_LOOKUP_ENTRY* symbol = group->types->types.at(typeIndexOf(type));
    return symbol ? group->types->types.names->textAt(symbol->name) : "";
}

}   // namespace

OB_RUNTIME_CLASS* ob_get_runtime_class(obThis* session, OB_GROUP* group, ob_class_hndl type) {
    ob_class_entry* entry = ob_get_class_entry(session, &group, type);
    if (!entry || !entry->definition || !entry->slot->isInUse()) return nullptr;
    if (!entry->runtimeClass) {
        const ob_class_hndl handle = entry->slot->handle;
        OB_RUNTIME_CLASS* made = ob_new_runtime_class(session, group, handle, entry->definition->super, group->pool);
        OB_GROUP* owner = group;
        entry = ob_get_class_entry(session, &owner, handle);   // ancestors were loaded meanwhile
        if (entry) entry->runtimeClass = made;
        return made;
    }
    return entry->runtimeClass;
}

OB_RUNTIME_CLASS* ob_new_runtime_class(obThis* session, OB_GROUP* group, ob_class_hndl type, ob_class_hndl ancestor,
                                       STG_POOL* pool) {
    static thread_local uint32_t depth = 0;
    OB_GROUP* owner = group;
    const ob_class_entry* entry = ob_get_class_entry(session, &owner, type);
    if (!entry || !entry->definition || depth > longest_chain) return nullptr;
    auto* made = newRecord<OB_RUNTIME_CLASS>(session->heap, group->pool);
    if (!made) return nullptr;
    made->group = group;
    made->handle = type;
    made->name = kzstg_strdup(session->heap, nameOf(group, type), pool);
    made->imageCount = entry->definition->imageCount;
    made->image = entry->image;
    if (ancestor == no_class) return made;
    ++depth;
    made->ancestor = ob_get_runtime_class(session, group, ancestor);
    --depth;
    if (!made->ancestor) return made;
    made->depth = static_cast<uint16_t>(made->ancestor->depth + 1);
    return keepCalledGroup(session, group, made->ancestor->group) ? made
                                                                  : nullptr;   // also for sessions that come later
}

int32_t ob_build_class_func_table(obThis* session, OB_GROUP* group, ob_class_entry* entry, OB_VTABLE_CLASS_INFO rows,
                                  const OB_VTABLE_INFO_ENTRY* methods, HMODULE, STG_POOL* pool) {
    OB_RUNTIME_CLASS* type = entry->runtimeClass;
    const uint32_t count = entry->definition->rowCount;
    if (!type || count == 0) return 1;
    auto* table = newRecords<OB_NATIVE_FUNC>(session, count, pool);
    if (!table) return 1;
    std::fill_n(table, count, nullptr);
    const ob_class_hndl super = entry->definition->super;
    const OB_RUNTIME_CLASS* ancestor = super == no_class ? nullptr : ob_get_runtime_class(session, group, super);
    if (ancestor && ancestor->nativeRoutines)
        std::copy_n(ancestor->nativeRoutines, std::min(count, ancestor->nativeCount), table);
    for (const OB_VTABLE_INFO_ENTRY* method = methods + rows.firstRow;
         method != methods + rows.firstRow + (rows.rowCount & 0xFFFF); ++method)
        if (method->function < count) table[method->function] = method->handler;
    type->nativeCount = count;
    type->nativeRoutines = table;
    return 1;
}

OB_NATIVE_FUNC ob_get_func_vtable_entry(obThis*, ob_obinst* instance, ob_vtable_id row) {
    OB_RUNTIME_CLASS* type = nullptr;
    if (!instance || instance->getRuntimeClass(&type) < 0 || !type) return nullptr;
    const auto index = static_cast<uint16_t>(row);
    return index < type->nativeCount ? type->nativeRoutines[index] : nullptr;
}
