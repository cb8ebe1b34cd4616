// Names of entries, and lists of them.
//
// A kind of object has an extension of its own, so most questions are answered from a library's directory alone.

#include "objmgr/groups/object_names.h"

#include <cctype>
#include <cstdio>
#include <cstring>

#include "foundation/text/multibyte.h"
#include "objmgr/classes/name_search.h"
#include "objmgr/groups/entry_io.h"
#include "objmgr/groups/global_symbols.h"
#include "objmgr/groups/group_image.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/library_list.h"
#include "objmgr/library/lmi.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/session/session_parts.h"

namespace {

constexpr int32_t buckets_of_declarations = 229;
constexpr uint32_t extension_length = 4;   // of all extensions, with the point

const char* extensionOf(ob_class_hndl kind) {
    switch (kind) {
    case kind_function: return ".fun";
    case kind_structure: return ".str";
    case kind_user_object: return ".udo";
    case kind_application: return ".apl";
    case kind_presentation: return ".rso";
    case kind_window: return ".win";
    case kind_menu: return ".men";
    case kind_proxy: return ".xxy";
    default: return ".grp";
    }
}

char* join(obThis* session, const char* text, size_t length, const char* end) {
    const size_t endSize = std::strlen(end) + 1;
    auto* out = static_cast<char*>(kzstg_alc(session->heap, static_cast<uint32_t>(length + endSize), nullptr));
    if (!out) return nullptr;
    std::memcpy(out, text, length);
    std::memcpy(out + length, end, endSize);
    return out;
}

size_t lengthOfBase(const char* entry) {
    return std::strcspn(entry, ".");
}

// One block: the addresses, then the texts without extension, the last name first.
char** namesToArray(obThis* session, SH_LIST* list, int32_t* count) {
    *count = list ? static_cast<int32_t>(list->count) : 0;
    if (!*count) return nullptr;
    size_t size = 0;
    for (char* name : itemsOf<char>(list)) size += sizeof(char*) + lengthOfBase(name) + 1;
    auto** names = static_cast<char**>(kzstg_alc(session->heap, static_cast<uint32_t>(size), session->result_pool));
    if (!names) {
        *count = 0;
        return nullptr;
    }
    char** place = names + *count;
    char* text = reinterpret_cast<char*>(place);
    for (char* name : itemsOf<char>(list)) {
        const size_t length = lengthOfBase(name);
        std::memcpy(text, name, length);
        text[length] = 0;
        *--place = text;
        text += length + 1;
    }
    return names;
}

// The entries of a kind in one library, or with null in all listed ones. Null when memory runs out.
SH_LIST* entriesOf(obThis* session, ob_class_hndl kind, const char* library, bool firstAlone = false) {
    SH_LIST* list = shlist_new(session->heap, session->list_pool);
    char* pattern = ob_make_class_entry_pattern(session, kind);
    if (list && pattern) {
        if (library) ob_list_entries_matching(session, library, list, ob_get_group_in_list, pattern);
        for (auto* node : itemsOf<OB_LIBLIST_NODE>(library ? nullptr : session->liblist)) {
            if (node->kind != library_listed) continue;
            ob_list_entries_matching(session, node->name, list, ob_get_group_in_list, pattern);
            if (firstAlone && list->count) break;
        }
    }
    ob_free_memory(session, pattern);
    return list;
}

// What holds classes: no sources, properties or binary data.
bool holdsClasses(const char* entry, bool applications, bool presentations) {
    const char* extension = std::strchr(entry, '.');
    if (!extension) return false;
    switch (extension[1]) {
    case 'a': return applications;
    case 'r': return presentations && text::compareText(extension, ".rso") == 0;
    case 's': return extension[2] == 't';
    case 'f':
    case 'm':
    case 'u':
    case 'w':
    case 'x': return true;
    default: return false;
    }
}

}   // namespace

// ---- names of entries

KZ_API char* ob_get_qualified_name(obThis* session, const char* name, ob_class_hndl kind) {
    return name ? join(session, name, std::strlen(name), extensionOf(kind)) : nullptr;
}

char object_names::extensionLetter(const char* entry) {
    const char* point = entry ? std::strrchr(entry, '.') : nullptr;
    return point ? static_cast<char>(text::lowerByte(static_cast<uint8_t>(point[1]))) : 0;
}

char* object_names::ob_get_source_entry_name(obThis* session, const char* entry) {
    const size_t base = lengthOfBase(entry);
    const char end[] = {'.', 's', 'r', entry[base] ? entry[base + 1] : '\0', 0};
    return join(session, entry, base, end);
}

char* object_names::ob_make_class_entry_pattern(obThis* session, ob_class_hndl kind) {
    char end[extension_length + 2];
    std::memcpy(end, extensionOf(kind), extension_length);
    end[extension_length] = '$';
    end[extension_length + 1] = 0;
    return join(session, ".+\\", 3, end);
}

