// The console is the terminal that the process was started from; a debugger is a process that traces this one.

#include <csignal>
#include <fstream>
#include <string>

#include "platform/user.h"
#include "platform/within_memory.h"

int32_t AllocConsole() {
    return 1;   // the standard error stream is always there
}

void DebugBreak() {
    const int tracer = withinMemory(0, [] {
        std::ifstream status("/proc/self/status");
        int process = 0;
        for (std::string word; status >> word;)
            if (word == "TracerPid:") return status >> process, process;
        return 0;
    });
    if (tracer != 0) std::raise(SIGTRAP);
}
