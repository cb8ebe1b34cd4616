// Variables and fields, as a debugger shows them.
//
// A record has a copy of the cell, never a value of its own: what a script holds is only looked at. Where a name stands for
// something else, as an argument by reference does, it shows what that is. Values from a constant pool are shown by their address
// there, since a position in a pool means nothing to others.

#include "velmorandine/inspection.h"

#include "debug/hand_out.h"
#include "debug/watchpoints.h"
#include "engine/loop/frames.h"
#include "foundation/text/names.h"
#include "objmgr/classes/ancestry.h"
#include "objmgr/classes/arrays.h"
#include "objmgr/classes/class_place.h"
#include "objmgr/classes/enumerations.h"
#include "objmgr/classes/member_lists.h"
#include "objmgr/classes/name_search.h"
#include "objmgr/classes/variables.h"
#include "objmgr/classes/work_text.h"
#include "objmgr/groups/global_symbols.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/name_tables.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/values/types.h"
#include "objmgr/values/values.h"
#include "platform/within_memory.h"

using namespace inspection;

namespace {

// Names that begin with this byte are the system's own, and nobody is shown them.
bool isHidden(const char* name) {
    // An empty name starts with its terminating 0, so it counts as visible.
    return *name == 1;
}

// Null means that there is no item to name: the value is no class type, or is an array, null, a
// pointer or of a class that is no enumeration. The enumeration test comes last, since it needs
// the right group.
const char* itemNameOf(obThis* session, OB_GROUP* group, const OB_DATA_NODE& value) {
    if (!value.isClassType() || value.isArray() || value.isNull() || value.style() == ptr_style) return nullptr;
    // A value with anything above its low 16 bits names its own group, which then replaces the
    // caller's. So 0x00030002 is looked up through groupOfValue, while 0x00000002 stays with the
    // group passed in.
    if (types::isUsersItem(value) && value.value >> 16) group = types::groupOfValue(session, value);
    return ob_is_type_enum(session, group, value.type)
               ? ob_get_enum_item_name(session, group, value.type, value.unsignedInteger)
               : nullptr;
}

// Works on the copy in the record, so resolving a constant leaves the script's cell as it was. The
// record's value must be filled before the call.
void showValue(obThis* session, OB_GROUP* group, OB_VAR_INFO& info) {
    // This has to come before the item name is looked up: until it is resolved, a constant holds a
    // position in the pool, which would be read as the number of an item.
    if (info.value.style() == const_style && !info.value.isNull() && !info.value.isArray())
        ot_resolve_const_in_place(session, group, &info.value);
    info.itemName = itemNameOf(session, group, info.value);
    if (info.value.flags & cell_initialised) info.attributes |= var_has_initial_value;
}

// An entry of a table of variables. `cell` is where it lives now.
OB_VAR_INFO describe(obThis* session, OB_GROUP* group, const OB_LOOKSYM& names, uint16_t index, OB_DATA_NODE* cell) {
    // The index is not checked here, so callers pass one for which the table has an entry.
    const OB_LOOKUP_ENTRY& entry = *names.at(index);
    OB_VAR_INFO info = {};
    info.index = index;
    info.name = names.names->textAt(entry.name);
    info.typeName = ot_get_class_name(session, group, entry.cell.type);
    info.access = accessOf(entry.cell);
    info.readAccess = readAccessOf(entry.declaration);
    info.writeAccess = writeAccessOf(entry.declaration);
    // A constant gets field_is_constant in place of field_can_write, so a record from here never
    // has both.
    info.attributes = field_can_read | (entry.declaration & field_constant ? field_is_constant : field_can_write) |
                      (entry.declaration & field_indirect ? field_is_indirect : 0);
    info.cell = cell;
    // Without a cell the record still tells name, type and access; its value stays zeroed and its
    // watchpoint null.
    if (!cell) return info;
    info.value = *cell;
    // Watchpoints are found by the address of the living cell. The copy in the record has another
    // address and would match none.
    info.watchpoint = watchpoints::find(session, cell);
    showValue(session, group, info);
    return info;
}

// cell_passing masks out the part of the flags that tells the kind of passing, and that part is
// compared as a whole. Testing for a common bit could take another kind for a global.
bool standsForGlobal(const OB_LOOKUP_ENTRY& entry) {
    return (entry.cell.flags & cell_passing) == cell_global;
}

// ---- local variables: those of the frame that the debugger looks at

const frames::RoutineCode* viewedRoutine(const obThis* session) {
    // Null when the session has no interpreter state or no frame is being viewed. The result is
    // borrowed from the frame, so it must not be kept beyond it.
    const InterpreterState* state = session->interpreter;
    return state && state->viewed ? frames::headOf(state->viewed).code.get() : nullptr;
}

OB_VAR_INFO describeLocal(obThis* session, const frames::RoutineCode& code, uint16_t index) {
    OB_GROUP* group = code.group;
    // The group goes in by address and may come back changed. The description below must use the
    // group as it is after this call, or type names and constants would be looked up in the wrong
    // one.
    OB_DATA_NODE* cell = ob_get_var(session, &group, &code.routine->names, index);
    return describe(session, group, code.routine->names, index, cell);
}

// A list of one, for the questions about a single name. Since handOut throws without memory,
// callers stay inside withinMemory, with null as the answer for that case.
template <class Record>
Record* one(obThis* session, const Record& record) {
    return handOut<Record>(session, {record}, nullptr);
}

}   // namespace

