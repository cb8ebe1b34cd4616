// The session's list of libraries, and what becomes of loaded groups when it changes.
//
// A new list means another loader. Groups of libraries that stay move into it under the ids that they have, since
// handles in the session's objects name them: taken along when nobody else uses the old loader, else read again when
// they are next asked for.

#include "objmgr/groups/library_list.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <exception>
#include <utility>
#include <vector>

#include "foundation/process/trace.h"
#include "foundation/text/multibyte.h"
#include "foundation/text/names.h"
#include "objmgr/classes/name_search.h"
#include "objmgr/groups/group_loader.h"
#include "objmgr/groups/group_table.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/link.h"
#include "objmgr/groups/object_names.h"
#include "objmgr/instances/local_instance.h"
#include "objmgr/library/lmi.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/session/session_state.h"
#include "platform/file_name.h"
#include "platform/module.h"
#include "platform/path.h"
#include "platform/within_memory.h"

namespace {

constexpr int32_t trace_loading = 27;

bool isAmong(const char* name, const char* const* names, int32_t count) {
    return std::any_of(names, names + count, [&](const char* other) { return text::isSameName(name, other); });
}

void* placeOf(uint16_t groupId) {   // in a node's list of groups
    return reinterpret_cast<void*>(static_cast<uintptr_t>(groupId + 1u));
}

uint16_t groupAt(void* place) {
    return static_cast<uint16_t>(reinterpret_cast<uintptr_t>(place) - 1);
}

std::vector<uint16_t> groupsOf(OB_LIBLIST_NODE* node) {
    std::vector<uint16_t> ids;
    for (void* place : itemsOf<void>(node->groups)) ids.push_back(groupAt(place));
    return ids;
}

std::vector<OB_LIBLIST_NODE*> nodesOf(SH_LIST* list) {
    std::vector<OB_LIBLIST_NODE*> nodes;
    for (auto* node : itemsOf<OB_LIBLIST_NODE>(list)) nodes.push_back(node);
    return nodes;
}

// ---- slots by name. A slot that goes, or goes to another library, stays in the table until that is made anew: whoever
// finds an id looks whether it is still what it was

uint32_t hashOf(const char* entry) {
    uint32_t hash = 0;
    for (; *entry; ++entry) hash = hash * 31 + text::lowerByte(static_cast<uint8_t>(*entry));
    return hash * 0x9E3779B1u >> 7;
}

void enter(OB_LIBLIST_NODE* node, const char* entry, uint16_t groupId) {
    uint32_t bucket = hashOf(entry) & (node->buckets - 1);
    while (node->byName[bucket]) bucket = (bucket + 1) & (node->buckets - 1);
    node->byName[bucket] = static_cast<uint16_t>(groupId + 1);
    ++node->filled;
}

// Makes room for one more slot. Without memory there is no table, and names are compared.
void makeTable(obThis* session, OB_LIBLIST_NODE* node) try {
    KzHeap_free(std::exchange(node->byName, nullptr));
    node->filled = 0;
    const std::vector<uint16_t> ids = groupsOf(node);
    node->buckets = std::bit_ceil(static_cast<uint32_t>(4 * ids.size() + 16));
    const uint32_t length = node->buckets * static_cast<uint32_t>(sizeof(uint16_t));
    node->byName = static_cast<uint16_t*>(KzHeap_malloc(length));
    if (!node->byName) return;
    std::memset(node->byName, 0, length);
    for (uint16_t id : ids)
        if (id < session->group_count && session->groups[id].name) enter(node, session->groups[id].name, id);
} catch (const std::exception&) {   // without the table, names are looked up one by one
}

void forgetNames(obThis* session, OB_LIBLIST_NODE* node) {
    KzHeap_free(std::exchange(node->sorted, nullptr));
    ob_free_name_list(session, std::exchange(node->names, nullptr));
}

// Takes a node out of the old list and puts it at the end of the new one.
OB_LIBLIST_NODE* moveNode(SH_LIST* from, SH_LIST* to, const char* name) {
    for (auto* node = static_cast<OB_LIBLIST_NODE*>(shlist_get_first(from)); node;
         node = static_cast<OB_LIBLIST_NODE*>(shlist_get_next(from))) {
        if (!text::isSameName(node->name, name)) continue;
        shlist_remove(from);
        shlist_insert(to, node);
        return node;
    }
    return nullptr;
}

// The groups of the list's libraries get the same ids in the session's new loader.
void moveGroups(obThis* session, GroupLoader* loader, bool ownsGroups) {
    for (OB_LIBLIST_NODE* node : nodesOf(session->liblist)) {
        for (uint16_t id : groupsOf(node)) {
            if (id >= session->group_count || !session->groups[id].name) continue;
            OB_GROUP_SLOT& slot = session->groups[id];
            if (slot.lock == group_permanent) continue;   // every loader has the system classes
            OB_GROUP* group = nullptr;
            int32_t state = group_not_loaded;
            if (OB_GROUP_REF* reference = std::exchange(slot.reference, nullptr)) {
                if (ownsGroups && !reference->replaced) {
                    group = reference->group;
                    state = reference->state;
                    if (group) ob_unlink_group(session, group);   // another library may declare the names now
                    reference->hold(nullptr, group_not_loaded);
                } else {
                    ob_free_shared_symtab(session, &slot);   // its names go with the old group
                }
                ob_release_group_ref(reference, session);
            }
            loader->AddGroup(session, group, node->name, slot.name, slot.lock, state, id);
        }
    }
}

// Also the system classes are the new loader's now.
void moveSystemClasses(obThis* session, GroupLoader* loader) {
    OB_GROUP_SLOT* slot = session->typedef_group && session->typedef_group_id < session->group_count
                              ? session->groups + session->typedef_group_id
                              : nullptr;
    if (!slot || !slot->reference || session->typedef_group_id >= loader->references.size()) return;
    OB_GROUP_REF* reference = loader->references[session->typedef_group_id];
    if (!reference || reference == slot->reference || reference->group != slot->reference->group) return;
    reference->AddRef();
    ob_release_group_ref(std::exchange(slot->reference, reference), session);
    if (!slot->library)
        slot->library = ob_liblist_node_add_group(session, reference->library->name, session->typedef_group_id);
}

}   // namespace

