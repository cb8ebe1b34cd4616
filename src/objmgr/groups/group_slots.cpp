// The slots of a session's table of groups: what the session has of each group.
//
// A slot is found, filled and emptied here, bound to a reference of the loader, and given the session's own copy of the
// group's shared variables.

#include <algorithm>
#include <utility>

#include "foundation/process/trace.h"
#include "foundation/text/names.h"
#include "objmgr/classes/code_generation.h"
#include "objmgr/groups/group_loader.h"
#include "objmgr/groups/group_table.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/library_list.h"
#include "objmgr/groups/name_tables.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/session/session_state.h"

namespace {

constexpr int32_t trace_loading = 27;

bool initialisesVariables(const obThis* session) {
    return session->mode != mode_listing && session->mode != mode_building;
}

// An entry that was known before keeps its slot.
uint16_t slotFor(obThis* session, const char* entry) {
    for (uint32_t i = 0; i < session->group_count; ++i)
        if (!session->groups[i].library && text::isSameName(session->groups[i].name, entry))
            return static_cast<uint16_t>(i);
    for (uint32_t i = 0; i < session->group_count; ++i)
        if (!session->groups[i].name) return static_cast<uint16_t>(i);
    return static_cast<uint16_t>(session->group_count);
}

OB_GROUP_SLOT* fill(obThis* session, uint16_t id, OB_GROUP* group, const char* library, const char* entry,
                    int32_t lock) {
    if (id >= session->group_count && !ob_grow_group_table(session)) return nullptr;
    OB_GROUP_SLOT& slot = session->groups[id];
    ob_free_memory(session, slot.name);
    slot = {};
    slot.name = ob_strdup(session, entry, session->list_pool);
    slot.library = ob_liblist_node_add_group(session, library, id);
    slot.lock = lock;
    slot.modified = group->modified;
    sh_grwblk_init(&slot.instances, 20, sizeof(void*));
    group->id = id;
    if (!group->entryName) group->entryName = slot.name;
    return &slot;
}

}   // namespace

uint16_t groups::ob_find_group_slot(obThis* session, const char* library, const char* entry) {
    if (!library || !entry) return no_group;
    for (auto* node : itemsOf<OB_LIBLIST_NODE>(session->liblist)) {
        if (!text::isSameName(node->name, library)) continue;
        const uint16_t id = ob_find_group_of_liblist_node(session, node, entry);
        if (id != no_group) return id;
    }
    return no_group;
}

uint16_t groups::ob_get_group_slot_for_entry(obThis* session, const char* library, const char* entry) {
    const uint16_t known = ob_find_group_slot(session, library, entry);
    if (known != no_group) return known;
    for (uint32_t i = 0; i < session->group_count; ++i)
        if (!session->groups[i].name) return static_cast<uint16_t>(i);
    return static_cast<uint16_t>(session->group_count);
}

void groups::ob_add_grouplist_node(obThis* session, OB_GROUP* group, const char* library, const char* entry,
                                   int32_t lock) {
    const uint16_t id = slotFor(session, entry);
    if (fill(session, id, group, library, entry, lock))
        TRACE(trace_loading, "In ob_add_grouplist_node, Group: %s, ID: %d\n", entry, id);
}

OB_GROUP_SLOT* groups::ob_add_typedef_group_slot(obThis* session, OB_GROUP* group) {
    OB_GROUP_SLOT* slot = fill(session, 0, group, system_library, typedef_entry, group_permanent);
    if (!slot) return nullptr;
    session->typedef_group = group;
    session->typedef_group_id = 0;
    return slot;
}

int32_t groups::ob_grow_group_table(obThis* session) {
    return ob_make_room_for_groups(session, session->group_count + session->group_grow);
}

void groups::ob_clear_group_slot(obThis* session, OB_GROUP_SLOT* table, uint32_t id) {
    if (id >= session->group_count) return;
    if (OB_GROUP_REF* reference = table[id].reference; reference && reference->group) {
        ob_remove_group(session, reference->group);
        table = session->groups;   // scripts may have run
    }
    OB_GROUP_SLOT& slot = table[id];
    ob_free_memory(session, std::exchange(slot.name, nullptr));
    if (slot.library)
        ob_liblist_node_remove_group(session, std::exchange(slot.library, nullptr), static_cast<uint16_t>(id));
    ob_free_shared_symtab(session, &slot);
    slot.lock = group_unlocked;
    slot.linked = 0;
}

