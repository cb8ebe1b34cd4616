// The arrays of a type descriptor, and making and freeing class tables as a whole (class_tables.h).
//
// Slots, entries and definitions are three arrays that grow by the same step. Slot n belongs to entry n; definitions
// belong to the slots of classes in their order. So after each growth, and after reading, the entries are pointed at
// their slots and definitions anew.

#include <cstring>
#include <utility>

#include "foundation/process/trace.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/routines.h"
#include "objmgr/classes/slot_arrays.h"
#include "objmgr/groups/constant_pool.h"
#include "objmgr/groups/group_records.h"
#include "objmgr/groups/name_tables.h"
#include "objmgr/instances/field_values.h"
#include "objmgr/session/session.h"

namespace {

template <class Record>
bool grow(obThis* session, Record*& records, uint32_t& bytes, uint32_t step, STG_POOL* pool) {
    void* larger = kzstg_realc(session->heap, records, bytes + step, pool);
    if (!larger) return false;
    records = static_cast<Record*>(larger);
    std::memset(reinterpret_cast<char*>(larger) + bytes, 0, step);
    bytes += step;
    return true;
}

bool makeRoomForSlot(obThis* session, ob_type_descript* types, STG_POOL* pool) {
    if (types->usedSlots < types->no_slots) return true;
    if (types->no_slots + types->step > UINT16_MAX) return false;
    bool done = grow(session, types->slots, types->slotBytes, types->slotStep, pool);
    if (done && !grow(session, types->entries, types->entryBytes, types->entryStep, pool)) {
        types->slotBytes -= types->slotStep;
        done = false;
    }
    if (done) types->no_slots = static_cast<uint16_t>(types->no_slots + types->step);
    connectEntries(types);
    return done;
}

bool makeRoomForDefinition(obThis* session, ob_type_descript* types, STG_POOL* pool) {
    if (types->usedDefinitions < types->no_def_slots) return true;
    if (!grow(session, types->definitions, types->definitionBytes, types->definitionStep, pool)) return false;
    types->no_def_slots = static_cast<uint16_t>(types->no_def_slots + types->step);
    connectEntries(types);
    return true;
}

template <class Record>
void release(obThis* session, Record*& block) {
    kzstg_fee(session->heap, std::exchange(block, nullptr));
}

void freeClass(obThis* session, ob_class_entry& entry) {
    release(session, entry.protoRecords);
    release(session, entry.protos);
    release(session, entry.prototypesByName);
    release(session, entry.indirectRows);
    release(session, entry.image);
    if (entry.runtimeClass) forgetFieldPattern(entry.runtimeClass);
    release(session, entry.functionTable);
    release(session, entry.eventRows);
    release(session, entry.ownRows);
    release(session, entry.variableSource);
    release(session, entry.protoSource);
    release(session, entry.forwardProtos);
    ob_looksym_free(session, &entry.modules);
    ob_looksym_free(session, &entry.fields);
    ob_del_routlist(session, std::exchange(entry.routines, nullptr));
}

}   // namespace

void class_tables::connectEntries(ob_type_descript* types) {
    uint32_t definition = 0;
    for (uint32_t i = 0; i < types->usedSlots; ++i) {
        types->entries[i].slot = types->slots + i;
        if (types->slots[i].kind() == slot_class) types->entries[i].definition = types->definitions + definition++;
    }
}

void class_tables::setSteps(ob_type_descript* types, uint32_t step) {
    types->step = step;
    types->slotStep = step * sizeof(ob_class_slot);
    types->entryStep = step * sizeof(ob_class_entry);
    types->definitionStep = step * sizeof(ob_class_def);
}

ob_type_descript* ob_init_type_descript(obThis* session, uint32_t step, STG_POOL* pool) {
    auto* types = newRecord<ob_type_descript>(session->heap, pool);
    if (types) setSteps(types, step);
    return types;
}

ob_typedef* ob_init_typedef(obThis* session, uint32_t tableSize, uint32_t enumerationTableSize, STG_POOL* pool) {
    auto* tables = newRecord<ob_typedef>(session->heap, pool);
    if (!tables) return nullptr;
    const auto types = static_cast<uint16_t>(tableSize), items = static_cast<uint16_t>(enumerationTableSize);
    ob_looksym_init(session, &tables->types, 17, types, static_cast<uint16_t>(12 * types), pool);
    ob_looksym_init(session, &tables->items, 17, items, static_cast<uint16_t>(12 * items), pool);
    tables->classTexts = ob_init_conpool(session, 100, pool);
    tables->descriptor = ob_init_type_descript(session, tableSize, pool);
    tables->argumentTexts = ob_init_conpool(session, 100, pool);
    return tables;
}

uint32_t ob_add_type_descript(obThis* session, OB_GROUP* group, OB_SLOT_KIND kind, ob_class_hndl type) {
    ob_type_descript* types = group->types->descriptor;
    if (!makeRoomForSlot(session, types, group->pool)) return no_symbol;
    if (kind == slot_class && !makeRoomForDefinition(session, types, group->pool)) return no_symbol;

    const uint32_t index = types->usedSlots++;
    types->slots[index] = {static_cast<uint16_t>(slot_in_use | kind << 1), type, {0}, 0, {}};
    ob_class_entry& entry = types->entries[index];
    entry = {};
    entry.slot = types->slots + index;
    if (kind != slot_class) return index;
    entry.definition = types->definitions + types->usedDefinitions++;
    *entry.definition = {};
    entry.definition->super = entry.definition->nested = no_class;
    entry.definition->currentFunction = no_symbol;
    ob_looksym_init(session, &entry.modules, 11, 16, 50, group->pool);
    ob_looksym_init(session, &entry.fields, 11, 16, 50, group->pool);
    entry.routines = ob_init_routlist(session, 8, group->pool);
    return index;
}

void ob_del_type_descript(obThis* session, ob_typedef* tables, uint32_t slot) {
    ob_class_entry& entry = tables->descriptor->entries[slot];
    if (!entry.slot->isInUse()) return;
    release(session, entry.source);
    entry.sourceLength = 0;
    if (entry.slot->kind() == slot_class) freeClass(session, entry);
    release(session, entry.items);
    entry.slot->flags &= static_cast<uint16_t>(~slot_in_use);
}

void ob_del_typedef(obThis* session, ob_typedef* tables) {
    if (!tables) return;
    if (ob_type_descript* types = tables->descriptor) {
        for (uint32_t i = 0; i < types->usedSlots; ++i) ob_del_type_descript(session, tables, i);
        release(session, types->slots);
        release(session, types->entries);
        release(session, types->definitions);
        release(session, tables->descriptor);
    }
    ob_looksym_free(session, &tables->types);
    ob_looksym_free(session, &tables->items);
    ob_del_conpool(session, tables->classTexts);
    ob_del_conpool(session, tables->argumentTexts);
    kzstg_fee(session->heap, tables);
}
