#include "foundation/process/tasks.h"

#include <algorithm>
#include <array>

#include "platform/thread.h"

namespace {

constexpr int32_t info_count = 4;

constinit uint32_t sessionSlot = TLS_OUT_OF_INDEXES;
constinit auto infoSlots = [] {
    std::array<uint32_t, info_count> all;
    all.fill(TLS_OUT_OF_INDEXES);
    return all;
}();

// Only what is still missing after an earlier attempt.
bool allocateSlot(uint32_t& slot) {
    if (slot == TLS_OUT_OF_INDEXES) slot = TlsAlloc();
    return slot != TLS_OUT_OF_INDEXES;
}

void freeSlot(uint32_t& slot) {
    if (slot != TLS_OUT_OF_INDEXES) TlsFree(slot);
    slot = TLS_OUT_OF_INDEXES;
}

bool isInfoSlot(int32_t index) {
    return index >= 0 && index < info_count;
}

}   // namespace

bool process::allocateTaskSlots() {
    return allocateSlot(sessionSlot) && std::ranges::all_of(infoSlots, allocateSlot);
}

void process::freeTaskSlots() {
    freeSlot(sessionSlot);
    std::ranges::for_each(infoSlots, freeSlot);
}

obThis* rt_get_current_this() {
    return static_cast<obThis*>(TlsGetValue(sessionSlot));
}

int32_t rt_is_running_exe() {
    constexpr int32_t deployed = 2;
    obThis* session = rt_get_current_this();
    return session && process::readSessionMode && process::readSessionMode(session) == deployed;
}

int32_t rt_add_task(obThis* session) {
    TlsSetValue(sessionSlot, session);
    return 1;
}

int32_t rt_move_thread(obThis* session) {
    rt_clear_thread();
    return rt_add_task(session);
}

int32_t rt_clear_thread() {
    int32_t cleared = TlsSetValue(sessionSlot, nullptr);
    for (uint32_t slot : infoSlots) cleared = TlsSetValue(slot, nullptr);
    return cleared;
}

int32_t rt_free_task() {
    rt_clear_thread();
    return 1;
}

void* rt_get_current_task_info(int32_t index) {
    return isInfoSlot(index) ? TlsGetValue(infoSlots[index]) : nullptr;
}

int32_t rt_set_current_task_info(int32_t index, void* value) {
    return isInfoSlot(index) && TlsSetValue(infoSlots[index], value);
}

int32_t rt_get_free_task_slot() {
    return -1;
}
