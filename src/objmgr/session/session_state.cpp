#include "objmgr/session/session_state.h"

#include <utility>

#include "foundation/process/tasks.h"
#include "objmgr/groups/group_loader.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/library_list.h"
#include "objmgr/session/call_frames.h"
#include "objmgr/session/parents.h"
#include "platform/lock.h"

HRESULT obThis::QueryInterface(const GUID& id, void** out) {
    *out = id == IID_IUnknown ? this : nullptr;
    return *out ? S_OK : E_NOINTERFACE;
}

namespace {

// The thread slots ask for a session's mode without knowing the record.
[[maybe_unused]] const bool modeIsReadable = [] {
    process::readSessionMode = [](obThis* session) { return session->mode; };
    return true;
}();

void lend(obThis* parent, obThis* child) {
    child->liblist = parent->liblist;
    child->groups = parent->groups;
    child->group_count = parent->group_count;
    child->group_grow = parent->group_grow;
    child->typedef_group = parent->typedef_group;
    child->typedef_group_id = parent->typedef_group_id;
    if (child->loader == parent->loader) return;
    GroupLoader* old = std::exchange(child->loader, parent->loader);
    if (child->loader) child->loader->AddRef();
    if (old) old->Release();
}

}   // namespace

// ---- the mode

KZ_API int32_t ob_get_mode(obThis* session) {
    return session->mode;
}

KZ_API int32_t ob_set_mode(obThis* session, int32_t mode) {
    const int32_t old = session->mode;
    const bool compiles = mode == mode_compiling, compiled = old == mode_compiling;
    if (compiles != compiled || (old == mode_debugging && mode != old)) ob_clear_liblist_name_lists(session);
    session->mode = mode;
    return old;
}

// A debugged session goes on in its mode at the next run. The mode of a deployed one never changes.
KZ_API int32_t ob_set_runtime(obThis* session, int32_t running) {
    int32_t result = session->mode;
    if (!session->running) {
        if (running && session->mode == mode_idle) result = ob_set_mode(session, mode_running);
    } else if (session->mode == mode_idle && session->debug_resume) {
        result = ob_set_mode(session, mode_debugging);
        session->debug_resume = 0;
    } else {
        if (session->mode == mode_debugging)
            session->debug_resume = 1;
        else
            ob_clear_liblist_name_lists(session);
        if (session->mode != mode_deployed) result = ob_set_mode(session, mode_idle);
    }
    session->running = running;
    return result;
}

// ---- the lock

KZ_API obThis* ob_enter_critical_section(obThis* session) {
    EnterCriticalSection(lockOf(session));
    return session;
}

KZ_API void ob_leave_critical_section(obThis* session) {
    LeaveCriticalSection(lockOf(session));
}

// ---- groups that are lent

// What is known to the parent is known to the child, under the same ids. Values that the child stores there stay when
// it ends, so they come from the parent's memory.
void sessions::shareGroups(obThis* child, obThis* parent) {
    ob_free_liblist(child, child->liblist, child->groups);
    ob_release_session_groups(child);
    child->lvalue_pool = parent->lvalue_pool;   // its own goes with its context
    child->shares_groups = 1;
    setParent(child, parent);
    child->next_lent = std::exchange(parent->lent_to, child);
    lend(parent, child);
    ob_push_current_group(child, child->typedef_group);
}

void sessions::giveBackGroups(obThis* child) {
    obThis** place = &child->parent->lent_to;
    while (*place && *place != child) place = &(*place)->next_lent;
    if (*place) *place = child->next_lent;
}

void sessions::lendGroups(obThis* session) {
    for (obThis* child = session->lent_to; child; child = child->next_lent) {
        lend(session, child);
        lendGroups(child);
    }
}
