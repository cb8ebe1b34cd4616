// Which entries must be compiled again, and in which order (compile.h).
//
// An entry must be when its stored form is old, when it was built in part, or when something that it refers to has
// changed since. Its references of the nearest level (its ancestor, say) are looked at before it gets its place in the
// list. So an entry always stands after those that it builds on.
//
// Of each entry its header and global symbols are read once. They are kept as copies, since groups come and go.

#include <algorithm>
#include <cstring>
#include <string>
#include <unordered_map>
#include <vector>

#include "development/compile.h"
#include "foundation/process/trace.h"
#include "foundation/text/multibyte.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/groups/global_symbols.h"
#include "objmgr/groups/group_io.h"
#include "objmgr/groups/group_table.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/library_list.h"
#include "objmgr/groups/object_names.h"
#include "objmgr/session/session_memory.h"
#include "platform/items.h"
#include "sessions/lifetime.h"

namespace {

constexpr int32_t trace_list = 52, trace_steps = 53;
constexpr uint32_t oldest_stamp = 0x00010000;

enum Reason : uint32_t { inherited, reference, old_version, partially_built, current, deferred };
constexpr const char* reason_names[] = {"OB_CMP_INHERITED",       "OB_CMP_REFERENCE",   "OB_CMP_VERSION",
                                        "OB_CMP_PARTIALLY_BUILT", "OB_CMP_DONTCOMPILE", "OB_CMP_DEFERRED"};
static_assert(std::size(reason_names) == platform::rowsFor<Reason>());

struct Node {
    char* entry;
    char* library;
    char* key;
    uint32_t reason;
    int32_t stamp;   // the latest change of the entry and of those that it builds on
};

struct Symbol {
    std::string name;
    OB_GLBSYM_ENTRY entry;
};

struct Stored {
    uint32_t stamp = 0;
    bool isRead = false, isPartial = false;
    int32_t modified = 0, compiled = 0;
    std::vector<Symbol> references;
};

class CompileList {
public:
    CompileList(obThis* session, bool rebuild)
        : session_(session),
          rebuild_(rebuild),
          tables_(ob_build_global_decl_tables(session, session->list_pool)),
          nodes_(shhash_new(229, ob_get_cmplist_hash_key, 0, 0, session->heap, session->list_pool)) {}
    ~CompileList() {
        if (nodes_) shhash_traversal(nodes_, session_, ob_clear_cmplist_hash_node);
        shhash_delete(nodes_);
        ob_free_global_decl_tables(session_, tables_);
    }
    CompileList& operator=(CompileList&&) = delete;

    void addAll(const std::string& library, const char* pattern, bool applications) {
        for (const std::string& entry : list(library, pattern)) {
            const size_t point = entry.find('.');
            const std::string extension = point == std::string::npos ? "" : entry.substr(point + 1);
            constexpr const char* compiled[] = {"fun", "men", "xxy", "str", "udo", "win"};
            if (!applications && std::find(std::begin(compiled), std::end(compiled), extension) == std::end(compiled))
                continue;
            Node* node = find(library, entry);
            if (node && node->reason != deferred) continue;
            process(library, entry, node, nullptr, true, rebuild_);
            ob_clear_unlocked_groups(session_);
        }
    }

    std::vector<std::string> list(const std::string& library, const char* pattern) {
        SH_LIST* names = ob_list_library_entries(session_, library.c_str(), ob_get_group_in_list, pattern);
        std::vector<std::string> entries;
        for (const char* name : itemsOf<char>(names)) entries.emplace_back(name);
        ob_free_name_list(session_, names);
        return entries;
    }

    // In the order in which they were added. Tells what is wrong with the libraries.
    template <class Add>
    int32_t finish(Add add) {
        int32_t found = 0;
        for (const Node* node : order_) {
            const bool isNeeded = node->reason != current && node->reason != deferred;
            TRACE(trace_list, isNeeded ? "Compile: %s in %s type %s\n" : "Don't Compile: %s in %s type %s\n",
                  node->entry, node->library, reason_names[node->reason]);
            if (!isNeeded) continue;
            char* source = ob_get_source_entry_name(session_, node->entry);
            add(node->library, source);
            ob_free_memory(session_, source);
            if (node->reason == partially_built) found |= compile_partially_built;
            if (node->reason == old_version) found |= compile_old_versions;
        }
        return found;
    }

private:
    static std::string keyOf(const std::string& library, const std::string& entry) { return library + " " + entry; }

    Node* find(const std::string& library, const std::string& entry) {
        return static_cast<Node*>(shhash_search_unique(nodes_, keyOf(library, entry).c_str()));
    }

