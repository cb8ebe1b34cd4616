/*
 * Supplies the sessions in which descriptions look up types, and caches them by their list of
 * libraries. An empty list uses the caller's own session; another list gets a private runtime with
 * its own heap. The cache and the descriptions hold counted references, so a TypeInfoSession may
 * stay after the cache has dropped it. Its runtime can be ended earlier through end(), which
 * leaves the object without owner and runtime until the last reference goes.
 */
#include "reflection/type_session.h"

#include <exception>
#include <utility>

#include "engine/run_control.h"
#include "foundation/process/tasks.h"
#include "objmgr/classes/code_generation.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/library_list.h"
#include "objmgr/groups/link.h"
#include "objmgr/groups/object_names.h"
#include "objmgr/library/lmi.h"
#include "objmgr/session/session_parts.h"
#include "objmgr/session/session_state.h"
#include "objmgr/upper_layers.h"
#include "reflection/bound_objects.h"
#include "reflection/class_members.h"
#include "sessions/lifetime.h"
#include "sessions/run.h"

// Leaving kept gives up a reference through leaveCache. The entries in all hold none and are taken
// out by end().
struct TypeInfoCache {
    std::vector<TypeInfoSession*> kept;
    std::vector<TypeInfoSession*> all;   // also those that only descriptions still use
};

namespace {

// The thread's current session stays the one that it is.
void endPrivate(obThis* session) {
    obThis* const current = rt_get_current_this();
    // Read now, because the session can't be asked after ob_mgr_terminate. The heap goes last,
    // since the session was made in it.
    STG_CONTEXT* heap = session->heap;
    rt_stop_run(session);
    ob_unshare_typedef_group(session);
    ob_mgr_terminate(session);
    kzstg_end(heap);
    if (current) rt_add_task(current);
}

// Without windows, and in p-code: it only reads. Its application is the one of sessions that have none.
obThis* makePrivate(obThis* owner, const std::vector<std::string>& libraries) {
    const MakingSessions making(owner);
    STG_CONTEXT* heap = kzstg_begin_allocflags(0, 0x2002);
    if (!heap) return nullptr;
    kzstg_set_pool_name(heap, nullptr, "Type Information");
    obThis* session = ob_mgr_init(owner->trace_ctx, heap);
    if (!session) {
        kzstg_end(heap);
        return nullptr;
    }
    ob_set_mode(session, mode_deployed);
    session->runtime_flags |= runtime_deployed;
    session->design_time = 0;
    rt_init(session, heap);
    ob_set_liblist(session, pointersTo(libraries).data(), static_cast<int32_t>(libraries.size()));
    rt_start_run(session);
    if (!ob_share_typedef_group(session, owner)) {
        // From here on the session is running, so a failure needs the full shutdown; before the
        // session existed, ending the heap was enough.
        endPrivate(session);
        return nullptr;
    }
    constexpr char application[] = "__kz_default_application";
    const uint16_t group = ob_group_reference(session, nullptr, application, kind_application);
    // If the application can't be referenced or linked, the session is returned without a default
    // one.
    if (group != no_group && ob_link_project(session, group))
        ob_set_default_appl(session, ob_get_group_lib(session, group), application);
    return session;
}

}   // namespace

TypeInfoSession::TypeInfoSession(obThis* owner, obThis* runtime, std::vector<std::string> libraries)
    : owner_(owner), runtime_(runtime), libraries_(std::move(libraries)) {}

TypeInfoSession::~TypeInfoSession() {
    end();
}

reflection::ClassMembers& TypeInfoSession::membersOf(classes::ClassPlace place) {
    // Members read from older code are dropped together. If generation_ is 4 and codeGeneration is
    // 5, the map is emptied and 5 is remembered. References from earlier calls end there.
    if (const uint32_t now = codeGeneration; std::exchange(generation_, now) != now) members_.clear();
    std::unique_ptr<reflection::ClassMembers>& members = members_[place.id().word()];
    if (!members) members = std::make_unique<reflection::ClassMembers>(*this, place);
    return *members;
}

int32_t TypeInfoSession::release() {
    const int32_t left = --references_;
    // With one reference left, the private runtime's library work is stopped, though the runtime
    // itself stays.
    if (left == 1 && isPrivate() && runtime_) LMI_StopRuntimeWorkUnit(runtime_, runtime_->heap);
    // A TypeInfoSession on the owner's session isn't deleted while it is cached. After a return of
    // 0 the caller must not use the pointer.
    if (left == 0 && (isPrivate() || !isCached_)) delete this;
    return left;
}

void TypeInfoSession::end() {
    members_.clear();
    // The exchanges make a second call harmless, which matters because the destructor calls end()
    // again.
    if (obThis* owner = std::exchange(owner_, nullptr)) {
        std::erase(partOf<TypeInfoCache>(owner).kept, this);
        std::erase(partOf<TypeInfoCache>(owner).all, this);
    }
    obThis* runtime = std::exchange(runtime_, nullptr);
    if (!runtime || !isPrivate()) return;
    endPrivate(runtime);
}

void TypeInfoSession::leaveCache() {
    // Must precede release(), or one on the owner's session would not be deleted at 0. Nothing may
    // touch the object after that call.
    isCached_ = false;
    members_.clear();
    release();
}

// ---- the cache

TypeInfoSession* ob_get_typeinfo_session(obThis* session, const char* const* libraries, uint32_t count) try {
    std::vector<std::string> wanted;
    if (libraries) wanted.assign(libraries, libraries + count);
    auto& cache = partOf<TypeInfoCache>(session);
    // The order of libraries counts: "a", "b" and "b", "a" get separate sessions. No reference is
    // added for the caller here.
    for (TypeInfoSession* known : cache.kept)
        if (known->libraries() == wanted) return known;
    // Room is made first, so that the two insertions can't throw once the object exists.
    cache.kept.reserve(cache.kept.size() + 1);
    cache.all.reserve(cache.all.size() + 1);
    obThis* runtime = wanted.empty() ? session : makePrivate(session, wanted);
    if (!runtime) return nullptr;
    auto* made = new TypeInfoSession(session, runtime, std::move(wanted));
    cache.kept.push_back(made);
    cache.all.push_back(made);
    return made;
} catch (const std::exception&) {
    return nullptr;
}

int32_t ob_release_typeinfo_session(TypeInfoSession* types) {
    return types->release();
}

void ob_free_typeinfo_session_list(TypeInfoCache* cache) {
    while (!cache->kept.empty()) {
        TypeInfoSession* last = cache->kept.back();
        // Removed before leaveCache, which may delete the object.
        cache->kept.pop_back();
        last->leaveCache();
    }
}

void ob_free_typeinfo_sessions(obThis* session) {
    // Bound descriptions let go first, while the cache still holds its references.
    bound_objects::releaseAll(session);
    ob_free_typeinfo_session_list(&partOf<TypeInfoCache>(session));
}

void ob_end_typeinfo_sessions(obThis* session) {
    ob_free_typeinfo_sessions(session);
    // What remains is held by descriptions. end() takes the entry out of this list, so the loop
    // comes to an end.
    const auto& all = partOf<TypeInfoCache>(session).all;
    while (!all.empty()) all.back()->end();
}
