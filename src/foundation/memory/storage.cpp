// Storage contexts over the heap's memory pools: one pool for the context's root, one for each sub-pool.
//
// The context's record, its ring of sub-pool nodes and the root's name live in the root heap, so ending the
// context needs no more than freeing the heaps.

#include "foundation/memory/storage.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <new>
#include <utility>

namespace {

constexpr uint32_t root_flags = 0x8002, sub_pool_flags = 0x8000;
constexpr uint32_t default_page_size = 0x4000;
constexpr uint32_t name_size = 64;
constexpr char name_prefix[] = "@SP@";

constexpr KzHeapAllocInfo allocation{"void*", "MemAllocPtr", "MemFreePtr", "file?", 0};
constexpr KzHeapAllocInfo reallocation{"void*", "MemReAllocPtr", "MemFreePtr", "file?", 0};
constexpr KzHeapAllocInfo heap_creation{"MEM_POOL", "MemPoolInit", "MemPoolFree", "file?", 0};

// Cuts the name so that prefix, text and terminator fit the 64 bytes: 64 - 4 - 1 leaves 59
// characters, so a name of 70 is cut and gets its NUL at index 63.
void setName(char* record, const char* name) {
    constexpr uint32_t prefix = sizeof name_prefix - 1;
    size_t length = strnlen(name, name_size - prefix - 1);
    std::memcpy(record, name_prefix, prefix);
    std::memcpy(record + prefix, name, length);
    record[prefix + length] = 0;
}

// A null heap gives a null record, so a caller may chain this after a heap creation that failed
// and test only the result.
char* newName(MEM_POOL* heap, const char* name) {
    auto* record = static_cast<char*>(MemAllocPtr(heap, name_size, mem_zero_fill));
    if (record) setName(record, name);
    return record;
}

MEM_POOL* newHeap(uint32_t creationFlags) {
    MEM_POOL* heap = MemPoolInit(creationFlags);
    if (heap) heap->threshold = 0;
    return heap;
}

// A null pool stands for the root only if there is a context. With both null the result is null,
// which kzstg_alc turns into a failed allocation.
STG_POOL* poolOrRoot(STG_CONTEXT* context, STG_POOL* pool) {
    return pool || !context ? pool : context->ringHead;
}

// The node keeps its own links, so it must be freed or linked anew afterwards. Never for the head:
// the context would still point to it.
void unlink(STG_POOL* pool) {
    pool->prev->next = pool->next;
    pool->next->prev = pool->prev;
}

}   // namespace

// ---- contexts and sub-pools ---------------------------------------------------------------------------

STG_CONTEXT* kzstg_begin(uint32_t pageSize) {
    MEM_POOL* root = newHeap(root_flags);
    char* name = newName(root, "<default>");
    auto* context = static_cast<STG_CONTEXT*>(MemAllocPtr(root, sizeof(STG_CONTEXT), mem_zero_fill));
    auto* head = static_cast<STG_POOL*>(MemAllocPtr(root, sizeof(STG_POOL), mem_zero_fill));
    if (!name || !context || !head) {
        MemPoolFree(root);
        return nullptr;
    }
    *head = {head, head, root, name};
    // Only the low 16 bits count: 0x12000 becomes 0x2000, while 0 and 0x10000 both give the
    // default of 0x4000.
    uint32_t asked = pageSize & 0xFFFF;
    *context = {root, asked ? asked : default_page_size, sub_pool_flags, 0, head, 0};
    return context;
}

STG_CONTEXT* kzstg_begin_allocflags(uint32_t pageSize, uint32_t) {
    return kzstg_begin(pageSize);
}

STG_CONTEXT* kzstg_begin_nofast(uint32_t pageSize) {
    return kzstg_begin(pageSize);
}

// Sub-pool heaps have no parent and are reached through nodes in the root heap, so they go first;
// freeing the root earlier would lose them. Each round frees the node after the head, until the
// head points to itself. The context lies in the root heap too and is gone on return.
int32_t kzstg_end(STG_CONTEXT* context) {
    STG_POOL* head = context->ringHead;
    while (head->next != head) kzstg_free_pool(context, head->next);
    return MemPoolFree(context->rootHeap);
}

