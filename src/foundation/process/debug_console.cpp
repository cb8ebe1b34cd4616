/*
 * Opens and writes the debug console under one lock, and formats text for any handle without
 * taking that lock.
 */
#include "foundation/process/debug_console.h"

#include <cstring>

#include "platform/file.h"
#include "platform/lock.h"
#include "platform/text.h"
#include "platform/user.h"

namespace {

constexpr HANDLE standard_error = 2;

// Must admit the thread that already holds it: writing calls the opening function inside, and a
// caller may have locked around both.
CRITICAL_SECTION consoleLock;
bool isOpen;   // guarded by the lock

}   // namespace

int32_t os_dbg_console_open() {
    Locked locked(consoleLock);
    // A failed opening is tried again at the next call.
    if (!isOpen) isOpen = AllocConsole();
    return isOpen;
}

int32_t os_dbg_console_write(const char* text) {
    Locked locked(consoleLock);
    uint32_t written;
    return os_dbg_console_open() && WriteFile(standard_error, text, std::strlen(text), &written);
}

// Needs one unlock from the same thread for each call.
int32_t os_dbg_console_lock() {
    EnterCriticalSection(&consoleLock);
    return 1;
}

int32_t os_dbg_console_unlock() {
    LeaveCriticalSection(&consoleLock);
    return 1;
}

int32_t os_vfprintf(int32_t handle, const char* format, va_list arguments) {
    // Room for the 1,024 bytes that wvsprintfA writes at most, and a NUL.
    char text[1024 + 1];
    uint32_t length = static_cast<uint32_t>(wvsprintfA(text, format, arguments)), written;
    return WriteFile(handle, text, length, &written);
}

int32_t _os_fprintf(int32_t handle, const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    int32_t result = os_vfprintf(handle, format, arguments);
    va_end(arguments);
    return result;
}
