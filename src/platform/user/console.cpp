// The console is the terminal that the process was started from; a debugger is a process that traces this one.

#include <csignal>
#include <fstream>
#include <string>

#include "platform/user.h"

int32_t AllocConsole() {
    return 1;   // the standard error stream is always there
}

void DebugBreak() {
    std::ifstream status("/proc/self/status");
    for (std::string word; status >> word;) {
        if (word != "TracerPid:") continue;
        int tracer = 0;
        status >> tracer;
        if (tracer != 0) std::raise(SIGTRAP);
        return;
    }
}
