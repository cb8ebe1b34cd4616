// What a session's classes declare, as development tools ask for it: classes by name and of objects, functions, events and
// enumerations (velmorandine/inspection.h).

#include "debug/hand_out.h"
#include "objmgr/classes/ancestry.h"
#include "objmgr/classes/arrays.h"
#include "objmgr/classes/class_place.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/enumerations.h"
#include "objmgr/classes/function_tables.h"
#include "objmgr/classes/implementations.h"
#include "objmgr/classes/name_search.h"
#include "objmgr/classes/prototypes.h"
#include "objmgr/groups/global_symbols.h"
#include "objmgr/groups/groups.h"
#include "objmgr/instances/instances.h"
#include "objmgr/upper_layers.h"
#include "objmgr/values/types.h"
#include "platform/within_memory.h"
#include "reflection/script_definition.h"

using namespace inspection;
using classes::ClassPlace;
using reflection::PrototypePlace;

// ---- objects

ob_group_class_id ob_get_obinst_class_hndl(obThis*, ob_obinst* instance) {
    // A null instance gives no_class_id, so the group, name and system class queries below need no
    // test of their own beyond this one or its like.
    const OB_RUNTIME_CLASS* type = instance ? ob_get_obinst_runtime_class(instance) : nullptr;
    return type ? type->id() : no_class_id;
}
uint16_t ob_get_obinst_group_hndl(obThis* session, ob_obinst* instance) {
    return ob_get_obinst_class_hndl(session, instance).group;
}
const char* ob_get_obinst_class_name(obThis*, ob_obinst* instance) {
    const OB_RUNTIME_CLASS* type = instance ? ob_get_obinst_runtime_class(instance) : nullptr;
    return type ? type->name : nullptr;
}
ob_class_hndl ob_get_obinst_system_class(obThis* session, ob_obinst* instance) {
    // Going through the class id loses nothing for a null instance: its handle fails the isClass
    // test in ob_get_system_class, and the answer is no_class.
    return ob_get_system_class(session, ob_get_obinst_class_hndl(session, instance));
}
ob_class_hndl ob_get_system_class(obThis* session, ob_group_class_id type) {
    if (!isClass(type.handle)) return no_class;
    OB_GROUP* group = groupOf(session, type.group);
    // The search gets the address of the local group, so a change of group during the climb stays
    // in here. The caller receives a bare handle without its group.
    return group ? ob_get_ancestor_system_class(session, &group, type.handle) : no_class;
}

// ---- classes and global functions by name

ob_group_class_id ob_global_reference(obThis* session, const char* name, uint16_t* groupId) {
    ob_group_class_id found = no_class_id;
    // The search writes the group straight into the result while its return value becomes the
    // handle. With a null name both parts stay as in no_class_id, and groupId is told that group
    // too.
    if (name) found.handle = ob_search_class_in_liblist(session, name, &found.group);
    if (groupId) *groupId = found.group;
    return found;
}

// Finds the class as ob_global_reference does, then keeps it if it descends from the ancestor. A
// class that exists but does not descend comes back with its group and the handle no_class, and
// groupId has been written by then. Callers must therefore test the handle, not the group.
ob_group_class_id ob_global_reference_of_class(obThis* session, const char* name, uint16_t* groupId,
                                               ob_group_class_id ancestor) {
    const ob_group_class_id found = ob_global_reference(session, name, groupId);
    if (found.handle == no_class) return found;
    OB_GROUP* group = groupOf(session, found.group);
    OB_GROUP* ancestorGroup = groupOf(session, ancestor.group);
    // The call demands a place for a status, but the decision rests on its return value alone.
    int32_t status;
    const bool descends = group && ancestorGroup &&
                          ob_is_an_ancestor(session, group, found.handle, ancestorGroup, ancestor.handle, &status);
    return descends ? found : ob_group_class_id{found.group, no_class};
}

// Works in two steps: the library and name lead to a group, then the group's global symbols lead
// from the name to the class. If the second step fails, the group is still reported with the
// handle no_class. The kind affects the first step only; the second looks for global_class
// whatever kind was asked for.
ob_group_class_id ob_global_reference_in_lib(obThis* session, const char* name, const char* library, uint16_t* groupId,
                                             ob_class_hndl kind) {
    ob_group_class_id found = no_class_id;
    if (name && library) found.group = ob_group_reference(session, library, name, kind);
    if (OB_GROUP* group = groupOf(session, found.group))
        if (const OB_GLBSYM_ENTRY* symbol = ob_glbsym_decl_search(session, group, name, global_class))
            found.handle = symbol->target;
    if (groupId) *groupId = found.group;
    return found;
}

