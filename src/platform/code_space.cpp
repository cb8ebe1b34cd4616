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
    CodeSpace space{};
    void* place = ftruncate(file, size) == 0 ? VirtualAlloc(nullptr, size, MEM_RESERVE) : nullptr;
    if (place) {
        void* written = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
        void* run = mmap(place, size, PROT_READ | PROT_EXEC, MAP_SHARED | MAP_FIXED, file, 0);
        if (written != MAP_FAILED && run != MAP_FAILED) {
            space = {static_cast<uint8_t*>(written), static_cast<uint8_t*>(run), size};
        } else {
            if (written != MAP_FAILED) munmap(written, size);
            VirtualFree(place, size, MEM_RELEASE);
        }
    }
    ::close(file);
    return space;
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