// ---- lists of entries

namespace {

struct CollectedNames {
    SH_LIST* list = nullptr;
};

}   // namespace

KZ_API void ob_get_group_in_list(const LMI_ENTRY_INFO* entry, void* user) {
    auto* session = static_cast<obThis*>(user);
    char* name = ob_strdup(session, entry->name, session->list_pool);
    if (name && !shlist_insert(partOf<CollectedNames>(session).list, name)) ob_free_memory(session, name);
}

int32_t object_names::ob_list_entries_matching(obThis* session, const char* library, SH_LIST* list,
                                               void (*visit)(const LMI_ENTRY_INFO* entry, void* session),
                                               const char* pattern) {
    if (ob_open_lib_for_read(session, library)) return 0;
    partOf<CollectedNames>(session).list = list;
    LMI_ListEntries(session->current_lib, pattern, visit, session);
    partOf<CollectedNames>(session).list = nullptr;
    ob_close_lib(session);
    return 1;
}

SH_LIST* object_names::ob_list_library_entries(obThis* session, const char* library,
                                               void (*visit)(const LMI_ENTRY_INFO* entry, void* session),
                                               const char* pattern) {
    SH_LIST* list = shlist_new(session->heap, session->list_pool);
    if (list && ob_list_entries_matching(session, library, list, visit, pattern)) return list;
    if (list) shlist_delete(list);
    return nullptr;
}

// The system's own library needs not be opened.
static SH_LIST* listImage(obThis* session, const char* library) {
    const char* entry = entriesOfImage(library);
    SH_LIST* list = entry ? shlist_new(session->heap, session->list_pool) : nullptr;
    for (; list && *entry; entry += std::strlen(entry) + 1)
        if (char* name = ob_strdup(session, entry, session->list_pool)) shlist_insert(list, name);
    return list;
}

SH_LIST* object_names::ob_get_class_entries_in_lib(obThis* session, const char* library, int32_t applications,
                                                   int32_t presentations) {
    SH_LIST* list = listImage(session, library);
    if (!list) list = ob_list_library_entries(session, library, ob_get_group_in_list, ".*");
    SH_LIST* kept = list ? shlist_new(session->heap, session->list_pool) : nullptr;
    for (char* name : itemsOf<char>(list)) {
        if (kept && holdsClasses(name, applications, presentations))
            shlist_insert(kept, name);
        else
            ob_free_memory(session, name);
    }
    if (list) shlist_delete(list);
    return kept;
}

void object_names::ob_free_name_list(obThis*, SH_LIST* list) {
    if (list) shlist_deleteFree(list);
}

// ---- objects of a kind

KZ_API char** ob_get_objnames_of_class(obThis* session, ob_class_hndl kind, int32_t* count) {
    return ob_get_objnames_of_class_in_lib(session, kind, count, nullptr);
}

KZ_API char** ob_get_objnames_of_class_in_lib(obThis* session, ob_class_hndl kind, int32_t* count,
                                              const char* library) {
    SH_LIST* list = entriesOf(session, kind, library);
    char** names = namesToArray(session, list, count);
    ob_free_name_list(session, list);
    return names;
}

KZ_API int32_t ob_has_object_of_class(obThis* session, ob_class_hndl kind) {
    SH_LIST* list = entriesOf(session, kind, nullptr, true);
    const bool found = list && list->count;
    ob_free_name_list(session, list);
    return found;
}

ob_group_class_id object_names::ob_get_entry_class_handle(obThis* session, const char* library, const char* entry) {
    OB_GROUP* group = ob_load_group(session, library, entry, group_unlocked, 0);
    if (!group) return no_class_id;
    char* name = join(session, entry, lengthOfBase(entry), "");
    OB_GLBSYM_ENTRY* declaration = name ? ob_glbsym_decl_search(session, group, name, global_class) : nullptr;
    ob_free_memory(session, name);
    return {group->id, declaration ? declaration->target : no_class};
}

KZ_API ob_group_class_id* ob_get_obj_classhndls_of_class(obThis* session, ob_class_hndl kind, int32_t* count) {
    ob_group_class_id* handles = nullptr;
    *count = 0;
    char* pattern = ob_make_class_entry_pattern(session, kind);
    // Loading a group may add a library to the list, at its end.
    for (auto* node : itemsOf<OB_LIBLIST_NODE>(pattern ? session->liblist : nullptr)) {
        if (node->kind != library_listed) continue;
        SH_LIST* list = ob_list_library_entries(session, node->name, ob_get_group_in_list, pattern);
        const uint32_t size = (static_cast<uint32_t>(*count) + (list ? list->count : 0)) * sizeof(ob_group_class_id);
        void* grown = list && list->count ? kzstg_realc(session->heap, handles, size, session->result_pool) : nullptr;
        if (grown) {
            handles = static_cast<ob_group_class_id*>(grown);
            for (void* name = shlist_get_last(list); name; name = shlist_get_prev(list))
                handles[(*count)++] = ob_get_entry_class_handle(session, node->name, static_cast<char*>(name));
        }
        ob_free_name_list(session, list);
    }
    ob_free_memory(session, pattern);
    return handles;
}

