// Memory pools: blocks that own others and, once they are large, serve small cells of their own.
//
// Up to a threshold a pool's blocks are ordinary ones, and the pool their parent. Beyond it small requests
// are cut from chunks that belong to the pool: a cell has a header of 8 bytes and a free list in the pool. Chunks whose
// cells are all free go back to the buddy system when the pool wants another chunk, or when many are free.
//
// A pool is used by one thread at a time and takes no lock. Debug builds stop when two threads are inside.

#pragma once

#include <atomic>

#include "foundation/memory/heap/block.h"
#include "foundation/memory/heap/buddy.h"
#include "foundation/memory/heap/sizes.h"

namespace heap {

// A chunk of a pool.
struct PoolBuffer {
    BuddyBlock* memory;
    char* address;
    uint32_t used;
    uint32_t capacity;
    PoolBuffer* next;
};

}   // namespace heap

struct MemoryPool {
    uint32_t total;   // the class sizes of its ordinary children and the sizes of its chunks
    void* userData;
    heap::PoolBuffer* retired;                           // chunks without room
    heap::PoolBuffer* chunks[heap::first_large_class];   // the first is the one that cells are cut from
    heap::Block* freeCells[heap::first_large_class];
    uint32_t freeBytes;   // of the free cells
    uint32_t keptBytes;   // of those that were left when chunks were given back
#ifdef KZ_DEBUG
    std::atomic<uint32_t> threadInside;
#endif
};

namespace heap {

// The pool that a block is; null when it is none.
inline MemoryPool* poolOf(Block* block) {
    return block->word & is_pool ? static_cast<MemoryPool*>(block->user()) : nullptr;
}

// Stands for one thread's work on a pool; null is allowed.
class PoolUse {
public:
#ifdef KZ_DEBUG
    explicit PoolUse(MemoryPool* pool);
    ~PoolUse();

private:
    MemoryPool* pool_;   // null also inside another use by the same thread
#else
    explicit PoolUse(MemoryPool*) {}
#endif
};

// Describes a piece of the caller's own block as if it were a cell of the pool. Whoever has its address may ask for its
// size, resize and free it, and it moves to the pool when it grows. Freeing does nothing. The header lies at `place`; the
// piece after it is returned.
inline void* describePiece(void* place, uint32_t classIndex, MemoryPool* pool) {
    Block* piece = blockOf(static_cast<char*>(place) + cell_header_size);
    piece->word = is_lasting | classIndex << 8;
    piece->owner = pool ? blockOf(pool) : nullptr;
    return piece->user();
}

void freeCell(Block* cell);
void freeChunks(MemoryPool* pool);

}   // namespace heap
