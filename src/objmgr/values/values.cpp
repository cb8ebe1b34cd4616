// The life of value cells (values.h): initial values, data, copies and freeing.
//
// Freeing asks three things of an address before it goes to the heap. Data of an entry lies right after its cell;
// other data of running code lies in the frames; and compiled code pushes texts and dates of constant pools as if they
// were owned. None of these is ever freed through a cell.

#include "objmgr/values/values.h"

#include "foundation/process/oscall.h"
#include "foundation/process/trace.h"
#include "objmgr/classes/arrays.h"
#include "objmgr/classes/class_references.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/groups/constant_pool.h"
#include "objmgr/groups/global_symbols.h"
#include "objmgr/groups/groups.h"
#include "objmgr/instances/instances.h"
#include "objmgr/instances/local_instance.h"
#include "objmgr/interpreter.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/moments.h"
#include "objmgr/values/references.h"
#include "objmgr/values/texts.h"
#include "objmgr/values/types.h"
#include "objmgr/values/value_data.h"

namespace values {

OB_BLOB* newBlob(obThis* session, uint32_t length, const OB_BLOB* from) {
    if (length > longest_blob) return nullptr;
    auto* blob = static_cast<OB_BLOB*>(newBytes(session, length + blob_overhead));
    if (!blob) return nullptr;
    blob->length = length;
    uint32_t copied = from ? std::min(length, from->length) : 0;
    if (copied) std::memcpy(blob->bytes(), const_cast<OB_BLOB*>(from)->bytes(), copied);
    std::memset(blob->bytes() + copied, 0, length - copied + 1);
    return blob;
}

}   // namespace values

namespace {

using namespace values;

// ---- whose data an address is

bool liesIn(const OB_CONPOOL* constants, const void* data) {
    return constants &&
           static_cast<uintptr_t>(static_cast<const uint8_t*>(data) - constants->data) < constants->dataUsed;
}

bool isConstant(const obThis* session, const void* data) {
    const OB_GROUP* group = session->current_group;
    const ob_routine* routine = session->current_routine;
    if ((group && liesIn(group->constants, data)) || (routine && liesIn(routine->constants, data))) return true;
    // A built-in function runs in the group of its class, with constants of the script that called it.
    const frames::Running newest = frames::newest(session);
    return (newest.group != group && newest.group && liesIn(newest.group->constants, data)) ||
           (newest.routine != routine && newest.routine && liesIn(newest.routine->constants, data));
}

// ---- sizes and constants

// The size of the data at a cell's address. 0 for what is no plain data, and for a text or blob that isn't there.
uint32_t dataSize(uint16_t type, const void* data) {
    if (type >= simple_type_count) return 0;
    if (type != type_string && type != type_blob) return types::table[type].dataSize;
    if (!data) return 0;
    return type == type_string ? static_cast<uint32_t>(std::strlen(static_cast<const char*>(data))) + 1
                               : static_cast<const OB_BLOB*>(data)->length + blob_overhead;
}

bool isStatement(uint16_t type) {
    return type == type_cursor || type == type_dbproc;
}

// A constant that names one of another group. The constant is then looked up there.
struct NamedConstant {
    uint16_t group;   // a class symbol of the group that has this record
    uint16_t unused;
    uint32_t position;
};

const void* constantOf(obThis* session, const OB_DATA_NODE& cell, OB_GROUP** group) {
    const void* data = ob_get_const(session, *group, cell.value);
    if (!data || !isStatement(cell.type) || !(cell.flags & cell_named_constant)) return data;
    NamedConstant named;
    std::memcpy(&named, data, sizeof named);
    *group = ob_get_ref_group(session, *group, named.group);
    return *group ? ob_get_const(session, *group, named.position) : nullptr;
}

// The last word of a statement's record remembers the group in whose pool its parts lie.
void rememberGroup(void* statement, uint32_t size, OB_GROUP* group) {
    auto address = Near<OB_GROUP>(group);
    std::memcpy(static_cast<char*>(statement) + size - sizeof address, &address, sizeof address);
}

bool addConstant(obThis* session, OB_DATA_NODE* cell) {
    if (cell->isArray() || cell->isReference()) return false;
    uint32_t size = ot_value_data_size(session, cell, session->current_group);
    uint16_t kind;
    switch (cell->type) {
    case type_double: kind = constant_double; break;
    case type_decimal: kind = constant_decimal; break;
    case type_string: kind = constant_text; break;
    // Begins with its length. As a text it would be taken for any other blob that begins alike.
    case type_blob: kind = constant_long; break;
    case type_date:
    case type_time:
    case type_datetime: kind = constant_time; break;
    default: return false;
    }
    uint32_t position = ob_set_const(session, session->current_group, cell->data, kind, 1, size);
    if (position == no_position) return false;
    cell->value = position;
    cell->setStyle(const_style);
    return true;
}

}   // namespace

