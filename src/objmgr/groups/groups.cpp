// Finding groups, making and removing them, their locks, and the current group.
//
// What is shared (the group, its reference) changes under the load lock alone. The slots are the session's own.

#include "objmgr/groups/groups.h"
#include "objmgr/instances/field_values.h"

#include <atomic>
#include <cstring>
#include <utility>

#include "foundation/process/tasks.h"
#include "foundation/process/trace.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/code_generation.h"
#include "objmgr/classes/name_search.h"
#include "objmgr/classes/routines.h"
#include "objmgr/groups/constant_pool.h"
#include "objmgr/groups/global_symbols.h"
#include "objmgr/groups/group_image.h"
#include "objmgr/groups/group_io.h"
#include "objmgr/groups/group_loader.h"
#include "objmgr/groups/group_table.h"
#include "objmgr/groups/library_list.h"
#include "objmgr/groups/name_tables.h"
#include "objmgr/groups/object_names.h"
#include "objmgr/groups/properties.h"
#include "objmgr/instances/last_objects.h"
#include "objmgr/session/call_frames.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/values/values.h"
#include "platform/clock.h"

namespace {

constexpr int32_t trace_groups = 24, trace_removal = 27;

OB_GROUP_SLOT* slotOf(obThis* session, uint32_t groupId) {
    return groupId < session->group_count ? session->groups + groupId : nullptr;
}

const char* nameOf(const OB_GROUP* group) {
    return group ? group->nameText() : "";
}

template <class Visit>
void forEachClass(OB_GROUP* group, Visit visit) {
    if (!group->types || !group->types->descriptor) return;
    const ob_type_descript& types = *group->types->descriptor;
    for (uint32_t i = 0; i < types.usedSlots; ++i)
        if (types.slots[i].isInUse() && types.slots[i].kind() == slot_class) visit(types.entries[i]);
}

void emptyInstances(obThis* session, OB_GROUP_SLOT& slot) {
    kzstg_fee(session->heap, slot.instances.items);
    slot.instances.items = nullptr;
    slot.instances.count = slot.instances.capacity = 0;
    slot.freeInstance = nullptr;
}

}   // namespace

// ---- finding

KZ_API OB_GROUP* ob_group_data_srch(obThis* session, uint32_t groupId) {
    if (OB_GROUP_SLOT* slot = slotOf(session, groupId))
        if (slot->reference && slot->reference->loadState() == group_ready) return slot->reference->group;
    if (groupId >= no_group || !session->loader) return nullptr;
    OB_GROUP* group = nullptr;
    session->loader->LoadGroup(session, static_cast<uint16_t>(groupId), &group, 1);
    return group;
}

OB_GROUP* groups::ob_load_group(obThis* session, const char* library, const char* entry, int32_t lock, int32_t create) {
    OB_GROUP* group = nullptr;
    if (session->loader) session->loader->ReferenceGroup(session, library, entry, lock, create, &group);
    return group;
}

void groups::ob_group_mgr_save(obThis* session, OB_GROUP* group, const char* library, const char* entry, int32_t lock,
                               int32_t state) {
    if (session->loader) session->loader->AddGroup(session, group, library, entry, lock, state, no_group);
}

OB_GROUP* groups::ob_new_group(obThis* session, const char* library, const char* entry, int32_t lock, int32_t state) {
    OB_GROUP* group = nullptr;
    if (session->loader) session->loader->NewGroup(session, library, entry, lock, state, &group);
    return group;
}

KZ_API uint16_t ob_group_reference(obThis* session, const char* library, const char* name, ob_class_hndl kind) {
    char* entry = ob_get_qualified_name(session, name, kind);
    if (!entry) return no_group;
    if (!library) library = ob_find_library_of_entry(session, entry);
    if (library)
        TRACE(trace_groups, "Group : %s (%s) OBThis : %x\n", entry, library, session);
    else
        TRACE(trace_groups, "Group : %s (?] OBThis : %x\n", entry, session);
    OB_GROUP* group =
        library ? ob_load_group(session, library, entry, group_unlocked, 0) : ob_load_group_by_name(session, entry);
    ob_free_memory(session, entry);
    return group ? group->id : no_group;
}

KZ_API uint16_t ob_group_declare(obThis* session, const char* library, const char* name, ob_class_hndl kind) {
    char* entry = ob_get_qualified_name(session, name, kind);
    if (!entry) return no_group;
    TRACE(trace_groups, "Group : %s\n", entry);
    OB_GROUP* group = ob_load_group(session, library, entry, group_unlocked, 1);
    ob_free_memory(session, entry);
    return group ? group->id : no_group;
}