OB_VAR_INFO* ob_get_local_var_info(obThis* session, uint32_t* count) {
    *count = 0;
    return withinMemory(static_cast<OB_VAR_INFO*>(nullptr), [&]() -> OB_VAR_INFO* {
        const frames::RoutineCode* code = viewedRoutine(session);
        if (!code) return nullptr;
        std::vector<OB_VAR_INFO> found;
        // The table ends where at() gives null; an unused entry is passed over and does not end
        // it. The index in a record is the place in the table: with entries 0 and 2 in use and 1
        // free, the two records have 0 and 2.
        for (uint16_t i = 0; const OB_LOOKUP_ENTRY* entry = code->routine->names.at(i); ++i)
            if (entry->isInUse() && !standsForGlobal(*entry) &&
                !isHidden(code->routine->names.names->textAt(entry->name)))
                found.push_back(describeLocal(session, *code, i));
        return handOut(session, found, count);
    });
}

OB_VAR_INFO* ob_named_local_var_info(obThis* session, const char* name) {
    return withinMemory(static_cast<OB_VAR_INFO*>(nullptr), [&]() -> OB_VAR_INFO* {
        const frames::RoutineCode* code = viewedRoutine(session);
        if (!code || !name) return nullptr;
        // The lookup gets the name in lower case. A name that is not found shows as a missing
        // entry below. Hidden names are not refused here, unlike in the list.
        const uint16_t index = ob_looksym_reference(session, &code->routine->names, classes::LowerName(session, name));
        const OB_LOOKUP_ENTRY* entry = code->routine->names.at(index);
        return entry && !standsForGlobal(*entry) ? one(session, describeLocal(session, *code, index)) : nullptr;
    });
}

// ---- shared and global variables