    Node* set(const std::string& library, const std::string& entry, Node* node, Reason reason, int32_t stamp) {
        TRACE(trace_steps, "\tAdding: %s in %s to compile list (%ul)\n", entry.c_str(), library.c_str(), reason);
        if (node) {
            node->reason = reason;
            return node;
        }
        const auto copy = [&](const std::string& text) {
            char* made = ob_strdup(session_, text.c_str(), session_->list_pool);
            return made ? made : throw std::bad_alloc();
        };
        node = newRecord<Node>(session_->heap, session_->list_pool);
        if (!node) throw std::bad_alloc();
        *node = {copy(entry), copy(library), copy(keyOf(library, entry)), reason, stamp};
        if (nodes_->count > 8u * static_cast<uint32_t>(nodes_->bucketCount))
            hash_table::addBuckets(nodes_, nodes_->bucketCount * 8);
        if (!shhash_insert(nodes_, node)) throw std::bad_alloc();
        order_.push_back(node);
        return node;
    }

    const Stored& read(const std::string& library, const std::string& entry) {
        auto [place, isNew] = stored_.try_emplace(keyOf(library, entry));
        Stored& stored = place->second;
        if (!isNew) return stored;
        OB_GROUP_PREAMBLE preamble = {};
        if (ob_read_entry_preamble(session_, library.c_str(), entry.c_str(), &preamble) == status_done)
            stored.stamp = preamble.stamp;
        if (stored.stamp < oldest_stamp) return stored;
        OB_GROUP* group = ob_get_group_glbsym(session_, library.c_str(), entry.c_str());
        if (!group) return stored;
        stored.isRead = true;
        stored.isPartial = group->buildState() == build_partial;
        stored.modified = static_cast<int32_t>(group->modified);
        stored.compiled = static_cast<int32_t>(group->compiled);
        for (uint32_t i = 0; i < group->globals->count; ++i)
            if (const OB_GLBSYM_ENTRY& symbol = group->globals->entries[i]; symbol.scope() == global_reference)
                stored.references.push_back({group->constants->textAt(symbol.name), symbol});
        return stored;
    }

    Node* process(const std::string& library, const std::string& entry, Node* node, int32_t* stampOut,
                  bool checksReferences, bool force) {
        TRACE(trace_steps, "Processing: %s in %s\n", entry.c_str(), library.c_str());
        const Stored& stored = read(library, entry);   // which the map never moves
        if (stored.stamp < oldest_stamp) return set(library, entry, node, old_version, 0);
        if (!stored.isRead) return node;
        int32_t stamp = stored.modified;
        bool isForced = false, isUnknown = false;
        if (!node) {
            // Classes that build on each other are a damaged library's: the second time nothing new is learnt.
            const std::string key = keyOf(library, entry);
            if (std::find(inProgress_.begin(), inProgress_.end(), key) != inProgress_.end()) return nullptr;
            inProgress_.push_back(key);
            checkNearest(stored, force, stamp, isForced, isUnknown);
            inProgress_.pop_back();
        }
        if (isForced)
            node = set(library, entry, node, isUnknown || stored.isPartial ? partially_built : inherited, stamp);
        else if (stored.stamp < group_stamp || stored.isPartial || force)
            node = set(library, entry, node, stored.isPartial ? partially_built : old_version, stamp);
        else if (checksReferences)
            node = checkAll(library, entry, stored, node, stamp);
        else if (!node)
            node = set(library, entry, node, deferred, stamp);
        if (stampOut) *stampOut = stamp;
        return node;
    }

    // The last reference decides.
    void checkNearest(const Stored& stored, bool force, int32_t& stamp, bool& isForced, bool& isUnknown) {
        for (const Symbol& symbol : stored.references) {
            if (symbol.entry.kind() != global_class || symbol.entry.level() != 0) continue;
            if (const OB_GLOBAL_DECL* declaration = ob_find_global_decl(session_, tables_, symbol.name.c_str())) {
                int32_t latest = 0;
                isForced = check(declaration, stored, &latest, force);
                stamp = std::max(stamp, latest);
            } else {
                isForced = isUnknown = !isSystemClass(symbol.name);
            }
        }
    }

    Node* checkAll(const std::string& library, const std::string& entry, const Stored& stored, Node* node,
                   int32_t stamp) {
        for (const Symbol& symbol : stored.references)
            if (forces(symbol, stored)) return set(library, entry, node, reference, stamp);
        if (!node || node->reason == deferred) return set(library, entry, node, current, stamp);
        return node;
    }

    bool forces(const Symbol& symbol, const Stored& stored) {
        const OB_GLBSYM_ENTRY& entry = symbol.entry;
        if (entry.kind() == global_variable) {   // they live in the application
            for (const char* known : {"sqlca", "sqlda", "sqlsa", "error", "message"})
                if (text::compareTextNoCase(symbol.name.c_str(), known) == 0) return false;
            return session_->appl_lib && session_->appl_name &&
                   check(session_->appl_lib, session_->appl_name, stored, nullptr, false);
        }
        if (entry.kind() != global_function && (entry.kind() != global_class || entry.level() > 2)) return false;
        const OB_GLOBAL_DECL* declaration = ob_find_global_decl(session_, tables_, symbol.name.c_str());
        return declaration ? check(declaration, stored, nullptr, false) : !isSystemClass(symbol.name);
    }