OB_GROUP* groups::ob_get_group_glbsym(obThis* session, const char* library, const char* entry) {
    session->last_status = status_done;
    uint16_t slot = ob_find_group_slot(session, library, entry);
    if (slot != no_group && session->groups[slot].reference) return session->groups[slot].reference->group;
    LoadLocked locked;
    int32_t status = status_done;
    OB_GROUP* group = ob_read_group_glbsym_from_library(session, library, entry, &status);
    session->last_status = status;
    if (group) ob_group_mgr_save(session, group, library, entry, group_unlocked, group_partial);
    return group;
}

OB_GROUP* groups::ob_get_group_of_entry(obThis* session, const char* library, const char* entry) {
    return groupOf(session, ob_find_group_slot(session, library, entry));
}

KZ_API uint16_t ob_is_group_in_memory(obThis* session, const char* library, const char* entry) {
    TRACE(trace_groups, "In ob_is_group_in_memory : %s\n", entry);
    return ob_find_group_slot(session, library, entry);
}

KZ_API const char* ob_get_group_name(obThis* session, uint32_t groupId) {
    OB_GROUP* group = groupOf(session, static_cast<uint16_t>(groupId));
    return group ? group->nameText() : nullptr;
}

KZ_API const char* ob_get_group_lib(obThis* session, uint32_t groupId) {
    TRACE(trace_groups, "In ob_get_group_lib\n");
    OB_GROUP_SLOT* slot = slotOf(session, groupId);
    return slot && slot->library ? slot->library->name : nullptr;
}

// ---- making and removing

KZ_API OB_GROUP* ob_create_group_structure(obThis* session, const char* name) {
    GroupLoaderRegistry* registry = loaderRegistry();
    if (!registry) return nullptr;
    LoadLocked locked;   // the storage of all groups is the registry's
    STG_POOL* pool = kzstg_new_pool(registry->heap);
    if (!pool) return nullptr;
    TRACE(3, "Object group subpool:\n");
    TRACE(3, "GetSubPool  : SP = %4ld\n", pool);
    kzstg_set_pool_name(registry->heap, pool, name);

    auto* group = newRecord<OB_GROUP>(session->heap, pool);
    if (group) {
        group->pool = pool;
        group->stamp = group_stamp;
        group->id = no_group;
        group->changed = 1;
        group->setHasSource();
        group->modified = platform::secondsSince1970();
        ob_looksym_init(session, &group->sharedVariables, 8, 16, 50, pool);
        group->constants = ob_init_conpool(session, 200, pool);
        group->types = ob_init_typedef(session, 10, 20, pool);
        group->globals = ob_init_glbsym(session, 10, pool);
        if (group->constants && group->types && group->globals) {
            group->name = ob_add_const_data(session, group->constants, name, constant_text, 1,
                                            static_cast<uint32_t>(std::strlen(name) + 1));
            if (group->name != no_position) return group;
        }
    }
    kzstg_free_pool(registry->heap, pool);
    return nullptr;
}

// What was made of the group's code and of its classes while they ran lies outside its pool.
static void forgetCode(OB_GROUP* group) {
    forEachClass(group, [](ob_class_entry& entry) {
        for (uint32_t i = 0; entry.routines && i < entry.routines->used; ++i)
            if (ob_pcode_blk* code = entry.routines->routines[i].pcode) forgetMade(*code);
        if (entry.runtimeClass) forgetFieldPattern(entry.runtimeClass);
    });
    ++codeGeneration;
}

KZ_API void ob_del_group_structure(obThis* session, OB_GROUP* group) {
    if (!group) return;
    GroupLoaderRegistry* registry = loaderRegistry();
    LoadLocked locked;
    TRACE(trace_groups, "Delete Group: %s (0x%08x) ObThis: 0x%08x ID: %d\n", group->constants ? nameOf(group) : "",
          group, session, group->id);
    OB_GROUP_SLOT* slot = slotOf(session, group->id);
    if (slot && slot->reference && slot->reference->group == group) ob_free_shared_symtab(session, slot);
    if (!isImage(group)) ob_del_instance_image_ptrs(session, group);
    if (group->properties && group->properties != no_properties()) ob_free_group_properties(session, group);
    forgetCode(group);
    kzstg_free_pool(registry->heap, group->pool);
    returnGroupImage(group);
}