namespace {

bool isDeclaredGlobal(obThis* session, OB_GROUP* group, const char* name) {
    return ob_glbsym_decl_search(session, group, name, global_variable) != nullptr;
}

// Walks the group's table of shared variables for two kinds of question. With an ancestor it takes
// variables whose class descends from that one; without, it takes those of any type but leaves out
// hidden names and the group's own object. Callers have set the count to 0, which stands when null
// is returned early.
OB_VAR_INFO* listShared(obThis* session, uint16_t groupId, bool wantsShared, bool wantsGlobal,
                        const ob_group_class_id* ancestor, uint32_t* count) {
    OB_GROUP* group = groupOf(session, groupId);
    OB_LOOKSYM* names = group ? groups::sharedVariablesOf(session, group) : nullptr;
    if (!names) return nullptr;
    std::vector<OB_VAR_INFO> found;
    for (uint16_t i = 0; const OB_LOOKUP_ENTRY* entry = names->at(i); ++i) {
        const char* name = names->names->textAt(entry->name);
        if (!entry->isInUse() || standsForGlobal(*entry)) continue;
        // A variable counts as global when its group declares the name so, and as shared
        // otherwise; the matching wish decides. With wantsShared alone, a declared global asks
        // wantsGlobal, gets false and is skipped.
        if (!(isDeclaredGlobal(session, group, name) ? wantsGlobal : wantsShared)) continue;
        if (ancestor) {
            int32_t status;
            OB_GROUP* ancestorGroup = groupOf(session, ancestor->group);
            // Simple types are sorted out first, since the question about ancestors is for
            // classes. The status it fills in is not used.
            if (!isClass(entry->cell.type) || !ancestorGroup ||
                !ob_is_an_ancestor(session, group, entry->cell.type, ancestorGroup, ancestor->handle, &status))
                continue;
        } else if (isHidden(name) || text::isSameName(name, group->nameText())) {
            continue;   // the group's own object has its name
        }
        found.push_back(describe(session, group, *names, i, ob_shared_lv(session, group, i)));
        // In the plain list all three kinds of access are overwritten with private, whatever the
        // declaration says. The list by class keeps the declared ones.
        if (!ancestor) found.back().access = found.back().readAccess = found.back().writeAccess = access_private;
    }
    return handOut(session, found, count);
}

}   // namespace

OB_VAR_INFO* ob_get_shared_var_info(obThis* session, uint16_t groupId, int32_t wantsShared, int32_t wantsGlobal,
                                    uint32_t* count) {
    *count = 0;
    return withinMemory(static_cast<OB_VAR_INFO*>(nullptr),
                        [&] { return listShared(session, groupId, wantsShared, wantsGlobal, nullptr, count); });
}

// The address of the parameter is enough for the ancestor, because the list is finished before
// this function returns.
OB_VAR_INFO* ob_get_shared_vars_of_class(obThis* session, uint16_t groupId, int32_t wantsShared, int32_t wantsGlobal,
                                         ob_group_class_id type, uint32_t* count) {
    *count = 0;
    return withinMemory(static_cast<OB_VAR_INFO*>(nullptr),
                        [&] { return listShared(session, groupId, wantsShared, wantsGlobal, &type, count); });
}

OB_VAR_INFO* ob_named_global_var_info(obThis* session, const char* name) {
    return withinMemory(static_cast<OB_VAR_INFO*>(nullptr), [&]() -> OB_VAR_INFO* {
        uint16_t groupId = no_group;
        ob_class_hndl type = no_class;
        // A null name becomes no_symbol, as if nothing had been found. That leaves the group null
        // and then the table null, so the one test below covers these cases. The class found is
        // not used.
        const uint16_t index = name ? ob_global_decl_search(session, name, &groupId, &type) : no_symbol;
        OB_GROUP* group = index == no_symbol ? nullptr : groupOf(session, groupId);
        OB_LOOKSYM* names = group ? groups::sharedVariablesOf(session, group) : nullptr;
        if (!names || !names->at(index)) return nullptr;
        return one(session, describe(session, group, *names, index, ob_shared_lv(session, group, index)));
    });
}

OB_VAR_INFO* ob_named_shared_var_info(obThis* session, uint16_t groupId, const char* name) {
    return withinMemory(static_cast<OB_VAR_INFO*>(nullptr), [&]() -> OB_VAR_INFO* {
        OB_GROUP* group = name ? groupOf(session, groupId) : nullptr;
        OB_LOOKSYM* names = group ? groups::sharedVariablesOf(session, group) : nullptr;
        const uint16_t index =
            names ? ob_looksym_reference(session, names, classes::LowerName(session, name)) : no_symbol;
        const OB_LOOKUP_ENTRY* entry = names ? names->at(index) : nullptr;
        // An entry that merely stands for a global is refused here, but one that the group itself
        // declares as global is not.
        if (!entry || !entry->isInUse() || standsForGlobal(*entry)) return nullptr;
        return one(session, describe(session, group, *names, index, ob_shared_lv(session, group, index)));
    });
}

