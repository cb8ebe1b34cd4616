// Finding declarations along the session's library list (name_search.h).
//
// What a library declares is told by the names of its entries: the window "main" lies in "main.win", and what that
// group declares for others is in its global symbols. So a search loads at most one group of a library, besides the
// application's, which holds the global variables. Names of entries are cached with the library, also sorted, or else
// looked up in its directory, so that a large library costs a search no more than a small one.

#include <algorithm>
#include <cstring>
#include <string_view>
#include <utility>

#include "foundation/text/multibyte.h"
#include "objmgr/classes/class_place.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/name_search.h"
#include "objmgr/classes/work_text.h"
#include "objmgr/groups/entry_io.h"
#include "objmgr/groups/global_symbols.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/library_list.h"
#include "objmgr/groups/object_names.h"
#include "objmgr/library/lmi.h"
#include "objmgr/session/session_memory.h"

using namespace classes;

namespace {

struct Declaration {
    uint16_t group = no_group;
    ob_class_hndl type = no_class;
    uint16_t target = no_symbol;
    bool found = false;
    bool failed = false;   // a group that should have it can't be loaded
};

bool isListed(const OB_LIBLIST_NODE& library) {
    return library.kind != library_added;
}

// Whether the entry may hold a class of its name. Applications are found by their own way, and data presentations
// declare nothing.
bool declaresByName(const char* entry) {
    const char letter = extensionLetter(entry);
    return letter && !std::strchr("adr", letter);
}

bool keepsNames(const obThis* session, const OB_LIBLIST_NODE& library) {
    switch (session->mode) {
    case mode_building:
    case mode_compiling:
    case mode_debugging:
    case mode_report:
    case mode_quiet: return true;
    default: return session->running || library.kind == library_first;
    }
}

std::string_view baseName(const char* entry) {
    const char* extension = std::strrchr(entry, '.');
    return extension ? std::string_view(entry, static_cast<size_t>(extension - entry)) : entry;
}

// The names of a library's entries that hold classes, which are in lower case: those that are cached, or else read anew.
class EntryNames {
public:
    EntryNames(obThis* session, OB_LIBLIST_NODE& library) : session_(session), names_(library.names) {
        if (!names_) {
            names_ = ob_get_class_entries_in_lib(session, library.name, 1, 1);
            isCached_ = names_ && keepsNames(session, library);
            if (!isCached_) return;
            library.names = names_;
            library.sorted = sort();
        }
        sorted_ = library.sorted;
    }
    ~EntryNames() {
        if (!isCached_) ob_free_name_list(session_, names_);
    }
    EntryNames& operator=(EntryNames&&) = delete;

    SH_LIST* inOrder() const { return names_; }   // of storage

    // Both take names in lower case, and give null for none.
    const char* find(const char* name) const {
        return findFirst(baseName(name), [&](const char* entry) { return std::strcmp(entry, name) == 0; });
    }
    // The first entry in that order which has the name, without its extension, and fits.
    template <class Fits>
    const char* findFirst(std::string_view name, Fits fits) const {
        if (sorted_) {
            char** end = sorted_ + names_->count;
            char** entry = std::lower_bound(
                sorted_, end, name, [](const char* one, std::string_view wanted) { return baseName(one) < wanted; });
            for (; entry != end && baseName(*entry) == name; ++entry)
                if (fits(*entry)) return *entry;
            return nullptr;
        }
        for (const char* entry : itemsOf<const char>(names_))
            if (baseName(entry) == name && fits(entry)) return entry;
        return nullptr;
    }

private:
    char** sort() const {
        const uint32_t size = names_->count * static_cast<uint32_t>(sizeof(char*));
        auto** sorted = static_cast<char**>(KzHeap_malloc(size));   // a child shares the list with its parent
        if (!sorted) return nullptr;
        char** end = sorted;
        for (char* entry : itemsOf<char>(names_)) *end++ = entry;
        std::stable_sort(sorted, end, [](const char* a, const char* b) { return baseName(a) < baseName(b); });
        return sorted;
    }

    obThis* session_;
    SH_LIST* names_;
    char** sorted_ = nullptr;
    bool isCached_ = true;
};

class LibrarySearch {
public:
    LibrarySearch(obThis* session, const char* name, OB_GLBSYM_KIND kind)
        : session_(session), name_(name), kind_(kind) {
        if (kind == global_function) entry_ = ob_get_qualified_name(session, name, kind_function);
    }
    ~LibrarySearch() { kzstg_fee(session_->heap, entry_); }
    LibrarySearch& operator=(LibrarySearch&&) = delete;

    Declaration along(SH_LIST* libraries) {
        int32_t failure = 0;   // of the first group that should have had it
        for (OB_LIBLIST_NODE* library : itemsOf<OB_LIBLIST_NODE>(libraries)) {
            found_.failed = false;
            if (isListed(*library) && searchLibrary(library)) return found_;
            if (found_.failed && !failure) failure = session_->last_status;
            if (found_.failed && kind_ == global_class) break;
        }
        session_->last_status = failure;
        return found_;
    }

