// Cells are cut from the class's current chunk. A chunk whose rest is too small for its class goes on as a
// chunk of the next class below that it can still serve.
//
// A free cell doesn't know its chunk, and the lists of free cells are long. So the search for chunks that are wholly
// free runs seldom: only after so many cells have been freed that its cost for each of them is small.

#include "foundation/memory/heap/pool.h"

#include <new>

#include "foundation/memory/heap/labels.h"
#include "foundation/memory/heap/report.h"
#include "foundation/memory/heap/shared_lists.h"
#include "foundation/memory/heap/tree.h"
#include "foundation/memory/skzheap.h"
#include "platform/thread.h"

namespace heap {

namespace {

// Serves the small requests of a pool that has reached the threshold from cells, and passes the
// others to the ordinary allocator. A request takes the cell of its class that was freed last,
// else cuts one from the class's current chunk, else adds a chunk. Freeing pushes the cell on its
// class's list; the chunk learns nothing of it until a search sums the free bytes of each chunk.
// These steps share the pool's lists and byte counts without a lock, so allocating and freeing
// open a PoolUse first.
constexpr KzHeapAllocInfo pool_info{"MemoryPool", "allocPool", "free", "skzheap", 570};
constexpr KzHeapAllocInfo chunk_info{"PoolBuffer", "alloc", "free", "skzheap", 572};

constexpr uint32_t cellSize(uint32_t classIndex) {
    return roundUpToAlignment(class_sizes[classIndex] + cell_header_size);
}

// The bytes that must have been freed since the last search: the first applies when a pool wants
// another chunk, the second when a cell is freed.
constexpr uint32_t least_search = 64 << 10, many_free_bytes = 16 << 20;

template <class Visit>
void eachChunkList(MemoryPool* pool, Visit visit) {
    visit(pool->retired);
    for (PoolBuffer*& list : pool->chunks) visit(list);
}

// Takes what `isGone` says out of a list that is linked by `link`.
template <class Item, class Link, class IsGone>
void takeOut(Item*& list, Link link, IsGone isGone) {
    // The link is read before isGone runs, because that may free the item. Kept items are pushed
    // on a new list, which reverses their order. For a class's chunks this does no harm, as each
    // of them has room for at least one more cell.
    Item *kept = nullptr, *next = nullptr;
    for (Item* item = list; item; item = next) {
        next = item->*link;
        if (isGone(item)) continue;
        item->*link = kept;
        kept = item;
    }
    list = kept;
}

// `away` counts the bytes of a chunk's free cells, and marks it when all are free.
void giveBackFreeChunks(MemoryPool* pool) {
    constexpr uint32_t all = UINT32_MAX;
    eachChunkList(pool, [](PoolBuffer* chunk) {
        for (; chunk; chunk = chunk->next) chunk->memory->small.away = 0;
    });
    // A chunk that has moved down holds cells of several classes, so bytes are summed instead of
    // cells. If cells of 64 and 32 bytes were cut from it, used is 96, and it counts as free only
    // when both are in the lists.
    for (uint32_t i = 0; i < first_large_class; ++i)
        for (Block* cell = pool->freeCells[i]; cell; cell = cell->owner)
            pieceAt(cell->user())->small.away += cellSize(i);
    eachChunkList(pool, [](PoolBuffer* chunk) {
        for (; chunk; chunk = chunk->next)
            if (chunk->memory->small.away == chunk->used) chunk->memory->small.away = all;
    });
    // The links of free cells lie inside the chunks, so the cells must leave their lists while
    // that memory is still there.
    for (Block*& list : pool->freeCells)
        takeOut(list, &Block::owner, [](Block* cell) { return pieceAt(cell->user())->small.away == all; });
    eachChunkList(pool, [&](PoolBuffer*& list) {
        takeOut(list, &PoolBuffer::next, [&](PoolBuffer* chunk) {
            if (chunk->memory->small.away != all) return false;
            pool->freeBytes -= chunk->used;
            pool->total -= chunk->memory->size;
            freeBuddyBlock(chunk->memory);
            release(blockOf(chunk));
            return true;
        });
    });
    // The free cells that remain share their chunks with cells in use. They become the new base,
    // so that they don't set off the next search.
    pool->keptBytes = pool->freeBytes;
}

// Compares the bytes freed since the last search with the limit or a quarter of the pool,
// whichever is more: with a limit of 64 KB and a total of 400 KB it takes 100 KB. Reuse may have
// brought freeBytes below keptBytes, so keptBytes is lowered first; otherwise the unsigned
// difference would wrap to a huge number.
bool hasManyFree(MemoryPool* pool, uint32_t least) {
    pool->keptBytes = std::min(pool->keptBytes, pool->freeBytes);
    return pool->freeBytes - pool->keptBytes >= std::max(least, pool->total / 4);
}

// Makes a chunk for ten cells current.
PoolBuffer* addChunk(MemoryPool* pool, uint32_t classIndex) {
    if (hasManyFree(pool, least_search)) giveBackFreeChunks(pool);
    Block* record = allocate(sizeof(PoolBuffer), &chunk_info, nullptr);
    if (!record) return nullptr;
    BuddyBlock* memory =
        takeBuddyBlock(std::max(classOf(10 * cellSize(classIndex)), first_large_class), last_leaf_class);
    if (!memory) {
        release(record);
        return nullptr;
    }
    // Every page leads to the chunk's BuddyBlock, so that the search can get from a cell's address
    // to its chunk.
    for (uint32_t page = 0; page < memory->size; page += page_size) pieceAt(memory->address + page) = memory;
    auto* chunk = static_cast<PoolBuffer*>(record->user());
    *chunk = {memory, memory->address, 0, memory->size, pool->chunks[classIndex]};
    pool->total += memory->size;
    return pool->chunks[classIndex] = chunk;
}

// Keeps the rule that a chunk in a class's list has room for another cell, so cutCell needn't test
// for it. The chunk must be the head of its list. A lower class takes it only if its cells are
// smaller than the rest: with cells of 64, 48 and 32 bytes, a rest of 48 goes from the first to
// the third.
void moveOn(MemoryPool* pool, PoolBuffer* chunk, uint32_t classIndex) {
    uint32_t left = chunk->capacity - chunk->used;
    if (left >= cellSize(classIndex)) return;
    pool->chunks[classIndex] = chunk->next;
    while (classIndex > 0 && cellSize(classIndex) >= left) --classIndex;
    PoolBuffer*& list = cellSize(classIndex) < left ? pool->chunks[classIndex] : pool->retired;
    chunk->next = list;
    list = chunk;
}

Block* cutCell(MemoryPool* pool, uint32_t classIndex) {
    PoolBuffer* chunk = pool->chunks[classIndex];
    if (!chunk) chunk = addChunk(pool, classIndex);
    if (!chunk) return nullptr;
    uint32_t used = chunk->used + cellSize(classIndex);
    // Pages are committed as cells reach them. On failure used hasn't changed yet, so the chunk
    // stays consistent and a later request can try again.
    if (used > chunk->memory->committed && !commit(chunk->memory, roundUpToPages(used))) return nullptr;
    char* start = chunk->address + chunk->used;
    chunk->used = used;
    moveOn(pool, chunk, classIndex);
    return blockOf(start + cell_header_size);
}

Block* takeCell(MemoryPool* pool, uint32_t classIndex) {
    Block* cell = pool->freeCells[classIndex];
    if (cell) {
        // In a free cell owner links to the next free one. In a cell in use it names the pool,
        // which is how freeCell finds it.
        pool->freeCells[classIndex] = cell->owner;
        pool->freeBytes -= cellSize(classIndex);
    } else {
        cell = cutCell(pool, classIndex);
    }
    if (!cell) return nullptr;
    cell->word = classIndex << 8;
    cell->owner = blockOf(pool);
    return cell;
}

Block* allocateCell(uint32_t classIndex, uint32_t size, const KzHeapAllocInfo* info, MemoryPool* pool) {
    if (flag(check_always)) KzHeap_checkAll();
    Block* cell = takeCell(pool, classIndex);
    if (cell) {
        traceBlock(cell, "allocFromPool");
    } else {
        KzHeap_exception("allocFromPool(type %s, size %u) failed", info ? info->type : malloc_info.type, size);
        KzHeap_dump(2);
    }
    return cell;
}

Block* allocateInPool(uint32_t size, const KzHeapAllocInfo* info, MemoryPool* pool) {
    Block* parent = blockOf(pool);
    if (isFreed(parent)) fail(parent, "alloc: parent was already freed");
    uint32_t classIndex = classOf(size);
    // A cell has only the short header, so large and debug blocks stay ordinary children even
    // beyond the threshold.
    if (separate_blocks || classIndex >= first_large_class || flag(debug_blocks)) return allocate(size, info, parent);
    if (pool->total >= settings.poolThreshold) return allocateCell(classIndex, size, info, pool);
    Block* block = isPlain() && !parent->owner ? takeOwnBlock(classIndex) : nullptr;
    if (!block) return allocate(size, info, parent);
    attach(block, parent);
    return block;
}

void freeChunkList(PoolBuffer* chunk) {
    while (chunk) {
        // Releasing the record takes the link with it, so the link is read first.
        PoolBuffer* next = chunk->next;
        freeBuddyBlock(chunk->memory);
        release(blockOf(chunk));
        chunk = next;
    }
}

}   // namespace

#ifdef KZ_DEBUG
// A nested use finds its own thread's id and sets pool_ to null, so that only the outermost
// destructor clears the mark. Otherwise the inner one would hide a second thread that enters while
// the outer use goes on.
PoolUse::PoolUse(MemoryPool* pool) : pool_(pool) {
    if (!pool) return;
    uint32_t self = GetCurrentThreadId(), inside = 0;
    if (pool->threadInside.compare_exchange_strong(inside, self)) return;
    if (inside != self) fail(blockOf(pool), "pool is used by two threads at once (%u and %u)", inside, self);
    pool_ = nullptr;
}

PoolUse::~PoolUse() {
    if (pool_) pool_->threadInside = 0;
}
#endif

void freeCell(Block* cell) {
    // Pieces from describePiece are lasting and leave here, before their owner is looked at, which
    // may be null.
    if (cell->word & is_lasting || letGo(cell)) return;
    MemoryPool* pool = cell->owner && !isFreed(cell->owner) ? poolOf(cell->owner) : nullptr;
    if (!pool) fail(cell, "free: block has no child header, parent is not memory pool");
    PoolUse use(pool);
    // The class must be read before the freed mark replaces the word.
    const uint32_t classIndex = cell->classIndex();
    Block*& list = pool->freeCells[classIndex];
    cell->word = freed_word;
    cell->owner = list;
    list = cell;
    pool->freeBytes += cellSize(classIndex);
    if (pool->freeBytes >= many_free_bytes && hasManyFree(pool, many_free_bytes)) giveBackFreeChunks(pool);
}

// The pool's lists are not reset and still point to what was freed, so the pool must not serve or
// take back cells afterwards.
void freeChunks(MemoryPool* pool) {
    freeChunkList(pool->retired);
    for (PoolBuffer* chunk : pool->chunks) freeChunkList(chunk);
}

}   // namespace heap

