// Saving, copying, renaming and replacing groups.

#include "objmgr/groups/group_changes.h"

#include <cstring>
#include <exception>
#include <string>
#include <utility>

#include "foundation/process/trace.h"
#include "foundation/text/names.h"
#include "objmgr/classes/ancestry.h"
#include "objmgr/classes/class_references.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/classes.h"
#include "objmgr/classes/code_generation.h"
#include "objmgr/classes/routines.h"
#include "objmgr/groups/constant_pool.h"
#include "objmgr/groups/group_io.h"
#include "objmgr/groups/group_loader.h"
#include "objmgr/groups/group_table.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/library_list.h"
#include "objmgr/groups/name_tables.h"
#include "objmgr/groups/properties.h"
#include "objmgr/session/call_frames.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/session/session_parts.h"

namespace {

constexpr int32_t trace_groups = 24;

OB_GROUP_SLOT* slotOf(obThis* session, uint32_t groupId) {
    return groupId < session->group_count ? session->groups + groupId : nullptr;
}

std::string withExtensionOf(const char* name, const char* entry) {
    const char* extension = entry ? std::strchr(entry, '.') : nullptr;
    return std::string(name) + (extension ? extension : "");
}

// Another group takes the place of the one that the session has. Its variables begin anew.
void takePlace(obThis* session, uint32_t groupId, OB_GROUP* group) {
    ob_free_shared_symtab(session, session->groups + groupId);
    LoadLocked locked;
    OB_GROUP_SLOT& slot = session->groups[groupId];
    OB_GROUP_REF* reference = slot.reference;
    if (reference->group && reference->group != group) {   // others may have it still
        reference->group->next = reference->replaced;
        reference->replaced = reference->group;
    }
    group->id = static_cast<uint16_t>(groupId);
    group->entryName = reference->name;
    reference->hold(group, group_ready);
    slot.modified = group->modified;
    slot.validated = slot.linked = 0;
    ob_copy_shared_symtab(session, group, 1);
}

// ---- copying the classes of a group

char* copyText(const char* text, STG_POOL* pool, obThis* session) {
    return text && *text ? ob_strdup(session, text, pool) : nullptr;
}

class ClassCopier {
public:
    ClassCopier(obThis* session, OB_GROUP* from, OB_GROUP* to) : session_(session), from_(from), to_(to) {}

    void copyAll() {
        CurrentGroup current(session_, to_);
        to_->flags = static_cast<uint16_t>((to_->flags & ~build_bits) | (from_->flags & build_bits));
        to_->stamp = from_->stamp;
        const OB_LOOKSYM& names = from_->types->types;
        for (uint32_t i = 0; names.lookup && i < names.lookup->count; ++i) {
            const OB_LOOKUP_ENTRY& name = names.lookup->entries[i];
            if (!name.isInUse() || name.cell.flags & (symbol_external | symbol_inherited)) continue;
            copy(names.names->textAt(name.name), from_->types->descriptor->entries[name.target()]);
        }
    }

private:
    static constexpr uint16_t build_bits = 0x001C;

    ob_class_hndl inNewGroup(ob_class_hndl type, bool mayBeElsewhere) {
        if (type == no_class) return no_class;
        const char* name = ob_class_name_not_indirect(session_, {from_->id, type});
        if (!name) return no_class;
        int32_t status = 0;
        return mayBeElsewhere ? ob_get_local_class(session_, to_, name, usual_reference_level, &status)
                              : ob_type_reference(session_, to_, name);
    }

    void copy(const char* name, const ob_class_entry& old) {
        const OB_SLOT_KIND kind = old.slot->kind();
        if (kind == slot_inherited) return;
        const bool isClass = kind == slot_class;
        const ob_class_hndl ancestor = isClass ? inNewGroup(old.definition->super, true) : no_class;
        const ob_class_hndl nestedIn = isClass ? inNewGroup(old.definition->nested, false) : no_class;
        int32_t notStored = 0;
        const ob_class_hndl type =
            ob_type_declare(session_, to_, name, scopeOf(old.slot->handle), kind, ancestor, nestedIn,
                            isClass && old.slot->flags & slot_autoinstantiate, &notStored);
        if (notStored || type == no_class) return;
        if (char* text = copyText(old.source, to_->pool, session_))
            ob_set_class_source(session_, to_, type, text, static_cast<uint32_t>(std::strlen(text) + 1));
        OB_GROUP* owner = to_;
        ob_class_entry* entry = isClass ? ob_get_class_entry(session_, &owner, type) : nullptr;
        if (!entry) return;
        copyFurther(old, entry, slot_has_proto_source, &ob_class_entry::protoSource,
                    &ob_class_entry::protoSourceLength);
        copyFurther(old, entry, slot_has_variable_source, &ob_class_entry::variableSource,
                    &ob_class_entry::variableSourceLength);
        copyFurther(old, entry, slot_has_forward_protos, &ob_class_entry::forwardProtos,
                    &ob_class_entry::forwardProtosLength);
        copyRoutines(old, entry);
    }