// ---- fields

namespace {

// By its place in the object. The instance is null for a field that has none there, and for one of a class.
OB_VAR_INFO describe(obThis* session, const OB_FIELD_INFO& field, uint16_t index, ob_obinst* instance) {
    // Type names and an object's values are read in the group from which the fields were asked
    // for, which can differ from the group that declares the field.
    OB_GROUP* group = groupOf(session, field.askedGroup);
    OB_VAR_INFO info = {};
    // Constants and indirect fields take up no place in the object, so the index passed in is
    // dropped for them.
    info.index = field.attributes & (field_is_constant | field_is_indirect) ? no_symbol : index;
    info.name = field.name;
    info.typeName = ot_get_class_name(session, group, field.type);
    info.access = field.access;
    info.readAccess = field.readAccess;
    info.writeAccess = field.writeAccess;
    info.attributes = field.attributes | var_is_field;
    std::copy(std::begin(field.functions), std::end(field.functions), info.functions);
    info.instance = instance;
    // The value from the class comes first. It stays when there is no instance; otherwise the
    // object's own value replaces it below.
    info.value.set(field.value, field.flags, field.type);
    if (instance) {
        ob_get_field(session, instance, index, &info.value);
        // The watchpoint is found by the address of the field's data in this process, which is not
        // asked for when the object is remote. Such a record has a null watchpoint.
        if (!instance->isRemote())
            info.watchpoint = watchpoints::find(session, ob_get_field_data(session, instance, index));
        showValue(session, group, info);
    } else if (info.value.isArray()) {
        // An array described from its class has no array yet, so the cell carries the address of
        // its bounds instead. ob_get_array_bounds_string_from_field_info relies on this and reads
        // it back as a definition. Indirect fields get null, which means no bounds there.
        info.value.value = nearAddress(field.attributes & field_is_indirect ? nullptr : field.bounds);
        if (field.flags & cell_initialised) info.attributes |= var_has_initial_value;
    } else {
        // An initial value may be a position in the constant pool of the group that declares the
        // field. For an inherited field, the group that was asked could have something else at
        // that position.
        showValue(session, groupOf(session, field.declaringGroup), info);
    }
    return info;
}

classes::MemberList<OB_FIELD_INFO> fieldsOf(obThis* session, ob_group_class_id type, bool onlyInObject) {
    return classes::listFields(session, groupOf(session, type.group), type.handle, onlyInObject);
}

// Must agree with the test for no_symbol in describe: the loops below count places in the object
// with it.
bool isInObject(const OB_FIELD_INFO& field) {
    return !(field.attributes & (field_is_constant | field_is_indirect));
}

// Whether the handle is a class, and no enumeration.
bool isRealClass(obThis* session, ob_group_class_id type) {
    // Enumerations have handles that pass this first test too, so the kind of the definition is
    // asked as well.
    if (!isClass(type.handle)) return false;
    OB_GROUP* group = groupOf(session, type.group);
    return group && classes::isOfKind(classes::definitionOf(session, group, type.handle), slot_class);
}

OB_VAR_INFO* listFields(obThis* session, ob_obinst* instance, int32_t onlyInObject, bool withHidden, uint32_t* count) {
    *count = 0;
    return withinMemory(static_cast<OB_VAR_INFO*>(nullptr), [&]() -> OB_VAR_INFO* {
        // A null instance gives null and a count of 0, not an error.
        if (!instance) return nullptr;
        std::vector<OB_VAR_INFO> found;
        uint16_t index = 0;
        for (const OB_FIELD_INFO& field :
             fieldsOf(session, ob_get_obinst_class_hndl(session, instance), onlyInObject)) {
            const bool isThere = isInObject(field);
            // A field with no place in the object is described without the instance, so its value
            // comes from the class and no slot of the object is read for it.
            if (withHidden || !isHidden(field.name))
                found.push_back(describe(session, field, index, isThere ? instance : nullptr));
            // Counts hidden fields as well, since they take up places too; skipping them would
            // shift the values of all later fields. For a field, a constant and another field, the
            // indexes used are 0, 1 and 1, and the constant's is replaced by no_symbol.
            index += isThere;
        }
        return handOut(session, found, count);
    });
}

// The fields of a class that a list takes; null for what is no class.
template <class Accepts>
OB_VAR_INFO* listClassFields(obThis* session, ob_group_class_id type, uint32_t* count, Accepts accepts) {
    *count = 0;
    return withinMemory(static_cast<OB_VAR_INFO*>(nullptr), [&]() -> OB_VAR_INFO* {
        if (!isRealClass(session, type)) return nullptr;
        std::vector<OB_VAR_INFO> found;
        uint16_t index = 0;
        for (const OB_FIELD_INFO& field : fieldsOf(session, type, 0)) {
            // The index moves on for refused fields as well, so that it stays the place in the
            // object and not the position in the result.
            if (accepts(field)) found.push_back(describe(session, field, index, nullptr));
            index += isInObject(field);
        }
        return handOut(session, found, count);
    });
}

}   // namespace

