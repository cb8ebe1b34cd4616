// The heap: every allocation of the library comes from here, also those of `operator new`.
//
// Large blocks come from a Fibonacci buddy system over reserved address space, small ones from free
// lists for each size class and thread slot. A block may own others, which are freed with it, and a
// block may be a memory pool, which serves small cells of its own. In debug mode blocks carry the place
// of their allocation and a guard after the user's bytes.
//
// Misuse (a second free, a damaged guard) is fatal: a report in the heap log, then abort. Running out
// of memory is not: a report, and null.

#pragma once

#include <cstdint>
#include <cstdio>

#include "foundation/export.h"

// Where a block comes from, for debug blocks and reports.
struct KzHeapAllocInfo {
    const char* type;
    const char* allocating;   // name of the allocating operation
    const char* freeing;
    const char* file;
    uint32_t line;
};

struct MemoryPool;

KZ_API int32_t KzHeap_init();
KZ_API void* KzHeap_alloc(uint32_t size, const KzHeapAllocInfo* info, void* parent);
KZ_API void* KzHeap__alloc(uint32_t size, const char* type, const char* allocating, const char* freeing,
                           const char* file, uint32_t line, void* parent);
KZ_API void* KzHeap_malloc(uint32_t size);
KZ_API void* KzHeap_calloc(uint32_t count, uint32_t size);
KZ_API void* KzHeap_realloc(void* block, uint32_t size);
KZ_API void KzHeap_free(void* block);   // null is ignored; children go first
KZ_API void KzHeap_freeIfParent(void* block);
KZ_API void KzHeap_adopt(void* child, void* parent);
KZ_API void* KzHeap_parent(void* block);
KZ_API uint32_t KzHeap_size(void* block);   // usable bytes; exactly what was asked for in debug mode
KZ_API void KzHeap_sizeEx(void* block, uint32_t* current, uint32_t* minimum, uint32_t* maximum);
KZ_API void* KzHeap_resize(void* block, uint32_t current, uint32_t size, uint32_t minimum, uint32_t maximum);

KZ_API MemoryPool* KzHeap_allocPool(void* userData);
KZ_API void* KzHeap_allocFromPool(uint32_t size, const KzHeapAllocInfo* info, MemoryPool* pool);
KZ_API uint32_t KzHeap_poolSize(MemoryPool* pool);
KZ_API void* KzHeap_userData(MemoryPool* pool);
KZ_API void KzHeap_freePool(MemoryPool* pool);
KZ_API uint32_t KzHeap_totalSizeVM();

// Checks, reports and the switches of the flags word.
KZ_API void KzHeap_check(void* block);
KZ_API void KzHeap_checkAll();
KZ_API void KzHeap_dump(int32_t mode);
// A callback must not use the heap: others may wait for the log with the heap's locks in hand.
KZ_API FILE* KzHeap_log(FILE* file, void (*callback)(const char* line));
KZ_API void KzHeap_error(const char* format, ...) __attribute__((format(printf, 1, 2)));
KZ_API void KzHeap_exception(const char* format, ...) __attribute__((format(printf, 1, 2)));
KZ_API int32_t KzHeap_setCheckInterval(int32_t calls);
KZ_API uint32_t KzHeap_showFullPath(int32_t on);
KZ_API uint32_t KzHeap_showBufferMaximumBytes(uint32_t bytes);
KZ_API uint32_t KzHeap_checkOn();
KZ_API uint32_t KzHeap_checkOff();
KZ_API uint32_t KzHeap_debugOn();
KZ_API uint32_t KzHeap_debugOff();
KZ_API uint32_t KzHeap_traceOn();
KZ_API uint32_t KzHeap_traceOff();