std::string libraries::besideApplication(const std::string& library) {
    if (paths::lastName(library).size() < library.size()) return library;
    return platform::systemPath(platform::programFolder() + library);
}

std::vector<const char*> libraries::pointersTo(const std::vector<std::string>& names) {
    std::vector<const char*> pointers;
    for (const std::string& name : names) pointers.push_back(name.c_str());
    return pointers;
}

// ---- nodes

OB_LIBLIST_NODE* libraries::ob_new_liblist_node(obThis* session, SH_LIST* list, const char* name, uint32_t kind) {
    auto* node = newRecord<OB_LIBLIST_NODE>(session->heap, session->list_pool);
    if (!node) return nullptr;
    node->kind = kind;
    node->name = ob_strdup(session, name, session->list_pool);
    node->groups = shlist_new(session->heap, session->list_pool);
    if (node->name && node->groups && shlist_insert(list, node)) return node;
    if (node->groups) shlist_delete(node->groups);
    ob_free_memory(session, node->name);
    ob_free_memory(session, node);
    return nullptr;
}

OB_LIBLIST_NODE* libraries::ob_find_liblist_node(obThis*, const char* name, SH_LIST* list) {
    for (auto* node : itemsOf<OB_LIBLIST_NODE>(list))
        if (text::isSameName(node->name, name)) return node;
    return nullptr;
}

OB_LIBLIST_NODE* libraries::ob_liblist_node_add_group(obThis* session, const char* name, uint16_t groupId) {
    OB_LIBLIST_NODE* node = ob_find_liblist_node(session, name, session->liblist);
    if (!node) node = ob_new_liblist_node(session, session->liblist, name, library_added);
    if (!node || !shlist_insert(node->groups, placeOf(groupId))) return nullptr;
    if (!node->byName || node->filled >= node->buckets / 2)
        makeTable(session, node);
    else if (groupId < session->group_count && session->groups[groupId].name)
        enter(node, session->groups[groupId].name, groupId);
    return node;
}

