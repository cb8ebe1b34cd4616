// Looking into a session: what its classes declare, and what its variables and objects hold.
//
// Every question is about one session and is asked on its thread: while it is stopped for a debugger (debugger.h), or while no
// script runs. Nothing here changes a class or a value, and nothing raises an error: what is not there gives null, a count of 0,
// or a class id without a class.
//
// An array or record that a function returns is the caller's, who frees it with `ob_free_memory`. Its texts, cells and objects
// are not: texts live as long as the group that declares them stays loaded, and the data of a value as long as the variable
// keeps it. So copy what has to outlive the stop.

#pragma once

#include "velmorandine/cells.h"
#include "velmorandine/export.h"

struct RT_WATCHPOINT;

KZ_API void ob_free_memory(obThis* session, void* block);   // whatever a function here returned; null is ignored

// ---- variables and fields

struct OB_VAR_INFO {
    uint16_t index;   // in its table of names, or its place in the object; `no_symbol` for a field that has none there
    const char* name;
    const char* typeName;
    OB_DATA_NODE value;     // a copy of the cell, whose data still belongs to the variable
    const char* itemName;   // of an enumerated value; null for other types and for a value without a name
    uint32_t access;        // an OB_ACCESS, as the next two
    uint32_t readAccess;
    uint32_t writeAccess;
    uint32_t attributes;   // field_is_constant … (classes.h), and the two below
    // Of an indirect field, in the order of its declaration: those that write it and read it, and for an array those that give an
    // item, the lower and the upper bound. Null for none.
    const char* functions[5];
    ob_obinst* instance;   // whose field it is; null for a variable, and for a field that was described from its class
    OB_DATA_NODE* cell;    // of a variable: where it lives. Null for a field, which is found by its index
    RT_WATCHPOINT* watchpoint;   // on this variable or field; or null
    // To watch one item of an array, set these before `rt_create_watchpoint`.
    int32_t watchesItem;
    uint32_t item;   // from 0
};

inline constexpr uint32_t var_has_initial_value = 0x40, var_is_field = 0x80;   // of `attributes`

// Of the routine from which the debugger looks: the newest, or the caller that it has gone to. Arguments come first.
KZ_API OB_VAR_INFO* ob_get_local_var_info(obThis* session, uint32_t* count);
KZ_API OB_VAR_INFO* ob_named_local_var_info(obThis* session, const char* name);

// Of a group, which is a compiled library entry. Global variables are seen from everywhere, shared ones by the group's scripts.
KZ_API OB_VAR_INFO* ob_get_shared_var_info(obThis* session, uint16_t groupId, int32_t wantsShared, int32_t wantsGlobal,
                                           uint32_t* count);
// Only those whose type is the class or a descendant.
KZ_API OB_VAR_INFO* ob_get_shared_vars_of_class(obThis* session, uint16_t groupId, int32_t wantsShared,
                                                int32_t wantsGlobal, ob_group_class_id type, uint32_t* count);
KZ_API OB_VAR_INFO* ob_named_global_var_info(obThis* session, const char* name);
KZ_API OB_VAR_INFO* ob_named_shared_var_info(obThis* session, uint16_t groupId, const char* name);

// Of an object. Constants and indirect fields have no place in it: they show their initial value, or are left out on request.
KZ_API OB_VAR_INFO* ob_get_obinst_field_info(obThis* session, ob_obinst* instance, uint32_t* count,
                                             int32_t onlyInObject);
KZ_API OB_VAR_INFO* ob_get_obinst_all_field_info(obThis* session, ob_obinst* instance, uint32_t* count,
                                                 int32_t onlyInObject);   // with hidden ones
KZ_API OB_VAR_INFO* ob_named_field_info(obThis* session, ob_obinst* instance, const char* name);

// Of a class, with initial values: the instance variables that its scripts may use, or all fields.
KZ_API OB_VAR_INFO* ob_get_instance_field_info(obThis* session, ob_group_class_id type, uint32_t* count);
KZ_API OB_VAR_INFO* ob_get_class_field_info(obThis* session, ob_group_class_id type, uint32_t* count);

// The names of a class's fields that hold an object of a descendant of `base`. *types is an array of their types, which is the
// caller's as well.
inline constexpr int32_t every_field = 0, fields_with_value = 1, fields_without_value = 2;
KZ_API const char** ob_fetch_fields_of_class(obThis* session, ob_group_class_id type, ob_group_class_id base,
                                             int32_t which, uint16_t** types, uint32_t* count);
KZ_API const char** ob_get_fields_of_class(obThis* session, ob_group_class_id type, ob_group_class_id base,
                                           uint16_t** types, uint32_t* count);

KZ_API RT_WATCHPOINT* ob_get_info_watchpoint(obThis* session, const OB_VAR_INFO* variable);

// ---- arrays

struct OB_ARRAY_BOUNDS {
    int32_t upper;
    int32_t lower;
};
struct OB_ARRAY_INFO {
    ob_narray* array;
    uint32_t dimensions;
    OB_ARRAY_BOUNDS* bounds() { return reinterpret_cast<OB_ARRAY_BOUNDS*>(this + 1); }   // one for each dimension
};

