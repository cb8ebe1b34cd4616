// Small blocks: free lists for each size class and thread slot.
//
// A thread belongs to a slot, and a block returns to the slot that it was taken from, whoever frees it. A
// slot's lists are shared and have locks. Each thread holds some of its slot's free blocks by itself; it
// exchanges them with the shared lists many at a time.
//
// So a thread that frees what it allocated itself seldom meets a lock, and never another thread's data.

#pragma once

#include <atomic>
#include <bit>
#include <cstdint>

#include "foundation/heap/block.h"
#include "foundation/heap/sizes.h"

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

// Memory that is cut into blocks from its start.
struct Piece {
    char* next;
    char* end;
};

// A thread's own free blocks. When the thread ends they wait for the next one.
struct alignas(64) OwnLists {
    uint32_t  word;                       // of the slot's blocks, without their class
    Piece     piece;                      // new blocks are cut from it
    Count     carved;                     // bytes of all blocks cut by the thread
    Block*    first[small_classes];
    Count     free[small_classes];
    Count     made[small_classes];        // blocks cut by the thread
    OwnLists* next;                       // of all there are
    bool      taken;                      // by a living thread
};
inline constexpr uint32_t most_own_blocks = 64;   // of one class

// The calling thread's; null before its first small block and at its end. The model saves a call at each use.
extern constinit thread_local OwnLists* ownLists __attribute__((tls_model("initial-exec")));

// The short way to a block: null when the thread has none at hand.
inline Block* takeOwnBlock(uint32_t classIndex) {
    OwnLists* own = ownLists;
    if (!own) return nullptr;
    Block* block = own->first[classIndex];
    if (!block) return nullptr;
    own->first[classIndex] = block->owner;
    own->free[classIndex].add(-1);
    *block = {nullptr, nullptr, own->word | classIndex << 8, nullptr};
    return block;
}

// Whether it is a plain small block of the thread's slot, and not free.
inline bool isOwnBlock(const Block* block) {
    return ownLists && std::rotr(block->word ^ ownLists->word, 8) < small_classes;   // only the class differs
}

// The short way back, for a block without parent and children. False when it is not the thread's own, or
// when the thread has enough of them.
inline bool returnOwnBlock(Block* block) {
    OwnLists* own = ownLists;
    uint32_t classIndex = block->classIndex();
    if (!isOwnBlock(block) || own->free[classIndex].get() >= most_own_blocks) return false;
    block->word = freed_word;
    block->owner = own->first[classIndex];
    own->first[classIndex] = block;
    own->free[classIndex].add(1);
    return true;
}

// A block with its header written, apart from the labels of a debug block; null when there is no memory.
Block* takeSmallBlock(uint32_t classIndex, bool debug);
void returnSmallBlock(Block* block);

constexpr uint32_t unitOf(uint32_t classIndex, bool debug) {
    return class_sizes[classIndex] + (debug ? overhead : sizeof(Block));
}

// Counts blocks that live elsewhere.
void countSmallBlocks(uint32_t classIndex, bool debug, int32_t change);

struct SmallFigures {
    uint32_t free[2], inUse[2];           // without and with a debug part
};
SmallFigures smallFigures(uint32_t classIndex);

struct ChunkFigures {
    uint32_t count, carved, unused;
};
ChunkFigures chunkFigures();

void lockSlots();     // and the chunk
void unlockSlots();

}  // namespace heap
