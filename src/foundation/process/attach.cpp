// Starting the library up and shutting it down.
//
// The steps run on one thread, while the host's loader keeps others away. Each subsystem has one place in the table
// of steps; a place that nobody has taken counts as done.
//
// This file is the last one of the library that is linked. So `attachment` is made after all other global objects and
// destroyed before them: the subsystems find everything in order.

#include "foundation/process/attach.h"

#include <cstdio>

#include "foundation/memory/heap/report.h"
#include "foundation/process/tasks.h"
#include "platform/fault.h"
#include "platform/memory.h"
#include "platform/module.h"
#include "toolkit/user.h"

namespace {

struct Step {
    int32_t (*attach)(HMODULE module);
    void (*detach)();
};

constinit Step steps[5];
constinit HMODULE thisModule;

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
    platform::keepPlaceOfCompanions();
    if (!process::allocateTaskSlots())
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
}

}   // namespace

process::AttachStep::AttachStep(process::AttachOrder order, int32_t (*attach)(HMODULE module), void (*detach)()) {
    steps[static_cast<int>(order)] = {attach, detach};
}

int32_t DllMain(HMODULE module, uint32_t reason, void* endOfProcess) {
    if (reason == DLL_PROCESS_ATTACH) startUp(module);
    if (reason == DLL_PROCESS_DETACH) shutDown();
    if (reason == DLL_PROCESS_DETACH && !endOfProcess) process::freeTaskSlots();   // else threads may still use them
    return 1;
}

void WEP(int32_t) {}

HMODULE process::libraryModule() {
    return thisModule;
}

namespace {

struct Attachment {
    Attachment() { DllMain(GetModuleHandleA("rari80.dll"), DLL_PROCESS_ATTACH, nullptr); }
    ~Attachment() { DllMain(process::libraryModule(), DLL_PROCESS_DETACH, this); }
} attachment;

}   // namespace