    void copyFurther(const ob_class_entry& old, ob_class_entry* entry, uint16_t mark, char* ob_class_entry::*text,
                     uint32_t ob_class_entry::*length) {
        entry->*text = copyText(old.*text, to_->pool, session_);
        entry->*length = entry->*text ? static_cast<uint32_t>(std::strlen(entry->*text) + 1) : 0;
        entry->slot->flags = static_cast<uint16_t>((entry->slot->flags & ~mark) | (entry->*text ? mark : 0));
    }

    // Prototypes without contents, which the compiler fills, and the scripts of the routines.
    void copyRoutines(const ob_class_entry& old, ob_class_entry* entry) {
        const uint32_t count = old.definition->prototypeCount;
        if (!count || entry->protos) return;
        entry->protos = static_cast<ob_proto_entry*>(allocate((count + 1) * sizeof(ob_proto_entry)));
        entry->protoRecords = static_cast<ob_proto*>(allocate((count + 1) * sizeof(ob_proto)));
        if (!entry->protos || !entry->protoRecords) {
            entry->protos = nullptr;
            entry->protoRecords = nullptr;
            return;
        }
        for (uint32_t i = 0; i <= count; ++i) {
            ob_proto& empty = entry->protoRecords[i];
            empty = {};
            empty.name = empty.arg_descs = empty.alias = empty.library = empty.throws = no_position;
            empty.vtable_id = ob_vtable_id::none;
            empty.module_id = no_symbol;
            empty.routine_id = ob_routine_id::none;
            empty.sysfunc_no = 0xFFFF;
            empty.return_type = no_class;
            entry->protos[i] = {&empty, nullptr};
        }
        entry->definition->prototypeCount = old.definition->prototypeCount;
        entry->definition->functionCount = old.definition->functionCount;
        entry->definition->eventCount = old.definition->eventCount;
        entry->definition->hasEvents = old.definition->hasEvents;

        const OB_LOOKUP* names = old.modules.lookup;
        for (uint32_t i = 0; names && i < names->count; ++i) {
            const OB_LOOKUP_ENTRY& name = names->entries[i];
            if (!name.isInUse() || name.cell.flags & cell_qualifier || name.target() >= count) continue;
            int32_t isEvent = 0;
            ob_routine* routine = ob_fetch_routine(session_, const_cast<ob_class_entry*>(&old),
                                                   old.protoRecords[name.target()].routine_id, &isEvent);
            if (routine && routine->source && *routine->source)
                copyScript(entry, old.modules.names->textAt(name.name) + (isEvent != 0), isEvent, name.target(),
                           *routine);
        }
    }

    void copyScript(ob_class_entry* entry, const char* name, int32_t isEvent, uint16_t prototype,
                    const ob_routine& old) {
        ob_routine_id id = ob_routine_id::none;
        int32_t status = 0;
        ob_proto& record = entry->protoRecords[prototype];
        record.module_id = ob_rout_declare(session_, to_, entry, name, nullptr, isEvent, routine_script, prototype,
                                           prototype, &id, to_->pool, 0, &status);
        record.routine_id = id;
        ob_routine* routine = id == ob_routine_id::none ? nullptr : ob_fetch_routine(session_, entry, id, &isEvent);
        if (!routine) return;
        routine->source = copyText(old.source, to_->pool, session_);
        routine->sourceLength = routine->source ? old.sourceLength : 0;
    }

    void* allocate(size_t size) { return kzstg_alc(session_->heap, static_cast<uint32_t>(size), to_->pool); }

    obThis* session_;
    OB_GROUP* from_;
    OB_GROUP* to_;
};

}   // namespace

// ---- saving

KZ_API int32_t ob_group_save(obThis* session, uint32_t groupId, const char* library, const char* comment) try {
    OB_GROUP* group = groupOf(session, static_cast<uint16_t>(groupId));
    if (!group) return 0;
    TRACE(trace_groups, "Group : %s\n", group->nameText());
    const char* old = ob_get_group_lib(session, groupId);
    const bool moves = !old || !text::isSameName(old, library);
    if (!bringSource(session, groupId)) return 0;
    if (moves) {
        if (!group->properties) ob_read_group_properties(session, group);   // they go along too
        ob_move_group(session, groupId, library);
    }
    return ob_write_group_to_library(session, library, group->id, group->hasSource(), comment) == status_done;
} catch (const std::exception&) {
    return 0;
}

