// The debug console: the process's standard error stream, behind a lock that callers can hold over several pieces.

#include <cstring>

#include "foundation/process/trace.h"
#include "platform/file.h"
#include "platform/lock.h"
#include "platform/user.h"

namespace {

constexpr HANDLE standard_error = 2;

CRITICAL_SECTION consoleLock;
bool isOpen;   // guarded by the lock

}   // namespace

int32_t os_dbg_console_open() {
    Locked locked(consoleLock);
    if (!isOpen) isOpen = AllocConsole();
    return isOpen;
}

int32_t os_dbg_console_write(const char* text) {
    Locked locked(consoleLock);
    uint32_t written;
    return os_dbg_console_open() && WriteFile(standard_error, text, std::strlen(text), &written);
}

int32_t os_dbg_console_lock() {
    EnterCriticalSection(&consoleLock);
    return 1;
}

int32_t os_dbg_console_unlock() {
    LeaveCriticalSection(&consoleLock);
    return 1;
}
