#include "sessions/unfinished.h"

#include <algorithm>
#include <atomic>
#include <unordered_map>

#include "platform/clock.h"
#include "platform/lasting.h"
#include "platform/thread.h"
#include "platform/within_memory.h"
#include "sessions/dispatch.h"

namespace {

struct Work {
    uint32_t count = 0;
    bool isLeftBehind = false;
};
using Sessions = std::unordered_map<const void*, Work>;

constinit CRITICAL_SECTION guard;
constinit std::atomic<uint32_t> progress{0};   // calls and other work that has come to its end
constinit std::atomic<int32_t> waits{0};       // that are going on: else nobody asks for progress

// Those with something to do. Some of them may still run when the process ends.
Sessions& unfinished() {
    return platform::lasting<Sessions>();
}

bool isAnyAwaited() {
    const Locked locked(guard);
    return std::ranges::any_of(unfinished(), [](const auto& each) { return !each.second.isLeftBehind; });
}

}   // namespace

void sessions::beginUnfinished(const void* sessionObject) {
    const Locked locked(guard);
    withinMemory(false,
                 [&] { return ++unfinished()[sessionObject].count != 0; });   // without memory nobody waits for it
}

void sessions::endUnfinished(const void* sessionObject) {
    const Locked locked(guard);
    ++progress;
    const auto known = unfinished().find(sessionObject);
    if (known == unfinished().end()) return;
    known->second.isLeftBehind = false;
    if (--known->second.count == 0) unfinished().erase(known);
}

void sessions::hasFinishedCall(const void* sessionObject) {
    if (!waits) return;
    const Locked locked(guard);
    progress += unfinished().contains(sessionObject);
}

bool sessions::waitForUnfinished(obThis* session) {
    constexpr uint32_t moment = 5000;   // milliseconds without any progress
    ++waits;
    uint32_t before = progress, since = GetTickCount();
    while (isAnyAwaited()) {
        if (before != progress) {
            before = progress;
            since = GetTickCount();
        } else if (GetTickCount() - since >= moment) {
            leaveUnfinished();
        }
        if (session) ob_run_dispatch_loop(session, 0, 1);
        Sleep(1);
    }
    --waits;
    const Locked locked(guard);
    return unfinished().empty();
}

void sessions::leaveUnfinished() {
    const Locked locked(guard);
    for (auto& [sessionObject, work] : unfinished()) work.isLeftBehind = true;
}