    bool searchLibrary(OB_LIBLIST_NODE* library) {
        if (session_->appl_lib && session_->appl_name &&
            text::compareTextNoCase(library->name, session_->appl_lib) == 0 &&
            searchEntry(library->name, session_->appl_name))
            return true;
        // One that is at fault isn't compiled yet. What others declare is known all the same.
        if (session_->mode == mode_compiling && session_->last_status == status_missing) found_.failed = false;
        if (kind_ == global_class && library->kind == library_first && searchLoaded(library)) return true;
        searchEntries(library);
        if (!found_.found && kind_ == global_class && session_->mode == mode_deployed) searchLoaded(library);
        return found_.found;
    }

    // Only the entry of that name.
    bool searchNamedEntry(OB_LIBLIST_NODE* library, const char* entry) {
        entry_ = copyOf(entry);
        searchEntries(library);
        return found_.found;
    }

    const Declaration& result() const { return found_; }

private:
    char* copyOf(const char* text) { return WorkText(session_, text).detach(); }

    // In the first entry that matches, whatever its group declares.
    void searchEntries(OB_LIBLIST_NODE* library) {
        const LowerName wanted(session_, entry_ ? entry_ : name_);
        if (!library->names && !keepsNames(session_, *library) && searchDirectory(library, wanted)) return;
        const EntryNames names(session_, *library);
        const char* entry = entry_ ? names.find(wanted) : names.findFirst(std::string_view(wanted), declaresByName);
        if (entry) searchEntry(library->name, entry);
    }

    // The same without a list of all entries. False when several have the name: then their order decides.
    bool searchDirectory(OB_LIBLIST_NODE* library, const char* wanted) {
        if (ob_open_lib_for_read(session_, library->name)) return true;
        char* found = nullptr;
        int count = 0;
        for (ob_class_hndl kind :
             {kind_function, kind_structure, kind_user_object, kind_window, kind_menu, kind_proxy}) {
            char* entry = entry_ ? copyOf(wanted) : ob_get_qualified_name(session_, wanted, kind);
            const bool exists = entry && LMI_EntryExists(session_->current_lib, entry) == 0;
            if (exists && ++count == 1) std::swap(entry, found);
            kzstg_fee(session_->heap, entry);
            if (entry_) break;
        }
        ob_close_lib(session_);
        if (count == 1) searchEntry(library->name, found);
        kzstg_fee(session_->heap, found);
        return count < 2;
    }

    bool searchEntry(const char* library, const char* entry) {
        OB_GROUP* group = session_->mode == mode_listing ? ob_get_group_glbsym(session_, library, entry)
                                                         : ob_load_group(session_, library, entry, group_unlocked, 0);
        found_.failed = !group;
        return group && searchGroup(group);
    }

    // The groups of the library that the session has.
    bool searchLoaded(OB_LIBLIST_NODE* library) {
        for (SH_NODE* node = library->groups ? library->groups->first : nullptr; node;
             node = node == library->groups->last ? nullptr : node->next) {
            const auto id = static_cast<uint16_t>(reinterpret_cast<uintptr_t>(node->item) - 1);
            const char* entry = id < session_->group_count ? session_->groups[id].name : nullptr;
            if (library->kind == library_first && extensionLetter(entry) != 'g') continue;
            OB_GROUP* group = entry ? groupOf(session_, id) : nullptr;
            if (group && searchGroup(group)) return true;
        }
        return false;
    }

    bool searchGroup(OB_GROUP* group) {
        const OB_GLBSYM_ENTRY* symbol = ob_glbsym_decl_search(session_, group, name_, kind_);
        if (symbol) found_ = {group->id, symbol->type, symbol->target, true, false};
        return symbol;
    }

    obThis* session_;
    const char* name_;
    OB_GLBSYM_KIND kind_;
    char* entry_ = nullptr;   // the whole name of the entry that is wanted; null: any with the base name
    Declaration found_;
};

uint16_t answer(const Declaration& found, uint16_t* groupId, ob_class_hndl* type) {
    *groupId = found.group;
    *type = found.type;
    return found.target;
}

ob_class_hndl systemClass(obThis* session, const char* name) {
    return ob_type_reference(session, systemGroup(session), LowerName(session, name));
}

}   // namespace

// ---- along the library list

uint16_t ob_global_decl_search(obThis* session, const char* name, uint16_t* groupId, ob_class_hndl* type) {
    session->last_status = 0;
    return answer(LibrarySearch(session, name, global_variable).along(session->liblist), groupId, type);
}

uint16_t ob_global_func_decl_search(obThis* session, const char* name, uint16_t* groupId, ob_class_hndl* type) {
    session->last_status = 0;
    return answer(LibrarySearch(session, name, global_function).along(session->liblist), groupId, type);
}