OB_VAR_INFO* ob_get_obinst_field_info(obThis* session, ob_obinst* instance, uint32_t* count, int32_t onlyInObject) {
    return listFields(session, instance, onlyInObject, false, count);
}
OB_VAR_INFO* ob_get_obinst_all_field_info(obThis* session, ob_obinst* instance, uint32_t* count, int32_t onlyInObject) {
    return listFields(session, instance, onlyInObject, true, count);
}

OB_VAR_INFO* ob_named_field_info(obThis* session, ob_obinst* instance, const char* name) {
    return withinMemory(static_cast<OB_VAR_INFO*>(nullptr), [&]() -> OB_VAR_INFO* {
        if (!instance || !name) return nullptr;
        uint16_t index = 0;
        // Asks for fields in the object alone, so every one listed has a place and the index can
        // grow by one without a test.
        for (const OB_FIELD_INFO& field : fieldsOf(session, ob_get_obinst_class_hndl(session, instance), 1)) {
            if (text::isSameName(field.name, name)) return one(session, describe(session, field, index, instance));
            ++index;
        }
        return nullptr;
    });
}

OB_VAR_INFO* ob_get_class_field_info(obThis* session, ob_group_class_id type, uint32_t* count) {
    return listClassFields(session, type, count, [](const OB_FIELD_INFO&) { return true; });
}
// Leaves out the system's fields and the private ones of ancestors, which the class itself cannot
// reach. A private field that the class declares stays in, as does an inherited one with other
// access.
OB_VAR_INFO* ob_get_instance_field_info(obThis* session, ob_group_class_id type, uint32_t* count) {
    return listClassFields(session, type, count, [](const OB_FIELD_INFO& field) {
        const bool isOther = field.attributes & field_is_inherited && field.access == access_private;
        return !(field.attributes & field_is_system) && !isOther;
    });
}