// An unbounded array has one dimension, from 1 to the number of its items. Null when the cell holds no array.
KZ_API OB_ARRAY_INFO* ob_get_array_info(obThis* session, const OB_DATA_NODE* cell);
// The cell of an item, counted from 1 with the first subscript varying fastest. It belongs to the array; null behind the last one.
// An unbounded array would grow: ask `ob_get_array_info` for its bounds first.
KZ_API OB_DATA_NODE* ob_array_item(obThis* session, ob_narray* array, uint32_t item);
// As scripts write them: "[10]", "[0 TO 5, 3]", "[]". The caller's; null for what is no array.
KZ_API char* ob_get_array_bounds_string(obThis* session, uint32_t unused, const OB_DATA_NODE* cell);
KZ_API char* ob_get_array_bounds_string_from_field_info(obThis* session, const OB_VAR_INFO* variable);

// ---- the class of an object, and classes by name

KZ_API ob_group_class_id ob_get_obinst_class_hndl(obThis* session, ob_obinst* instance);
KZ_API uint16_t ob_get_obinst_group_hndl(obThis* session, ob_obinst* instance);
KZ_API const char* ob_get_obinst_class_name(obThis* session, ob_obinst* instance);
// The first system class among the class and its ancestors; `no_class` for none.
KZ_API ob_class_hndl ob_get_obinst_system_class(obThis* session, ob_obinst* instance);
KZ_API ob_class_hndl ob_get_system_class(obThis* session, ob_group_class_id type);

// In the libraries of the session, in their order. *groupId may be null.
KZ_API ob_group_class_id ob_global_reference(obThis* session, const char* name, uint16_t* groupId);
KZ_API ob_group_class_id ob_global_reference_of_class(obThis* session, const char* name, uint16_t* groupId,
                                                      ob_group_class_id ancestor);   // only one of its descendants
// In one library, where `kind` is the system class of what the entry holds: a window, a menu …
KZ_API ob_group_class_id ob_global_reference_in_lib(obThis* session, const char* name, const char* library,
                                                    uint16_t* groupId, ob_class_hndl kind);
// The routine id of a global function, and the class that holds it.
KZ_API uint16_t ob_get_global_func_index(obThis* session, const char* name, ob_group_class_id* type);
KZ_API uint16_t ob_get_func_index_in_lib(obThis* session, const char* library, const char* name,
                                         ob_group_class_id* type);

struct OB_CLASS_LIST_ENTRY {
    const char* name;
    ob_group_class_id type;
};
KZ_API OB_CLASS_LIST_ENTRY* ob_get_classes_within_group(obThis* session, uint16_t groupId, ob_group_class_id ancestor,
                                                        uint32_t* count);
KZ_API OB_CLASS_LIST_ENTRY* ob_get_enums_within_group(obThis* session, uint16_t groupId, uint32_t* count);
// Nested classes that an ancestor no longer declares.
KZ_API ob_group_class_id* ob_get_orphaned_classes(obThis* session, uint16_t groupId, uint32_t* count);

// ---- functions and events. A routine is named by its row in the class's function table: count from 0 until none is there any more

struct OB_EVENT_INFO {
    const char* name;
    const char* systemEvent;   // that it is bound to; "" for none
    ob_group_class_id type;    // which declares it
    ob_routine_id routine;
};
KZ_API OB_EVENT_INFO* ob_get_class_event_info(obThis* session, ob_group_class_id type, uint32_t* count);

struct OB_ARG_INFO {
    const char* name;   // null for a variable argument list, as the next
    const char* typeName;
    uint32_t passMode;   // an OB_PASS_MODE
    uint32_t isArray;
    char* bounds;   // of an array, as scripts write them. The caller's, too; null for others
};
struct ob_proto;
// Every out-pointer may be null. `library` is that of an external function. Whether it is an event is told in two places.
KZ_API OB_ARG_INFO* ob_get_proto_info(obThis* session, ob_group_class_id type, ob_vtable_id row,
                                      uint32_t* argumentCount, const char** name, const char** returnType,
                                      uint32_t* access, const char** library, uint32_t* isEvent, uint32_t* eventId,
                                      uint32_t* isEventToo, uint32_t* isInherited);
KZ_API OB_ARG_INFO* ob_get_protoarg_info(obThis* session, ob_group_class_id type, ob_vtable_id row,
                                         uint32_t* argumentCount, const char** returnType, uint32_t* access);
KZ_API const ob_proto* ob_get_proto_name_info(obThis* session, ob_group_class_id type, ob_vtable_id row,
                                              const char** name, uint32_t* isEvent);
// The exceptions that it declares: class handles in the group *groupId. The count.
KZ_API uint32_t ob_get_proto_throws_info(obThis* session, ob_group_class_id type, ob_vtable_id row,
                                         const ob_class_hndl** exceptions, uint32_t* count, uint16_t* groupId);
KZ_API int32_t ob_get_proto_is_external_event(obThis* session, ob_group_class_id type, ob_vtable_id row);
// 1 when an event's declaration differs from the one that the class was compiled with.
KZ_API int32_t ob_was_event_prototype_changed(obThis* session, ob_group_class_id type, ob_vtable_id row);
KZ_API const char** ob_get_dll_func_names(obThis* session, uint32_t* count);   // that the application declares

// ---- types

struct OB_ENUM_INFO {
    const char* name;
    uint32_t value;
};
KZ_API OB_ENUM_INFO* ob_get_enum_info(obThis* session, ob_group_class_id type, uint32_t* count);
KZ_API int32_t ob_is_an_enum(obThis* session, uint16_t groupId, const OB_DATA_NODE* cell);
KZ_API int32_t ob_is_a_typedef(obThis* session, const OB_DATA_NODE* cell);   // 1 when it holds an object
