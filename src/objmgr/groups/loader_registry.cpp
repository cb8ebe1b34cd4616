// The registry of loaders, its lock, and the work that waits until the lock is left.

#include <algorithm>
#include <exception>
#include <string>
#include <utility>

#include "foundation/process/tasks.h"
#include "foundation/process/trace.h"
#include "foundation/text/names.h"
#include "objmgr/classes/variables.h"
#include "objmgr/errors.h"
#include "objmgr/groups/group_loader.h"
#include "objmgr/groups/groups.h"
#include "objmgr/library/library.h"
#include "objmgr/session/call_frames.h"
#include "objmgr/session/parents.h"
#include "objmgr/session/session_memory.h"
#include "platform/within_memory.h"

namespace {

// Keeps one registry per process, through which sessions that list the same libraries in the same
// order share a loader, and which also holds the typedef group they have in common. Loaders are
// found, made and removed under theLock, which a thread may take again while it holds it. Work
// that must not run under the lock is queued per thread, and the outermost LoadLocked runs it
// after leaving. GetLoader can hand on the typedef group only if OpenTypedefGroup has run before.
// The group goes with the last loader, and a registry that still has loaders is not destroyed.
constexpr int32_t trace_loading = 27;

constinit CRITICAL_SECTION theLock;
// Null until loaderRegistry is first called and again after ob_destroy_loader_registry; the next
// call then makes a new one.
constinit GroupLoaderRegistry* theRegistry = nullptr;

// Copies before it frees, so `text` may point into the old value. The place becomes null for a
// null `text` and also when memory runs out, so who needs the text must look at the result.
void replaceText(char*& place, const char* text) {
    char* copy = text ? ob_heap_strdup(text) : nullptr;
    KzHeap_free(place);
    place = copy;
}

// ---- work that has to wait until the lock is left

struct Waiting {
    // Not owned: the session must still exist when the thread leaves the lock for the last time.
    obThis* session;
    uint16_t group;   // whose shared variables get their values, or `no_group` for an error
    int32_t error;
    // A copy, since the caller's text may be gone when the error is raised.
    std::string text;
};
// One list per thread, so it needs no lock, and work is done by the thread that queued it.
thread_local std::vector<Waiting> waiting;

// False when another version was written into one: it goes with the sessions that know the old one, and newcomers begin with the new one.
bool hasItsLibraries(const GroupLoader& loader, STG_CONTEXT* heap) {
    return std::ranges::all_of(loader.libraries, [&](const OB_LOADER_LIBRARY* library) {
        // A library whose file object is gone counts as fitting. For the others, opening with that
        // same file object has to succeed; the library opened for this test is let go at once.
        const auto file = library->file.lock();
        return !file || std::unique_ptr<LMI_LIBRARY>(openLibrary(heap, library->name, lmi_read, 0, file));
    });
}

void finish(const Waiting& work) {
    obThis* session = work.session;
    if (work.group == no_group) {
        _rt_formatted_error(session, work.error, work.text.c_str());
        return;
    }
    // Time has passed since the work was queued, so the slot is looked up and tested afresh, and a
    // group that is no longer there is passed over.
    if (work.group >= session->group_count) return;
    const OB_GROUP_SLOT& slot = session->groups[work.group];
    if (slot.reference && slot.reference->group && slot.sharedVariables)
        ob_init_symtab_vars(session, slot.reference->group, slot.sharedVariables, nullptr);
}

}   // namespace

// ---- the lock

CRITICAL_SECTION& groups::loadLock() {
    return theLock;
}

// Leaves the lock and, if this was the outermost hold, does the waiting work. It is
// noexcept(false) because an exception from that work would otherwise end the program.
groups::LoadLocked::~LoadLocked() noexcept(false) {
    // Must be read before leaving, as another thread may own the lock afterwards. When GetLoader
    // calls FindLoader the depth is 2 inside, so the inner guard runs nothing and the outer one,
    // at depth 1, does.
    const bool isLast = theLock.depth == 1;
    LeaveCriticalSection(&theLock);
    // While an exception is under way nothing is run, since a second one would end the program;
    // the work stays queued for the thread's next outermost guard.
    if (!isLast || waiting.empty() || std::uncaught_exceptions()) return;
    // The list is emptied first, so work that takes and leaves the lock itself doesn't run the
    // same items again.
    for (const Waiting& work : std::exchange(waiting, {})) finish(work);
}

// To be called with the lock held; otherwise the work waits until this thread next leaves a
// LoadLocked.
bool groups::initialiseAfterLoad(obThis* session, uint16_t groupId) {
    return withinMemory(false, [&] {
        waiting.push_back({session, groupId, 0, {}});
        return true;
    });
}

// `text` must not be null, since a std::string is made from it.
void groups::raiseAfterLoad(obThis* session, int32_t error, const char* text) {
    waiting.push_back({session, no_group, error, text});
}

// ---- the registry

