// The values of variables (variables.h): their first ones, the objects that belong to a group, and the way back to
// constants before a group is stored.
//
// To give a variable its value may run a script, and that may declare variables: so an entry is looked up again in each
// round.

#include "objmgr/classes/array_constants.h"
#include "objmgr/classes/arrays.h"
#include "objmgr/classes/variables.h"
#include "objmgr/groups/group_records.h"
#include "objmgr/groups/name_tables.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/local_instance.h"
#include "objmgr/session/call_frames.h"
#include "objmgr/values/conversion.h"
#include "objmgr/values/types.h"
#include "objmgr/values/values.h"
#include "platform/meanwhile.h"

namespace {

// Calls visit(entry) for each declared variable that has a value of its own, until it answers something else than 1.
template <class Visit>
int32_t forEachVariable(const OB_LOOKSYM* table, Visit visit) {
    int32_t result = 1;
    for (uint32_t i = 0; result == 1 && table->lookup && i < table->lookup->count; ++i) {
        OB_LOOKUP_ENTRY& entry = table->lookup->entries[i];
        if (entry.isInUse() && !(entry.cell.flags & cell_passing)) result = visit(entry);
    }
    return result;
}

bool hasOwnObject(const OB_DATA_NODE& cell) {
    return cell.holdsObject() && cell.flags & cell_autoinstantiate;
}

// Null when the bounds aren't there whole.
const OB_ARRAY_DEF* boundsOf(const OB_LOOKSYM* table, const OB_LOOKUP_ENTRY& entry) {
    const uint32_t position = entry.bounds & position_bits;
    if (position > table->names->dataUsed || table->names->dataUsed - position < sizeof(OB_ARRAY_DEF)) return nullptr;
    const auto* bounds = table->names->at<OB_ARRAY_DEF>(position);
    const uint32_t left = table->names->dataUsed - position - static_cast<uint32_t>(sizeof(OB_ARRAY_DEF));
    return !bounds->isBounded() || bounds->dimensions() * sizeof(OB_ARRAY_DIM) <= left ? bounds : nullptr;
}

}   // namespace

int32_t ob_init_var_data(obThis* session, OB_DATA_NODE* cell, OB_GROUP* group) {
    const int32_t location = ot_type_loc(session, cell);
    if (location == 1) ot_init_var_value(session, cell, group, session->lvalue_pool);
    return location;
}

int32_t ob_convert_chararray_to_string(obThis* session, OB_DATA_NODE* cell) {
    if (!cell->isArray() || cell->type != type_character) return 0;
    cell->set(nearAddress(ot_get_string_from_chararray(session, cell->array)), pointer_flags, type_string);
    return 1;
}

void ob_init_symtab_vars(obThis* session, OB_GROUP* group, OB_LOOKSYM* table, ob_routine* routine) {
    const platform::Meanwhile open(session->current_routine, routine);
    forEachVariable(table, [&](OB_LOOKUP_ENTRY& entry) {
        OB_DATA_NODE* cell = &entry.cell;
        if (!cell->isArray()) {
            ot_localize_var_value(session, group, cell);
        } else if (cell->style() == const_style) {
            ob_init_array_var(session, cell, {group->id, cell->type});
        } else if (const OB_ARRAY_DEF* bounds = boundsOf(table, entry)) {
            cell->array = ob_init_array(session, bounds, group, cell->type, 1);
        }
        return 1;
    });
}

void ob_init_group_shared_vars(obThis* session, OB_GROUP* group) {
    const int32_t mode = session->mode;
    if (session->running != 1 || mode == mode_building || mode == mode_listing || mode == mode_object_report) return;
    ob_init_symtab_vars(session, group, sharedVariablesOf(session, group), nullptr);
}

void ob_init_group_objects(obThis* session, OB_GROUP* group) {
    forEachVariable(sharedVariablesOf(session, group), [&](OB_LOOKUP_ENTRY& entry) {
        OB_DATA_NODE& cell = entry.cell;
        if (!hasOwnObject(cell) || cell.instance) return 1;
        ob_obinst* instance = nullptr;
        if (OB_OBJECT_LOCAL::create(session, group, cell.type, nullptr, &instance) < 0 || !instance) return 1;
        cell.instance = instance;
        cell.setNull(false);
        ob_insert_inst_ref_dbg(session, instance, &cell.instance, __FILE__, __LINE__);
        return 1;
    });
}

int32_t ob_clear_group_objects(obThis* session, OB_GROUP* group) {
    int32_t cleared = 0;
    forEachVariable(sharedVariablesOf(session, group), [&](OB_LOOKUP_ENTRY& entry) {
        if (!hasOwnObject(entry.cell) || !entry.cell.instance) return 1;
        entry.cell.setNull(true);
        ob_clear_instance_ref(session, &entry.cell.instance);   // last, since its script may declare variables
        cleared = 1;
        return 1;
    });
    return cleared;
}

void ob_clear_shared_vars(obThis* session, OB_GROUP* group, int32_t kind) {
    if (kind != 1 && kind != 2) return;
    OB_LOOKSYM* table = sharedVariablesOf(session, group);
    for (uint32_t i = 0; table->lookup && i < table->lookup->count; ++i) {
        const OB_LOOKUP_ENTRY& entry = table->lookup->entries[i];
        const bool isInitialised = entry.cell.flags & cell_initialised;
        if (entry.isInUse() && isInitialised == (kind == 2))
            ob_looksym_delete(session, table, static_cast<uint16_t>(i));
    }
}

// ---- constants

int32_t ob_convert_vars_to_const(obThis* session, OB_GROUP* group) {
    return ob_convert_symtab_to_const(
        session, group,
        session->current_routine ? &session->current_routine->names : sharedVariablesOf(session, group));
}

int32_t ob_convert_symtab_to_const(obThis* session, OB_GROUP* group, OB_LOOKSYM* table) {
    const CurrentGroup current(session, group);   // whose pool takes the constants
    return forEachVariable(table, [&](OB_LOOKUP_ENTRY& entry) {
        if (!entry.cell.isArray()) return array_constants::toConstant(session, &entry.cell);
        return entry.declaration & field_indirect ? 1 : array_constants::toConstant(session, group, &entry.cell);
    });
}