bool values::ownsData(const obThis* session, const OB_DATA_NODE* cell) {
    const void* data = cell->data;
    return cell->style() == ptr_style && data != cell + 1 &&
           !(session->interpreter && frames::contains(session, data)) && !isConstant(session, data);
}

// ---- the first value

void ot_init_data_node(obThis*, OB_DATA_NODE* cell, uint16_t type, uint16_t flags) {
    auto style = static_cast<OB_STORAGE_STYLE>((flags & cell_style) >> 10);
    cell->set(style == stack_style || style == no_style ? 0xFFFF : 0, flags, type);
    if (style != obinst_style) return;
    internalError("OBINST_STYLE obsolete now, In ot_init_data_node", "ottools", 432);
}

namespace {

void takeData(obThis* session, OB_DATA_NODE* cell, const void* data, uint32_t size, STG_POOL* pool) {
    void* copy = kzstg_alc(session->heap, size, pool);
    if (copy) std::memcpy(copy, data, size);
    cell->data = copy;
    if (!copy) cell->setNull(true);
}

// The word is the length until then.
void makeFixedBlob(obThis* session, OB_DATA_NODE* cell, STG_POOL* pool) {
    const uint32_t length = cell->value;
    void* blob = length <= longest_blob ? kzstg_alc(session->heap, length + blob_overhead, pool) : nullptr;
    if (blob) std::memset(blob, 0, length + blob_overhead);
    cell->data = blob;
    if (blob)
        cell->blob->length = length;
    else
        cell->setNull(true);
    cell->setStyle(ptr_style);
}

int32_t makeObject(obThis* session, OB_DATA_NODE* cell, OB_GROUP* group) {
    ob_obinst* instance = nullptr;
    const HRESULT result = OB_OBJECT_LOCAL::create(session, group, cell->type, nullptr, &instance);
    cell->instance = result < 0 ? nullptr : instance;
    cell->setNull(!cell->instance);
    hold(cell);
    return result < 0 ? result : 0;
}

}   // namespace

int32_t ot_init_var_value(obThis* session, OB_DATA_NODE* cell, OB_GROUP* group, STG_POOL* pool) {
    if (cell->isReference()) return 0;
    if (cell->type == type_blob && cell->style() == long_style) {
        makeFixedBlob(session, cell, pool);
        return 0;
    }
    if (cell->style() != ptr_style || cell->isArray() || cell->value) return 0;
    switch (cell->type) {
    case type_double: {
        const double zero = 0;
        takeData(session, cell, &zero, sizeof zero, pool);
        return 0;
    }
    case type_decimal: {
        SH_DEC zero{};
        takeData(session, cell, ZeroDecimal(&zero), sizeof zero, pool);
        return 0;
    }
    case type_string: takeData(session, cell, "", 1, pool); return 0;
    case type_blob: {
        constexpr uint8_t empty[blob_overhead]{};
        takeData(session, cell, empty, sizeof empty, pool);
        return 0;
    }
    case type_date:
    case type_time:
    case type_datetime: {
        const SH_TIME time = moments::first(cell->type);
        takeData(session, cell, &time, sizeof time, pool);
        return 0;
    }
    default: break;
    }
    const bool hasOwnObject = cell->isClassType() && (cell->flags & cell_autoinstantiate);
    return hasOwnObject && session->mode != mode_compiling ? makeObject(session, cell, group) : 0;
}

int32_t ot_localize_var_value(obThis* session, OB_GROUP* group, OB_DATA_NODE* cell) {
    if (cell->style() != const_style) return ot_init_var_value(session, cell, group, session->lvalue_pool);
    ot_copy_const_to_owned(session, group, cell);
    return 0;
}

