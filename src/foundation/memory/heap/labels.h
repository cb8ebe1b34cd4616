// Debug blocks: the list of all of them, their guards, and the checks.

#pragma once

#include "foundation/memory/heap/block.h"

struct KzHeapAllocInfo;

namespace heap {

void label(Block* block, uint32_t size, const KzHeapAllocInfo& info);
void resizeLabelled(Block* block, uint32_t size);
void unlabel(Block* block);
Block* newestDebugBlock();

// Only debug blocks have something to check. A damaged one is fatal.
void checkDebugBlock(Block* block);
inline void checkBlock(Block* block) {
    if (block->word & has_debug_part) checkDebugBlock(block);   // a freed one too
}

// Takes every lock of the heap but the log's, for those who walk all of it.
void holdEverything();
void releaseEverything();

// A child of `fork` has only the thread that called it. Locks that others held would stay locked for ever, over lists
// that were being changed. So from here on the heap stands still while the process divides. The free blocks that other
// threads kept for themselves are lost to the child: their lists have no lock.
void surviveForks();

class Standstill {
public:
    Standstill() { holdEverything(); }
    ~Standstill() { releaseEverything(); }
    Standstill& operator=(Standstill&&) = delete;
};

}   // namespace heap