const char** ob_fetch_fields_of_class(obThis* session, ob_group_class_id type, ob_group_class_id base, int32_t which,
                                      uint16_t** types, uint32_t* count) {
    *count = 0;
    *types = nullptr;
    return withinMemory(static_cast<const char**>(nullptr), [&]() -> const char** {
        OB_GROUP* baseGroup = groupOf(session, base.group);
        std::vector<const char*> names;
        std::vector<uint16_t> found;
        if (!baseGroup || !isRealClass(session, type)) return nullptr;
        for (const OB_FIELD_INFO& field : fieldsOf(session, type, 0)) {
            const bool hasValue = field.flags & cell_initialised;
            // Any other choice, such as every_field, passes both tests and takes fields with and
            // without a value.
            if ((which == fields_with_value && !hasValue) || (which == fields_without_value && hasValue)) continue;
            // The cell is built just to ask about the type; the field's value is not resolved or
            // changed.
            OB_DATA_NODE cell;
            cell.set(field.value, field.flags, field.type);
            int32_t status;
            OB_GROUP* group = groupOf(session, field.askedGroup);
            if (!cell.isClassType() || cell.style() != ptr_style || !group ||
                !ob_is_an_ancestor_excl(session, group, field.type, baseGroup, base.handle, &status))
                continue;
            // The two lists grow together: the type at a position belongs to the name at the same
            // position, and one count serves both.
            names.push_back(field.name);
            found.push_back(field.type);
        }
        *types = handOut(session, found, nullptr);
        return handOut(session, names, count);
    });
}
const char** ob_get_fields_of_class(obThis* session, ob_group_class_id type, ob_group_class_id base, uint16_t** types,
                                    uint32_t* count) {
    return ob_fetch_fields_of_class(session, type, base, every_field, types, count);
}

// Answers from the record as it was described. A watchpoint set or cleared since then does not
// show until the variable is described again.
RT_WATCHPOINT* ob_get_info_watchpoint(obThis*, const OB_VAR_INFO* variable) {
    return variable->watchpoint;
}

// ---- arrays

OB_ARRAY_INFO* ob_get_array_info(obThis* session, const OB_DATA_NODE* cell) {
    if (!cell || !cell->isArray() || !cell->array) return nullptr;
    ob_narray& array = *cell->array;
    // An array without fixed bounds is shown as having one dimension, so there is always room for
    // the pair written below.
    const uint32_t dimensions = array.isBounded() ? array.dimensions : 1;
    // The bounds follow the header in the same block: two dimensions need the header and two
    // pairs.
    const auto size = static_cast<uint32_t>(sizeof(OB_ARRAY_INFO) + dimensions * sizeof(OB_ARRAY_BOUNDS));
    auto* info = static_cast<OB_ARRAY_INFO*>(kzstg_alc(session->heap, size, session->result_pool));
    if (!info) return nullptr;
    info->array = &array;
    info->dimensions = dimensions;
    // Pairs are written with the upper bound first. Five items give 5 and 1; an empty array gives
    // 0 and 1, an upper bound below the lower.
    if (!array.isBounded()) info->bounds()[0] = {static_cast<int32_t>(array.itemCount()), 1};
    for (uint32_t i = 0; array.isBounded() && i < dimensions; ++i)
        info->bounds()[i] = {array.bounds()[i].upper, array.bounds()[i].lower};
    return info;
}

char* ob_get_array_bounds_string(obThis* session, uint32_t, const OB_DATA_NODE* cell) {
    if (!cell || !cell->isArray() || !cell->array) return nullptr;
    ob_narray& array = *cell->array;
    // Without fixed bounds there are none to pass, and the last argument says so.
    return ob_get_array_bounds_text(session, array.dimensions, array.isBounded() ? array.bounds() : nullptr,
                                    !array.isBounded());
}

char* ob_get_array_bounds_string_from_field_info(obThis* session, const OB_VAR_INFO* variable) {
    // Also ends the matter for an indirect array field described from its class, whose value is
    // null.
    if (!variable || !variable->value.isArray() || !variable->value.value) return nullptr;
    // Variables and fields of an object hold a real array. Only a field without an instance holds
    // the address of a definition, and reading one as the other would give nonsense.
    if (!(variable->attributes & var_is_field) || variable->instance)
        return ob_get_array_bounds_string(session, 0, &variable->value);
    auto* definition = nearPointer<OB_ARRAY_DEF>(variable->value.value);   // of a field described from its class
    return ob_get_array_bounds_text(session, definition->dimensions(), definition->bounds(), !definition->isBounded());
}
