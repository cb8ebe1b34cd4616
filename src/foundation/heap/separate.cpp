// The figures of the reports count these blocks like any others.

#include "foundation/heap/separate.h"

#include <cstdlib>

#include "foundation/heap/buddy.h"
#include "foundation/heap/slots.h"
#include "platform/memory.h"

namespace heap {

namespace {

uint32_t headerSize(uint32_t classIndex, bool debug) {
    return debug ? debug_header_size : classIndex < first_large_class ? sizeof(Block) : large_header_size;
}

void count(uint32_t classIndex, bool debug, int32_t change) {
    bool small = classIndex < first_large_class;
    if (small) countSmallBlocks(classIndex, debug, change);
    else countInUse(classIndex, change);
    countCommitted(change * (small ? unitOf(classIndex, debug) : class_sizes[classIndex]));
}

}  // namespace

Block* takeSeparateBlock(uint32_t classIndex, bool debug) {
    uint32_t header = headerSize(classIndex, debug), capacity = capacityOf(classIndex);
    auto* start = static_cast<char*>(std::malloc(header + capacity + (debug ? guard_size : 0)));
    if (!start) return nullptr;
    count(classIndex, debug, 1);
    Block* block = blockOf(start + header);
    *block = {nullptr, nullptr, has_links | classIndex << 8, nullptr};
    if (debug) block->word |= has_debug_part;
    if (header == sizeof(Block)) return block;
    block->word |= has_large_part;
    *largePart(block) = {nullptr, 0, capacity, 0};
    return block;
}

void returnSeparateBlock(Block* block) {
    uint32_t classIndex = block->classIndex();
    bool debug = isDebug(block);
    count(classIndex, debug, -1);
    block->word = freed_word;
    std::free(static_cast<char*>(block->user()) - headerSize(classIndex, debug));
}

#ifdef KZ_SANITIZE
void openBytes(Block* block, uint32_t size) {
    if (isDebug(block)) return;   // its guard lies there
    auto* user = static_cast<char*>(block->user());
    openToUse(user, size);
    closeToUse(user + size, capacityOf(block->classIndex()) - size);
}
#endif

}  // namespace heap