namespace {

// The routine id of a global function, by the module that its declaration names.
uint16_t routineOf(obThis* session, ob_group_class_id type, uint16_t module) {
    // Callers pass on what their search returned without testing it, so a failed search is caught
    // here and becomes no_symbol.
    if (module == no_symbol || type.handle == no_class) return no_symbol;
    OB_GROUP* group = groupOf(session, type.group);
    const ob_class_entry* entry = group ? ob_get_class_entry(session, &group, type.handle) : nullptr;
    // Two indexes follow one another: the module number picks a lookup entry, and the target of
    // that entry is a row in protoRecords.
    const OB_LOOKUP_ENTRY* symbol = entry ? entry->modules.at(module) : nullptr;
    // The target must be below prototypeCount before it may index protoRecords. With 5 prototypes
    // a target of 4 is read, while 5 gives no_symbol.
    if (!symbol || !entry->definition || symbol->target() >= entry->definition->prototypeCount) return no_symbol;
    return static_cast<uint16_t>(entry->protoRecords[symbol->target()].routine_id);
}

}   // namespace

uint16_t ob_get_global_func_index(obThis* session, const char* name, ob_group_class_id* type) {
    *type = no_class_id;
    return name ? routineOf(session, *type, ob_global_func_decl_search(session, name, &type->group, &type->handle))
                : no_symbol;
}
uint16_t ob_get_func_index_in_lib(obThis* session, const char* library, const char* name, ob_group_class_id* type) {
    *type = no_class_id;
    if (!name || !library) return no_symbol;
    int32_t status = 0;
    // The search fills in the group and handle through pointers into *type, so routineOf in a
    // later statement sees the class that was found.
    const uint16_t module = ob_find_global_func_in_lib(session, name, library, &type->group, &type->handle, &status);
    const uint16_t routine = status ? routineOf(session, *type, module) : no_symbol;
    // The search may have named a class although no routine came of it. Resetting the type keeps
    // both results in step: no_symbol goes together with no_class_id.
    if (routine == no_symbol) *type = no_class_id;
    return routine;
}

// ---- the classes of a group

namespace {

// Walks the class list of one group and hands out those that the given test accepts. The test
// receives the resolved group, so it need not look it up again. The count is zeroed before
// anything else, which leaves 0 behind when the group is unknown.
template <class Accepts>
OB_CLASS_LIST_ENTRY* listTypes(obThis* session, uint16_t groupId, uint32_t* count, Accepts accepts) {
    *count = 0;
    return withinMemory(static_cast<OB_CLASS_LIST_ENTRY*>(nullptr), [&]() -> OB_CLASS_LIST_ENTRY* {
        OB_GROUP* group = groupOf(session, groupId);
        if (!group) return nullptr;
        uint32_t all = 0;
        // The array belongs to this function once it is returned, and goes back to the session's
        // heap below.
        OB_GROUP_CLASS* types = ob_get_group_class_list(session, group, &all);
        std::vector<OB_CLASS_LIST_ENTRY> found;
        // Copies the name pointer and the ids, not the text of the name. The array itself can then
        // be released before the result is handed out.
        for (uint32_t i = 0; i < all; ++i)
            if (accepts(group, types[i].type)) found.push_back({types[i].name, {types[i].groupId, types[i].type}});
        kzstg_fee(session->heap, types);
        return handOut(session, found, count);
    });
}

}   // namespace

OB_CLASS_LIST_ENTRY* ob_get_classes_within_group(obThis* session, uint16_t groupId, ob_group_class_id ancestor,
                                                 uint32_t* count) {
    // Looked up once, outside the walk. If the ancestor's group is unknown, the test refuses each
    // class, and the outcome is an empty selection rather than an error.
    OB_GROUP* ancestorGroup = groupOf(session, ancestor.group);
    return listTypes(session, groupId, count, [&](OB_GROUP* group, ob_class_hndl type) {
        int32_t status;
        // Enumerations stand in the same class list, so they are sorted out before ancestry is
        // asked about; ob_get_enums_within_group picks them.
        return ancestorGroup && !ob_is_type_enum(session, group, type) &&
               ob_is_an_ancestor(session, group, type, ancestorGroup, ancestor.handle, &status);
    });
}
OB_CLASS_LIST_ENTRY* ob_get_enums_within_group(obThis* session, uint16_t groupId, uint32_t* count) {
    return listTypes(session, groupId, count,
                     [&](OB_GROUP* group, ob_class_hndl type) { return ob_is_type_enum(session, group, type); });
}

