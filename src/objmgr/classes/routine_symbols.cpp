// From the name of a routine to its script: the module symbols of a class (routines.h).

#include <exception>
#include <string>

#include "objmgr/classes/class_references.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/events.h"
#include "objmgr/classes/function_tables.h"
#include "objmgr/classes/routines.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/link.h"
#include "objmgr/groups/name_tables.h"

namespace {

const ob_proto* prototypeOf(const ob_class_entry* entry, uint16_t index) {
    return entry->definition && index < entry->definition->prototypeCount ? entry->protoRecords + index : nullptr;
}

// The symbol of that name which leads to the prototype.
uint16_t findSymbol(obThis* session, ob_class_entry* entry, const char* name, uint16_t prototype) {
    uint16_t symbol = ob_looksym_reference(session, &entry->modules, name);
    while (symbol != no_symbol && entry->modules.at(symbol)->target() != prototype)
        symbol = ob_looksym_next_reference(session, &entry->modules, name, symbol);
    return symbol;
}

}   // namespace

uint16_t ob_rout_declare(obThis* session, OB_GROUP*, ob_class_entry* entry, const char* name, const char* alias,
                         int32_t isEvent, int32_t kind, uint16_t prototype, uint16_t value, ob_routine_id* routine,
                         STG_POOL* pool, int32_t reuse, int32_t* status) try {
    *status = 0;
    std::string symbolName = isEvent ? "+" : "";
    symbolName += alias ? alias : name;

    uint16_t index = findSymbol(session, entry, symbolName.c_str(), prototype);
    bool isNew = index == no_symbol;
    if (isNew) {
        int32_t declared;
        index = ob_looksym_dup_declare(session, &entry->modules, symbolName.c_str(), &declared);
        if (declared == name_not_stored || index == no_symbol) {
            *status = 1;
            return no_symbol;
        }
    }

    if (routine) {
        *routine = ob_routine_id::none;
        if (kind == routine_script) {
            const ob_proto* known = isNew ? nullptr : prototypeOf(entry, prototype);
            if (known) *routine = known->routine_id;
            if (*routine == ob_routine_id::none)
                *routine = ob_add_routine(session, entry->routines, isEvent, prototype, pool);
            else
                ob_reuse_routine(session, entry->routines, *routine, prototype, pool, reuse);
        }
    }
    OB_DATA_NODE& cell = entry->modules.at(index)->cell;
    cell.value = kind == routine_script ? prototype : value;
    cell.flags = static_cast<uint16_t>(symbol_flags | (kind << 1 & module_kind));
    cell.type = type_none;
    return index;
} catch (const std::exception&) {
    *status = 1;
    return no_symbol;
}

ob_routine* ob_open_routine(obThis* session, ob_class_entry* entry, uint16_t module) {
    const OB_LOOKUP_ENTRY* symbol = entry->modules.at(module);
    const ob_proto* prototype = symbol && symbol->isInUse() ? prototypeOf(entry, symbol->target()) : nullptr;
    if (!prototype || prototype->routine_id == ob_routine_id::none) return nullptr;
    int32_t isEvent;
    ob_routine* routine = ob_fetch_routine(session, entry, prototype->routine_id, &isEvent);
    if (!routine || !routine->header->hasBody) return nullptr;
    return session->current_routine = routine;
}

void ob_close_routine(obThis* session) {
    session->current_routine = nullptr;
}

const char* ob_get_rout_symbol_name(obThis*, ob_class_entry* entry, uint16_t module) {
    const OB_LOOKUP_ENTRY* symbol = entry->modules.at(module);
    return symbol ? entry->modules.names->textAt(symbol->name) : nullptr;
}

int32_t ob_func_indirect(obThis* session, OB_GROUP** group, ob_class_entry** entry, uint16_t* module) {
    constexpr int longest_way = 64;   // a damaged library could make a ring
    for (int steps = 0; steps < longest_way; ++steps) {
        const OB_LOOKUP_ENTRY* symbol = *entry ? (*entry)->modules.at(*module) : nullptr;
        if (!symbol) return 0;
        if (!leadsElsewhere(*symbol)) return 1;

        OB_GLBSYM* globals = (*group)->globals;
        if (!globals || symbol->target() >= globals->count) return 0;
        OB_GLBSYM_ENTRY& reference = globals->entries[symbol->target()];
        if (!reference.isResolved() || reference.target == no_symbol)
            if (int32_t linked = ob_link_resolve_symbol(session, *group, &reference); linked != 1) return linked;
        *module = reference.target;
        *group = groupOfReference(session, *group, reference);
        *entry = *group ? ob_get_class_entry(session, group, reference.type) : nullptr;
    }
    return 0;
}

int32_t ob_does_event_script_exist(obThis* session, ob_group_class_id type, ob_vtable_id row) {
    OB_GROUP* group = groupOf(session, type.group);
    ob_class_hndl handle = type.handle;
    if (!group || !ob_class_indirect(session, &group, &handle)) return 0;
    ob_class_entry* entry = ob_get_class_entry(session, &group, handle);
    auto index = static_cast<uint16_t>(row);
    if (!entry || !entry->definition || index >= entry->definition->rowCount) return 0;

    const ob_vtable_row& slot = entry->functionTable[index];
    if (slot.group != group->id || slot.handle != handle || slot.routine == ob_routine_id::none) return 0;
    // A group without its sources in memory has dropped the texts, and only declares routines that have a script.
    if (!group->hasSource()) return 1;
    int32_t isEvent;
    const ob_routine* routine = ob_fetch_routine(session, entry, slot.routine, &isEvent);
    // One that was compiled from a file of its own may have no text here.
    return routine && (routine->sourceLength || (routine->pcode && routine->pcode->codeLength)) ? 1 : 0;
}
