// Building function tables (function_tables.h): from the prototypes of a class when it was compiled, or from the rows
// that it stored when it is loaded. In both cases the ancestor's table comes first.

#include "objmgr/classes/function_tables.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "objmgr/classes/class_place.h"
#include "objmgr/classes/class_references.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/code_generation.h"
#include "objmgr/classes/prototypes.h"
#include "objmgr/groups/groups.h"
#include "objmgr/session/session.h"

namespace {

constexpr uint16_t no_token = 0xFFFF;
constexpr uint32_t longest_chain = 1000;   // of ancestors; a damaged library could make a ring of them

// Null without an ancestor, and for one that can't be found.
const ob_class_entry* ancestorOf(obThis* session, OB_GROUP** group, const ob_class_entry* entry) {
    const ob_class_hndl super = entry->definition->super;
    const ob_class_entry* ancestor = super == no_class ? nullptr : ob_get_class_entry(session, group, super);
    return ancestor && ancestor->definition ? ancestor : nullptr;
}

// With a row more than its count, which stays unused. Each byte of an unused row is 0xFF.
ob_vtable_row* newTable(obThis* session, OB_GROUP* group, uint32_t count, const ob_class_entry* ancestor) {
    const uint32_t length = (count + 1) * static_cast<uint32_t>(sizeof(ob_vtable_row));
    auto* table = static_cast<ob_vtable_row*>(kzstg_alc(session->heap, length, group->pool));
    if (!table) return nullptr;
    std::memset(static_cast<void*>(table), 0xFF, length);
    if (ancestor && ancestor->functionTable)
        std::copy_n(ancestor->functionTable, std::min<uint32_t>(count, ancestor->definition->rowCount), table);
    return table;
}

void addEventRow(ob_class_entry* entry, ob_event_row added) {
    ob_event_row* end = entry->eventRows + entry->definition->eventRowCount;
    ob_event_row* place = std::lower_bound(
        entry->eventRows, end, added, [](const ob_event_row& a, const ob_event_row& b) { return a.token < b.token; });
    if (place != end && place->token == added.token) return;
    std::move_backward(place, end, end + 1);
    *place = added;
    ++entry->definition->eventRowCount;
}

template <class Record>
void shrink(obThis* session, Record*& records, uint32_t count, STG_POOL* pool) {
    void* exact = kzstg_realc(session->heap, records, count * static_cast<uint32_t>(sizeof(Record)), pool);
    if (exact) records = static_cast<Record*>(exact);
}

void emptyTable(ob_class_def& definition) {
    definition.rowCount = definition.functionRowsAdded = definition.eventRowsAdded = definition.eventRowCount = 0;
}

// Gives each prototype its row: the ancestor's that it implements anew, or the next one.
bool addRows(obThis* session, OB_GROUP* group, ob_class_entry* entry, const OB_PROTO_NAME* names, uint32_t count,
             uint16_t nextRow) {
    ob_class_def& definition = *entry->definition;
    for (const OB_PROTO_NAME* name = names; name != names + count; ++name) {
        ob_proto& prototype = entry->protoRecords[name->index];
        ob_proto* inherited = nullptr;
        ob_vtable_id row = ob_find_inherited_vtable_slot(session, group, entry, name, &inherited);
        if (row == ob_vtable_id::none) {
            row = static_cast<ob_vtable_id>(nextRow++);
            ++(prototype.isEvent() ? definition.eventRowsAdded : definition.functionRowsAdded);
        } else if (static_cast<uint16_t>(row) >= definition.rowCount) {
            return false;
        } else if (prototype.isEvent() && inherited && inherited->token_id != no_token) {
            prototype.token_id = inherited->token_id;
        }
        entry->functionTable[static_cast<uint16_t>(row)] = {prototype.routine_id, name->index, name->groupId,
                                                            name->type};
        prototype.vtable_id = row;
        if (prototype.isEvent() && prototype.token_id != no_token && prototype.routine_id != ob_routine_id::none)
            addEventRow(entry, {prototype.token_id, row});
    }
    definition.rowCount = nextRow;
    return true;
}

// The prototype of this class that the given one is.
ob_proto* findDeclared(obThis* session, OB_GROUP* group, ob_class_entry* entry, const OB_PROTO_NAME* wanted) {
    OB_GROUP* wantedGroup = groupOf(session, wanted->groupId);
    for (uint16_t i = firstNamed(group, entry, wanted->name); i != no_symbol;
         i = nextNamed(group, entry, wanted->name, i)) {
        int32_t difference = proto_equal;
        if (ob_proto_matches_decl(session, group, entry->protoRecords + i, wantedGroup, wanted->name, wanted->isEvent,
                                  wanted->returnType, wanted->arguments, static_cast<uint16_t>(wanted->argumentCount),
                                  &difference))
            return entry->protoRecords + i;
    }
    return nullptr;
}

}   // namespace