// Finds classes of a group whose ancestor is missing. It validates the class that bears the
// group's own name, picks the faults of kind ancestor_missing from the report, and turns the class
// names in them back into handles of this group.
ob_group_class_id* ob_get_orphaned_classes(obThis* session, uint16_t groupId, uint32_t* count) {
    *count = 0;
    return withinMemory(static_cast<ob_group_class_id*>(nullptr), [&]() -> ob_group_class_id* {
        OB_GROUP* group = groupOf(session, groupId);
        const ob_class_hndl primary = ob_type_reference(session, group, group ? group->nameText() : "");
        // Without a class named like the group there is nothing to validate, so the result is null
        // with a count of 0.
        if (primary == no_class) return nullptr;
        uint32_t faults = 0;
        OB_CLASS_FAULT* list = ob_validate_class(session, {groupId, primary}, &faults);
        std::vector<ob_group_class_id> found;
        for (uint32_t i = 0; i < faults; ++i) {
            // Validation reports other kinds of faults as well; they say nothing about a lost
            // ancestor.
            if (list[i].kind != ancestor_missing) continue;
            // A fault names its class by text, so the handle has to be looked up. A name that this
            // group does not know is left out. Names are not compared with earlier ones: two such
            // faults on one class list it twice.
            const ob_class_hndl type = ob_type_reference(session, group, list[i].className);
            if (type != no_class) found.push_back({groupId, type});
        }
        // Must come after the loop, which reads the class names out of these records.
        kzstg_fee(session->heap, list);
        return handOut(session, found, count);
    });
}

// ---- functions and events

namespace {

// Marks an event without a system event behind it. ob_get_class_event_info then reports an empty
// system name instead of asking FN_SysEvtName.
constexpr uint16_t no_token = 0xFFFF;

const char* withoutSign(const char* name) {   // that names of events begin with
    // Steps over one sign at most and returns a pointer into the same text, so "+clicked" gives
    // "clicked" and "clicked" stays as it is. The result lives as long as the name passed in,
    // which must not be null.
    return *name == '+' ? name + 1 : name;
}

// By its row in a class's function table; null for an unknown one.
PrototypePlace prototypeOf(obThis* session, ob_group_class_id type, ob_vtable_id row) {
    OB_GROUP* group = isClass(type.handle) ? groupOf(session, type.group) : nullptr;
    // Both the group and the handle go in by address, and type is a copy, so the lookup may move
    // them to the ancestor that declares the row. The place built from them afterwards is then the
    // declaring class, which ob_get_proto_info relies on to recognise inheritance.
    const ob_proto_entry* entry = group ? ob_get_prototype(session, &group, &type.handle, row) : nullptr;
    return entry ? PrototypePlace{entry->proto, {group, type.handle}} : PrototypePlace();
}

// Writes a result that the caller may not have asked for, so a null pointer is skipped. Where the
// value has another type than the target, the calls name the type, as in tell<uint32_t>, because
// deduction from two differing types would not compile.
template <class Value>
void tell(Value* out, Value value) {
    if (out) *out = value;
}

OB_ARG_INFO* argumentsOf(obThis* session, const PrototypePlace& prototype, uint32_t* count) {
    OB_GROUP* group = prototype.place.group;
    std::vector<OB_ARG_INFO> found;
    // The prototype has no count to read here; the walk ends when argument(i) returns null.
    for (uint32_t i = 0; const OB_PROTO_ARG* declared = prototype.argument(i); ++i) {
        const OB_PROTO_ARG& argument = *declared;
        OB_ARG_INFO info = {};
        info.passMode = argument.passMode();
        // A variable list has neither name nor type. Its entry carries the pass mode alone, and
        // the other fields keep the zeros they began with.
        if (info.passMode != pass_variable_list) {
            info.name = prototype.text(argument.name);
            // Type handles count within a group, so the name is resolved in the group of the
            // declaring class, which can differ from the group asked about.
            info.typeName = ot_get_class_name(session, group, argument.type);
            info.isArray = argument.isArray();
            // An array may be declared without stored bounds. It is then still marked as an array,
            // but bounds stays null and no position is followed.
            if (argument.isArray() && argument.bounds != no_position) {
                auto* bounds = group->types->classTexts->at<OB_ARRAY_DEF>(argument.bounds);
                info.bounds =
                    ob_get_array_bounds_text(session, bounds->dimensions(), bounds->bounds(), !bounds->isBounded());
            }
        }
        found.push_back(info);
    }
    return handOut(session, found, count);
}

}   // namespace