// ---- its data

void* ot_get_valptr(obThis* session, OB_DATA_NODE* cell) {
    return ot_get_const_valptr(session, cell, session->current_group);
}

void* ot_get_valptr_in_group(obThis* session, OB_DATA_NODE* cell, uint16_t groupId) {
    return cell->style() == const_style ? ob_get_conpool_data(session, groupId, cell->value) : cell->data.get();
}

void* ot_get_const_valptr(obThis* session, OB_DATA_NODE* cell, OB_GROUP* group) {
    return cell->style() == const_style ? ob_get_const(session, group, cell->value) : cell->data.get();
}

uint32_t ot_value_data_size(obThis* session, OB_DATA_NODE* cell, OB_GROUP* group) {
    if (cell->isArray() || cell->isReference()) return 0;
    return dataSize(cell->type, ot_get_const_valptr(session, cell, group));
}

// ---- copies

void* ot_dup_value_data(obThis* session, OB_DATA_NODE* cell) {
    if (cell->isNull()) return nullptr;
    const void* data = ot_get_valptr(session, cell);
    uint32_t size = ot_value_data_size(session, cell, session->current_group);
    if (!data || !size) return nullptr;
    cell->data = copyBytes(session, data, size);
    cell->setNull(!cell->data);
    cell->setStyle(ptr_style);
    return cell->data;
}

void ot_copy_value(obThis* session, uint16_t groupId, OB_DATA_NODE* cell, int32_t copyData, int32_t weak,
                   int32_t addReference) {
    if (cell->isReference()) return;
    if (cell->style() == const_style) {
        ot_copy_group_const_to_owned(session, cell, groupId);
    } else if (cell->isArray()) {
        if (cell->array) cell->array = ot_dup_array(session, cell->array);
    } else if (cell->isClassType()) {
        if (!cell->holdsObject() || !cell->instance) return;
        if (cell->flags & cell_autoinstantiate) cell->instance = ob_copy_rtinst(session, cell->instance);
        if (addReference) hold(cell, weak);
    } else if (copyData && types::hasData(*cell)) {
        ot_dup_value_data(session, cell);
    }
}

void values::copyData(obThis* session, uint16_t groupId, OB_DATA_NODE* cell) {
    const bool isText = cell->type == type_string && cell->style() == ptr_style && cell->value && !cell->isNull() &&
                        !(cell->flags & (cell_array | cell_passing));
    if (!isText) return ot_copy_value(session, groupId, cell, 1, 0, 1);
    cell->text = texts::share(session, cell->text);
    cell->setNull(!cell->text);
}

void rtDataCopy(obThis* session, OB_DATA_NODE* to, const OB_DATA_NODE* from, int32_t deep) {
    *to = *from;
    if (from->isReference())
        to->reference = from->reference ? references::copy(session, from->reference) : nullptr;
    else if (deep && from->style() == ptr_style && !from->isNull())
        ot_copy_value(session, no_group, to, 1, 0, 1);
}

void values::holdFromOutside(obThis* session, OB_DATA_NODE* cell) {
    if (cell->isNull()) return;
    if (holdsArray(*cell)) {
        if (!isClass(cell->array->type.handle) && cell->array->type.handle != type_any) return;
        const uint32_t count = cell->array->itemCount();
        for (uint32_t i = 0; i < count; ++i) holdFromOutside(session, cell->array->cellAt(i));
    } else if (cell->holdsObject() && cell->instance) {
        ob_obinst* const object = cell->instance;
        ob_obinst_remove_ref(object, &cell->instance);
        cell->instance = object;
        hold(cell, true);
    }
}

void values::keep(obThis* session, OB_DATA_NODE* cell, const OB_DATA_NODE& value) {
    const Replaced old(session, cell);
    rtDataCopy(session, cell, &value, 1);
    holdFromOutside(session, cell);
}

// ---- constants

