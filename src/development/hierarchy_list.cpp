// The classes of one kind with their ancestors (compile.h).

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "development/compile.h"
#include "foundation/process/trace.h"
#include "objmgr/classes/name_search.h"
#include "objmgr/groups/group_table.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/library_list.h"
#include "objmgr/groups/object_names.h"
#include "objmgr/session/session_memory.h"
#include "sessions/lifetime.h"

namespace {

// Lists the classes of one kind from the libraries in the session's list, together with their
// ancestors, which may be of other kinds or from other libraries. For each matching entry
// findOrAdd loads the group, reads the ancestor's name from its globals and calls itself through
// findAncestor before it adds the entry, so an ancestor's index is lower than its descendant's. A
// hash table from library and entry to index keeps entries from being listed twice. The finished
// array goes to the caller, who returns it to ob_free_hierarchy_list.
constexpr int32_t trace_list = 52;
constexpr uint32_t no_ancestor = 0xFFFF;

// A node of the hash table. The node and its key are separate allocations, both freed by
// ob_clear_hierlist_hash_node.
struct Known {
    char* key;   // library, a blank, entry
    uint32_t index;
};

// Other kinds are taken to be the letter itself: a kind of 102 selects 'f'.
char letterOf(ob_class_hndl kind) {
    switch (kind) {
    case kind_user_object: return 'u';
    case kind_application: return 'a';
    case kind_window: return 'w';
    case kind_menu: return 'm';
    default: return static_cast<char>(kind);
    }
}

// Call findOrAdd as often as needed, then close once. The destructor frees the hash table and its
// nodes, not the array that close has handed out.
class HierarchyList {
public:
    explicit HierarchyList(obThis* session)
        : session_(session),
          known_(shhash_new(17, ob_get_hierlist_hash_key, 0, 0, session->heap, session->list_pool)),
          items_(sh_new_grwblk(session->heap, 20, sizeof(OB_HIERARCHY_ITEM), session->result_pool)) {
        if (!known_ || !items_) throw std::bad_alloc();
    }
    ~HierarchyList() {
        if (known_) shhash_traversal(known_, session_, ob_clear_hierlist_hash_node);
        shhash_delete(known_);
    }
    // Deleting this also rules out copies, which would free the same hash table twice.
    HierarchyList& operator=(HierarchyList&&) = delete;

    // Its index. The ancestors come first.
    uint32_t findOrAdd(const std::string& library, const std::string& entry) {
        const std::string key = library + " " + entry;
        if (auto* found = static_cast<Known*>(shhash_search_unique(known_, key.c_str()))) return found->index;
        // Ends a circle of ancestors. If a descends from b and b from a, the second visit to a
        // returns here; b is then added as 0 without an ancestor, and a as 1 with ancestor 0.
        if (std::find(inProgress_.begin(), inProgress_.end(), key) != inProgress_.end()) return no_ancestor;
        const OB_GROUP* group = ob_get_group_glbsym(session_, library.c_str(), entry.c_str());
        if (!group) return no_ancestor;

        OB_HIERARCHY_ITEM item = {
            nullptr, {ob_find_group_slot(session_, library.c_str(), entry.c_str()), 0}, no_ancestor};
        std::string ancestor;   // searching it may load groups
        // The declaration gives the handle of the class, and the reference marked as ancestor
        // gives the name to search for.
        for (uint32_t i = 0; i < group->globals->count; ++i) {
            const OB_GLBSYM_ENTRY& symbol = group->globals->entries[i];
            if (symbol.kind() != global_class) continue;
            if (symbol.scope() == global_declaration)
                item.type.handle = symbol.target;
            else if (symbol.scope() == global_reference && symbol.level() == 0 && symbol.isAncestorReference())
                ancestor = group->constants->textAt(symbol.name);
        }
        inProgress_.push_back(key);
        if (!ancestor.empty()) item.ancestor = findAncestor(ancestor);
        inProgress_.pop_back();
        // The name is the entry up to its first dot, or all of it without one. A failed copy is
        // noticed in add.
        item.name = ob_strdup(session_, entry.substr(0, entry.find('.')).c_str(), session_->result_pool);
        return add(item, key);
    }

