// Threads are the host's; a thread's id is the kernel's, asked once.

#include "platform/thread.h"

#include <sys/syscall.h>
#include <unistd.h>

uint32_t GetCurrentThreadId() {
    static thread_local uint32_t id = static_cast<uint32_t>(syscall(SYS_gettid));
    return id;
}

namespace {
thread_local uint32_t last_error;
}

uint32_t GetLastError() {
    return last_error;
}

void SetLastError(uint32_t error) {
    last_error = error;
}
