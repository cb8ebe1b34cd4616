// Access to the variables of a running script from outside (script_variables.h).

#include "objmgr/values/script_variables.h"

#include "objmgr/classes/variables.h"
#include "objmgr/groups/groups.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/assignment.h"
#include "objmgr/values/references.h"
#include "objmgr/values/value_data.h"

namespace {

// A variable with the group in which its type is valid.
struct Place {
    OB_GROUP* group = nullptr;
    OB_DATA_NODE* cell = nullptr;

    uint16_t groupId() const { return group ? group->id : no_group; }
};

Place localVariable(obThis* session, OB_GROUP* group, uint16_t index) {
    Place place{group};
    if (session->current_routine && index != no_symbol)
        place.cell = ob_get_var(session, &place.group, &session->current_routine->names, index);
    return place;
}

// Whether the running routine declares the variable as an `any`, whose cell has the type of what it holds.
bool isAny(obThis* session, uint16_t index) {
    const OB_LOOKUP_ENTRY* declared = session->current_routine->names.at(index);
    return declared && declared->cell.type == type_any && !(declared->cell.flags & (cell_array | cell_passing));
}

Place sharedVariable(obThis* session, uint16_t groupId, uint16_t index) {
    Place place{groupOf(session, groupId)};
    OB_LOOKSYM* variables = place.group ? session->groups[groupId].sharedVariables : nullptr;
    if (variables && variables->at(index)) place.cell = ob_get_var(session, &place.group, variables, index);
    return place;
}

int32_t assign(obThis* session, const Place& place, OB_DATA_NODE* value) {
    return place.cell ? ot_set_lvalue(session, place.groupId(), place.cell, value, 1) : 0;
}

// Counted from 1.
int32_t assignItem(obThis* session, const OB_DATA_NODE* cell, int32_t item, OB_DATA_NODE* value) {
    if (!cell || !cell->isArray() || cell->isNull() || !cell->array || item < 1) return 0;
    OB_DATA_NODE* target = ot_array_index(session, cell->array, static_cast<uint32_t>(item) - 1);
    if (!target) return 0;
    if (cell->array->type.handle != type_any) return ot_set_lvalue(session, cell->array->type.group, target, value, 1);
    ot_assign_lvalue_any(session, target, value, type_any);   // whatever it held
    return 1;
}

}   // namespace

OB_DATA_NODE* ot_get_local_var(obThis* session, uint16_t groupId, uint16_t index) {
    return localVariable(session, groupOf(session, groupId), index).cell;
}

OB_DATA_NODE* ot_get_shared_var(obThis* session, uint16_t groupId, uint16_t index) {
    return sharedVariable(session, groupId, index).cell;
}

int32_t ot_set_local_var(obThis* session, uint16_t index, OB_DATA_NODE* value) {
    const Place place = localVariable(session, session->current_group, index);
    if (!place.cell || !isAny(session, index)) return assign(session, place, value);
    ot_assign_lvalue_any(session, place.cell, value, type_any);
    return 1;
}

int32_t ot_set_shared_var(obThis* session, uint16_t groupId, uint16_t index, OB_DATA_NODE* value) {
    return assign(session, sharedVariable(session, groupId, index), value);
}

int32_t ot_set_obinst_var(obThis* session, ob_obinst* instance, int32_t field, OB_DATA_NODE* value) {
    OB_DATA_NODE converted;
    if (!instance || instance->getField(static_cast<uint32_t>(field), &converted) < 0) return 0;
    OB_GROUP* group = nullptr;
    ob_get_obinst_class_and_group(session, instance, &group);
    // An empty cell of the field's type: the field's own data is freed when the object stores the new one. An `any` takes
    // every type, whatever it holds now.
    const OB_DATA_NODE declared = references::declarationOf(instance, field);
    if (declared.type == type_any && !declared.isArray() && !instance->isRemote())
        converted = null_any;
    else
        converted.set(0, converted.flags | cell_null, converted.type);
    if (!ot_set_lvalue(session, group ? group->id : no_group, &converted, value, 1)) return 0;
    bool done = instance->setField(static_cast<uint32_t>(field), &converted) == 0;
    if (converted.holdsObject() && converted.instance) ob_clear_instance_ref(session, &converted.instance);
    return done;
}

int32_t ot_set_local_array_item(obThis* session, uint16_t index, int32_t item, OB_DATA_NODE* value) {
    return assignItem(session, localVariable(session, session->current_group, index).cell, item, value);
}

int32_t ot_set_shared_array_item(obThis* session, uint16_t groupId, uint16_t index, int32_t item, OB_DATA_NODE* value) {
    return assignItem(session, sharedVariable(session, groupId, index).cell, item, value);
}

int32_t ot_set_obinst_array_item(obThis* session, ob_obinst* instance, int32_t field, int32_t item,
                                 OB_DATA_NODE* value) {
    OB_DATA_NODE cell;
    if (!instance || instance->getField(static_cast<uint32_t>(field), &cell) < 0) return 0;
    int32_t done = assignItem(session, &cell, item, value);
    OB_GROUP* group = nullptr;
    ob_get_obinst_class_and_group(session, instance, &group);
    if (done && group) group->changed = 1;
    return done;
}