    OB_HIERARCHY_ITEM* close(int32_t* count) {
        uint32_t length = 0;
        void* array = sh_grwblk_close(session_->heap, items_, &length);
        *count = static_cast<int32_t>(length);
        return static_cast<OB_HIERARCHY_ITEM*>(array);
    }

private:
    uint32_t findAncestor(const std::string& name) {
        uint16_t group = no_group;
        if (ob_search_class_in_liblist(session_, name.c_str(), &group) == no_class || group >= session_->group_count)
            return no_ancestor;
        const OB_GROUP_SLOT& slot = session_->groups[group];
        // Such a slot can't be named by library and entry, so the chain of ancestors ends here.
        if (slot.lock == group_permanent || !slot.library || !slot.name) return no_ancestor;
        return findOrAdd(std::string(slot.library->name), std::string(slot.name));
    }

    uint32_t add(const OB_HIERARCHY_ITEM& item, const std::string& key) {
        auto* known = newRecord<Known>(session_->heap, session_->list_pool);
        if (known) known->key = ob_strdup(session_, key.c_str(), session_->list_pool);
        const uint32_t index = sh_add_to_grwblk(session_->heap, items_, &item, session_->result_pool);
        if (!known || !known->key || !item.name || index == no_index) throw std::bad_alloc();
        known->index = index;
        // Keeps the chains short: with 17 buckets, more are added once the table holds over 136
        // nodes.
        if (known_->count > 8u * static_cast<uint32_t>(known_->bucketCount))
            hash_table::addBuckets(known_, known_->bucketCount * 8);
        // Key and index must be set by now, because the table reads the key through
        // ob_get_hierlist_hash_key.
        if (!shhash_insert(known_, known)) throw std::bad_alloc();
        return index;
    }

    obThis* session_;
    SH_HASH* known_;
    SH_GRWBLK* items_;
    std::vector<std::string> inProgress_;
};

}   // namespace

KZ_API OB_HIERARCHY_ITEM* ob_build_hierarchy_list(obThis* session, int32_t* count, ob_class_hndl kind) {
    TraceBlock trace(session->trace_ctx, trace_list, "ob_build_hierarchy_list");
    *count = 0;
    const SessionMode listing(session, mode_listing);
    return withinMemory<OB_HIERARCHY_ITEM*>(nullptr, [&] {
        HierarchyList list(session);
        std::vector<std::string> libraries;   // searches add some
        for (auto* node : itemsOf<OB_LIBLIST_NODE>(session->liblist)) libraries.emplace_back(node->name);
        for (const std::string& library : libraries) {
            SH_LIST* names = ob_list_library_entries(session, library.c_str(), ob_get_group_in_list, ".*");
            // The names are copied, so this list can be freed before any group is loaded.
            std::vector<std::string> entries;
            for (const char* name : itemsOf<char>(names))
                if (const char letter = extensionLetter(name); letter && letter == letterOf(kind))
                    entries.emplace_back(name);
            ob_free_name_list(session, names);
            for (const std::string& entry : entries) {
                list.findOrAdd(library, entry);
                // Done after each entry, when findOrAdd and its recursion no longer use a group,
                // so that loaded groups don't pile up.
                ob_clear_unlocked_groups(session);
            }
        }
        return list.close(count);
    });
}

KZ_API void ob_free_hierarchy_list(obThis* session, OB_HIERARCHY_ITEM* items, int32_t count) {
    TraceBlock trace(session->trace_ctx, trace_list, "ob_free_hierarchy_list");
    // Each name is an allocation of its own and has to go before the array that points to it.
    for (int32_t i = 0; items && i < count; ++i) ob_free_memory(session, items[i].name);
    ob_free_memory(session, items);
}

KZ_API void* ob_get_hierlist_hash_key(void* item, void*) {
    return static_cast<Known*>(item)->key;
}

KZ_API int32_t ob_clear_hierlist_hash_node(void* item, void* session) {
    // The key goes first, as its pointer is read from the node.
    ob_free_memory(static_cast<obThis*>(session), static_cast<Known*>(item)->key);
    ob_free_memory(static_cast<obThis*>(session), item);
    return 1;
}