OB_EVENT_INFO* ob_get_class_event_info(obThis* session, ob_group_class_id type, uint32_t* count) {
    *count = 0;
    return withinMemory(static_cast<OB_EVENT_INFO*>(nullptr), [&]() -> OB_EVENT_INFO* {
        if (!isClass(type.handle)) return nullptr;
        OB_GROUP* group = groupOf(session, type.group);
        // The error starts as set, so if the group is unknown and the call below is skipped, the
        // loop does not touch the null list.
        int32_t all = 0, error = 1;
        OB_PROTO_NAME* events =
            group ? ob_get_type_proto_names(session, group, type.handle, list_events, 1, 1, &all, &error) : nullptr;
        std::vector<OB_EVENT_INFO> found;
        for (int32_t i = 0; !error && i < all; ++i) {
            const OB_PROTO_NAME& event = events[i];
            // The class comes from the event's own ids, not from the type asked about, because
            // event.index is a row of the class that the entry names. Without a class entry the
            // routine id becomes none.
            const ob_class_entry* entry = classes::entryOf(classes::definitionOf(session, {event.groupId, event.type}));
            const char* system = event.eventToken == no_token ? nullptr : FN_SysEvtName(event.eventToken);
            found.push_back({withoutSign(event.name),
                             system ? system : "",
                             {event.groupId, event.type},
                             entry ? entry->protoRecords[event.index].routine_id : ob_routine_id::none});
        }
        kzstg_fee(session->heap, events);
        return handOut(session, found, count);
    });
}

OB_ARG_INFO* ob_get_proto_info(obThis* session, ob_group_class_id type, ob_vtable_id row, uint32_t* argumentCount,
                               const char** name, const char** returnType, uint32_t* access, const char** library,
                               uint32_t* isEvent, uint32_t* eventId, uint32_t* isEventToo, uint32_t* isInherited) {
    // Clears the requested results before the row is looked up, so for an unknown row the caller
    // finds zeros and null texts instead of old contents.
    tell(argumentCount, 0u);
    for (const char** text : {name, returnType, library}) tell(text, static_cast<const char*>(nullptr));
    for (uint32_t* number : {access, isEvent, eventId, isEventToo, isInherited}) tell(number, 0u);
    return withinMemory(static_cast<OB_ARG_INFO*>(nullptr), [&]() -> OB_ARG_INFO* {
        const PrototypePlace prototype = prototypeOf(session, type, row);
        if (!prototype) return nullptr;
        const ob_proto& record = *prototype.record;
        tell(name, prototype.name());
        tell(returnType, ot_get_class_name(session, prototype.place.group, record.return_type));
        tell<uint32_t>(access, record.access());
        // Just a routine_dll has its library told here; for other kinds the null from above stays.
        // The event id below follows the same pattern and remains 0 for a function.
        if (record.kind() == routine_dll) tell(library, prototype.text(record.library));
        tell<uint32_t>(isEvent, record.isEvent());
        tell<uint32_t>(isEventToo, record.isEvent());
        if (record.isEvent()) tell<uint32_t>(eventId, record.token_id);
        // Compares the declaring class with the class asked about. For a function declared in an
        // ancestor and asked for through a descendant the places differ, and this gives 1.
        tell<uint32_t>(isInherited, prototype.place != classes::definitionOf(session, type));
        return argumentsOf(session, prototype, argumentCount);
    });
}

OB_ARG_INFO* ob_get_protoarg_info(obThis* session, ob_group_class_id type, ob_vtable_id row, uint32_t* argumentCount,
                                  const char** returnType, uint32_t* access) {
    // Leans on tell skipping null pointers: the results that this shorter form does not offer are
    // passed as null.
    return ob_get_proto_info(session, type, row, argumentCount, nullptr, returnType, access, nullptr, nullptr, nullptr,
                             nullptr, nullptr);
}

const ob_proto* ob_get_proto_name_info(obThis* session, ob_group_class_id type, ob_vtable_id row, const char** name,
                                       uint32_t* isEvent) {
    const PrototypePlace prototype = prototypeOf(session, type, row);
    // An unknown row clears the name and the event flag. A known one returns a pointer to the
    // class's own record, not a copy.
    tell(name, prototype ? prototype.name() : nullptr);
    tell<uint32_t>(isEvent, prototype && prototype.record->isEvent());
    return prototype.record;
}

