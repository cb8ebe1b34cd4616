// The signal handler only writes the report. It is removed before it runs, so when it returns the faulting instruction
// runs again and ends the process as it would have without a handler, with the same address in a core file.

#include "platform/fault.h"

#include <dlfcn.h>

#include <csignal>
#include <cstdio>
#include <initializer_list>

using namespace platform;

namespace {

void (*reportTo)(const char* text);

void onFault(int signal, siginfo_t* fault, void*) {
    char text[600];
    if (OthersCode::describe(text, sizeof text)) {
        reportTo(text);
    } else if (signal == SIGFPE) {
        Dl_info module = {};
        dladdr(fault->si_addr, &module);
        auto offset = static_cast<const char*>(fault->si_addr) - static_cast<const char*>(module.dli_fbase);
        std::snprintf(text, sizeof text, "The process ends: division by zero or overflow in %.300s at offset 0x%x",
                      module.dli_fname ? module.dli_fname : "unknown code", static_cast<unsigned>(offset));
        reportTo(text);
    }
    raise(signal);   // for one that was sent; it waits until we return
}

}   // namespace

ExportedName platform::exportedName(const void* function) {
    Dl_info found = {};
    dladdr(function, &found);
    return {found.dli_sname ? found.dli_sname : "?", found.dli_fname ? found.dli_fname : "?"};
}

void platform::reportFaults(void (*report)(const char* text)) {
    reportTo = report;
    for (const int signal : {SIGFPE, SIGSEGV, SIGBUS, SIGABRT}) {
        struct sigaction current, action = {};
        sigaction(signal, nullptr, &current);
        if (current.sa_handler != SIG_DFL) continue;
        action.sa_sigaction = onFault;
        action.sa_flags = SA_SIGINFO | SA_RESETHAND;
        sigaction(signal, &action, nullptr);
    }
}