    bool isSystemClass(const std::string& name) {
        return ob_type_reference(session_, session_->typedef_group, name.c_str()) != no_class;
    }

    bool check(const OB_GLOBAL_DECL* declaration, const Stored& referring, int32_t* stamp, bool force) {
        const std::string entry = std::string(declaration->entry) + "." + (declaration->extension + 1);
        return check(declaration->library, entry, referring, stamp, force);
    }

    bool check(const std::string& library, const std::string& entry, const Stored& referring, int32_t* stampOut,
               bool force) {
        Node* node = find(library, entry);
        int32_t stamp = 0;
        if (node && node->reason != deferred)
            stamp = node->stamp;
        else
            node = process(library, entry, node, &stamp, false, force);
        if (stampOut) *stampOut = stamp;
        const bool isCompiled =
            node && (node->reason == inherited || node->reason == old_version || node->reason == partially_built);
        return isCompiled || stamp > referring.compiled;
    }

    obThis* session_;
    bool rebuild_;
    SH_LIST* tables_;
    SH_HASH* nodes_;
    std::vector<Node*> order_;
    std::vector<std::string> inProgress_;
    std::unordered_map<std::string, Stored> stored_;
};

std::vector<std::string> listedLibraries(obThis* session) {
    std::vector<std::string> names;
    for (auto* node : itemsOf<OB_LIBLIST_NODE>(session->liblist))
        if (node->kind == library_listed) names.emplace_back(node->name);
    return names;
}

}   // namespace

KZ_API OB_COMPILE_ITEM* ob_build_ordered_compile_list(obThis* session, int32_t rebuild, int32_t* count,
                                                      int32_t* found) {
    TraceBlock trace(session->trace_ctx, trace_list, "ob_build_ordered_compile_list");
    *count = *found = 0;
    const SessionMode listing(session, mode_listing);
    SH_GRWBLK* items = sh_new_grwblk(session->heap, 100, sizeof(OB_COMPILE_ITEM), session->result_pool);
    if (!items) return nullptr;
    const auto add = [&](const std::string& library, const char* entry) {
        const OB_COMPILE_ITEM item = {ob_strdup(session, library.c_str(), session->result_pool),
                                      ob_strdup(session, entry, session->result_pool)};
        sh_add_to_grwblk(session->heap, items, &item, session->result_pool);
    };
    const int32_t isDone = withinMemory(0, [&] {
        CompileList list(session, rebuild == 1);
        const std::vector<std::string> libraries = listedLibraries(session);
        for (const std::string& library : libraries) list.addAll(library, ".+\\.apl", true);
        for (const std::string& library : libraries) {
            list.addAll(library, ".*", false);
            if (rebuild)
                for (const std::string& entry : list.list(library, ".+\\.srr$")) add(library, entry.c_str());
        }
        *found = list.finish(add);
        return 1;
    });
    if (*found & compile_partially_built) TRACE(trace_list, "Compile Inconsistencies.\n");
    if (*found & compile_old_versions) TRACE(trace_list, "Version Inconsistencies.\n");
    if (!*found) TRACE(trace_list, "No Inconsistencies.\n");
    uint32_t length = 0;
    auto* array = static_cast<OB_COMPILE_ITEM*>(sh_grwblk_close(session->heap, items, &length));
    if (!isDone) {
        ob_free_ordered_compile_list(session, array, static_cast<int32_t>(length));
        return nullptr;
    }
    *count = static_cast<int32_t>(length);
    return array;
}

KZ_API void ob_free_ordered_compile_list(obThis* session, OB_COMPILE_ITEM* items, int32_t count) {
    TraceBlock trace(session->trace_ctx, trace_list, "ob_free_ordered_compile_list");
    for (int32_t i = 0; items && i < count; ++i) {
        ob_free_memory(session, items[i].library);
        ob_free_memory(session, items[i].entry);
    }
    ob_free_memory(session, items);
}

KZ_API void* ob_get_cmplist_hash_key(void* item, void*) {
    return static_cast<Node*>(item)->key;
}

KZ_API int32_t ob_clear_cmplist_hash_node(void* item, void* session) {
    auto* node = static_cast<Node*>(item);
    for (void* block : {static_cast<void*>(node->entry), static_cast<void*>(node->library),
                        static_cast<void*>(node->key), static_cast<void*>(node)})
        ob_free_memory(static_cast<obThis*>(session), block);
    return 1;
}