// Only images that were built in memory own data; what was read has constants.
void groups::ob_del_instance_image_ptrs(obThis* session, OB_GROUP* group) {
    forEachClass(group, [&](ob_class_entry& entry) {
        if (!entry.image) return;
        for (uint32_t i = 0; i < entry.definition->imageCount; ++i) {
            OB_DATA_NODE& cell = entry.image[i];
            if (cell.style() != ptr_style || !cell.value) continue;
            ot_free_out_node(session, &cell);
            cell.value = 0;
        }
    });
}

void groups::ob_remove_group(obThis* session, OB_GROUP* group) {
    TRACE(trace_removal, "*** Removing Group : %s OBTHIS : %x\n", nameOf(group), session);
    ob_free_group_instances(session, group);
    OB_GROUP_SLOT* slot = slotOf(session, group->id);
    if (!slot) return;
    emptyInstances(session, *slot);
    slot->liveInstances = 0;
    slot->validated = 0;
    if (!slot->reference) return;
    ob_free_shared_symtab(session, slot);
    ob_release_group_ref(std::exchange(slot->reference, nullptr), session);
}

int32_t groups::ob_delete_group_in_library(obThis* session, const char* library, const char* entry, uint16_t groupId) {
    if (groupId != no_group) {
        OB_GROUP_SLOT* slot = slotOf(session, groupId);
        if (!slot || !slot->library || !slot->name) return 0;
        library = slot->library->name;
        entry = slot->name;
    }
    return ob_delete_group_entries(session, library, entry);
}

KZ_API void ob_delete_group(obThis* session, uint32_t groupId) {
    TRACE(trace_groups, "Group ID: %d\n", groupId);
    if (groupId < no_group) ob_delete_group_in_library(session, nullptr, nullptr, static_cast<uint16_t>(groupId));
}

KZ_API int32_t ob_delete_group_with_name(obThis* session, const char* library, const char* name, ob_class_hndl kind) {
    char* entry = ob_get_qualified_name(session, name, kind);
    if (!entry) return 0;
    TRACE(trace_groups, "Group : %s\n", entry);
    int32_t deleted = ob_delete_group_in_library(session, library, entry, no_group);
    uint16_t slot = ob_find_group_slot(session, library, entry);
    if (slot != no_group) ob_clear_group_slot(session, session->groups, slot);
    ob_free_memory(session, entry);
    return deleted;
}

KZ_API uint32_t ob_group_get_next_index(obThis*) {
    static constinit std::atomic<uint32_t> next{0};
    return next++;
}

void groups::ob_clear_group_routine_cache(obThis* session, OB_GROUP* group) {
    if (group == session->typedef_group) return;   // its functions lie in this library, and looking for them takes long
    if (!group->forgets(learned_addresses)) return;
    forEachClass(group, [](ob_class_entry& entry) {
        if (!entry.protos) return;
        for (uint32_t i = 0; i < entry.definition->prototypeCount; ++i) {
            __atomic_store_n(&entry.protos[i].address, nullptr, __ATOMIC_RELEASE);   // other sessions find it anew
        }
    });
}

void groups::ob_clear_group_pcode(obThis* session, OB_GROUP* group) {
    forEachClass(group, [&](ob_class_entry& entry) {
        if (entry.routines) ob_clear_routlist_pcode(session, entry.routines);
    });
}

// ---- the session's beginning and end

void groups::ob_group_init(obThis* session) {
    session->symtab_keyfn = ob_looksym_keyfunc;   // of the hashes from name to index
}

void groups::ob_release_session_groups(obThis* session) {
    obThis* current = rt_get_current_this();
    if (current != session) rt_add_task(session);
    if (!session->shares_groups) endObjects(session, [](const OB_GROUP_SLOT&) { return true; });
    for (uint32_t id = 0; !session->shares_groups && id < session->group_count; ++id)   // what no library had
        if (OB_GROUP_REF* reference = session->groups[id].reference) ob_remove_group(session, reference->group);
    session->typedef_group = nullptr;
    if (GroupLoader* loader = std::exchange(session->loader, nullptr)) loader->Release();
    if (!session->shares_groups) kzstg_fee(session->heap, session->groups);
    session->groups = nullptr;
    session->group_count = 0;
    if (current != session) rt_add_task(current);
}

// ---- the current group

KZ_API void ob_open_group_id(obThis* session, uint32_t groupId) {
    OB_GROUP* group = groupOf(session, static_cast<uint16_t>(groupId));
    TRACE(trace_groups, "Group : %s\n", nameOf(group));
    ob_push_current_group(session, group);
}

