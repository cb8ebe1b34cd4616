// The memory dump: the debug blocks, and a table of what is free and in use in each size class.

#include "foundation/memory/heap/buddy.h"
#include "foundation/memory/heap/labels.h"
#include "foundation/memory/heap/report.h"
#include "foundation/memory/heap/slots.h"
#include "foundation/memory/skzheap.h"

namespace heap {

namespace {

// Writes the debug blocks, newest first, and then a table of free and used blocks by size class.
// Each class is counted into a `Usage`, which gives one row and is added to the totals. The pieces
// that small blocks are cut from are counted separately, and the two counts are compared at the
// end. Both parts are written while a single `Standstill` exists.
constexpr uint32_t with_bytes = 1, summary_only = 2;   // bits of the mode

struct Usage {
    uint32_t freeBlocks, usedBlocks, freeBytes, usedBytes;

    Usage& operator+=(const Usage& other) {
        freeBlocks += other.freeBlocks;
        usedBlocks += other.usedBlocks;
        freeBytes += other.freeBytes;
        usedBytes += other.usedBytes;
        return *this;
    }
};

// Bytes include the headers. A large class has them inside its size, while a small one adds them
// through `unitOf`: a debug block of class 1 counts as 12 + 72 = 84, rounded up to 88.
Usage usageOf(uint32_t classIndex) {
    if (classIndex >= first_large_class) {
        uint32_t free = freeBuddyBlocks(classIndex), used = buddyBlocksInUse(classIndex);
        return {free, used, free * class_sizes[classIndex], used * class_sizes[classIndex]};
    }
    Usage usage{};
    for (bool debug : {false, true}) {
        SmallFigures small = smallFigures(classIndex, debug);
        uint32_t unit = unitOf(classIndex, debug);
        usage += {small.free, small.inUse, small.free * unit, small.inUse * unit};
    }
    return usage;
}

void writeBetweenRules(const char* title) {
    writeLine("%s", rule);
    writeLine("%s", title);
    writeLine("%s", rule);
}

// The widths must match the column heads in `writeSummary`.
void writeRow(const Usage& usage, const char* what) {
    writeLine("%-8u %-8u %-8u %-10u %-10u %-10u %s", usage.freeBlocks, usage.usedBlocks,
              usage.freeBlocks + usage.usedBlocks, usage.freeBytes, usage.usedBytes, usage.freeBytes + usage.usedBytes,
              what);
}

void writeDebugBlocks(bool bytesToo) {
    writeBetweenRules("KZ Heap Manager - Memory Dump:");
    for (Block* block = newestDebugBlock(); block; block = debugPart(block)->older) {
        writeBlockLine(block, nullptr);
        // The limit keeps a big block from flooding the dump.
        if (bytesToo) writeHexDump(block->user(), std::min(sizeOf(block), mostBytesShown()));
    }
}

// Returns the sum over the small classes and adds everything to the total.
Usage writeClasses(Usage& total) {
    Usage small{};
    for (uint32_t classIndex = 0; classIndex < class_count; ++classIndex) {
        Usage usage = usageOf(classIndex);
        if (usage.freeBlocks + usage.usedBlocks == 0) continue;
        char range[40];
        // Gives "20 | 6145..8120" for class 20, the sizes that a caller may ask for, without
        // headers. Two numbers of ten digits make 27 characters, so the buffer is large enough.
        std::snprintf(range, sizeof range, "%02u | %u..%u", classIndex, leastOf(classIndex), capacityOf(classIndex));
        writeRow(usage, range);
        total += usage;
        if (classIndex < first_large_class) small += usage;
    }
    return small;
}

struct Chunks {
    uint32_t count, unused, carved;
};

Chunks chunksOfAllClasses() {
    Chunks sum{};
    for (uint32_t classIndex = 0; classIndex < small_classes; ++classIndex) {
        for (bool debug : {false, true}) {
            SharedFigures shared = sharedFigures(classIndex, debug);
            sum.count += shared.pieces;
            // What is not cut yet, and the ends of pieces too short for another block: 20480 bytes
            // hold 232 blocks of 88 and leave 64.
            sum.unused += shared.bytes - shared.carved;
            sum.carved += shared.carved;
        }
    }
    return sum;
}

void writeSummary() {
    constexpr char columns[] = "________ ________ ________ __________ __________ __________ ___________________";
    writeBetweenRules("KZ Heap Summary:");
    writeLine("#blocks  #blocks  #blocks  #bytes     #bytes     #bytes     size index | range");
    writeLine("free     in use   total    free       in use     total");
    writeLine("%s", columns);

    Usage total{};
    // This also writes the rows of the classes, so it has to follow the column heads.
    Usage small = writeClasses(total);
    Chunks chunks = chunksOfAllClasses();
    BuddyFigures buddy = buddyFigures();
    // The count is that of the pieces, but the bytes are only their uncut part.
    if (chunks.count) writeRow({chunks.count, 0, chunks.unused, 0}, "unused small blocks");
    if (buddy.wasteCount) writeRow({buddy.wasteCount, 0, buddy.wasteBytes, 0}, "buddy system waste");
    writeLine("%s", columns);

    // The pieces add bytes but no count, since the blocks cut from them are in the total already.
    total += {buddy.wasteCount, 0, chunks.unused + buddy.wasteBytes, 0};
    char size[40];
    std::snprintf(size, sizeof size, "VM size: %u", buddy.reserved);
    writeRow(total, size);
    writeLine("%s", rule);

    writeLine("committed bytes: %u (total)", buddy.committed);
    writeLine("in small blocks: %u (unused), %u (free), %u (in use)", chunks.unused, small.freeBytes, small.usedBytes);
    // Free and used blocks together are all that were made, so their bytes equal the carved ones
    // as long as every counter is kept in step.
    if (small.freeBytes + small.usedBytes != chunks.carved)
        writeLine("*** discrepancy: free + in use = %u, should be %u", small.freeBytes + small.usedBytes,
                  chunks.carved);
    // `startPiece` commits a piece whole, so its cut and uncut bytes are both taken off here.
    writeLine("in large blocks: %u (in use)", buddy.committed - chunks.unused - chunks.carved);
    writeLine("permanent bytes: 0");   // everything that the heap gives out can be freed
    writeLine("%s", rule);
}

}   // namespace

}   // namespace heap

void KzHeap_dump(int32_t mode) {
    heap::Standstill standstill;
    // Mode 0 lists the debug blocks, 1 adds their bytes, and 2 leaves them out, even when combined
    // with 1. `allocate` uses 2 when it finds no memory.
    if (!(mode & heap::summary_only)) heap::writeDebugBlocks(mode & heap::with_bytes);
    heap::writeSummary();
}
