// Marking and sweeping (collector.h).
//
// What an object reaches is not marked from within its own marking: a long list of objects would need more stack than
// there is. Marked objects wait in a chain, and the outermost call works it off.

#include "objmgr/instances/collector.h"

#include <algorithm>
#include <vector>

#include "foundation/process/trace.h"
#include "objmgr/classes/classes.h"
#include "objmgr/groups/group_table.h"
#include "objmgr/groups/groups.h"
#include "objmgr/instances/instances.h"
#include "objmgr/instances/local_instance.h"
#include "objmgr/interpreter.h"
#include "objmgr/session/call_frames.h"
#include "objmgr/session/request.h"
#include "objmgr/upper_layers.h"
#include "objmgr/values/references.h"
#include "platform/clock.h"
#include "platform/meanwhile.h"

namespace {

constexpr int32_t trace_steps = 110, trace_collected = 111;
constexpr int32_t given_up = 2;   // instead of 1, while a collection runs

const char* nameOf(ob_obinst* instance) {
    const char* name = nullptr;
    return instance->getClassName(&name) >= 0 && name ? name : "";
}

void markObject(ob_obinst* instance) {
    if (instance) instance->markUsed();
}

}   // namespace

// ---- marking objects

HRESULT OB_OBJECT_LOCAL::markUsed() {
    TRACE(trace_steps,
          mark ? "Already used object is: %#08lX of class %s\n" : "New used object is: %#08lX of class %s\n",
          nearAddress(this), type->name);
    if (mark) return S_OK;
    mark = 1;
    OB_OBJECT_WORK& work = session->objects;
    nextToFollow = work.toFollow;
    work.toFollow = this;
    if (work.marking) return S_OK;
    const platform::Meanwhile level(work.marking, work.marking + 1);
    while (OB_OBJECT_LOCAL* next = work.toFollow) {
        work.toFollow = next->nextToFollow;
        next->markReached();
    }
    return S_OK;
}

void OB_OBJECT_LOCAL::markReached() {
    ob_mark_referenced_groups(session, type->group);
    markObject(parent);
    for (uint32_t i = 0; i < cellCount; ++i) ob_mark_value_references(session, &cells[i]);
}

namespace {

void markItems(obThis* session, ob_narray* array) {
    if (!array || !array->holdsCells || !array->items) return;
    // Items of a simple type hold no objects.
    if (array->type.handle < simple_type_count && array->type.handle != type_any && !array->isMixed) return;
    if (array->isBounded()) {
        for (uint32_t i = 0; i < array->count; ++i) ob_mark_value_references(session, array->cells() + i);
        return;
    }
    const ob_dynarray& items = *array->growing();
    for (uint32_t i = 0; i < items.used; ++i)
        ob_mark_value_references(session, static_cast<OB_DATA_NODE*>(items.at(i)));
}

}   // namespace

void ob_mark_value_references(obThis* session, OB_DATA_NODE* cell) {
    if (cell->isReference()) {
        const OT_REFPAK* packet = cell->reference;
        if (!packet) return;
        if (packet->kind != reference_cell)
            markObject(packet->instance);   // and with it the field
        else if (packet->cell && !packet->cell->isReference())
            ob_mark_value_references(session, packet->cell);
    } else if (cell->isNull()) {
        return;
    } else if (cell->isArray()) {
        if (cell->style() == ptr_style) markItems(session, cell->array);
    } else if (cell->holdsObject()) {
        markObject(cell->instance);
    }
}

// ---- objects that only a stack refers to

namespace {

// Places of the calls that C++ code makes: the object that runs, the callers', results, and arguments of native calls.
template <class Visit>
void eachCallFrame(obThis* session, Visit visit) {   // visit(object, result, arguments, count)
    visit(session->current_instance, nullptr, session->active_call_args, session->active_call_argc);
    const SH_GRWBLK* stack = session->rtinst_stack;
    for (uint32_t i = stack ? stack->count : 0; i-- > 0;) {
        ob_call_frame& frame = *static_cast<ob_call_frame**>(stack->items)[i];
        visit(frame.savedInstance, &frame.result.value, frame.savedArguments, frame.savedArgumentCount);
    }
}

bool holds(const OB_DATA_NODE& cell, const ob_obinst* instance) {
    return cell.instance == instance && cell.holdsObject();
}

}   // namespace

