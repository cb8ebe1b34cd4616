#include "platform/code_space.h"

#include <sys/mman.h>
#include <unistd.h>

#if defined(__x86_64__)
#include <sys/platform/x86.h>
#endif

#include "platform/memory.h"

platform::CodeSpace platform::reserveCodeSpace(uint32_t size) {
    const int file = memfd_create("code", MFD_CLOEXEC);
    if (file < 0) return {};
    void* place = ftruncate(file, size) == 0 ? VirtualAlloc(nullptr, size, MEM_RESERVE) : nullptr;
    if (place && mmap(place, size, PROT_READ | PROT_EXEC, MAP_SHARED | MAP_FIXED, file, 0) == place)
        return {static_cast<uint8_t*>(place), size, file};
    if (place) VirtualFree(place, size, MEM_RELEASE);
    ::close(file);
    return {};
}

bool platform::CodeSpace::write(uint32_t offset, const void* bytes, size_t length) const {
    return pwrite(file, bytes, length, offset) == static_cast<ssize_t>(length);
}

// The C library has asked the processor already. Whoever asks again, as the compiler's built-in function does when the
// program starts, takes long on a virtual machine.
bool platform::canRound() {
#if defined(__x86_64__)
    return CPU_FEATURE_ACTIVE(SSE4_1);
#else
    return false;
#endif
}