// ---- binding

// A child has the table of its parent.
int32_t groups::ob_make_room_for_groups(obThis* session, uint32_t count) {
    if (count <= session->group_count) return 1;
    if (session->shares_groups) return ob_make_room_for_groups(session->parent, count);
    count = std::max(session->group_count + std::max(session->group_grow, session->group_count / 2), count);
    void* table =
        kzstg_realc(session->heap, session->groups, count * static_cast<uint32_t>(sizeof(OB_GROUP_SLOT)), nullptr);
    if (!table) return 0;
    session->groups = static_cast<OB_GROUP_SLOT*>(table);
    std::fill(session->groups + session->group_count, session->groups + count, OB_GROUP_SLOT{});
    for (uint32_t i = session->group_count; i < count; ++i) session->groups[i].lock = group_unlocked;
    session->group_count = count;
    lendGroups(session);
    return 1;
}

void groups::ob_bind_group_slot(obThis* session, OB_GROUP_REF* reference, int32_t lock, int32_t copySymbols) {
    session = ownerOfGroups(session);
    const auto id = static_cast<uint16_t>(reference->id);
    if (!ob_make_room_for_groups(session, id + 1u)) return;
    OB_GROUP_SLOT* slot = session->groups + id;
    if (slot->reference) return;
    const bool isNew = !slot->library;
    if (isNew) {
        if (!slot->name) slot->name = ob_strdup(session, reference->name, session->list_pool);
        slot->library = ob_liblist_node_add_group(session, reference->library->name, id);
        if (!slot->library) return;
        sh_grwblk_init(&slot->instances, 20, sizeof(void*));
        slot->freeInstance = nullptr;
        slot->liveInstances = slot->linked = slot->validated = 0;
    }
    OB_GROUP* group = reference->group;
    TRACE(trace_loading, "%s Group : %s (%s)\n                 GroupPtr:0x%08x ObThis:0x%08x Group ID : %d\n",
          isNew ? "Adding" : "Update", reference->name, reference->library->name, group, session, id);
    if (group) {
        slot->reference = reference;
        ++reference->references;
        slot->modified = group->modified;
        if (copySymbols) ob_copy_shared_symtab(session, group, reference->state != group_partial);
    }
    if (slot->lock != group_permanent) slot->lock = lock;
}

// The values are the session's own and lie in its memory. Names and their hash are the group's.
void groups::ob_copy_shared_symtab(obThis* session, OB_GROUP* group, int32_t initialise) {
    session = ownerOfGroups(session);
    OB_GROUP_SLOT& slot = session->groups[group->id];
    if (slot.sharedVariables && slot.sharedVariables->lookup) return;
    if (!slot.sharedVariables) slot.sharedVariables = newRecord<OB_LOOKSYM>(session->heap);
    if (!slot.sharedVariables) return;
    TRACE(trace_loading,
          "Copying shared symbol table Group : %s\n                 GroupPtr:0x%08x ObThis:0x%08x Group ID : %d\n",
          group->entryName, group, session, group->id);
    *slot.sharedVariables = group->sharedVariables;
    OB_LOOKUP* declared = group->sharedVariables.lookup;
    if (!declared) return;
    slot.sharedVariables->lookup = ob_lookup_copy(session, declared, nullptr);
    if (!initialise || !declared->count || !initialisesVariables(session)) return;
    if (!initialiseAfterLoad(session, group->id))
        ob_free_shared_symtab(session, &slot);   // rather none than without values
}

void groups::ob_free_shared_symtab(obThis* session, OB_GROUP_SLOT* slot) {
    OB_LOOKSYM* variables = std::exchange(slot->sharedVariables, nullptr);
    if (!variables) return;
    ++codeGeneration;   // scripts remember where their variables lie
    if (variables->lookup) {
        ob_looksym_free_values(session, variables);
        ob_del_lookup(session, variables->lookup);
    }
    kzstg_fee(session->heap, variables);
}
