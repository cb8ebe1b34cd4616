// Each thread's own free blocks: small ones, and large ones up to 100 KB.
//
// A thread belongs to a slot, and a block returns to the slot that it was taken from, whoever frees it. A
// slot's lists are shared and have locks (shared_lists.h). Each thread holds some free blocks by itself; it
// exchanges them with the shared lists many at a time.
//
// So a thread that frees what it allocated itself seldom meets a lock, and never another thread's data.
//
// Of the larger blocks a thread keeps some bytes whole. The buddy system would join them with their neighbours, and split
// them again for the next block of that size.

#pragma once

#include <bit>
#include <cstdint>

#include "foundation/memory/heap/block.h"
#include "foundation/memory/heap/shared_lists.h"

namespace heap {

inline constexpr uint32_t own_large_classes = 6;   // 8 to 84 KB

// A thread's own free blocks. When the thread ends they wait for the next one.
struct alignas(64) OwnLists {
    uint32_t word;   // of the slot's blocks, without their class
    Block* first[small_classes];
    Count free[small_classes];
    Block* large[own_large_classes];
    uint32_t largeBytes;
    OwnLists* next;   // of all there are
    bool taken;       // by a living thread
};
inline constexpr uint32_t most_own_blocks = 64;             // of one small class
inline constexpr uint32_t most_own_large_bytes = 2 << 20;   // of all large classes

// The calling thread's; null before its first small block and at its end. The model saves a call at each use.
extern constinit thread_local OwnLists* ownLists __attribute__((tls_model("initial-exec")));

// Fast path of an allocation: a block from the calling thread's free list, or null when that is empty.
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

// Fast path of freeing a block without parent and children. False when the block is of another slot, or the
// thread's free list is full.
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

// A large block that still has its part of the buddy system. Its header is to be written; null when there is none.
Block* takeOwnLargeBlock(uint32_t classIndex);
bool returnOwnLargeBlock(Block* block);   // false when it is for the buddy system

// A block with its header written, apart from the labels of a debug block; null when there is no memory.
Block* takeSmallBlock(uint32_t classIndex, bool debug);
void returnSmallBlock(Block* block);

struct SmallFigures {
    uint32_t free, inUse;
};
SmallFigures smallFigures(uint32_t classIndex, bool debug);

void lockSlots();   // and the shared lists
void unlockSlots();

}   // namespace heap