uint16_t libraries::ob_find_group_of_liblist_node(obThis* session, const OB_LIBLIST_NODE* node, const char* entry) {
    const auto isIt = [&](uint16_t id) {
        const OB_GROUP_SLOT* slot = id < session->group_count ? session->groups + id : nullptr;
        return slot && slot->library == node && slot->name && text::isSameName(slot->name, entry);
    };
    if (!node->byName) {
        for (void* place : itemsOf<void>(node->groups))
            if (isIt(groupAt(place))) return groupAt(place);
        return no_group;
    }
    for (uint32_t bucket = hashOf(entry) & (node->buckets - 1); node->byName[bucket];
         bucket = (bucket + 1) & (node->buckets - 1))
        if (const auto id = static_cast<uint16_t>(node->byName[bucket] - 1); isIt(id)) return id;
    return no_group;
}

void libraries::ob_liblist_node_remove_group(obThis*, OB_LIBLIST_NODE* node, uint16_t groupId) {
    for (void* place = shlist_get_first(node->groups); place; place = shlist_get_next(node->groups))
        if (place == placeOf(groupId)) {
            shlist_remove(node->groups);
            return;
        }
}

void libraries::ob_free_liblist_node(obThis* session, OB_LIBLIST_NODE* node, OB_GROUP_SLOT* table) {
    withinMemory(0, [&] {
        for (uint16_t id : groupsOf(node)) {
            if (id >= session->group_count) continue;
            if (table[id].lock == group_permanent)
                table[id].library = nullptr;
            else
                ob_clear_group_slot(session, session->groups, id);
        }
        return 0;
    });
    forgetNames(session, node);
    KzHeap_free(node->byName);
    shlist_delete(node->groups);
    ob_free_memory(session, node->name);
    ob_free_memory(session, node);
}

void libraries::ob_free_liblist(obThis* session, SH_LIST* list, OB_GROUP_SLOT* table) {
    // Destructors may use other groups, so all objects end before the first group goes.
    for (uint32_t id = 0; id < session->group_count; ++id) {
        const OB_GROUP_SLOT& slot = session->groups[id];
        if (slot.liveInstances && slot.lock != group_permanent && slot.reference && slot.reference->group)
            ob_free_group_instances(session, slot.reference->group);
    }
    for (auto* node : itemsOf<OB_LIBLIST_NODE>(list)) ob_free_liblist_node(session, node, table);
    shlist_delete(list);
}

void libraries::ob_clear_liblist_name_lists(obThis* session) {
    for (auto* node : itemsOf<OB_LIBLIST_NODE>(session->liblist)) forgetNames(session, node);
}

// ---- the list

KZ_API char** ob_get_liblist(obThis* session, int32_t* count) {
    *count = 0;
    size_t size = 0;
    for (auto* node : itemsOf<OB_LIBLIST_NODE>(session->liblist)) {
        if (node->kind != library_listed) continue;
        size += sizeof(char*) + std::strlen(node->name) + 1;
        ++*count;
    }
    auto** names = static_cast<char**>(kzstg_alc(session->heap, static_cast<uint32_t>(size), session->result_pool));
    if (!names) {
        *count = 0;
        return nullptr;
    }
    char** place = names;
    char* text = reinterpret_cast<char*>(names + *count);
    for (auto* node : itemsOf<OB_LIBLIST_NODE>(session->liblist)) {
        if (node->kind != library_listed) continue;
        *place++ = text;
        text = std::strcpy(text, node->name) + std::strlen(node->name) + 1;
    }
    return names;
}