STG_POOL* kzstg_new_pool(STG_CONTEXT* context) {
    auto* pool = static_cast<STG_POOL*>(MemAllocPtr(context->rootHeap, sizeof(STG_POOL), 0));
    MEM_POOL* heap = pool ? newHeap(context->subPoolFlags) : nullptr;
    char* name = newName(heap, "<none>");
    // A missing name also covers a failed node or heap, since null is passed along. Both calls
    // below accept null.
    if (!name) {
        MemPoolFree(heap);
        MemFreePtr(pool);
        return nullptr;
    }
    STG_POOL* head = context->ringHead;
    *pool = {head->next, head, heap, name};
    // The new node's links must be set before this line, which reaches the old first node through
    // pool->next. In an empty ring that is the head itself, so both its links come to point to the
    // new node.
    head->next = pool->next->prev = pool;
    return pool;
}

STG_POOL* kzstg_new_pool_nofast(STG_CONTEXT* context) {
    return kzstg_new_pool(context);
}

STG_POOL* kzstg_new_pool_sized_nofast(STG_CONTEXT* context, uint32_t) {
    return kzstg_new_pool(context);
}

// The root pool can't be freed. That returns a value other than 0 all the same, like a pool that was freed.
uint32_t kzstg_free_pool(STG_CONTEXT* context, STG_POOL* pool) {
    if (!pool) return 0;
    if (pool == context->ringHead) return static_cast<uint32_t>(reinterpret_cast<uintptr_t>(context));
    // The neighbours and the heap are reached through the node, so the node is freed last. The
    // name lies in the pool's heap and goes with it.
    unlink(pool);
    MemPoolFree(pool->heap);
    MemFreePtr(pool);
    return 1;
}

void kzstg_set_pool_name(STG_CONTEXT* context, STG_POOL* pool, const char* name) {
    setName(poolOrRoot(context, pool)->name, name);
}

int32_t kzstg_set_poolpagesize(STG_CONTEXT* context, uint32_t pageSize) {
    context->pageSize = pageSize;
    return 1;
}

uint32_t kzstg_heap_set_page_size(MEM_POOL* heap, uint32_t pageSize) {
    Locked locked(heap->lock);
    return std::exchange(heap->pageSize, pageSize);
}

// ---- blocks -------------------------------------------------------------------------------------------

void* kzstg_alc(STG_CONTEXT* context, uint32_t length, STG_POOL* pool) {
    pool = poolOrRoot(context, pool);
    return length && pool ? MemAllocPtr(pool->heap, length, 0) : nullptr;
}

int32_t kzstg_fee(STG_CONTEXT*, void* block) {
    return MemFreePtr(block);
}

// The pool counts only for a null block; an existing one stays in the pool it came from. Length 0
// frees the block, and the null result is then no failure.
void* kzstg_realc(STG_CONTEXT* context, void* block, uint32_t length, STG_POOL* pool) {
    if (!block) return kzstg_alc(context, length, pool);
    if (length) return MemReAllocPtr(block, length, 0);
    MemFreePtr(block);
    return nullptr;
}

uint32_t kzstg_sz(STG_CONTEXT*, void* block) {
    return KzHeap_size(block);
}

// Single blocks are not counted: only the heaps' sizes are known.
uint32_t kzstg_stat(STG_CONTEXT* context, STG_STATISTICS* statistics) {
    uint32_t bytes = 0;
    STG_POOL* head = context ? context->ringHead : nullptr;
    for (STG_POOL* pool = head; pool; pool = pool->next == head ? nullptr : pool->next) {
        Locked locked(pool->heap->lock);
        bytes += KzHeap_poolSize(pool->heap->heapPool);
    }
    *statistics = {0, bytes, bytes, bytes, 0, 0};
    return bytes;
}