int32_t collector::ob_is_inst_in_rtinst_stack(obThis* session, ob_obinst* instance) {
    bool found = false;
    eachCallFrame(session,
                  [&](ob_obinst* object, const OB_DATA_NODE* result, const OB_DATA_NODE* arguments, int32_t count) {
                      found |= object == instance || (result && holds(*result, instance));
                      for (int32_t i = 0; arguments && i < count; ++i) found |= holds(arguments[i], instance);
                  });
    return found;
}

namespace {

// What the calls below the newest have doesn't change before they go on. So it is noted with the objects, once for each
// new call.
void noteCalls(obThis* session) {
    if (session->objects.callsNoted) return;
    session->objects.callsNoted = 1;
    auto note = [](const OB_DATA_NODE& cell) {
        if (cell.holdsObject() && cell.instance) frames::noteElsewhere(cell.instance);
    };
    eachCallFrame(session,
                  [&](ob_obinst* object, const OB_DATA_NODE* result, const OB_DATA_NODE* arguments, int32_t count) {
                      if (object) frames::noteElsewhere(object);
                      if (result) note(*result);
                      for (int32_t i = 0; arguments && i < count; ++i) note(arguments[i]);
                  });
}

bool newestCallHas(obThis* session, const ob_obinst* instance) {
    if (session->current_instance == instance) return true;
    if (session->return_cell && holds(session->return_cell->value, instance)) return true;
    const OB_DATA_NODE* arguments = session->active_call_args;
    for (int32_t i = 0; arguments && i < session->active_call_argc; ++i)
        if (holds(arguments[i], instance)) return true;
    return false;
}

}   // namespace

void collector::ob_clear_rtinst_stack_refs(obThis* session, ob_obinst* instance) {
    eachCallFrame(session, [&](ob_obinst*& object, OB_DATA_NODE* result, OB_DATA_NODE* arguments, int32_t count) {
        if (object == instance) object = nullptr;
        if (result && holds(*result, instance)) result->value = 0;
        for (int32_t i = 0; arguments && i < count; ++i)
            if (holds(arguments[i], instance)) arguments[i].value = 0;
    });
    frames::forgetInstance(session, instance);
}

void collector::ob_mark_references_in_rtinst_stack(obThis* session) {
    TraceBlock trace(session->trace_ctx, trace_steps, "ob_mark_references_in_rtinst_stack");
    eachCallFrame(session, [&](ob_obinst* object, OB_DATA_NODE* result, OB_DATA_NODE* arguments, int32_t count) {
        markObject(object);
        if (result) ob_mark_value_references(session, result);
        for (int32_t i = 0; arguments && i < count; ++i) ob_mark_value_references(session, &arguments[i]);
    });
}

int32_t collector::ob_is_held_by_stack(obThis* session, ob_obinst* instance) {
    if (session->exception == instance || newestCallHas(session, instance)) return true;
    noteCalls(session);
    return frames::holdsInstance(session, instance, static_cast<uint32_t>(session->root_skip)) ||
           (frames::isNotedElsewhere(instance) && ob_is_inst_in_rtinst_stack(session, instance));
}

void ob_mark_object_references_in_stacks(obThis* session) {
    TraceBlock trace(session->trace_ctx, trace_steps, "ob_mark_object_references_in_stacks");
    ob_mark_references_in_rtinst_stack(session);
    if (session->last_return_cell) ob_mark_value_references(session, &session->last_return_cell->value);
    frames::visitCells(
        session, [](OB_DATA_NODE* cell, void* user) { ob_mark_value_references(static_cast<obThis*>(user), cell); },
        session);
}

// ---- groups that are needed

