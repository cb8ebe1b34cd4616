#include "objmgr/instances/holders.h"

#include "foundation/process/trace.h"
#include "objmgr/instances/collector.h"
#include "objmgr/instances/local_instance.h"
#include "objmgr/interpreter.h"
#include "objmgr/session/call_frames.h"
#include "objmgr/session/session.h"
#include "platform/meanwhile.h"

namespace {

constexpr int32_t trace_holders = 23, trace_collected = 111;

void addExternal(obThis* session, ob_obinst* instance, Near<ob_obinst>* holder, const char* file, int32_t line) {
    TraceBlock trace(session->trace_ctx, trace_holders, "ob_insert_instance_ref");
    ob_obinst_add_ref(instance, holder, 0, file, line);
}

// ---- objects that go with their last holder
//
// An object that goes lets go of others, and these of others again. The end of a long chain would take more stack than
// there is, so from some depth on the next object waits until the one before it has gone.

constexpr int32_t deepest_end = 50;

}   // namespace

struct ob_object_to_end {
    Near<ob_obinst> object;   // registered; null when something else has destroyed it
    ob_object_to_end* next;
};

namespace {

bool isUnused(obThis* session, ob_obinst* instance) {
    return baseOf(instance)->holders.count() == 0 && !ob_is_held_by_stack(session, instance);
}

bool postpone(obThis* session, ob_obinst* instance) {
    auto* waiting = new (std::nothrow) ob_object_to_end{instance, session->objects.toEnd};
    if (!waiting) return false;
    ob_obinst_add_ref(instance, &waiting->object, 0, nullptr, 0);
    session->objects.toEnd = waiting;
    return true;
}

ob_obinst* nextWaiting(obThis* session) {
    ob_object_to_end* waiting = session->objects.toEnd;
    session->objects.toEnd = waiting->next;
    ob_obinst* instance = waiting->object;
    if (instance) ob_obinst_remove_ref(instance, &waiting->object);
    delete waiting;
    return instance;
}

void endUnused(obThis* session, ob_obinst* instance) {
    const WholeCall counted(session);   // no collection meanwhile
    do {
        const bool isLocal = baseOf(instance)->type;
        ob_obinst* next = isLocal ? static_cast<OB_OBJECT_LOCAL*>(instance)->endOne() : nullptr;
        if (!isLocal) instance->destroy(1, 1);
        instance = next;
    } while (instance && isUnused(session, instance));
}

void end(obThis* session, ob_obinst* instance) {
    if (session->objects.ending >= deepest_end && postpone(session, instance)) return;
    const platform::Meanwhile level(session->objects.ending, session->objects.ending + 1);
    endUnused(session, instance);
    while (session->objects.ending == deepest_end && session->objects.toEnd) {
        ob_obinst* next = nextWaiting(session);
        if (next && isUnused(session, next)) endUnused(session, next);
    }
}

}   // namespace

// ---- entries

void ob_insert_instance_ref(obThis* session, ob_obinst* instance, Near<ob_obinst>* holder) {
    addExternal(session, instance, holder, "", 0);
}

void ob_insert_inst_ref_dbg(obThis* session, ob_obinst* instance, Near<ob_obinst>* holder, const char* file,
                            int32_t line) {
    addExternal(session, instance, holder, file, line);
}

void ob_insert_local_inst_ref_dbg(obThis* session, ob_obinst* instance, Near<ob_obinst>* holder, const char* file,
                                  int32_t line) {
    TraceBlock trace(session->trace_ctx, trace_holders, "ob_insert_local_inst_ref_dbg");
    ob_obinst_add_ref(instance, holder, 1, file, line);
}

void ob_clear_instance_ref(obThis* session, Near<ob_obinst>* holder) {
    TraceBlock trace(session->trace_ctx, trace_holders, "ob_clear_instance_ref");
    ob_obinst* instance = holder->get();
    if (!instance) return;
    ob_obinst_remove_ref(instance, holder);
    *holder = nullptr;   // also a place that was never registered, such as that of a result that nobody wanted
    endIfUnused(session, instance);
}

void instances::endIfUnused(obThis* session, ob_obinst* instance) {
    if (!isUnused(session, instance)) return;
    if (session->root_skip) frames::forgetInstance(session, instance);   // the entries that were left out may show it
    TRACE(trace_collected, "Collecting instance after removal of last reference: %#08lX\n", nearAddress(instance));
    end(session, instance);
}

void ob_clear_instance_ref_no_del(obThis*, Near<ob_obinst>* holder) {
    if (*holder) ob_obinst_remove_ref(*holder, holder);
    *holder = nullptr;
}

int32_t ob_object_reference_count(obThis*, ob_obinst* instance) {
    return static_cast<int32_t>(baseOf(instance)->holders.count());
}

void instances::ob_obinst_add_ref(ob_obinst* instance, Near<ob_obinst>* holder, int32_t isLocal, const char*, int32_t) {
    baseOf(instance)->holders.add(holder, !isLocal);
}

HRESULT instances::ob_obinst_remove_ref(ob_obinst* instance, Near<ob_obinst>* holder) {
    OB_OBJECT* object = baseOf(instance);
    if (object->watcher == holder)
        object->watcher = nullptr;
    else if (!object->holders.remove(holder))
        return E_FAIL;
    if (*holder == instance) *holder = nullptr;
    return S_OK;
}

void instances::ob_obinst_clear_references(ob_obinst* instance) {
    HolderSet& holders = baseOf(instance)->holders;
    holders.forEach([&](Near<ob_obinst>* holder, bool) {
        if (*holder == instance) *holder = nullptr;
    });
    holders.forgetAll();
    if (Near<ob_obinst>* watcher = baseOf(instance)->watcher) *watcher = nullptr;
    baseOf(instance)->watcher = nullptr;
}

void instances::ob_obinst_watch(ob_obinst* instance, Near<ob_obinst>* place) {
    baseOf(instance)->watcher = place;
}

HRESULT OB_OBJECT::moveReferences(ob_obinst* target) {
    holders.forEach([&](Near<ob_obinst>* holder, bool external) {
        *holder = target;
        baseOf(target)->holders.add(holder, external);
    });
    holders.forgetAll();
    return S_OK;
}