KZ_API int32_t ob_set_liblist(obThis* session, const char* const* names, int32_t count) try {
    if (session->shares_groups) return 1;
    SessionLocked locked(session);
    GroupLoaderRegistry* registry = loaderRegistry();
    SH_LIST* list = shlist_new(session->heap, session->list_pool);
    if (!registry || !list) return 1;

    SH_LIST* old = std::exchange(session->liblist, list);
    const char* first = session->module_name ? session->module_name : system_library;
    const bool keepsFirst = old && moveNode(old, list, first);
    if (!keepsFirst) ob_new_liblist_node(session, list, first, library_first);
    std::vector<const char*> work(names, names + count);
    bool keeps = false;
    for (const char* name : work) {
        OB_LIBLIST_NODE* node = old ? moveNode(old, list, name) : nullptr;
        if (node)
            node->kind = library_listed, keeps = true;
        else
            ob_new_liblist_node(session, list, name, library_listed);
    }
    for (OB_LIBLIST_NODE* node : nodesOf(old)) {
        const auto ids = groupsOf(node);
        const bool isNeeded = node->kind == library_added &&
                              std::ranges::any_of(ids, [&](uint16_t id) { return ob_is_group_locked(session, id); });
        if (!isNeeded) {
            ob_free_liblist_node(session, node, session->groups);
            continue;
        }
        shlist_insert(list, node);
        work.push_back(node->name);
        keeps = true;
    }
    if (old) shlist_delete(old);

    GroupLoader* loader = nullptr;
    registry->GetLoader(session, work.data(), static_cast<int32_t>(work.size()), keeps, &loader);
    GroupLoader* oldLoader = session->loader;
    if (loader) {
        LoadLocked locked;
        session->loader = loader;
        moveSystemClasses(session, loader);
        if (keeps) {
            moveGroups(session, loader, oldLoader && registry->IsSoleUser(oldLoader) == S_OK);
        } else if (keepsFirst) {
            auto* node = static_cast<OB_LIBLIST_NODE*>(shlist_get_first(list));
            for (uint16_t id : groupsOf(node))   // another entry may have that id now
                if (id < session->group_count && session->groups[id].lock != group_permanent)
                    ob_clear_group_slot(session, session->groups, id);
        }
        TRACE(trace_loading, "SetLibList:Loader-New 0x%08x Old 0x%08x ObThis 0x%08x\n", loader, oldLoader, session);
        if (oldLoader) oldLoader->Release();
    }
    lendGroups(session);
    LMI_RefreshRuntimeLibList(session);
    return 1;
} catch (const std::exception&) {
    return liblist_refused;
}

KZ_API int32_t ob_validate_liblist(obThis* session, const char* const* names, int32_t count) try {
    freeSpares(session);
    for (auto* node : itemsOf<OB_LIBLIST_NODE>(session->liblist)) {
        if (node->kind == library_first || isAmong(node->name, names, count)) continue;
        for (uint16_t id : groupsOf(node))
            if (id < session->group_count && session->groups[id].liveInstances) return liblist_refused;
    }
    return 1;
} catch (const std::exception&) {
    return liblist_refused;
}

KZ_API int32_t ob_add_liblist(obThis* session, const char* const* names, int32_t count) {
    if (!session->loader || !session->liblist || !names || count <= 0) return liblist_refused;
    session = ownerOfGroups(session);
    SessionLocked locked(session);
    for (int32_t i = 0; i < count; ++i) {
        OB_LIBLIST_NODE* node = ob_find_liblist_node(session, names[i], session->liblist);
        if (!node && !ob_new_liblist_node(session, session->liblist, names[i], library_listed)) return liblist_refused;
        LoadLocked loading;
        OB_LOADER_LIBRARY* library = nullptr;
        if (session->loader->GetLibrary(names[i], &library, 1) < 0) return liblist_refused;
    }
    LMI_RefreshRuntimeLibList(session);
    return 1;
}

KZ_API void ob_set_default_appl(obThis* session, const char* library, const char* application) {
    ob_free_memory(session, std::exchange(session->appl_lib, ob_strdup(session, library, session->list_pool)));
    ob_free_memory(session, std::exchange(session->appl_name, nullptr));
    if (!application) return;
    const size_t length = std::strlen(application);
    session->appl_name =
        static_cast<char*>(kzstg_alc(session->heap, static_cast<uint32_t>(length + sizeof ".apl"), session->list_pool));
    if (!session->appl_name) return;
    std::memcpy(session->appl_name, application, length);
    std::memcpy(session->appl_name + length, ".apl", sizeof ".apl");
}