namespace {

OB_GROUP* loadedGroup(const OB_GROUP_SLOT& slot) {
    return slot.reference ? slot.reference->group : nullptr;
}

bool leadsToGroup(const OB_GLBSYM_ENTRY& symbol) {
    return symbol.scope() == global_reference && symbol.isResolved() && symbol.group != no_group &&
           ((symbol.kind() == global_class && symbol.level() == 0) || symbol.kind() == global_function);
}

// Calls for the group of each routine that runs.
template <class Visit>
void eachRunning(obThis* session, Visit visit) {
    frames::visitRunning(
        session, [](OB_GROUP* group, void* user) { (*static_cast<Visit*>(user))(group); }, &visit);
}

// Whether the group stays though nothing refers to it.
bool isRoot(obThis* session, const OB_GROUP_SLOT& slot, OB_GROUP* group) {
    return !slot.sharedVariables || slot.lock != group_unlocked ||
           (slot.sharedVariables->lookup && slot.sharedVariables->lookup->count) ||
           obIsClassAutoinstantiate(session, {group->id, ob_get_group_class(session, group)});
}

}   // namespace

static void follow(obThis* session, OB_GROUP* group) {
    std::vector<OB_GROUP*> toFollow{group};
    while (!toFollow.empty()) {
        const OB_GLBSYM* symbols = toFollow.back()->globals;
        toFollow.pop_back();
        for (uint32_t i = 0; symbols && i < symbols->count; ++i) {
            if (!leadsToGroup(symbols->entries[i])) continue;
            const uint16_t id = symbols->entries[i].group;
            if (id < session->group_count && session->groups[id].mark) continue;
            OB_GROUP* target = groupOf(session, id);
            if (!target) continue;
            session->groups[id].mark = 1;
            toFollow.push_back(target);
        }
    }
}

void collector::ob_mark_referenced_groups(obThis* session, OB_GROUP* group) {
    if (session->groups[group->id].mark) return;
    session->groups[group->id].mark = 1;
    try {
        follow(session, group);
    } catch (const std::exception&) {
        giveUp(session);
    }
}

void collector::giveUp(obThis* session) {
    session->gc_running = given_up;
}

bool collector::isRunning(obThis* session, const OB_GROUP* group) {
    bool runs = false;
    eachRunning(session, [&](const OB_GROUP* running) { runs |= running == group; });
    return runs;
}

void ob_gc_mark_function_groups(obThis* session, OB_GROUP* group) {
    if (isRunning(session, group)) ob_mark_referenced_groups(session, group);
}

// ---- a collection

namespace {

class Collection {
public:
    explicit Collection(obThis* session) : session_(session) {
        session->gc_running = 1;
        record(trace_begin);
    }
    ~Collection() {
        record(trace_end);
        session_->gc_last = platform::ticksLately();
        session_->gc_running = 0;
    }
    Collection& operator=(Collection&&) = delete;

    void run() {
        freeSpares(session_);
        clearMarks();
        markStacks();
        markGroups();
        if (session_->request_queue && session_->request_queue->markRequests() < 0) giveUp(session_);
        if (session_->gc_running == given_up) return;
        sweep();
        freeSpares(session_);
        unload();
    }

private:
    // The table may move and objects may come and go at each step: everything is looked at anew.
    template <class Visit>
    void eachGroup(Visit visit) {   // visit(group, id)
        for (uint32_t id = 0; id < session_->group_count; ++id)
            if (OB_GROUP* group = loadedGroup(session_->groups[id])) visit(group, id);
    }
    template <class Visit>
    void eachObject(uint32_t id, Visit visit) {
        if (!session_->groups[id].liveInstances) return;
        for (uint32_t i = 0; i < session_->groups[id].instances.count; ++i)
            if (ob_obinst* instance = session_->groups[id].instanceAt(i)) visit(instance);
    }
    void destroy(ob_obinst* instance, const char* format) {
        TRACE(trace_collected, format, nearAddress(instance), nameOf(instance));
        instance->destroy(1, 1);   // nobody can free it later, should its destructor fail
    }

    void clearMarks() {
        eachGroup([&](OB_GROUP* group, uint32_t id) {
            TraceBlock trace(session_->trace_ctx, trace_steps, "ob_mark_group_instances_as_unused");
            TRACE(trace_steps, "For Group: %s\n", group->nameText());
            eachObject(id, [&](ob_obinst* instance) {
                instance->clearMark();
                if (!baseOf(instance)->holders.count() && !isInUse(instance))
                    destroy(instance, "Collecting unreferenced instance: %#08lX of class %s\n");
            });
            session_->groups[id].mark = 0;
        });
    }

