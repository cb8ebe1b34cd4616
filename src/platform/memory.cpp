// Reserved ranges are mapped readable and writable at once, without a reservation of swap, and the
// system hands out pages as they are touched. Changing the protection page by page would split the
// mapping, and a process may have only some 65,000 of them: a heap of that many blocks would fail.

#include "platform/memory.h"

#include <sys/mman.h>
#include <unistd.h>

#ifdef KZ_SANITIZE
#include <sanitizer/asan_interface.h>
#endif

void* VirtualAlloc(void* address, uint32_t size, uint32_t type) {
    if (!(type & MEM_RESERVE)) return address;   // committing: the pages come when they are touched
    void* range = mmap(address, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    return range == MAP_FAILED ? nullptr : range;
}

int32_t VirtualFree(void* address, uint32_t size, uint32_t type) {
    if (type & MEM_RELEASE) return munmap(address, size) == 0;
    return madvise(address, size, MADV_DONTNEED) == 0;
}

bool isMapped(const void* address) {
    uintptr_t page = reinterpret_cast<uintptr_t>(address) & -systemPageSize();
    unsigned char resident;
    return mincore(reinterpret_cast<void*>(page), 1, &resident) == 0;
}

uint32_t systemPageSize() {
    return static_cast<uint32_t>(sysconf(_SC_PAGESIZE));
}

uint32_t systemProcessorCount() {
    long count = sysconf(_SC_NPROCESSORS_ONLN);
    return count > 0 ? static_cast<uint32_t>(count) : 1;
}

#ifdef KZ_SANITIZE
void closeToUse(void* address, uint32_t size) {
    __asan_poison_memory_region(address, size);
}

void openToUse(void* address, uint32_t size) {
    __asan_unpoison_memory_region(address, size);
}
#endif
