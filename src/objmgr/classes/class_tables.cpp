// Declaring, finding and listing the types of a group (class_tables.h). The arrays that it keeps are in class_slots.cpp.

#include "objmgr/classes/class_tables.h"

#include <cstring>

#include "foundation/process/trace.h"
#include "objmgr/classes/class_references.h"
#include "objmgr/classes/declaration_state.h"
#include "objmgr/classes/function_tables.h"
#include "objmgr/classes/prototypes.h"
#include "objmgr/groups/group_records.h"
#include "objmgr/groups/name_tables.h"
#include "objmgr/session/session.h"
#include "objmgr/session/session_memory.h"

namespace {

constexpr int32_t trace_declared = 20, trace_types = 22;

// The slot of a name in the table of types, or null when it is of another group or deleted.
ob_class_slot* slotOf(const ob_typedef* types, uint16_t symbol) {
    const OB_LOOKUP_ENTRY* entry = types->types.at(symbol);
    const bool isOwn = entry && entry->isInUse() && (entry->cell.flags & cell_passing) != symbol_external;
    return isOwn && entry->target() < types->descriptor->usedSlots ? types->descriptor->slots + entry->target()
                                                                   : nullptr;
}

ob_class_entry* entryOf(const ob_typedef* types, const ob_class_slot* slot) {
    return types->descriptor->entries + (slot - types->descriptor->slots);
}

bool isAutoinstantiate(obThis* session, OB_GROUP* group, ob_class_hndl type) {
    const ob_class_entry* entry = type == no_class ? nullptr : ob_get_class_entry(session, &group, type);
    return entry && entry->slot->flags & slot_autoinstantiate;
}

// The name's symbol gets a slot, unless it has one in this group.
ob_class_slot* slotFor(obThis* session, OB_GROUP* group, OB_SLOT_KIND kind, ob_class_hndl type) {
    const uint16_t symbol = typeIndexOf(type);
    const OB_DATA_NODE& known = group->types->types.at(symbol)->cell;
    if (known.flags & cell_style && (known.flags & cell_passing) != symbol_external)
        return slotOf(group->types, symbol);
    const uint32_t slot = ob_add_type_descript(session, group, kind, type);
    if (slot == no_symbol) return nullptr;
    group->types->types.at(symbol)->cell = {{slot}, symbol_flags, type_void};
    return group->types->descriptor->slots + slot;
}

const char* nextType(obThis* session, ob_class_hndl* type, int32_t* kind) {
    DeclarationState& place = declarationsOf(session);
    const ob_typedef* types = place.listedGroup ? place.listedGroup->types : nullptr;
    while (types && place.listedType < types->types.lookup->count) {
        const auto symbol = static_cast<uint16_t>(place.listedType++);
        const ob_class_slot* slot = slotOf(types, symbol);
        if (!slot || !slot->isInUse()) continue;
        *type = slot->handle;
        *kind = slot->kind();
        return types->types.names->textAt(types->types.at(symbol)->name);
    }
    return nullptr;
}

}   // namespace

// ---- declaring

ob_class_hndl ob_type_declare(obThis* session, OB_GROUP* group, const char* name, ClassScope scope, OB_SLOT_KIND kind,
                              ob_class_hndl ancestor, ob_class_hndl nestedIn, int32_t autoinstantiate,
                              int32_t* notStored) {
    TraceBlock trace(session->trace_ctx, trace_declared, "ob_type_declare");
    const ob_class_hndl type =
        ob_type_declare_class(session, group, name, scope, kind, ancestor, nestedIn, autoinstantiate, notStored);
    int32_t status;
    if (type != no_class && kind == slot_class) ob_type_declare_vtab(session, group, type, ancestor, &status);
    TRACE(trace_types, "In ob_type_declare, class id returned: %4x\n", type);
    return type;
}

ob_class_hndl ob_type_declare_class(obThis* session, OB_GROUP* group, const char* name, ClassScope scope,
                                    OB_SLOT_KIND kind, ob_class_hndl ancestor, ob_class_hndl nestedIn,
                                    int32_t autoinstantiate, int32_t* notStored) {
    TRACE(trace_types, "In ob_type_declare, declaring type: %s\n", name);
    *notStored = 1;
    int32_t status;
    const uint16_t symbol = ob_looksym_declare(session, &group->types->types, name, &status);
    if (symbol == no_symbol) return no_class;
    const ob_class_hndl type = classHandle(symbol, scope);
    ob_class_slot* slot = slotFor(session, group, kind, type);
    if (!slot) {
        ob_looksym_delete(session, &group->types->types, symbol);
        return no_class;
    }
    *notStored = 0;

    if (kind == slot_inherited) {
        slot->inherited = ancestor;
        slot->through = nestedIn;
    } else if (kind == slot_class && slot->kind() == slot_class) {
        ob_class_def* definition = entryOf(group->types, slot)->definition;
        definition->super = ancestor;
        definition->nested = nestedIn;
        const bool isValue = autoinstantiate || isAutoinstantiate(session, group, ancestor);
        slot = slotOf(group->types, symbol);   // the ancestor's group may have been loaded, and this one moved
        slot->flags =
            static_cast<uint16_t>((slot->flags & ~slot_autoinstantiate) | (isValue ? slot_autoinstantiate : 0));
    }
    return type;
}

int32_t ob_type_declare_vtab(obThis* session, OB_GROUP* group, ob_class_hndl type, ob_class_hndl ancestor,
                             int32_t* status) {
    *status = 0;
    OB_GROUP* owner = group;
    ob_class_entry* entry = ob_get_class_entry(session, &owner, type);
    if (!entry || !entry->definition) return *status = class_missing;
    ob_build_proto_vtable(session, owner, entry);
    if (ancestor == no_class) return 0;
    *status = ob_set_inherited_field_types(session, group, type, ancestor);
    if (*status == 0) *status = ob_set_inherited_struct_types(session, group, type, ancestor);
    return *status;
}

