// The start-up and shut-down chains, and the thread slots.
//
// The chains run on one thread, while the host's loader keeps others away. Each subsystem has one place in the
// table of steps; a place that nobody has taken counts as done.

#include "foundation/process/tasks.h"

#include <algorithm>
#include <cerrno>
#include <cfenv>
#include <cstdio>

#include "foundation/memory/heap/report.h"
#include "platform/fault.h"
#include "platform/thread.h"
#include "platform/user.h"

namespace {

struct Step {
    int32_t (*attach)(HMODULE module);
    void (*detach)();
};

constexpr int32_t info_count = 4;

constinit Step steps[5];
constinit HMODULE thisModule;
constinit uint32_t sessionSlot = TLS_OUT_OF_INDEXES;
constinit uint32_t infoSlots[info_count] = {TLS_OUT_OF_INDEXES, TLS_OUT_OF_INDEXES, TLS_OUT_OF_INDEXES,
                                            TLS_OUT_OF_INDEXES};

// Only what is still missing after an earlier attempt.
bool allocateSlot(uint32_t& slot) {
    if (slot == TLS_OUT_OF_INDEXES) slot = TlsAlloc();
    return slot != TLS_OUT_OF_INDEXES;
}

void freeSlot(uint32_t& slot) {
    if (slot != TLS_OUT_OF_INDEXES) TlsFree(slot);
    slot = TLS_OUT_OF_INDEXES;
}

void reportFault(const char* text) {
    heap::writeLine("%s", text);
    if (heap::hasLogOfItsOwn()) std::fprintf(stderr, "%s\n", text);
}

bool attach(process::AttachOrder order) {
    const Step& step = steps[static_cast<int>(order)];
    return !step.attach || step.attach(thisModule);
}

void detach(process::AttachOrder order) {
    const Step& step = steps[static_cast<int>(order)];
    if (step.detach) step.detach();
}

void startUp(HMODULE module) {
    thisModule = module;
    if (!allocateSlot(sessionSlot) || !std::ranges::all_of(infoSlots, allocateSlot))
        MessageBoxA(0, "Could not allocate five Thread Local Storage Variables", "Load Failure",
                    MB_TASKMODAL | MB_ICONHAND);
    platform::reportFaults(reportFault);

    if (!attach(process::AttachOrder::window) || !attach(process::AttachOrder::ole)) return;
    if (attach(process::AttachOrder::controls)) attach(process::AttachOrder::transport);
    attach(process::AttachOrder::settings);
}

void shutDown() {
    for (process::AttachOrder order : {process::AttachOrder::transport, process::AttachOrder::controls,
                                       process::AttachOrder::ole, process::AttachOrder::window})
        detach(order);
    freeSlot(sessionSlot);
    std::ranges::for_each(infoSlots, freeSlot);
}

bool isInfoSlot(int32_t index) {
    return index >= 0 && index < info_count;
}

}   // namespace

process::AttachStep::AttachStep(process::AttachOrder order, int32_t (*attach)(HMODULE module), void (*detach)()) {
    steps[static_cast<int>(order)] = {attach, detach};
}

int32_t DllMain(HMODULE module, uint32_t reason, void*) {
    if (reason == DLL_PROCESS_ATTACH) startUp(module);
    if (reason == DLL_PROCESS_DETACH) shutDown();
    return 1;
}

void WEP(int32_t) {}

HMODULE process::libraryModule() {
    return thisModule;
}

bool process::takeRangeError() {
    if (!std::fetestexcept(FE_OVERFLOW | FE_DIVBYZERO)) return false;
    std::feclearexcept(FE_ALL_EXCEPT);
    errno = ERANGE;
    return true;
}

// ---- the slots of the calling thread -------------------------------------------------------------------

obThis* rt_get_current_this() {
    return static_cast<obThis*>(TlsGetValue(sessionSlot));
}

int32_t rt_is_running_exe() {
    constexpr int32_t deployed = 2;
    obThis* session = rt_get_current_this();
    return session && readSessionMode && readSessionMode(session) == deployed;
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