void* ot_copy_const_to_owned(obThis* session, OB_GROUP* group, OB_DATA_NODE* cell) {
    if (cell->style() != const_style) return cell->data;
    if (cell->isArray()) {
        ob_init_array_var(session, cell, {group ? group->id : no_group, cell->type});
        return cell->data;
    }
    const void* constant = constantOf(session, *cell, &group);
    uint32_t size = constant ? dataSize(cell->type, constant) : 0;
    void* copy = size ? copyBytes(session, constant, size) : nullptr;
    if (copy && isStatement(cell->type)) rememberGroup(copy, size, group);
    cell->data = copy;
    if (!copy) cell->setNull(true);
    cell->setStyle(ptr_style);
    return copy;
}

void* ot_copy_group_const_to_owned(obThis* session, OB_DATA_NODE* cell, uint16_t groupId) {
    if (cell->style() != const_style) return cell->data;
    return ot_copy_const_to_owned(session, groupId == no_group ? nullptr : groupOf(session, groupId), cell);
}

void* ot_resolve_const_in_place(obThis* session, OB_GROUP* group, OB_DATA_NODE* cell) {
    if (cell->style() != const_style || isStatement(cell->type)) return cell->data;
    cell->data = ob_get_const(session, group, cell->value);
    cell->setStyle(ptr_style);
    return cell->data;
}

void ot_move_value_to_const_pool(obThis* session, OB_DATA_NODE* cell, int32_t* ok) {
    OB_DATA_NODE owned = *cell;
    ot_add_value_to_const_pool(session, cell, ok);
    if (cell->style() != owned.style()) ot_free_val_ptr(session, &owned);
}

void ot_add_value_to_const_pool(obThis* session, OB_DATA_NODE* cell, int32_t* ok) {
    *ok = cell->style() != ptr_style || !cell->value || (session->current_group && addConstant(session, cell));
}

void ot_add_obref_to_const_pool(obThis* session, OB_DATA_NODE* cell, uint16_t groupId, int32_t* ok) {
    *ok = 0;
    OB_GROUP *group = session->current_group, *definer = groupOf(session, groupId);
    if (!group || !definer) return;
    // A statement has no class of its own: the group's primary one leads to the group.
    const char* name = cell->isClassType() ? ot_get_class_name(session, definer, cell->type) : definer->nameText();
    if (!name) return;
    const OB_GLBSYM_ENTRY* known = ob_glbsym_decl_search(session, group, name, global_class);
    ob_class_hndl type = known ? known->type : definer->systemClass;
    uint16_t target = known ? known->target : ob_type_reference(session, definer, name);
    uint16_t symbol =
        ob_add_glbsym_class(session, group, name, global_reference, usual_reference_level, groupId, target, type);
    if (symbol == no_symbol) return;
    NamedConstant named{symbol, 0, cell->value};
    uint32_t position = ob_set_const(session, group, &named, constant_indirect, 1, sizeof named);
    if (position == no_position) return;
    cell->value = position;
    cell->flags = static_cast<uint16_t>((cell->flags & ~cell_qualifier) | cell_named_constant);
    cell->setStyle(const_style);
    *ok = 1;
}

// ---- the end

void ot_free_out_node(obThis* session, OB_DATA_NODE* cell) {
    if (cell->isNull() || cell->style() != ptr_style || !cell->value) return;
    // A reference packet belongs to whoever made it.
    if (cell->isReference())
        cell->value = 0;
    else if (cell->isArray())
        ot_free_array(session, cell);
    else if (cell->isClassType())
        ob_clear_instance_ref(session, &cell->instance);
    else
        ot_free_val_ptr(session, cell);
}

void ot_free_val_ptr(obThis* session, OB_DATA_NODE* cell) {
    if (cell->type < simple_type_count && cell->style() == ptr_style && !cell->isNull()) {
        void* data = cell->data;
        if (data && ownsData(session, cell)) {
            kzstg_fee(session->heap, data);
        } else {
            TRACE(3, "ot_free_val_ptr not freeing: %#08lX\n", cell->value);
            TRACE(3, "expr_stack: %#08lX\n", nearAddress(session->expr_stack));
            TRACE(3, "expr_stack_size: %u\n", session->expr_capacity);
            TRACE(3, "node: %#08lX\n", nearAddress(cell));
        }
    }
    cell->value = 0;
}

void rtDataFree(obThis* session, OB_DATA_NODE* cell) {
    if (types::hasData(*cell)) ot_free_out_node(session, cell);
}
