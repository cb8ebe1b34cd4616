// What happens to the groups of a session between its runs, and questions about their locks (group_table.h). Finding and
// filling slots is in group_slots.cpp.

#include "objmgr/groups/group_table.h"

#include <cstring>
#include <exception>
#include <string>

#include "foundation/process/trace.h"
#include "foundation/text/multibyte.h"
#include "objmgr/classes/ancestry.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/code_generation.h"
#include "objmgr/classes/variables.h"
#include "objmgr/groups/group_loader.h"
#include "objmgr/groups/groups.h"
#include "objmgr/instances/collector.h"
#include "objmgr/instances/last_objects.h"

namespace {

constexpr int32_t trace_table = 24;

OB_GROUP* loadedGroup(const OB_GROUP_SLOT& slot) {
    return slot.reference ? slot.reference->group : nullptr;
}

// The table may move, and groups may come and go, while a group is worked on.
template <class Visit>
void eachLoaded(obThis* session, Visit visit) {   // visit(group, id)
    for (uint32_t id = 0; id < session->group_count; ++id)
        if (OB_GROUP* group = loadedGroup(session->groups[id])) visit(group, id);
}

// Scripts may be written before the next run, but not for system classes.
void forgetSilentEvents(const obThis* session, OB_GROUP* group) {
    if (group == session->typedef_group || !group->forgets(learned_silent_events)) return;
    const ob_type_descript* types = group->types ? group->types->descriptor : nullptr;
    for (uint32_t i = 0; types && i < types->usedSlots; ++i)
        if (OB_RUNTIME_CLASS* type = types->entries[i].runtimeClass)
            if (type->has(class_no_constructor | class_no_destructor))
                type->remove(class_no_constructor | class_no_destructor);
}

}   // namespace

// ---- between runs

void ob_clear_unlocked_groups(obThis* session) {
    TraceBlock trace(session->trace_ctx, trace_table, "ob_clear_unlocked_groups");
    endObjects(session, [](const OB_GROUP_SLOT& slot) { return slot.lock == group_unlocked; });
    for (uint32_t id = 0; id < session->group_count; ++id) {
        if (session->groups[id].lock != group_unlocked) continue;
        if (OB_GROUP* group = loadedGroup(session->groups[id]))
            ob_remove_group(session, group);
        else
            ob_free_shared_symtab(session, &session->groups[id]);
    }
    ++codeGeneration;   // calls remember events without scripts too
}

void ob_clear_all_other_unlocked_groups(obThis* session, uint32_t groupId) {
    TraceBlock trace(session->trace_ctx, trace_table, "ob_clear_all_other_unlocked_groups");
    const bool isUnlocked = ob_is_group_unlocked(session, groupId);
    if (isUnlocked) ob_lock_group(session, groupId, 1);
    ob_clear_unlocked_groups(session);
    if (isUnlocked) ob_unlock_group(session, groupId);
}

void ob_reset_locked_groups(obThis* session) {
    TraceBlock trace(session->trace_ctx, trace_table, "ob_reset_locked_groups");
    endObjects(session, [](const OB_GROUP_SLOT&) { return true; });
    for (uint32_t id = session->group_count; id-- > 0;) {
        OB_GROUP* group = loadedGroup(session->groups[id]);
        if (!group) continue;
        if (!group->hasSharedImage || !session->groups[id].isLocked()) continue;
        // The next run begins with the stored values.
        ob_free_shared_symtab(session, &session->groups[id]);
        ob_copy_shared_symtab(session, group, 0);
    }
    eachLoaded(session, [&](OB_GROUP* group, uint32_t) {
        ob_clear_group_routine_cache(session, group);
        forgetSilentEvents(session, group);
    });
}

void ob_init_locked_groups(obThis* session) {
    TraceBlock trace(session->trace_ctx, trace_table, "ob_init_locked_groups");
    eachLoaded(session, [&](OB_GROUP* group, uint32_t id) {
        if (session->groups[id].isLocked()) ob_init_group_shared_vars(session, group);
    });
}