HRESULT GroupLoaderRegistry::QueryInterface(const GUID&, void** out) {
    *out = nullptr;
    return E_NOINTERFACE;
}

// Makes the registry on first use. If either the heap or the object can't be had, it returns null
// and keeps nothing, so a later call tries again.
GroupLoaderRegistry* groups::loaderRegistry() {
    LoadLocked locked;
    if (theRegistry) return theRegistry;
    STG_CONTEXT* heap = kzstg_begin_nofast(0);
    theRegistry = heap ? new (std::nothrow) GroupLoaderRegistry() : nullptr;
    if (theRegistry)
        theRegistry->heap = heap;
    else if (heap)
        kzstg_end(heap);
    return theRegistry;
}

// Returns 0 even when there is no registry, so callers must test `*out` as well.
int32_t groups::ob_get_loader_registry(GroupLoaderRegistry** out) {
    *out = loaderRegistry();
    return 0;
}

void groups::ob_destroy_loader_registry() {
    LoadLocked locked;
    if (!theRegistry || !theRegistry->loaders.empty()) return;   // another session of the process goes on
    kzstg_end(theRegistry->heap);
    // The texts don't lie in the registry's own heap, so ending that heap doesn't free them.
    KzHeap_free(theRegistry->typedefLibrary);
    KzHeap_free(theRegistry->typedefEntry);
    delete std::exchange(theRegistry, nullptr);
}

// Gives the session a loader for its module plus the listed names, a shared one if there is a
// match and `forceNew` is 0. Without a module name the typedef library comes first, or else the
// system library. Either way the session is counted as a user of the loader.
HRESULT GroupLoaderRegistry::GetLoader(obThis* session, const char* const* names, int32_t count, int32_t forceNew,
                                       GroupLoader** out) {
    *out = nullptr;
    return withinMemory([&]() -> HRESULT {
        LoadLocked locked;
        const char* first = session->module_name ? session->module_name
                            : typedefLibrary     ? typedefLibrary
                                                 : system_library;
        if (!forceNew && FindLoader(first, names, count, out) == S_OK) {
            TRACE(trace_loading, "GroupLoader Reused  : 0x%08x ObThis : 0x%08x\n", *out, session);
            if (typedefGroup && text::isSameName(typedefLibrary, first))
                (*out)->ShareTypedefGroup(session, typedefGroup, typedefEntry);
            return S_OK;
        }
        // With the room made beforehand, emplace_back can't throw and lose the new loader.
        loaders.reserve(loaders.size() + 1);
        GroupLoader* loader = loaders.emplace_back(new GroupLoader());
        loader->sessions = 1;
        TRACE(trace_loading, "GroupLoader Created : 0x%08x NumLibs : %d ObThis : 0x%08x\n", loader, count + 1, session);
        OB_LOADER_LIBRARY* library = nullptr;
        // Only the first library goes through GetLibrary here; the listed ones get just a name and
        // an empty file.
        HRESULT result = loader->GetLibrary(first, &library, 1);
        for (int32_t i = 0; i < count && result >= 0; ++i) {
            OB_LOADER_LIBRARY* listed = new OB_LOADER_LIBRARY{ob_heap_strdup(names[i]), {}};
            loader->libraries.push_back(listed);   // also a name that is listed twice: the list must be found again
            if (!listed->name) result = E_OUTOFMEMORY;
        }
        if (result < 0) {
            loader->Release();
            return result;
        }
        if (typedefGroup && text::isSameName(typedefLibrary, first))
            loader->ShareTypedefGroup(session, typedefGroup, typedefEntry);
        *out = loader;
        return S_OK;
    });
}

// Counts the caller as a user of the loader it finds. The order of the names matters: a first
// library with `a` and `b` makes a list of 3, which a request for `b` and `a` doesn't match. On
// E_FAIL `*out` is left alone.
HRESULT GroupLoaderRegistry::FindLoader(const char* first, const char* const* names, int32_t count, GroupLoader** out) {
    LoadLocked locked;
    for (GroupLoader* loader : loaders) {
        const auto& libraries = loader->libraries;
        // The size is tested first, so that libraries[0] is there to be read.
        if (libraries.size() != static_cast<size_t>(count) + 1 || !text::isSameName(libraries[0]->name, first))
            continue;
        int32_t same = 0;
        while (same < count && text::isSameName(libraries[static_cast<size_t>(same) + 1]->name, names[same])) ++same;
        if (same < count || !hasItsLibraries(*loader, heap)) continue;
        loader->AddRef();
        *out = loader;
        return S_OK;
    }
    return E_FAIL;
}

// Refuses a loader that is unknown or still has sessions. The last loader moves into the gap, so
// the order of the list isn't kept.
HRESULT GroupLoaderRegistry::RemoveLoader(GroupLoader* loader) {
    LoadLocked locked;
    auto place = std::ranges::find(loaders, loader);
    if (place == loaders.end() || loader->sessions > 0) return E_FAIL;
    *place = loaders.back();
    loaders.pop_back();
    delete loader;
    if (!loaders.empty() || !typedefGroup) return S_OK;
    // The group's entryName points at typedefEntry, so the texts are freed after the group.
    ob_del_group_structure(rt_get_current_this(), std::exchange(typedefGroup, nullptr));
    replaceText(typedefLibrary, nullptr);
    replaceText(typedefEntry, nullptr);
    return S_OK;
}