KZ_API int32_t ob_load_group_source(obThis* session, uint32_t groupId) {
    OB_GROUP* group = groupOf(session, static_cast<uint16_t>(groupId));
    OB_GROUP_SLOT* slot = slotOf(session, groupId);
    if (!group || !slot || !slot->reference) return 0;
    if (group->hasSource()) return 1;
    LoadLocked locked;   // the texts are the group's
    const OB_GROUP_REF* reference = slot->reference;
    if (!group->hasSource())   // another session may have read them meanwhile
        session->last_status = ob_read_group_source(session, reference->library->name, reference->name, group);
    if (!session->last_status) group->setHasSource();
    return group->hasSource();
}

bool groups::bringSource(obThis* session, uint32_t groupId) {
    return ob_load_group_source(session, groupId) || session->last_status == status_damaged;   // there is none
}

// What is stored is what new sessions begin with.
KZ_API OB_LOOKUP* ob_copy_group_shrsym_data(obThis* session, OB_GROUP* group) {
    LoadLocked locked;
    OB_LOOKUP* stored = nullptr;
    if (ob_make_stored_variables(session, group, &stored)) return nullptr;
    ob_set_stored_variables(session, group, stored);
    return stored;
}

// ---- in memory

KZ_API void ob_copy_group(obThis* session, uint32_t groupId, const char* newName, const char* library) try {
    OB_GROUP* old = groupOf(session, static_cast<uint16_t>(groupId));
    const OB_GROUP_SLOT* slot = slotOf(session, groupId);
    const std::string entry = withExtensionOf(newName, slot ? slot->name : nullptr);
    // A group that is copied onto itself stays, and without its scripts there would be a copy that replaces others by nothing.
    if (old && (!bringSource(session, groupId) || ob_find_group_slot(session, library, entry.c_str()) == groupId))
        return;
    OB_GROUP* copy = ob_new_group(session, library, entry.c_str(), group_unlocked,
                                  slot && slot->reference ? slot->reference->state : group_not_loaded);
    TRACE(trace_groups, "Old Group : %s, NewGroup : %s\n", old ? old->nameText() : "", newName);
    if (old && copy) ClassCopier(session, old, copy).copyAll();
} catch (const std::exception&) {
}

KZ_API int32_t ob_move_group(obThis* session, uint32_t groupId, const char* library) {
    TRACE(trace_groups, "Group ID: %d  TO: %s\n", groupId, library);
    OB_GROUP_SLOT* slot = slotOf(session, groupId);
    if (!slot || !slot->name || !session->loader || (slot->library && text::isSameName(slot->library->name, library)))
        return 1;
    if (slot->reference && !bringSource(session, groupId)) return 0;
    slot = slotOf(session, groupId);
    const auto id = static_cast<uint16_t>(groupId);
    if (const uint16_t other = ob_find_group_slot(session, library, slot->name); other != no_group) {
        ob_clear_group_slot(session, session->groups, other);   // what the library had under that name gives way
        session->loader->Forget(other);
        slot = slotOf(session, groupId);
    }
    if (slot->library) ob_liblist_node_remove_group(session, slot->library, id);
    slot->library = ob_liblist_node_add_group(session, library, id);
    OB_GROUP_REF* reference = slot->reference;
    LoadLocked locked;
    OB_LOADER_LIBRARY* to = nullptr;
    if (!reference || session->loader->GetLibrary(library, &to, 1) < 0) return 1;
    if (reference->library) reference->library->RemoveGroupRef(reference);
    reference->library = to;
    to->AddGroupRef(reference);
    return 1;
}