// The first call returns 2, the next 3. The counter is atomic, so threads that call at once get
// different numbers until the 32 bits wrap.
uint32_t kzstg_nextGeneration() {
    static std::atomic<uint32_t> generation{2};
    return generation++;
}

// ---- storage heaps --------------------------------------------------------------------------------------

MEM_POOL* MemPoolInit(uint32_t creationFlags) {
    void* memory = KzHeap_alloc(sizeof(MEM_POOL), &heap_creation, nullptr);
    if (!memory) return nullptr;
    auto* heap = new (memory) MEM_POOL{};
    heap->self = heap;
    heap->granularity = 8;
    heap->pageSize = 8192;
    heap->threshold = 0x40000;
    heap->reserved2 = -2;
    heap->creationFlags = creationFlags;
    // The pool carries the heap as its user data, which is how MemReAllocPtr gets from a block to
    // its heap.
    heap->heapPool = KzHeap_allocPool(heap);
    if (heap->heapPool) return heap;
    KzHeap_free(heap);
    return nullptr;
}

// No thread may still hold or want the lock. The record lies outside its own pool, so it is freed
// separately, after the pool that it points to.
int32_t MemPoolFree(MEM_POOL* heap) {
    if (!heap) return 0;
    DeleteCriticalSection(&heap->lock);
    KzHeap_freePool(heap->heapPool);
    KzHeap_free(heap);
    return 1;
}

void* MemAllocPtr(MEM_POOL* heap, uint32_t length, uint32_t flags) {
    if (!heap) return nullptr;
    void* block = KzHeap_allocFromPool(length, &allocation, heap->heapPool);
    return block && (flags & mem_zero_fill) ? std::memset(block, 0, length) : block;
}

int32_t MemFreePtr(void* block) {
    KzHeap_free(block);
    return block != nullptr;
}

// On a move the old block is freed only once the new one is filled, so the caller still has it
// when that allocation fails. With mem_zero_fill, growth from 100 to 300 bytes clears bytes 100 to
// 299.
void* MemReAllocPtr(void* block, uint32_t length, uint32_t flags) {
    if (!block) return nullptr;
    uint32_t current, minimum, maximum;
    KzHeap_sizeEx(block, &current, &minimum, &maximum);
    bool fits = minimum <= length && length <= maximum;
    if (!fits && (flags & mem_in_place_only)) return nullptr;

    void* result;
    if (fits) {
        result = KzHeap_resize(block, current, length, minimum, maximum);
    } else {
        // The block must be a direct child of a pool from MemPoolInit, whose user data is a
        // MEM_POOL. The new block gets the same parent and so the same lifetime.
        auto* heap = static_cast<MEM_POOL*>(KzHeap_userData(static_cast<MemoryPool*>(KzHeap_parent(block))));
        result = KzHeap_alloc(length, &reallocation, heap->heapPool);
        if (result) std::memcpy(result, block, std::min(length, current));
    }
    if (!result) return nullptr;
    if ((flags & mem_zero_fill) && length > current)
        std::memset(static_cast<char*>(result) + current, 0, length - current);
    if (!fits) KzHeap_free(block);
    return result;
}

// ---- entry points that do nothing -----------------------------------------------------------------------

int16_t kzstg_write_debug(const void*, const void*, const void*) {
    return 1;
}
void kzstg_dumpLeaks(uint32_t) {}
void kzstg_dumpHeap() {}
void kzstg_set_next_pool() {}
void kzstg_validate() {}
void* kzstg_alloc_align() {
    return nullptr;
}
void* kzstg_realloc_align() {
    return nullptr;
}
void* kzstg_dballoc() {
    return nullptr;
}
void* kzstg_dbrealloc() {
    return nullptr;
}
void* kzstg_dbstrdup() {
    return nullptr;
}
void* kzstg_dbbegin() {
    return nullptr;
}
void* kzstg_dbbegin_allocflags() {
    return nullptr;
}
void* kzstg_get_pointer_subpool() {
    return nullptr;
}
