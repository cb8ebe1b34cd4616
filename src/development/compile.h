// Compiling library entries, and writing interface classes.
//
// An entry's source is split into blocks and given to the compiler library, which fills a new group; that is saved over
// the old one. All entries of a library are compiled in two passes, because classes refer to each other: first the
// types of all, then the scripts. Failures go to the compiler's list of messages, and no group is left behind.
//
// It is the stored source that is compiled: a tool saves first (`ob_group_save`), or what it has changed in memory is gone.
//
// A class that is used from another process gets an interface class: its public functions and events as declarations,
// in a source of its own, which is compiled too.
//
// What every function for tools owes its caller: it works on the session's thread, and its result and the session's lists tell what failed.
// It loads and drops groups, so keep names over a call, and look again.

#pragma once

#include "objmgr/session/session.h"

// 1 when compiled and saved. The flag says whether the source is saved too.
KZ_API int32_t ob_compile_lib_entry(obThis* session, const char* library, const char* entry, int32_t withSource);
KZ_API int32_t ob_compile_lib_typedefs(obThis* session, const char* library, const char* entry);
KZ_API int32_t ob_compile_lib_scripts(obThis* session, const char* library, const char* entry);
// Types twice, then all.
KZ_API int32_t ob_compile_lib_entry_3_pass(obThis* session, const char* library, const char* entry);
// Where the files lie that the sources of a library name, such as a document that a window begins with. Without it: beside the library.
KZ_API void ob_set_source_folder(obThis* session, const char* library, const char* folder);
KZ_API const char* ob_get_source_folder(obThis* session, const char* library);   // the session's, until the next call
KZ_API int32_t ob_load_appl_group(obThis* session);   // 1 when the application's group is loaded

// ---- entries of old versions

// 1 when the stored group has the current form or a newer one; `last_status` tells why not.
KZ_API int32_t ob_is_vers2_obj(obThis* session, const char* library, const char* entry, int32_t* present);
// 1 also when nothing is to be done.
KZ_API int32_t ob_convert_to_ver2_source(obThis* session, const char* library, const char* entry);

// ---- interface classes. 0 or E_FAIL

// Names go into a source as they are, so they must be names; a proxy name stands in quotes and is escaped. The proxy
// name may be null for the class's own.
KZ_API int32_t ob_create_interface_class(obThis* session, ob_group_class_id type, const char* interfaceName,
                                         const char* library, const char* comment, const char* proxyName);

// What class definitions of the reflection layer answer. Both give a counted object or a text of their own.
class ClassNameSource : public IUnknown {
public:
    virtual HRESULT GetName(const char** out) = 0;
};
class ClassDefinitionSource : public IUnknown {
public:
    virtual HRESULT GetType(ClassNameSource** out) = 0;
};
// For classes of the thread's session. With `recreate` the library is made anew.
KZ_API int32_t ob_create_interface_in_library(ClassDefinitionSource* const* definitions, int32_t count,
                                              const char* library, const char* comment, int32_t recreate);

// ---- what has to be compiled, in which order; and who descends from whom
//
// Both lists are made from headers and global symbols alone. An entry comes after the entries that it refers to.

struct OB_COMPILE_ITEM {
    char* library;
    char* entry;   // the source's, or the group's
};

// The groups that the last compilation has looked at, itself included. The session's, until the next one.
KZ_API const OB_COMPILE_ITEM* ob_get_used_entries(obThis* session, uint32_t* count);

inline constexpr int32_t compile_old_versions = 1, compile_partially_built = 2;   // what was found among them

// The array is the caller's, until it is freed with the next. `rebuild`: 0 what has changed, 1 everything; any but 0
// also lists the sources of presentation objects.
KZ_API OB_COMPILE_ITEM* ob_build_ordered_compile_list(obThis* session, int32_t rebuild, int32_t* count, int32_t* found);
KZ_API void ob_free_ordered_compile_list(obThis* session, OB_COMPILE_ITEM* items, int32_t count);

struct OB_HIERARCHY_ITEM {
    char* name;
    ob_group_class_id type;
    uint32_t ancestor;   // its index, which is lower; 0xFFFF when it is a system class
};
KZ_API OB_HIERARCHY_ITEM* ob_build_hierarchy_list(obThis* session, int32_t* count, ob_class_hndl kind);
KZ_API void ob_free_hierarchy_list(obThis* session, OB_HIERARCHY_ITEM* items, int32_t count);

// Keys and ends of items in the tables that the two use.
KZ_API void* ob_get_cmplist_hash_key(void* item, void* argument);
KZ_API int32_t ob_clear_cmplist_hash_node(void* item, void* session);
KZ_API void* ob_get_hierlist_hash_key(void* item, void* argument);
KZ_API int32_t ob_clear_hierlist_hash_node(void* item, void* session);