KZ_API int32_t ob_rename_group(obThis* session, uint32_t groupId, const char* newName) try {
    OB_GROUP* group = groupOf(session, static_cast<uint16_t>(groupId));
    OB_GROUP_SLOT* slot = slotOf(session, groupId);
    if (!group || !slot || !slot->reference || !slot->library) return 0;
    TRACE(trace_groups, "Old Group : %s, New Group : %s\n", group->nameText(), newName);
    if (!bringSource(session, groupId)) return 0;
    const ob_class_hndl primary = ob_type_reference(session, group, group->nameText());
    const uint32_t position = ob_add_const_data(session, group->constants, newName, constant_text, 1,
                                                static_cast<uint32_t>(std::strlen(newName) + 1));
    if (position == no_position) {
        session->last_status = status_no_room;
        return 0;
    }
    group->name = position;
    ++codeGeneration;   // errors remember the names of where they happened

    // Another entry of the new name gives way, unless the renamed class descends from it.
    const std::string entry = withExtensionOf(newName, slot->reference->name);
    const std::string library = slot->library->name;
    uint16_t other = ob_find_group_slot(session, library.c_str(), entry.c_str());
    if (other != no_group && other != groupId && primary != no_class) {
        OB_GROUP* taken = session->groups[other].reference ? groupOf(session, other) : nullptr;
        if (!taken) ob_delete_group_in_library(session, library.c_str(), entry.c_str(), other);
        const int32_t relation =
            taken ? ob_find_type_ancestor(session, group, primary, taken, ob_type_reference(session, taken, newName))
                  : 0;
        if (relation != 2) {
            ob_clear_group_slot(session, session->groups, other);
            session->loader->Forget(other);
        }
    }

    LoadLocked locked;
    slot = slotOf(session, groupId);
    char* shared = ob_heap_strdup(entry.c_str());
    char* own = ob_strdup(session, entry.c_str(), session->list_pool);
    if (!shared || !own) {
        KzHeap_free(shared);
        ob_free_memory(session, own);
        session->last_status = status_no_room;
        return 0;
    }
    session->loader->SetName(slot->reference, shared);
    ob_free_memory(session, std::exchange(slot->name, own));
    const auto id = static_cast<uint16_t>(groupId);
    ob_liblist_node_remove_group(session, slot->library, id);   // to be found by the new name
    slot->library = ob_liblist_node_add_group(session, library.c_str(), id);
    group->entryName = shared;
    return 1;
} catch (const std::exception&) {
    return 0;
}

KZ_API void ob_replace_group(obThis* session, uint32_t groupId, OB_GROUP* group) {
    OB_GROUP* old = groupOf(session, static_cast<uint16_t>(groupId));
    OB_GROUP_SLOT* slot = slotOf(session, groupId);
    if (!slot || !slot->reference) return;
    if (old) ob_free_group_instances(session, old);
    takePlace(session, groupId, group);
}

KZ_API void ob_restore_group(obThis* session, uint32_t groupId) {
    OB_GROUP* group = groupOf(session, static_cast<uint16_t>(groupId));
    OB_GROUP_SLOT* slot = slotOf(session, groupId);
    if (!group || !slot || !slot->reference) return;
    TRACE(trace_groups, "Group : %s\n", slot->reference->name);
    ob_remove_group(session, group);
}

// ---- in libraries

KZ_API int32_t ob_copy_group_with_name(obThis* session, const char* entry, const char* source, const char* target) {
    TRACE(trace_groups, "Group : %s\n", entry);
    return ob_copy_group_entries(session, entry, source, target);
}

KZ_API int32_t ob_move_group_with_name(obThis* session, const char* entry, const char* source, const char* target) {
    TRACE(trace_groups, "Group : %s\n", entry);
    return ob_move_group_entries(session, entry, source, target);
}

// ---- the working copy

namespace {

struct WorkingCopy {
    OB_GROUP* group = nullptr;   // set aside while it is made anew
};

}   // namespace

KZ_API void ob_save_working_group(obThis* session, uint32_t groupId) {
    OB_GROUP* group = groupOf(session, static_cast<uint16_t>(groupId));
    OB_GROUP_SLOT* slot = slotOf(session, groupId);
    OB_GROUP*& working = partOf<WorkingCopy>(session).group;
    working = nullptr;
    if (!group || !slot || !slot->reference || slot->reference->references > 1) return;   // others go on with it
    working = group;
    TRACE(trace_groups, "Group : %s\n", group->nameText());
    ob_free_group_instances(session, group);
    slot = slotOf(session, groupId);
    ob_free_shared_symtab(session, slot);
    LoadLocked locked;
    OB_GROUP_REF* reference = std::exchange(slot->reference, nullptr);
    reference->hold(nullptr, group_not_loaded);
    ob_release_group_ref(reference, session);
}

KZ_API void ob_delete_working_group(obThis* session) {
    OB_GROUP* group = std::exchange(partOf<WorkingCopy>(session).group, nullptr);
    if (!group) return;
    TRACE(trace_groups, "Group : %s\n", group->nameText());
    ob_del_group_structure(session, group);
}

KZ_API void ob_restore_working_group(obThis* session) try {
    OB_GROUP* group = std::exchange(partOf<WorkingCopy>(session).group, nullptr);
    OB_GROUP_SLOT* slot = group ? slotOf(session, group->id) : nullptr;
    if (!slot) return;
    TRACE(trace_groups, "Group : %s\n", group->nameText());
    const uint16_t id = group->id;
    if (OB_GROUP* built = groupOf(session, id)) ob_free_group_instances(session, built);
    slot = slotOf(session, id);
    if (!slot->reference && session->loader && slot->library && slot->name) {
        const std::string library = slot->library->name, entry = slot->name;
        session->loader->AddGroup(session, group, library.c_str(), entry.c_str(), slot->lock, group_ready, id);
    } else if (slot->reference) {
        takePlace(session, id, group);
    }
} catch (const std::exception&) {
}