int32_t ob_build_proto_vtable(obThis* session, OB_GROUP* group, ob_class_entry* entry) {
    int32_t count = 0, error = 0;
    ++codeGeneration;   // threads remember what they have found here by name (recent_finds.h)
    // What is built needs the names as they are while it is developed.
    const int32_t mode = session->mode;
    if (mode == mode_building) session->mode = mode_idle;
    OB_PROTO_NAME* names =
        ob_get_type_proto_names(session, group, entry->slot->handle, list_functions_and_events, 0, 0, &count, &error);
    session->mode = mode;
    ob_class_def& definition = *entry->definition;
    if (error) {
        emptyTable(definition);
        return 0;
    }
    kzstg_fee(session->heap, std::exchange(entry->functionTable, nullptr));
    kzstg_fee(session->heap, std::exchange(entry->eventRows, nullptr));

    emptyTable(definition);
    OB_GROUP* owner = group;
    const ob_class_entry* ancestor = ancestorOf(session, &owner, entry);
    const auto added = static_cast<uint32_t>(count);
    uint32_t inheritedRows = 0, inheritedEvents = 0;
    if (ancestor) {
        inheritedRows = ancestor->definition->rowCount;
        inheritedEvents = ancestor->eventRows ? ancestor->definition->eventRowCount : 0;
        definition.functionRowsAdded = ancestor->definition->functionRowsAdded;
        definition.eventRowsAdded = ancestor->definition->eventRowsAdded;
    }
    const uint32_t eventLength = (inheritedEvents + added + 1) * static_cast<uint32_t>(sizeof(ob_event_row));
    entry->functionTable =
        inheritedRows + added < no_symbol ? newTable(session, group, inheritedRows + added, ancestor) : nullptr;
    entry->eventRows = static_cast<ob_event_row*>(kzstg_alc(session->heap, eventLength, group->pool));
    bool done = entry->functionTable && entry->eventRows;
    if (done) {
        std::memset(static_cast<void*>(entry->eventRows), 0, eventLength);
        if (inheritedEvents) std::copy_n(ancestor->eventRows, inheritedEvents, entry->eventRows);
        definition.eventRowCount = static_cast<uint16_t>(inheritedEvents);
        definition.rowCount = static_cast<uint16_t>(inheritedRows + added);
        done = addRows(session, group, entry, names, added, static_cast<uint16_t>(inheritedRows));
    }
    kzstg_fee(session->heap, names);
    if (!done) {
        emptyTable(definition);
        return 0;
    }
    shrink(session, entry->functionTable, definition.rowCount + 1u, group->pool);
    shrink(session, entry->eventRows, definition.eventRowCount + 1u, group->pool);
    return 1;
}

ob_vtable_id ob_find_inherited_vtable_slot(obThis* session, OB_GROUP* group, ob_class_entry* entry,
                                           const OB_PROTO_NAME* prototype, ob_proto** inherited) {
    static thread_local uint32_t depth = 0;
    *inherited = nullptr;
    if (!entry->definition || depth > longest_chain) return ob_vtable_id::none;
    OB_GROUP* owner = group;
    if (const ob_class_entry* ancestor = ancestorOf(session, &owner, entry)) {
        ++depth;
        const ob_vtable_id row =
            ob_find_inherited_vtable_slot(session, owner, const_cast<ob_class_entry*>(ancestor), prototype, inherited);
        --depth;
        if (row != ob_vtable_id::none) return row;
    }
    if (entry->slot->handle == prototype->type && group->id == prototype->groupId) return ob_vtable_id::none;
    *inherited = findDeclared(session, group, entry, prototype);
    return *inherited ? (*inherited)->vtable_id : ob_vtable_id::none;
}

int32_t ob_build_class_vtable_map(obThis* session, OB_GROUP* group, ob_class_entry* entry) {
    ob_class_def& definition = *entry->definition;
    OB_GROUP* owner = group;
    const ob_class_entry* ancestor = ancestorOf(session, &owner, entry);
    if (ancestor) definition.rowCount = std::max(definition.rowCount, ancestor->definition->rowCount);
    kzstg_fee(session->heap, entry->functionTable);
    entry->functionTable = newTable(session, group, definition.rowCount, ancestor);
    for (uint32_t i = 0; entry->functionTable && entry->ownRows && i < definition.ownRowCount; ++i) {
        const ob_own_row& own = entry->ownRows[i];
        ob_proto& prototype = entry->protoRecords[own.prototype];
        entry->functionTable[static_cast<uint16_t>(own.row)] = {prototype.routine_id, own.prototype, group->id,
                                                                entry->slot->handle};
        prototype.vtable_id = own.row;
    }
    if (!entry->functionTable) definition.rowCount = 0;
    kzstg_fee(session->heap, std::exchange(entry->ownRows, nullptr));
    definition.ownRowCount = 0;
    return 1;
}

int32_t ob_build_vtables_upon(obThis* session, OB_GROUP* ancestors, OB_GROUP* group, ob_class_hndl type) {
    const classes::ClassPlace place = classes::definitionOf(session, group, type);
    if (!place || place.isSystem()) return 0;
    if (place.group == ancestors) return 1;
    ob_class_entry* entry = classes::entryOf(place);
    if (!entry || !entry->definition || entry->definition->super == no_class) return 0;
    return ob_build_vtables_upon(session, ancestors, place.group, entry->definition->super) &&
           ob_build_proto_vtable(session, place.group, entry);
}

ob_own_row* ob_collect_own_vtable_entries(obThis* session, OB_GROUP* group, ob_class_entry* entry) {
    ob_class_def& definition = *entry->definition;
    definition.ownRowCount = 0;
    if (!entry->functionTable || definition.rowCount == 0) return nullptr;
    const uint32_t length = definition.rowCount * static_cast<uint32_t>(sizeof(ob_own_row));
    auto* rows = static_cast<ob_own_row*>(kzstg_alc(session->heap, length, session->work_pool));
    if (!rows) return nullptr;
    for (uint16_t i = 0; i < definition.rowCount; ++i) {
        const ob_vtable_row& row = entry->functionTable[i];
        if (row.prototype != no_symbol && row.group == group->id && row.handle == entry->slot->handle)
            rows[definition.ownRowCount++] = {static_cast<ob_vtable_id>(i), row.prototype, row.handle};
    }
    if (definition.ownRowCount) {
        shrink(session, rows, definition.ownRowCount, session->work_pool);
        return rows;
    }
    kzstg_fee(session->heap, rows);
    return nullptr;
}