// The answer can be out of date once the lock is left, so who acts on it should hold the lock
// around both.
HRESULT GroupLoaderRegistry::IsSoleUser(GroupLoader* loader) {
    LoadLocked locked;
    return loader->sessions == 1 ? S_OK : E_FAIL;
}

// The first successful call settles library and entry for the process; later calls have their
// arguments replaced by those and only bind the group to their session.
HRESULT GroupLoaderRegistry::OpenTypedefGroup(obThis* session, const char* library, const char* entry, int32_t create) {
    LoadLocked locked;
    if (typedefGroup) {   // the process has one, wherever another copy of it may lie
        library = typedefLibrary;
        entry = typedefEntry;
    }
    OB_GROUP* group = ob_load_group(session, library, entry, group_permanent, create);
    if (!group) return E_FAIL;
    if (!typedefGroup) {
        replaceText(typedefLibrary, library);
        replaceText(typedefEntry, entry);
        // typedefGroup is still null here, so the next call begins again with its own arguments.
        if (!typedefLibrary || !typedefEntry) return E_OUTOFMEMORY;
        typedefGroup = group;
        group->entryName = typedefEntry;
    }
    ob_push_current_group(session, group);
    session->typedef_group = group;
    session->typedef_group_id = group->id;
    return S_OK;
}

KZ_API int32_t ob_open_typedef_group(obThis* session, const char* library, const char* entry, int32_t create) {
    GroupLoaderRegistry* registry = loaderRegistry();
    return registry && registry->OpenTypedefGroup(session, library, entry, create) == S_OK;
}

KZ_API int32_t ob_get_group_load_state(OB_GROUP_REF* reference) {
    return reference->loadState();
}

KZ_API OB_GROUP* ob_get_groupref_group(OB_GROUP_REF* reference) {
    return reference->group;
}

// Binds the shared typedef group to `session` and makes `other` its parent. Returns 0 if `other`
// has no such group or it can't be opened; the parent is set only after that.
KZ_API int32_t ob_share_typedef_group(obThis* session, obThis* other) {
    GroupLoaderRegistry* registry = nullptr;
    if (!other->typedef_group || ob_get_loader_registry(&registry) != 0 || !registry) return 0;
    // There is one group of system classes in the process: opening it again only binds it.
    if (!ob_open_typedef_group(session, registry->typedefLibrary, registry->typedefEntry, 0)) return 0;
    setParent(session, other);
    // When this is false, because of design time or lack of room, only the typedef group is shared
    // and the call still returns 1.
    const bool takesAll = !other->design_time && ob_make_room_for_groups(session, other->group_count);
    const auto isTaken = [&](uint32_t id) {   // else the id may mean something else here
        if (id == other->typedef_group_id) return true;
        const OB_GROUP_SLOT* slot = takesAll && id < other->group_count ? other->groups + id : nullptr;
        // A slot without a reference or a name counts as taken; only names that begin with an
        // underscore are left out.
        return slot && !(slot->reference && slot->reference->name && *slot->reference->name == '_');
    };
    for (uint32_t id = 0; takesAll && id < other->group_count; ++id) {
        OB_GROUP_SLOT& slot = session->groups[id];
        // The session's own typedef slot was bound by the opening above and must not be reset.
        if (id == session->typedef_group_id || !isTaken(id)) continue;
        slot.lock = group_unlocked;
        if (!slot.instances.items) sh_grwblk_init(&slot.instances, 20, sizeof(void*));
    }
    const SH_GRWBLK* modules = other->engine_groups;
    for (uint32_t number = 0; modules && number < modules->count; ++number) {
        const uint16_t id = static_cast<const uint16_t*>(modules->items)[number];
        // Each id keeps its number in the new list, and those not taken leave their place unset.
        if (isTaken(id)) sh_set_grwblk_item(session->heap, session->engine_groups, number, &id, nullptr);
    }
    return 1;
}

// The pointer to the system classes stays good, since the process has them as long as any session.
KZ_API int32_t ob_unshare_typedef_group(obThis* session) {
    // Nothing to undo also counts as success.
    if (!session->parent || session->shares_groups || !session->typedef_group) return 1;
    ob_free_group_instances(session, session->typedef_group);
    OB_GROUP_SLOT& slot = session->groups[session->typedef_group_id];
    // The slot is cleared before the release, so it never points at a reference that was given up.
    if (OB_GROUP_REF* reference = std::exchange(slot.reference, nullptr)) ob_release_group_ref(reference, session);
    ob_free_shared_symtab(session, &slot);
    return 1;
}
