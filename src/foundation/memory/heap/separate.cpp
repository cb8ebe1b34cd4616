// The figures of the heap's reports count these blocks like any others.
//
// A freed block is poisoned and waits in the queue of its size class. When the queue is full, its oldest block is
// used again. Between blocks lie poisoned bytes.

#include "foundation/memory/heap/separate.h"

#include "foundation/memory/heap/buddy.h"
#include "foundation/memory/heap/slots.h"
#include "platform/lock.h"
#include "platform/memory.h"

namespace heap {

namespace {

// Gives each block a stretch of memory with closed bytes behind it and keeps freed stretches
// closed for a while, so that the address sanitizer notices stray accesses. takeSeparateBlock gets
// a stretch from a queue or cuts a new one, opens it and writes the header; returnSeparateBlock
// marks the header, closes the stretch and queues it. Both derive the sizes from the class and the
// debug flag, and these must agree, or a stretch would come back with wrong bounds. Without
// KZ_SANITIZE takeMemory gives null, and no block comes from here.
uint32_t headerSize(uint32_t classIndex, bool debug) {
    return debug ? debug_header_size : classIndex < first_large_class ? sizeof(Block) : large_header_size;
}

void count(uint32_t classIndex, bool debug, int32_t change) {
    bool small = classIndex < first_large_class;
    if (small)
        countSmallBlocks(classIndex, debug, change);
    else
        countInUse(classIndex, change);
    countCommitted(change * (small ? unitOf(classIndex, debug) : class_sizes[classIndex]));
}

#ifdef KZ_SANITIZE

struct Freed {
    Freed* next;
};

// A queue serves one class, with or without debug part, so its stretches are equally long and the
// oldest fits without a search.
struct Queue {
    Freed* first;
    Freed* last;
    uint32_t bytes;
};

constexpr uint32_t closed_bytes = 32, most_waiting = 1 << 20, piece_size = 1 << 20;

constinit CRITICAL_SECTION queueLock;
constinit Queue queues[class_count][2];
constinit char *next, *end;   // new blocks are cut from here

// The caller holds queueLock. Sizes above 256 KB get a mapping of their own; smaller ones share a
// piece, whose unused rest is dropped when the next piece begins. At first next and end are both
// null, so the first request makes a piece.
char* cutNew(uint32_t size) {
    const bool isLarge = size > piece_size / 4;
    if (isLarge || static_cast<uint32_t>(end - next) < size) {
        const uint32_t bytes = isLarge ? roundUpToPages(size) : piece_size;
        auto* piece = static_cast<char*>(VirtualAlloc(nullptr, bytes, MEM_RESERVE | MEM_COMMIT));
        if (!piece) return nullptr;
        platform::closeToUse(piece, bytes);
        if (isLarge) return piece;
        next = piece;
        end = piece + bytes;
    }
    char* start = next;
    next += size;
    return start;
}

char* takeMemory(uint32_t size, Queue& queue) {
    Locked locked(queueLock);
    // Leaves 32 to 47 closed bytes behind the block and keeps the next start on a multiple of 16:
    // 100 bytes become 144. returnMemory must round the same way, or the queue's count would
    // drift.
    size = (size + closed_bytes + 15) & ~15u;
    Freed* oldest = queue.bytes > most_waiting ? queue.first : nullptr;
    if (!oldest) return cutNew(size);
    // The link lies in closed memory, so it is opened before it is read.
    platform::openToUse(oldest, sizeof *oldest);
    queue.first = oldest->next;
    queue.bytes -= size;
    return reinterpret_cast<char*>(oldest);
}

void returnMemory(char* start, uint32_t size, Queue& queue) {
    Locked locked(queueLock);
    auto* freed = reinterpret_cast<Freed*>(start);
    platform::openToUse(freed, sizeof *freed);
    freed->next = nullptr;
    // Only first tells whether the queue is empty; last may still point to a stretch that has been
    // taken out.
    if (queue.first) {
        platform::openToUse(queue.last, sizeof *freed);
        queue.last->next = freed;
        platform::closeToUse(queue.last, sizeof *freed);
    } else {
        queue.first = freed;
    }
    queue.last = freed;
    platform::closeToUse(start, size);
    queue.bytes += (size + closed_bytes + 15) & ~15u;
}

#else   // these blocks are never asked for

struct Queue {
} queues[class_count][2];
char* takeMemory(uint32_t, Queue&) {
    return nullptr;
}
void returnMemory(char*, uint32_t, Queue&) {}

#endif

uint32_t wholeSize(uint32_t classIndex, bool debug) {
    return headerSize(classIndex, debug) + capacityOf(classIndex) + (debug ? guard_size : 0);
}

}   // namespace

Block* takeSeparateBlock(uint32_t classIndex, bool debug) {
    uint32_t header = headerSize(classIndex, debug), capacity = capacityOf(classIndex);
    char* start = takeMemory(wholeSize(classIndex, debug), queues[classIndex][debug]);
    if (!start) return nullptr;
    platform::openToUse(start, wholeSize(classIndex, debug));
    count(classIndex, debug, 1);
    Block* block = blockOf(start + header);
    *block = {nullptr, nullptr, has_links | classIndex << 8, nullptr};
    if (debug) block->word |= has_debug_part;
    // A small block without debug part ends here. Debug blocks go on and get a large part whatever
    // their class.
    if (header == sizeof(Block)) return block;
    block->word |= has_large_part;
    *largePart(block) = {nullptr, 0, capacity, 0};
    return block;
}

void returnSeparateBlock(Block* block) {
    // Class and debug flag are read before the freed mark overwrites the word they come from.
    uint32_t classIndex = block->classIndex();
    bool debug = isDebug(block);
    count(classIndex, debug, -1);
    block->word = freed_word;
    returnMemory(static_cast<char*>(block->user()) - headerSize(classIndex, debug), wholeSize(classIndex, debug),
                 queues[classIndex][debug]);
}

#ifdef KZ_SANITIZE
void openBytes(Block* block, uint32_t size) {
    if (isDebug(block)) return;   // its guard lies there
    auto* user = static_cast<char*>(block->user());
    platform::openToUse(user, size);
    // With a capacity of 64 and a size of 50, the last 14 bytes are closed.
    platform::closeToUse(user + size, capacityOf(block->classIndex()) - size);
}
#endif

}   // namespace heap
