#include "platform/code_space.h"

#include <sys/mman.h>
#include <unistd.h>

#if defined(__x86_64__)
#include <sys/platform/x86.h>
#endif

#include <utility>

#include "platform/memory.h"

namespace {

int makeFile(uint32_t size) {
    const int file = memfd_create("code", MFD_CLOEXEC);
    if (file < 0 || ftruncate(file, size) == 0) return file;
    ::close(file);
    return -1;
}

bool mapToRun(int file, void* place, uint32_t size) {
    return mmap(place, size, PROT_READ | PROT_EXEC, MAP_SHARED | MAP_FIXED, file, 0) == place;
}

alignas(4096) uint8_t first_place[256 << 10];   // a file is mapped over it

}   // namespace

platform::CodeSpace platform::reserveCodeSpace(uint32_t size) {
    const int file = makeFile(size);
    void* place = file >= 0 ? VirtualAlloc(nullptr, size, MEM_RESERVE) : nullptr;
    if (place && mapToRun(file, place, size)) return {static_cast<uint8_t*>(place), size, file};
    if (place) VirtualFree(place, size, MEM_RELEASE);
    if (file >= 0) ::close(file);
    return {};
}

platform::CodeSpace platform::firstCodeSpace() {
    const int file = makeFile(sizeof first_place);
    if (file >= 0 && mapToRun(file, first_place, sizeof first_place)) return {first_place, sizeof first_place, file};
    if (file >= 0) ::close(file);
    return {};
}

bool platform::CodeSpace::write(uint32_t offset, const void* bytes, size_t length) const {
    return pwrite(file, bytes, length, offset) == static_cast<ssize_t>(length);
}

int platform::CodeSpace::copy(uint32_t used) const {
    const int copy = makeFile(size);
    if (copy < 0 || pwrite(copy, run, used, 0) == static_cast<ssize_t>(used)) return copy;
    ::close(copy);
    return -1;
}

bool platform::CodeSpace::changeTo(int copy) {
    if (copy < 0 || !mapToRun(copy, const_cast<uint8_t*>(run), size)) return false;
    ::close(std::exchange(file, copy));
    return true;
}

void platform::CodeSpace::drop(int copy) {
    if (copy >= 0) ::close(copy);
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
