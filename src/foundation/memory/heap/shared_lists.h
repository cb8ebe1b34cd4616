// Free small blocks for all threads: a list for each slot, size class and kind.
//
// Blocks are cut from pieces of some pages, and a piece holds blocks of one list only. The list keeps its free
// blocks by the piece that they lie in. So a piece whose blocks are all free is known at once, and its memory
// goes back to the buddy system: what a class needed at its peak serves others later.

#pragma once

#include <atomic>
#include <cstdint>

#include "foundation/memory/heap/block.h"
#include "foundation/memory/heap/sizes.h"

namespace heap {

inline constexpr uint32_t most_slots = 32;
inline constexpr uint32_t small_classes = first_large_class;

// Changed by one thread at a time, and read by any.
class Count {
public:
    void add(int32_t change) { value_.store(get() + change, std::memory_order_relaxed); }
    uint32_t get() const { return value_.load(std::memory_order_relaxed); }

private:
    std::atomic<uint32_t> value_;
};

// Free blocks, linked by `owner`.
struct Chain {
    Block* first;
    uint32_t count;
};

// Up to that many blocks without a debug part, at least one; none when there is no memory. When the slot has no
// free ones and another one has many, those serve.
Chain takeFromSlot(uint32_t slot, uint32_t classIndex, uint32_t most);
Block* takeDebugBlock(uint32_t slot, uint32_t classIndex);

// Back to the lists that they came from.
void returnToSlots(Chain blocks);

constexpr uint32_t unitOf(uint32_t classIndex, bool debug) {
    return roundUpToAlignment(class_sizes[classIndex] + (debug ? overhead : sizeof(Block)));
}

// Which block of the buddy system a page belongs to, for those that are cut into smaller blocks.
BuddyBlock*& pieceAt(const void* address);

// Counts blocks that live elsewhere.
void countSmallBlocks(uint32_t classIndex, bool debug, int32_t change);

struct SharedFigures {
    uint32_t free, made;              // blocks
    uint32_t pieces, bytes, carved;   // `carved` is the part of the bytes that has been cut into blocks
};
SharedFigures sharedFigures(uint32_t classIndex, bool debug);

bool pagesAreDear();   // before the first block (platform/memory.h)

void lockSharedLists();
void unlockSharedLists();

}   // namespace heap