KZ_API void ob_close_group(obThis* session) {
    TRACE(trace_groups, "In ob_close_group: %s\n", nameOf(session->current_group));
    ob_pop_current_group(session, 1);
}

KZ_API void ob_close_typedef_group(obThis* session) {
    TRACE(trace_groups, "In ob_close_typedef_group\n");
    ob_pop_current_group(session, 1);
}

// ---- locks

KZ_API int32_t ob_lock_group(obThis* session, uint32_t groupId, int32_t write) {
    TRACE(trace_groups, "Group ID : %d\n", groupId);
    OB_GROUP_SLOT* slot = slotOf(session, groupId);
    if (!slot || !(slot->lock == group_unlocked || (slot->lock == group_read_locked && !write))) return 0;
    if (slot->lock == group_unlocked) slot->readLocks = 0;
    slot->lock = write ? group_write_locked : group_read_locked;
    if (!write) ++slot->readLocks;
    return 1;
}

KZ_API int32_t ob_lock_group_readwrite(obThis* session, uint32_t groupId) {
    TRACE(trace_groups, "Group ID : %d\n", groupId);
    OB_GROUP_SLOT* slot = slotOf(session, groupId);
    if (!slot || slot->lock == group_permanent) return 0;
    if (slot->lock == group_unlocked) {
        slot->lock = group_read_locked;
        slot->readLocks = 0;
    }
    ++slot->readLocks;
    return 1;
}

KZ_API int32_t ob_unlock_group(obThis* session, uint32_t groupId) {
    TRACE(trace_groups, "Group ID: %d\n", groupId);
    OB_GROUP_SLOT* slot = slotOf(session, groupId);
    if (!slot || !slot->isLocked()) return 0;
    if (slot->lock == group_read_locked) {
        if (--slot->readLocks <= 0) slot->lock = group_unlocked;
        return 1;
    }
    slot->lock = slot->readLocks > 0 ? group_read_locked : group_unlocked;
    return slot->lock == group_unlocked;
}

KZ_API int32_t ob_unlock_group_readlock(obThis* session, uint32_t groupId) {
    TRACE(trace_groups, "Group ID: %d\n", groupId);
    OB_GROUP_SLOT* slot = slotOf(session, groupId);
    if (!slot || !slot->isLocked() || slot->readLocks <= 0) return 0;
    if (--slot->readLocks == 0 && slot->lock == group_read_locked) slot->lock = group_unlocked;
    return 1;
}

KZ_API int32_t ob_is_group_locked(obThis* session, uint32_t groupId) {
    TRACE(trace_groups, "In ob_is_group_locked, ID : %d\n", groupId);
    OB_GROUP_SLOT* slot = slotOf(session, groupId);
    return slot && slot->isLocked();
}

KZ_API int32_t ob_is_group_write_locked(obThis* session, uint32_t groupId) {
    TRACE(trace_groups, "In ob_is_group_write_locked, ID : %d\n", groupId);
    OB_GROUP_SLOT* slot = slotOf(session, groupId);
    return slot && slot->lock == group_write_locked;
}

KZ_API int32_t ob_is_group_unlocked(obThis* session, uint32_t groupId) {
    TRACE(trace_groups, "In ob_is_group_unlocked, ID : %d\n", groupId);
    OB_GROUP_SLOT* slot = slotOf(session, groupId);
    return slot && slot->lock == group_unlocked;
}

// ---- objects

void groups::ob_free_group_instances(obThis* session, OB_GROUP* group) {
    const uint16_t id = group->id;
    if (!slotOf(session, id)) return;
    endObjects(session, [=](const OB_GROUP_SLOT& slot) { return &slot == session->groups + id; });
    if (!session->groups[id].liveInstances) emptyInstances(session, session->groups[id]);
}

KZ_API SH_LIST* ob_get_group_instlist_as_shlist(obThis* session, uint32_t groupId) {
    OB_GROUP* group = groupOf(session, static_cast<uint16_t>(groupId));
    OB_GROUP_SLOT* slot = slotOf(session, groupId);
    freeSpares(session);
    if (!group || !slot || !slot->liveInstances) return nullptr;
    SH_LIST* list = shlist_new(session->heap, session->work_pool);
    for (uint32_t i = 0; list && i < slot->instances.count; ++i)
        if (ob_obinst* object = slot->instanceAt(i)) shlist_insert(list, object);
    return list;
}

KZ_API void ob_delete_instlist_shlist(obThis*, SH_LIST* list) {
    if (list) shlist_delete(list);
}
