#include "sessions/timers.h"

#include <list>

#include "class_fields.h"
#include "objmgr/classes/class_id.h"
#include "objmgr/handlers/call.h"
#include "objmgr/instances/holders.h"
#include "objmgr/session/session.h"
#include "objmgr/session/session_memory.h"
#include "platform/lasting.h"
#include "platform/lock.h"
#include "platform/thread.h"
#include "platform/within_memory.h"
#include "toolkit/message.h"

namespace {

constexpr uint32_t running_field = system_classes::IntervalTimer::Running,
                   interval_field = system_classes::IntervalTimer::Interval;   // of the timing class
constexpr ob_vtable_id timer_event{24};

struct Running {
    obThis* session;
    uint32_t thread;
    uint32_t timer;
    // Registered, so this record never moves. Null when the object was destroyed. Only the thread that it belongs to
    // looks at it.
    Near<ob_obinst> object;
};

}   // namespace

struct ob_timer_object_mgr {
    CRITICAL_SECTION lock;
    std::list<Running> running;

    // The first one of this thread for which the answer is true; null without one.
    template <class IsWanted>
    Running* find(IsWanted isWanted) {
        Locked locked(lock);
        for (Running& entry : running)
            if (entry.thread == GetCurrentThreadId() && isWanted(entry)) return &entry;
        return nullptr;
    }

    void remove(Running* entry) {
        std::list<Running> removed;
        {
            Locked locked(lock);
            auto place = running.begin();
            while (&*place != entry) ++place;
            removed.splice(removed.begin(), running, place);
        }
        KillTimer(0, entry->timer);
        if (entry->object) ob_clear_instance_ref(entry->session, &entry->object);   // may run a script
    }
};

HRESULT ob_get_timer_object_mgr(ob_timer_object_mgr** out) {
    *out = &platform::lasting<ob_timer_object_mgr>();
    return S_OK;
}

void sessions::forgetTimers(obThis* session) {
    auto& manager = platform::lasting<ob_timer_object_mgr>();
    while (Running* entry = manager.find([&](const Running& entry) { return entry.session == session; }))
        manager.remove(entry);
}

void sessions::endUnheldTimers(obThis* session) {
    auto& manager = platform::lasting<ob_timer_object_mgr>();
    while (Running* entry = manager.find([&](const Running& entry) {
        return entry.session == session && entry.object && ob_object_reference_count(session, entry.object) == 1;
    }))
        manager.remove(entry);
}

void obTimerProc(HWND, uint32_t, uint32_t timer, uint32_t) {
    auto& manager = platform::lasting<ob_timer_object_mgr>();
    Running* entry = manager.find([&](const Running& entry) { return entry.timer == timer; });
    if (!entry) return;
    if (!entry->object) {
        manager.remove(entry);
        return;
    }
    // The event may stop the timer, and then nothing else may hold the object.
    HeldObject object(entry->session, entry->object);
    OB_DATA_NODE result;
    object->invokeStatic(nullptr, timer_event, 0, nullptr, &result);
}

namespace {

constexpr double longest_interval = 4294967295.0;   // in milliseconds

bool isRunning(ob_obinst* object, bool* answered) {
    OB_DATA_NODE field;
    *answered = object && object->getField(running_field, &field) >= 0;
    return *answered && !field.isNull() && field.unsignedInteger;
}

bool setRunning(ob_obinst* object, bool running) {
    OB_DATA_NODE value;
    value.set(running, short_flags, type_boolean);
    return object->setField(running_field, &value) >= 0;
}

bool setInterval(obThis* session, ob_obinst* object, double seconds) {
    double* copy = ob_dup_double(session, &seconds);
    OB_DATA_NODE value;
    value.set(nearAddress(copy), pointer_flags, type_double);
    return copy && object->setField(interval_field, &value) >= 0;
}

bool start(obThis* session, ob_obinst* object, double seconds) {
    const double milliseconds = seconds * 1000;
    bool answered;
    if (!(seconds > 0) || milliseconds >= longest_interval + 1 || isRunning(object, &answered) || !answered)
        return false;
    std::list<Running> made;
    const bool isMade = withinMemory(false, [&] {
        made.push_back({session, GetCurrentThreadId(), 0, object});
        return true;
    });
    if (!isMade) return false;
    Running& entry = made.front();
    entry.timer = SetTimer(0, 0, static_cast<uint32_t>(milliseconds), obTimerProc);
    if (!entry.timer) return false;
    ob_insert_inst_ref_dbg(session, object, &entry.object, __FILE__, __LINE__);
    {
        auto& manager = platform::lasting<ob_timer_object_mgr>();
        Locked locked(manager.lock);
        manager.running.splice(manager.running.end(), made);
    }
    return setInterval(session, object, seconds) && setRunning(object, true);
}

bool stop(ob_obinst* object) {
    bool answered;
    if (!isRunning(object, &answered)) return false;
    auto& manager = platform::lasting<ob_timer_object_mgr>();
    if (Running* entry = manager.find([&](const Running& entry) { return entry.object == object; }))
        manager.remove(entry);
    return setRunning(object, false);
}

int32_t answer(obThis* session, bool done) {
    return sysfunc::giveInteger(session, done ? 1 : -1);
}

}   // namespace

int32_t timer_Start(obThis* session, int32_t count) {
    const double seconds = sysfunc::Arguments(session, count).real();   // 0 for null
    return answer(session, start(session, session->current_instance, seconds));
}

int32_t timer_Stop(obThis* session, int32_t) {
    return answer(session, stop(session->current_instance));
}