void* ob_type_init_process(obThis* session, OB_GROUP* group, ob_class_hndl type, void* enumeration) {
    if (enumeration) {
        beginItems(session);
        return enumeration;
    }
    beginPrototypes(session);
    ob_class_entry* entry = ob_get_class_entry(session, &group, type);
    if (!entry || !entry->definition) return nullptr;
    ob_looksym_clear(session, &entry->fields);
    return &entry->fields;
}

int32_t ob_type_decl_process(obThis* session, OB_GROUP* group, ob_class_hndl type) {
    const int32_t status = ob_class_indirect(session, &group, &type);
    if (status == 1) ob_type_process_protos(session, group, type);
    return status;
}

void ob_type_delete(obThis* session, OB_GROUP* group, ob_class_hndl type) {
    TraceBlock trace(session->trace_ctx, trace_declared, "ob_type_delete");
    if (ob_class_indirect(session, &group, &type) != 1) return;
    const ob_class_slot* slot = slotOf(group->types, typeIndexOf(type));
    if (!slot) return;
    ob_del_type_descript(session, group->types, static_cast<uint32_t>(slot - group->types->descriptor->slots));
    ob_looksym_delete(session, &group->types->types, typeIndexOf(type));
}

// ---- finding

ob_class_hndl ob_type_reference(obThis* session, OB_GROUP* group, const char* name) {
    if (!group || !group->types) return no_class;
    const uint16_t symbol = ob_looksym_reference(session, &group->types->types, name);
    if (symbol == no_symbol) return no_class;
    const ob_class_slot* slot = slotOf(group->types, symbol);
    return slot ? slot->handle : classHandle(symbol, scope_group);
}

ob_class_entry* ob_get_class_entry(obThis* session, OB_GROUP** group, ob_class_hndl type) {
    if (!*group || ob_class_indirect(session, group, &type) != 1) return nullptr;
    const ob_class_slot* slot = slotOf((*group)->types, typeIndexOf(type));
    return slot ? entryOf((*group)->types, slot) : nullptr;
}

int32_t ob_is_class_indirect(obThis*, OB_GROUP* group, ob_class_hndl type) {
    const OB_LOOKUP_ENTRY* symbol =
        group && scopeOf(type) == scope_group ? group->types->types.at(typeIndexOf(type)) : nullptr;
    return symbol && (symbol->cell.flags & cell_passing) == symbol_external;
}

ob_class_hndl ob_get_nested_class(obThis* session, OB_GROUP* group, ob_class_hndl type) {
    const ob_class_entry* entry = ob_get_class_entry(session, &group, type);
    return entry && entry->definition ? entry->definition->nested : no_class;
}

const char* ob_get_first_type(obThis* session, OB_GROUP* group, ob_class_hndl* type, int32_t* kind) {
    declarationsOf(session).listedGroup = group;
    declarationsOf(session).listedType = 0;
    return nextType(session, type, kind);
}

const char* ob_get_next_type(obThis* session, ob_class_hndl* type, int32_t* kind) {
    return nextType(session, type, kind);
}

OB_GROUP_CLASS* ob_get_group_class_list(obThis* session, OB_GROUP* group, uint32_t* count) {
    *count = 0;
    const ob_typedef* types = group->types;
    const uint32_t slots = types->descriptor->usedSlots;
    auto* list = newRecords<OB_GROUP_CLASS>(session, slots, session->work_pool);
    if (!list) return nullptr;
    for (const ob_class_slot* slot = types->descriptor->slots; slot != types->descriptor->slots + slots; ++slot) {
        if (!slot->isInUse() || (slot->kind() != slot_class && slot->kind() != slot_enum)) continue;
        const OB_LOOKUP_ENTRY* symbol = types->types.at(typeIndexOf(slot->handle));
        if (symbol) list[(*count)++] = {types->types.names->textAt(symbol->name), group->id, slot->handle};
    }
    if (*count == 0) {
        kzstg_fee(session->heap, list);
        return nullptr;
    }
    void* exact =
        kzstg_realc(session->heap, list, *count * static_cast<uint32_t>(sizeof(OB_GROUP_CLASS)), session->work_pool);
    return exact ? static_cast<OB_GROUP_CLASS*>(exact) : list;
}

// ---- scripts

void ob_set_class_source(obThis* session, OB_GROUP* group, ob_class_hndl type, const char* text, uint32_t length) {
    ob_class_entry* entry = ob_get_class_entry(session, &group, type);
    if (!entry) return;
    char* copy = text ? static_cast<char*>(kzstg_alc(session->heap, length + 1, group->pool)) : nullptr;
    if (text && !copy) return;
    if (copy) {
        std::memcpy(copy, text, length);
        copy[length] = 0;
    }
    kzstg_fee(session->heap, entry->source);
    entry->source = copy;
    entry->sourceLength = copy ? length : 0;
    entry->slot->flags |= slot_has_source;
}

const char* ob_get_class_source(obThis* session, OB_GROUP* group, ob_class_hndl type, uint32_t* length) {
    const ob_class_entry* entry = ob_get_class_entry(session, &group, type);
    *length = entry ? entry->sourceLength : 0;
    return entry ? entry->source : nullptr;
}

ob_routine* ob_fetch_routine(obThis*, ob_class_entry* entry, ob_routine_id routine, int32_t* isEvent) {
    *isEvent = isEventRoutine(routine);
    const ob_routlist* list = entry->routines;
    return list && routineIndexOf(routine) < list->used ? list->routines + routineIndexOf(routine) : nullptr;
}
