#include "window/timers.h"

#include <algorithm>
#include <map>

#include "objmgr/handlers/call.h"
#include "platform/clock.h"
#include "platform/lasting.h"
#include "platform/lock.h"
#include "sessions/runtime_data.h"
#include "toolkit/message.h"
#include "window/active_objects.h"
#include "window/events/dispatch.h"

using namespace sysfunc;

namespace {

constexpr uint32_t window_timer = 1;   // its number; the window's procedure makes the event of it
constexpr uint32_t idle_event = 20;    // of the application

// A timer without a window is known by its number alone.
struct IdleSessions {
    CRITICAL_SECTION lock;
    std::map<uint32_t, obThis*> byTimer;
};

obThis* sessionOf(uint32_t timer) {
    IdleSessions& sessions = platform::lasting<IdleSessions>();
    const Locked lock(sessions.lock);
    const auto found = sessions.byTimer.find(timer);
    return found == sessions.byTimer.end() ? nullptr : found->second;
}

void tick(HWND, uint32_t, uint32_t timer, uint32_t now) {   // each second
    obThis* session = sessionOf(timer);
    FN_RUNTIME_DATA* data = session ? session->window_data : nullptr;
    if (!data || !data->application || (now - data->lastActivity) / 1000 < data->idleInterval) return;
    FN_InstEventById(session, data->application, idle_event);
    if ((data = session->window_data)) data->lastActivity = now;
}

bool startIdle(obThis* session) {
    FN_RUNTIME_DATA& data = *session->window_data;
    if (data.idleTimer) return true;
    const uint32_t timer = SetTimer(0, 0, 1000, tick);
    if (!timer) return false;
    IdleSessions& sessions = platform::lasting<IdleSessions>();
    const Locked lock(sessions.lock);
    sessions.byTimer[timer] = session;
    data.idleTimer = timer;
    return true;
}

}   // namespace

void timers::stopIdle(obThis* session) {
    FN_RUNTIME_DATA* data = session->window_data;
    if (!data || !data->idleTimer) return;
    KillTimer(0, data->idleTimer);
    IdleSessions& sessions = platform::lasting<IdleSessions>();
    const Locked lock(sessions.lock);
    sessions.byTimer.erase(data->idleTimer);
    data->idleTimer = data->idleInterval = 0;
}

// For the given window, or that in whose event the script runs. An interval of 0 ends it.
SYSTEM_FUNCTION(fnTimer) {
    Arguments arguments(session, count);
    const double seconds = arguments.real();
    const bool isNamed = arguments.hasMore();
    const FN_CTLDATA* named = isNamed ? FN_CtlFromInst(session, arguments.object()) : nullptr;
    if (arguments.anyNull()) return giveInteger(session, -1, true);
    const HWND current = session->window_data ? session->window_data->eventWindow : 0;
    const HWND window = isNamed ? named ? named->window : 0 : current;
    if (!FN_ActObjHasHwnd(session, window)) return giveInteger(session, -1);
    const auto milliseconds = static_cast<uint32_t>(std::clamp(seconds * 1000, 0.0, 4294967295.0));
    const bool isDone = milliseconds ? SetTimer(window, window_timer, milliseconds, nullptr) != 0
                                     : KillTimer(window, window_timer) != 0;
    return giveInteger(session, isDone ? 1 : -1);
}

SYSTEM_FUNCTION(fnIdle) {
    Arguments arguments(session, count);
    const int32_t seconds = arguments.number();
    if (arguments.anyNull()) return giveInteger(session, -1, true);
    if (!session->window_data) return giveInteger(session, -1);
    FN_RUNTIME_DATA& data = *session->window_data;
    if (seconds <= 0) {
        const bool wasOn = data.idleTimer != 0;
        timers::stopIdle(session);
        return giveInteger(session, wasOn ? 1 : -1);
    }
    data.lastActivity = GetTickCount();
    data.idleInterval = static_cast<uint32_t>(seconds);
    return giveInteger(session, startIdle(session) ? 1 : -1);
}
