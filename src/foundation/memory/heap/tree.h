// Allocating and freeing whole blocks, with what they own.
//
// Nearly every call takes the fast path for small blocks. The slow path does everything else: large blocks, debug
// blocks, parents with children, checks and traces.

#pragma once

#include "foundation/memory/heap/pool.h"
#include "foundation/memory/heap/separate.h"
#include "foundation/memory/heap/settings.h"
#include "foundation/memory/heap/slots.h"

struct KzHeapAllocInfo;

namespace heap {

extern const KzHeapAllocInfo malloc_info;

Block* allocate(uint32_t size, const KzHeapAllocInfo* info, Block* parent);   // null after a report
void release(Block* block);
void releaseUser(void* user);   // null is ignored

// Makes the block the first child. It has no parent yet, and no children.
inline void attach(Block* child, Block* parent) {
    MemoryPool* pool = poolOf(parent);
    PoolUse use(pool);
    child->owner = parent;
    child->previous = nullptr;
    child->next = parent->next;
    if (child->next) child->next->previous = child;
    parent->next = child;
    if (pool) pool->total += class_sizes[child->classIndex()];
}

inline void* allocateAlone(uint32_t size) {
    if (!separate_blocks && size <= class_sizes[small_classes - 1] && isPlain())
        if (Block* block = takeOwnBlock(smallClassOf(size))) return block->user();
    Block* block = allocate(size, &malloc_info, nullptr);
    return block ? block->user() : nullptr;
}

// The same as `releaseUser`, and faster for a small block that owns nothing and belongs to nobody.
inline void releaseAlone(void* user) {
    Block* block = blockOf(user);
    const bool isAlone = block->word & has_links && !block->owner && !block->next;
    if (separate_blocks || !isPlain() || !isAlone || !returnOwnBlock(block)) releaseUser(user);
}

}   // namespace heap