ob_class_hndl ob_search_class_in_liblist(obThis* session, const char* name, uint16_t* groupId) {
    // The library of the system classes is the first one, and its group is always loaded.
    ob_class_hndl type = systemClass(session, name);
    if (type != no_class) {
        *groupId = systemGroup(session)->id;
        return type;
    }
    const Declaration found = LibrarySearch(session, name, global_class).along(session->liblist);
    *groupId = found.group;
    return found.found ? found.target : no_class;
}

uint16_t ob_find_global_func_in_lib(obThis* session, const char* name, const char* library, uint16_t* groupId,
                                    ob_class_hndl* type, int32_t* status) {
    OB_LIBLIST_NODE* node = ob_find_liblist_node(session, library, session->liblist);
    if (!node) node = ob_new_liblist_node(session, session->liblist, library, library_added);
    *status = node != nullptr;
    LibrarySearch search(session, name, global_function);
    if (node) search.searchLibrary(node);
    return answer(search.result(), groupId, type);
}

uint16_t ob_global_search_in_library(obThis* session, OB_LIBLIST_NODE* library, const char* name, uint16_t* groupId,
                                     ob_class_hndl* type, ob_class_hndl systemClass, int32_t kind, int32_t* status) {
    char* entry = ob_get_qualified_name(session, name, systemClass);
    LibrarySearch search(session, name, static_cast<OB_GLBSYM_KIND>(kind));
    if (entry) search.searchNamedEntry(library, entry);
    kzstg_fee(session->heap, entry);
    *status = !search.result().failed;
    return answer(search.result(), groupId, type);
}

int32_t ob_is_a_system_class(obThis* session, const char* name) {
    return systemClass(session, name) != no_class;
}

// ---- entries of libraries

int32_t ob_for_each_library_entry(obThis* session, OB_LIBLIST_NODE* library, OB_VISIT_ENTRY visit, void* argument) {
    const EntryNames names(session, *library);
    int32_t result = 1;
    for (const char* entry : itemsOf<const char>(names.inOrder()))
        if (!(result = visit(session, library->name, entry, argument))) break;
    return result;
}

// Reading all names anew for each entry that is saved would take longer than compiling it. Only where several have the name,
// their order in the library decides.
void ob_add_entry_name(obThis* session, const char* library, const char* entry) {
    OB_LIBLIST_NODE* node = ob_find_liblist_node(session, library, session->liblist);
    if (!node || !node->names) return;
    const EntryNames names(session, *node);
    if (names.find(entry)) return;
    const uint32_t count = node->names->count, size = (count + 1) * static_cast<uint32_t>(sizeof(char*));
    const bool isAlone = node->sorted && !names.findFirst(baseName(entry), declaresByName);
    auto** sorted = static_cast<char**>(isAlone ? KzHeap_realloc(node->sorted, size) : nullptr);
    if (sorted) node->sorted = sorted;
    char* name = sorted ? ob_strdup(session, entry, session->list_pool) : nullptr;
    if (!name || !shlist_insert(node->names, name)) {
        ob_free_memory(session, name);
        return ob_clear_liblist_name_lists(session);
    }
    char** place = std::upper_bound(sorted, sorted + count, baseName(name),
                                    [](std::string_view one, const char* other) { return one < baseName(other); });
    std::move_backward(place, sorted + count, sorted + count + 1);
    *place = name;
}

const char* ob_find_library_of_entry(obThis* session, const char* entry) {
    char* name = LowerName(session, entry).detach();
    const char* found = nullptr;
    for (OB_LIBLIST_NODE* library : itemsOf<OB_LIBLIST_NODE>(name ? session->liblist : nullptr)) {
        if (!isListed(*library)) continue;
        const bool isThere = library->names || keepsNames(session, *library)
                                 ? EntryNames(session, *library).find(name) != nullptr
                                 : LMI_FindEntry(session->heap, name, library->name) == 0;
        if (isThere) {
            found = library->name;
            break;
        }
    }
    kzstg_fee(session->heap, name);
    return found;
}

char** ob_get_global_func_names_in_lib(obThis* session, const char* library, int32_t* count) {
    return ob_get_objnames_of_class_in_lib(session, kind_function, count, library);
}

// ---- the application

OB_GROUP* ob_get_appl_info(obThis* session, ob_class_hndl* type) {
    *type = no_class;
    if (!session->appl_lib || !session->appl_name) return nullptr;
    OB_GROUP* group = ob_load_group(session, session->appl_lib, session->appl_name, group_unlocked, 0);
    if (!group) return nullptr;
    const size_t length = std::strcspn(session->appl_name, ".");
    *type = ob_type_reference(session, group, LowerName(session, {session->appl_name, length}));
    return group;
}

OB_VARIABLE_INFO* ob_get_global_vars_of_class(obThis* session, ob_class_hndl type, uint32_t* count) {
    *count = 0;
    ob_class_hndl application = no_class;
    OB_GROUP* group = ob_get_appl_info(session, &application);
    return group ? ob_collect_global_vars_of_class(session, group, type, count) : nullptr;
}