// ---- where classes are declared: a table for each library

KZ_API void* ob_get_globdecl_hash_key(void* item, void*) {
    return static_cast<OB_GLOBAL_DECL*>(item)->entry;
}

KZ_API int32_t ob_add_global_decl_hash_entry(obThis* session, const char* library, const char* entry, void* table) {
    const size_t base = lengthOfBase(entry);
    if (!entry[base] || text::compareText(entry + base, ".rso") == 0) return 1;
    auto* item = newRecord<OB_GLOBAL_DECL>(session->heap, session->list_pool);
    if (!item) return 1;
    item->entry = ob_strdup(session, entry, session->list_pool);
    item->library = ob_strdup(session, library, session->list_pool);
    if (item->entry && item->library) {
        item->extension = item->entry + base;
        *item->extension = 0;
        if (shhash_insert(static_cast<SH_HASH*>(table), item)) return 1;
    }
    ob_clear_global_decl_hash_entry(item, session);
    return 1;
}

KZ_API int32_t ob_clear_global_decl_hash_entry(void* item, void* session) {
    auto* declaration = static_cast<OB_GLOBAL_DECL*>(item);
    ob_free_memory(static_cast<obThis*>(session), declaration->entry);
    ob_free_memory(static_cast<obThis*>(session), declaration->library);
    ob_free_memory(static_cast<obThis*>(session), declaration);
    return 1;
}

SH_LIST* object_names::ob_build_global_decl_tables(obThis* session, STG_POOL* pool) {
    SH_LIST* tables = shlist_new(session->heap, pool);
    for (auto* node : itemsOf<OB_LIBLIST_NODE>(tables ? session->liblist : nullptr)) {
        SH_HASH* table = shhash_new(buckets_of_declarations, ob_get_globdecl_hash_key, 0, 0, session->heap, pool);
        if (!table) break;
        ob_for_each_library_entry(session, node, ob_add_global_decl_hash_entry, table);
        shlist_insert(tables, table);
    }
    return tables;
}

void object_names::ob_free_global_decl_tables(obThis* session, SH_LIST* tables) {
    if (!tables) return;
    for (auto* table : itemsOf<SH_HASH>(tables)) {
        shhash_traversal(table, session, ob_clear_global_decl_hash_entry);
        shhash_delete(table);
    }
    shlist_delete(tables);
}

OB_GLOBAL_DECL* object_names::ob_find_global_decl(obThis*, SH_LIST* tables, const char* className) {
    for (auto* table : itemsOf<SH_HASH>(tables))
        if (void* item = shhash_search(table, className)) return static_cast<OB_GLOBAL_DECL*>(item);
    return nullptr;
}

// ---- global variables of a class

OB_VARIABLE_INFO* object_names::ob_collect_global_vars_of_class(obThis* session, OB_GROUP* group, ob_class_hndl type,
                                                                uint32_t* count) {
    *count = 0;
    const auto isWanted = [&](const OB_GLBSYM_ENTRY& symbol) {
        return symbol.scope() == global_declaration && symbol.type == type;
    };
    for (uint32_t i = 0; i < group->globals->count; ++i) *count += isWanted(group->globals->entries[i]);
    auto* variables = newRecords<OB_VARIABLE_INFO>(session, *count, session->work_pool);
    if (!variables) {
        *count = 0;
        return nullptr;
    }
    OB_VARIABLE_INFO* place = variables;
    for (uint32_t i = 0; i < group->globals->count; ++i)
        if (isWanted(group->globals->entries[i]))
            *place++ = {0, group->constants->textAt(group->globals->entries[i].name), {}};
    return variables;
}

KZ_API void ob_sanitize_kz_name(obThis*, char* buffer, uint32_t size, const char* name) {
    constexpr char replaced[] = "\x01#$%-.@", replacements[] = "HNLRD_A";
    uint32_t used = 0;
    for (; name && *name && used + 1 < size; ++name) {
        const auto byte = static_cast<uint8_t>(*name);
        if (const char* found = std::strchr(replaced, *name)) {
            buffer[used++] = replacements[found - replaced];
        } else if (byte == '_' || (byte < 0x80 && std::isalnum(byte))) {
            buffer[used++] = static_cast<char>(std::tolower(byte));
        } else if (used + 3 < size) {
            used += static_cast<uint32_t>(std::snprintf(buffer + used, 4, "X%02X", byte));
        } else {
            buffer[used++] = 'X';
        }
    }
    if (size) buffer[used] = 0;
}