using namespace heap;

MemoryPool* KzHeap_allocPool(void* userData) {
    Block* block = allocate(sizeof(MemoryPool), &pool_info, nullptr);
    if (!block) return nullptr;
    auto* pool = new (block->user()) MemoryPool{};
    pool->userData = userData;
    block->word |= is_pool;
    return pool;
}

void* KzHeap_allocFromPool(uint32_t size, const KzHeapAllocInfo* info, MemoryPool* pool) {
    if (!pool) fail(nullptr, "allocFromPool: pool is NULL");
    if (size > maximum_size) {
        KzHeap_exception("allocPerm(%u) failed: buddy system maximum size = %u", size, maximum_size);
        return nullptr;
    }
    PoolUse use(pool);
    Block* block = allocateInPool(size, info, pool);
    return block ? block->user() : nullptr;
}

uint32_t KzHeap_poolSize(MemoryPool* pool) {
    if (!pool) fail(nullptr, "poolSize: pool is NULL");
    // Taking and freeing cells doesn't change this figure: a chunk counts in full from when it is
    // added until it is given back.
    return pool->total;
}

void* KzHeap_userData(MemoryPool* pool) {
    if (!pool) fail(nullptr, "poolSize: pool is NULL");
    return pool->userData;
}

void KzHeap_freePool(MemoryPool* pool) {
    if (!pool) fail(nullptr, "freePool: pool is NULL");
    release(blockOf(pool));
}
