// Storage contexts: memory by lifetime. What every function of the foundation owes its caller: it knows no scripts, its result tells a failure,
// and what it hands out lies in the context that it was given, or is the caller's. One thread at a time uses an object, unless it has a lock.
//
// A context owns a ring of sub-pools. A block is allocated in one of them, or in the context's root when the pool is null, and goes with
// it at the latest; it can also be freed or resized on its own. Whatever shares a lifetime (a session, a group, a parse) gets a sub-pool,
// and nobody frees its pieces.
// Allocation takes no lock: a context is used by one thread at a time.

#pragma once

#include "foundation/export.h"
#include "foundation/memory/skzheap.h"
#include "platform/lock.h"

// A storage heap: a memory pool and the settings that callers store with it.
struct MEM_POOL {
    MemoryPool* heapPool;
    CRITICAL_SECTION lock;   // guards the settings and the statistics walk, never an allocation
    MEM_POOL* self;
    void* reserved1;
    uint16_t granularity;
    uint16_t fast;
    uint32_t pageSize;
    uint32_t threshold;
    int32_t reserved2;
    uint32_t creationFlags;
    uint32_t reserved3;
    uint32_t reserved4;
};

struct STG_POOL {
    STG_POOL* next;
    STG_POOL* prev;
    MEM_POOL* heap;
    char* name;   // 64 bytes: "@SP@" and the pool's name
};

struct STG_CONTEXT {
    MEM_POOL* rootHeap;
    uint32_t pageSize;
    uint32_t subPoolFlags;
    uint32_t reserved1;
    STG_POOL* ringHead;   // the root pool; sub-pools follow it, the newest first
    uint32_t reserved2;
};

struct STG_STATISTICS {
    uint32_t usedBlocks, totalBytes, heapBytes, totalBytesAgain, usedBytes, freeBytes;
};

KZ_API STG_CONTEXT* kzstg_begin(uint32_t pageSize);   // null when there is no memory
KZ_API STG_CONTEXT* kzstg_begin_allocflags(uint32_t pageSize, uint32_t flags);
KZ_API STG_CONTEXT* kzstg_begin_nofast(uint32_t pageSize);
KZ_API int32_t kzstg_end(STG_CONTEXT* context);
KZ_API STG_POOL* kzstg_new_pool(STG_CONTEXT* context);
KZ_API STG_POOL* kzstg_new_pool_nofast(STG_CONTEXT* context);
KZ_API STG_POOL* kzstg_new_pool_sized_nofast(STG_CONTEXT* context, uint32_t pageSize);
KZ_API uint32_t kzstg_free_pool(STG_CONTEXT* context, STG_POOL* pool);
KZ_API void kzstg_set_pool_name(STG_CONTEXT* context, STG_POOL* pool, const char* name);
KZ_API int32_t kzstg_set_poolpagesize(STG_CONTEXT* context, uint32_t pageSize);
KZ_API uint32_t kzstg_heap_set_page_size(MEM_POOL* heap, uint32_t pageSize);

KZ_API void* kzstg_alc(STG_CONTEXT* context, uint32_t length, STG_POOL* pool);   // null for length 0
KZ_API int32_t kzstg_fee(STG_CONTEXT* context, void* block);                     // any heap block; null is ignored
KZ_API void* kzstg_realc(STG_CONTEXT* context, void* block, uint32_t length, STG_POOL* pool);
KZ_API uint32_t kzstg_sz(STG_CONTEXT* context, void* block);
KZ_API uint32_t kzstg_stat(STG_CONTEXT* context, STG_STATISTICS* statistics);
KZ_API uint32_t kzstg_nextGeneration();

// Entry points that outside code links to and that do nothing; their arguments are ignored.
KZ_API int16_t kzstg_write_debug(const void*, const void*, const void*);   // 1
KZ_API void kzstg_dumpLeaks(uint32_t);
KZ_API void kzstg_dumpHeap();
KZ_API void kzstg_set_next_pool();
KZ_API void kzstg_validate();
KZ_API void* kzstg_alloc_align();
KZ_API void* kzstg_realloc_align();
KZ_API void* kzstg_dballoc();
KZ_API void* kzstg_dbrealloc();
KZ_API void* kzstg_dbstrdup();
KZ_API void* kzstg_dbbegin();
KZ_API void* kzstg_dbbegin_allocflags();
KZ_API void* kzstg_get_pointer_subpool();

// Storage heaps on their own.
inline constexpr uint32_t mem_zero_fill = 1;       // allocation and reallocation
inline constexpr uint32_t mem_in_place_only = 8;   // reallocation
MEM_POOL* MemPoolInit(uint32_t creationFlags);
int32_t MemPoolFree(MEM_POOL* heap);
void* MemAllocPtr(MEM_POOL* heap, uint32_t length, uint32_t flags);
int32_t MemFreePtr(void* block);
void* MemReAllocPtr(void* block, uint32_t length, uint32_t flags);

// A zero-filled record in a pool; null when there is no memory. Its destructor never runs.
template <class Record>
Record* newRecord(STG_CONTEXT* context, STG_POOL* pool = nullptr) {
    void* block = kzstg_alc(context, sizeof(Record), pool);
    return block ? static_cast<Record*>(__builtin_memset(block, 0, sizeof(Record))) : nullptr;
}
