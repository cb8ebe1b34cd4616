// Enumerated types (enumerations.h).

#include "objmgr/classes/enumerations.h"

#include <cstring>

#include "foundation/process/tasks.h"
#include "foundation/process/trace.h"
#include "foundation/text/multibyte.h"
#include "objmgr/classes/class_place.h"
#include "objmgr/classes/declaration_state.h"
#include "objmgr/groups/constant_pool.h"
#include "objmgr/groups/name_tables.h"
#include "objmgr/session/session.h"
#include "objmgr/session/session_memory.h"

using namespace classes;

namespace {

constexpr uint32_t growth = 10;

// An enumerated type; null for every other.
ob_class_entry* enumerationOf(obThis* session, OB_GROUP** group, ob_class_hndl type) {
    ClassPlace place = definitionOf(session, *group, type);
    if (!isOfKind(place, slot_enum)) return nullptr;
    *group = place.group;
    return entryOf(place);
}

int32_t compareNames(void* pool, void* a, void* b) {
    auto name = [pool](void* item) { return static_cast<OB_CONPOOL*>(pool)->textAt(*static_cast<uint32_t*>(item)); };
    return text::compareTextNoCase(name(a), name(b));
}

ob_enum_item* newItem(obThis* session) {
    DeclarationState& list = declarationsOf(session);
    if (list.itemCount == list.itemCapacity) {
        uint32_t bytes = (list.itemCapacity + growth) * sizeof(ob_enum_item);
        void* items = list.items ? kzstg_realc(session->heap, list.items, bytes, session->list_pool)
                                 : kzstg_alc(session->heap, bytes, session->list_pool);
        if (!items) return nullptr;
        list.items = static_cast<ob_enum_item*>(items);
        list.itemCapacity += growth;
    }
    return list.items + list.itemCount++;
}

const OB_LOOKUP_ENTRY* findItem(obThis* session, OB_GROUP* group, const char* name) {
    if (!group || !group->types) return nullptr;
    OB_LOOKSYM* items = &group->types->items;
    return items->at(ob_looksym_reference(session, items, name));
}

}   // namespace

// ---- declaring

int32_t ob_enum_entry_decl(obThis* session, OB_GROUP* group, ob_class_hndl type, const char* name, int32_t hasValue,
                           uint16_t value) {
    TraceBlock trace(session->trace_ctx, 20, "ob_enum_entry_decl");
    int32_t status = 0;
    uint16_t index = ob_looksym_declare(session, &group->types->items, name, &status);
    OB_LOOKUP_ENTRY* symbol = group->types->items.at(index);
    ob_enum_item* item = symbol ? newItem(session) : nullptr;
    if (item) {
        if (!hasValue) value = static_cast<uint16_t>(declarationsOf(session).itemCount - 1);
        symbol->cell.set(value, symbol_flags, type);
        *item = {symbol->name, value, 0};
    }
    return item != nullptr;
}

void ob_enum_decl_process(obThis* session, OB_GROUP* group, ob_class_hndl type) {
    TraceBlock trace(session->trace_ctx, 20, "ob_enum_decl_process");
    ob_class_entry* entry = enumerationOf(session, &group, type);
    if (!entry) return;
    DeclarationState& list = declarationsOf(session);
    uint32_t count = list.itemCount;
    auto** sorted = newRecords<void*>(session, count, session->work_pool);
    auto* items = newRecords<ob_enum_item>(session, count, group->pool);
    if (!sorted || !items) count = 0;
    for (uint32_t i = 0; i < count; ++i) sorted[i] = list.items + i;
    ob_sort_by_name(session, group->types->items.names, sorted, count);
    for (uint32_t i = 0; i < count; ++i) items[i] = *static_cast<ob_enum_item*>(sorted[i]);
    kzstg_fee(session->heap, sorted);
    kzstg_fee(session->heap, entry->items);
    entry->items = items;
    entry->slot->itemCount = static_cast<uint16_t>(count);
    list.itemCount = 0;
}

// ---- asking

int32_t ob_is_type_enum(obThis* session, OB_GROUP* group, uint16_t type) {
    return enumerationOf(session, &group, type) != nullptr;
}

int32_t ob_enum_reference(obThis* session, OB_GROUP* group, const char* name, uint16_t* value, ob_class_hndl* type,
                          uint16_t* groupId) {
    const OB_LOOKUP_ENTRY* item = findItem(session, group, name);
    if (!item) item = findItem(session, group = systemGroup(session), name);
    if (!item) return 0;
    *value = item->target();
    *type = item->cell.type;
    *groupId = group->id;
    return 1;
}

const char* ob_get_enum_item_name(obThis* session, OB_GROUP* group, ob_class_hndl type, uint16_t value) {
    ob_class_entry* entry = enumerationOf(session, &group, type);
    for (uint16_t i = 0; entry && i < entry->slot->itemCount; ++i)
        if (entry->items[i].value == value) return group->types->items.names->textAt(entry->items[i].name);
    return nullptr;
}

OB_ENUM_INFO* ob_get_type_enum_info(obThis* session, OB_GROUP* group, ob_class_hndl type, uint32_t* count) {
    *count = 0;
    ob_class_entry* entry = enumerationOf(session, &group, type);
    uint32_t length = entry ? entry->slot->itemCount : 0;
    auto* info = newRecords<OB_ENUM_INFO>(session, length, session->result_pool);
    if (!info) return nullptr;
    for (uint32_t i = 0; i < length; ++i)
        info[i] = {group->types->items.names->textAt(entry->items[i].name), entry->items[i].value};
    *count = length;
    return info;
}

// ---- sorting

void ob_sort_by_name(obThis*, OB_CONPOOL* pool, void** items, uint32_t count) {
    sh_heapsort_param(pool, items, count, compareNames);
}

int32_t ob_field_sort_compare(void* a, void* b) {
    return compareNames(comparedPool(rt_get_current_this()), a, b);
}