    // A session that was begun by another one has the same groups, and in them the other's objects.
    template <class Visit>
    void eachSession(Visit visit) {
        visit(session_);
        for (obThis* session = session_; session->shares_groups;) visit(session = session->parent);
    }

    bool isInUse(ob_obinst* instance) {
        bool held = false;
        eachSession([&](obThis* session) { held = held || ob_is_held_by_stack(session, instance); });
        return held;
    }

    void markStacks() {
        eachSession([&](obThis* session) {
            if (session->active_calls) ob_mark_object_references_in_stacks(session);
            for (auto* making = session->objects.inMaking; making; making = making->outer) making->object->markUsed();
            // Code that runs stays, also when its object is gone.
            eachRunning(session, [&](OB_GROUP* group) {
                if (group->id < session_->group_count) ob_mark_referenced_groups(session_, group);
            });
        });
    }

    void markGroups() {
        eachGroup([&](OB_GROUP* group, uint32_t id) {
            if (isFunctionGroup(session_->groups[id])) ob_gc_mark_function_groups(session_, group);
            if (isRoot(session_, session_->groups[id], group)) ob_mark_referenced_groups(session_, group);

            TraceBlock trace(session_->trace_ctx, trace_steps, "ob_mark_used_group_instances");
            TRACE(trace_steps, "For Group: %s\n", group->nameText());
            eachObject(id, [&](ob_obinst* instance) {
                TRACE(trace_steps, "Checking object for external references: %#08lX of class %s\n",
                      nearAddress(instance), nameOf(instance));
                if (!instance->getMark()) instance->markIfExternal();
            });
            TRACE(trace_steps, "Marking shared variables\n");
            const OB_LOOKSYM* shared = session_->groups[id].sharedVariables;
            for (uint32_t i = 0; shared && shared->lookup && i < shared->lookup->count; ++i)
                ob_mark_value_references(session_, &shared->lookup->entries[i].cell);
        });
    }

    // What destructors make meanwhile is in use (OB_OBJECT_WORK::sweeping), and so are groups that have objects then.
    void sweep() {
        const platform::Meanwhile level(session_->objects.sweeping, session_->objects.sweeping + 1);
        // What an object has for itself goes with it: its destructor may read that.
        for (const bool areOwnLeft : {false, true})
            eachGroup([&](OB_GROUP* group, uint32_t id) {
                TraceBlock trace(session_->trace_ctx, trace_steps, "ob_sweep_unused_group_instances");
                TRACE(trace_steps, "For Group: %s\n", group->nameText());
                eachObject(id, [&](ob_obinst* instance) {
                    if (!instance->getMark() && (areOwnLeft || !ob_is_rtinst_autoinstantiate(session_, instance)))
                        destroy(instance, "Collecting unused instance: %#08lX of class %s\n");
                });
            });
    }

    void unload() {
        eachGroup([&](OB_GROUP* group, uint32_t id) {
            if (session_->groups[id].mark || session_->groups[id].liveInstances) return;
            TRACE(trace_collected, "Collecting unused group: %s\n", group->nameText());
            ob_remove_group(session_, group);
        });
    }

    void record(OB_TRACE_PHASE phase) {
        if (upper_layers::isTraced(session_, trace_collection)) _ob_trace_event(session_, trace_collection, phase);
    }

    obThis* session_;
};

}   // namespace

// By itself, so that whoever asks too early is answered soon: that is at the end of each call from outside.
[[gnu::noinline]] static void collect(obThis* session) {
    Collection collection(session);
    TraceBlock trace(session->trace_ctx, trace_collected, "ob_run_garbage_collection");
    collection.run();
}

int32_t ob_run_garbage_collection(obThis* session, int32_t force) {
    if (!session->running || session->gc_running) return 0;
    // Ticks wrap around; the difference is right all the same, also when the last run was noted by a clock that is ahead.
    const auto passed = static_cast<int32_t>(platform::ticksLately() - session->gc_last);
    if (force || static_cast<uint32_t>(std::max(passed, 0)) > static_cast<uint32_t>(session->gc_interval))
        collect(session);
    return 0;
}