int32_t ob_clear_function_groups(obThis* session) {
    if (!session->running) return 0;
    eachLoaded(session, [&](OB_GROUP* group, uint32_t id) {
        if (isFunctionGroup(session->groups[id]) && group != session->current_group && !isRunning(session, group))
            ob_remove_group(session, group);
    });
    return static_cast<int32_t>(session->group_count);
}

// ---- asking

SH_LIST* ob_get_groups_shlist(obThis* session) {
    TraceBlock trace(session->trace_ctx, trace_table, "ob_get_groups");
    if (!session->group_count) return nullptr;
    SH_LIST* list = shlist_new(session->heap, nullptr);
    for (uint32_t id = 0; list && id < session->group_count; ++id)
        if (session->groups[id].reference) shlist_insert(list, reinterpret_cast<void*>(uintptr_t{id}));
    return list;
}

void ob_delete_groups_shlist(obThis*, SH_LIST* list) {
    if (list) shlist_delete(list);
}

int32_t ob_is_any_group_locked(obThis* session) {
    TRACE(trace_table, "In ob_is_any_group_locked\n");
    for (uint32_t id = 0; id < session->group_count; ++id)
        if (session->groups[id].reference && session->groups[id].isLocked()) return 1;
    return 0;
}

int32_t ob_get_group_lock_count(obThis* session) {
    TRACE(trace_table, "In ob_get_group_lock_count\n");
    int32_t count = 0;
    for (uint32_t id = 0; id < session->group_count; ++id)
        count += session->groups[id].reference && session->groups[id].isLocked();
    return count;
}

ob_class_hndl groups::ob_get_group_class(obThis* session, OB_GROUP* group) try {
    std::string name = group->nameText();
    text::lowerText(name.data());
    return ob_type_reference(session, group, name.c_str());
} catch (const std::exception&) {
    return no_class;
}

namespace {

// Whether the primary class of another group with that lock is related to this group's.
template <class IsRelated>
int32_t isRelativeLocked(obThis* session, uint32_t groupId, int32_t lock, IsRelated isRelated) {
    OB_GROUP* group = groupOf(session, static_cast<uint16_t>(groupId));
    if (!group) return 0;
    const ob_class_hndl type = ob_get_group_class(session, group);
    const int32_t wanted = lock == 'R' ? group_read_locked : group_write_locked;
    for (uint32_t id = 0; id < session->group_count; ++id) {
        const OB_GROUP_SLOT& slot = session->groups[id];
        if (slot.lock != wanted || !slot.reference || id == groupId) continue;
        OB_GROUP* locked = groupOf(session, static_cast<uint16_t>(id));
        if (locked && isRelated(group, type, locked, ob_get_group_class(session, locked))) return 1;
    }
    return 0;
}

}   // namespace

int32_t ob_is_ancestor_locked(obThis* session, uint32_t groupId, int32_t lock) {
    TRACE(trace_table, "In ob_is_ancestor_locked\n");
    int32_t status;
    return isRelativeLocked(session, groupId, lock,
                            [&](OB_GROUP* group, ob_class_hndl type, OB_GROUP* locked, ob_class_hndl lockedType) {
                                return ob_is_an_ancestor(session, group, type, locked, lockedType, &status);
                            });
}

int32_t ob_is_descendent_locked(obThis* session, uint32_t groupId, int32_t lock) {
    TRACE(trace_table, "In ob_is_descendent_locked\n");
    int32_t status;
    return isRelativeLocked(session, groupId, lock,
                            [&](OB_GROUP* group, ob_class_hndl type, OB_GROUP* locked, ob_class_hndl lockedType) {
                                return ob_is_an_ancestor(session, locked, lockedType, group, type, &status);
                            });
}

OB_GROUP* groups::ob_load_group_by_name(obThis* session, const char* entry) {
    OB_GROUP_REF* reference = nullptr;
    return session->loader && session->loader->FindGroup(session, entry, &reference) >= 0 && reference
               ? reference->group
               : nullptr;
}
