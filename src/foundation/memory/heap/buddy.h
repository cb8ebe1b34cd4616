// The Fibonacci buddy system: blocks of two pages and more.
//
// Address space is reserved in regions that are never released. A region is laid out in blocks of the
// largest classes that fit. A block splits into one of the class below and one of the class below that,
// and two free halves become one again.
//
// A block's descriptor stands apart from it, since the pages of a free block may hold no memory.

#pragma once

#include <cstdint>

#include "platform/near.h"

namespace heap {

struct Block;
struct SharedList;

// What is known of a block that is cut into small ones; the shared lists use it (shared_lists.h).
struct SmallPart {
    Near<SharedList> home;
    Near<Block> firstFree;
    uint32_t away;   // blocks that are not free, or not with the shared list
};

struct BuddyBlock {
    bool inUse;   // taken, or split
    uint32_t size;
    uint32_t classIndex;
    uint32_t committed;   // bytes in use, in whole pages from the start
    uint32_t touched;     // no page after these bytes holds memory
    Near<char> address;
    Near<BuddyBlock> buddy;   // the other half of the parent
    Near<BuddyBlock> parent;
    Near<BuddyBlock> first;   // the halves; null before the first split
    Near<BuddyBlock> second;
    Near<BuddyBlock> previous;   // in the list of free blocks of the class
    Near<BuddyBlock> next;
    SmallPart small;
};
static_assert(sizeof(BuddyBlock) <= 64);

inline constexpr uint32_t least_records = 24 << 10;   // of the heap's own, behind the first region
void reserveFirstRegion(uint32_t size, bool inLargePages);

// A block of the class, or null after a report. It may be larger, up to the other class, where that saves a
// split or a region.
BuddyBlock* takeBuddyBlock(uint32_t classIndex, uint32_t largestClass = 0);
void freeBuddyBlock(BuddyBlock* block);

// Makes that many bytes of the block usable, and gives back what is after them. False after a report.
bool commit(BuddyBlock* block, uint32_t bytes);
void uncommit(BuddyBlock* block);   // for the figures alone: the memory stays

// For what lives elsewhere, or is counted elsewhere. A change is modulo 2^32, so it may be negative.
void countCommitted(uint32_t change);
void countInUse(uint32_t classIndex, uint32_t change);

struct BuddyFigures {
    uint32_t reserved, committed, wasteCount, wasteBytes;
};
BuddyFigures buddyFigures();
uint32_t buddyBlocksInUse(uint32_t classIndex);
uint32_t freeBuddyBlocks(uint32_t classIndex);   // under the lock of `lockBuddySystem`

void lockBuddySystem();
void unlockBuddySystem();

// Memory for the heap's own records, which are never freed: zeros, in whole cache lines so that two threads' records
// don't share one. Null when there is none.
void* allocateForGood(uint32_t size);

}   // namespace heap