uint32_t ob_get_proto_throws_info(obThis* session, ob_group_class_id type, ob_vtable_id row,
                                  const ob_class_hndl** exceptions, uint32_t* count, uint16_t* groupId) {
    const PrototypePlace prototype = prototypeOf(session, type, row);
    const uint32_t declared = prototype ? prototype.record->throwsCount() : 0;
    // The list is a pointer into the declaring group's tables and is not copied. Its handles count
    // in the group told through groupId, which for an inherited function may be another than
    // type.group. Without declared exceptions the list is null and the count 0.
    const auto* list =
        declared ? prototype.place.group->types->classTexts->at<ob_class_hndl>(prototype.record->throws) : nullptr;
    tell(exceptions, list);
    tell(count, declared);
    tell(groupId, prototype.place.id().group);
    return declared;
}

int32_t ob_get_proto_is_external_event(obThis* session, ob_group_class_id type, ob_vtable_id row) {
    const PrototypePlace prototype = prototypeOf(session, type, row);
    // The & binds tighter than &&, so the flag is tested on its own and the result is 0 or 1, not
    // the bit's value.
    return prototype && prototype.record->attrs & proto_external;
}

// Tells whether an inherited event was declared anew since the script for it was compiled. It
// compares the signature in the declaring class with the one kept where the implementation was
// found. Functions, unknown rows, and events declared in the class asked about give 0.
int32_t ob_was_event_prototype_changed(obThis* session, ob_group_class_id type, ob_vtable_id row) {
    const PrototypePlace declared = prototypeOf(session, type, row);
    const ClassPlace asked = classes::definitionOf(session, type);
    if (!declared || !asked || !declared.record->isEvent() || declared.place == asked) return 0;
    const classes::Implementation compiled = classes::findImplementation(session, asked, row);
    if (!compiled) return 0;
    // Each signature is a position in its own group's table of argument texts, so the numbers
    // cannot be compared across groups; the texts can.
    return std::strcmp(compiled.place.group->types->argumentTexts->textAt(compiled.declaration().signature),
                       declared.place.group->types->argumentTexts->textAt(declared.record->signature)) != 0;
}

const char** ob_get_dll_func_names(obThis* session, uint32_t* count) {
    *count = 0;
    return withinMemory(static_cast<const char**>(nullptr), [&]() -> const char** {
        ob_class_hndl type;
        // The names come from a single class, that of the application. type is filled in by this
        // call and is read only once a group has been returned.
        OB_GROUP* group = ob_get_appl_info(session, &type);
        const ob_class_entry* entry = group ? ob_get_class_entry(session, &group, type) : nullptr;
        if (!entry || !entry->definition) return nullptr;
        std::vector<const char*> names;
        for (uint32_t i = 0; i < entry->definition->prototypeCount; ++i) {
            const ob_proto& record = entry->protoRecords[i];
            // Takes the three kinds of routines told apart here by their record, whichever library
            // they belong to. The names handed out point into the group's texts.
            if (record.kind() == routine_dll || record.kind() == routine_remote || record.kind() == routine_system_dll)
                names.push_back(group->types->classTexts->textAt(record.name));
        }
        return handOut(session, names, count);
    });
}

// ---- types

OB_ENUM_INFO* ob_get_enum_info(obThis* session, ob_group_class_id type, uint32_t* count) {
    *count = 0;
    if (!isClass(type.handle)) return nullptr;
    OB_GROUP* group = groupOf(session, type.group);
    // The count was zeroed at the start, so a class that is no enumeration gives null and 0. For a
    // real one ob_get_type_enum_info fills the count.
    return group && ob_is_type_enum(session, group, type.handle)
               ? ob_get_type_enum_info(session, group, type.handle, count)
               : nullptr;
}
int32_t ob_is_an_enum(obThis* session, uint16_t groupId, const OB_DATA_NODE* cell) {
    // A cell may hold a simple type, which no group lookup could answer. The group id must be the
    // one in which the cell's type handle counts.
    if (!cell || !isClass(cell->type)) return 0;
    OB_GROUP* group = groupOf(session, groupId);
    return group && ob_is_type_enum(session, group, cell->type);
}
int32_t ob_is_a_typedef(obThis*, const OB_DATA_NODE* cell) {
    // Answers from the cell alone: pointer style, a class type, not an array, and a value that is
    // not null. An empty cell of such a type therefore gives 0.
    return cell && cell->style() == ptr_style && !cell->isArray() && cell->isClassType() && cell->value;
}
