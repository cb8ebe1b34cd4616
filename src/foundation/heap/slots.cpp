// Memory for small blocks is cut from chunks, which come from the buddy system, and never returns to them.
//
// There is one current chunk. Threads take pieces of it at a time, so that the blocks of two threads don't
// share cache lines, and so that cutting a block needs no lock. What does not fit into the rest of a chunk
// makes a new one current; the rest stays unused.

#include "foundation/heap/slots.h"

#include "foundation/heap/bookkeeping.h"
#include "foundation/heap/buddy.h"
#include "foundation/heap/settings.h"
#include "platform/lock.h"

namespace heap {

constinit thread_local OwnLists* ownLists __attribute__((tls_model("initial-exec")));

namespace {

constexpr uint32_t piece_size = 16384;

// One for each slot and class. The two entries are for blocks without and with a debug part.
struct SharedLists {
    CRITICAL_SECTION lock;
    Block* first[2];
    Count  free[2];
    Count  made[2];
};

constinit SharedLists slots[most_slots][small_classes]{};

struct Chunk {
    CRITICAL_SECTION lock;
    Piece    rest;
    uint32_t size;
    uint32_t classIndex;
    uint32_t count;
    uint32_t bytes;               // of all chunks
    uint32_t carved;              // by others than the threads' own lists
};
constinit Chunk chunk{};

// ---- which thread belongs where ---------------------------------------------------------------------

constinit CRITICAL_SECTION threadLock;    // guards the list of all own lists, and who has them
constinit OwnLists* allOwnLists;
constinit thread_local bool threadEnds;   // what a thread allocates after this comes from the shared lists

// Leaves the thread's lists, with their blocks, to the next thread.
struct Departure {
    ~Departure() {
        threadEnds = true;
        Locked locked(threadLock);
        ownLists->taken = false;
        ownLists = nullptr;
    }
    void expect() {}
};
thread_local Departure departure;

// Threads are spread evenly over the slots.
OwnLists* makeOwnLists() {
    auto* lists = static_cast<OwnLists*>(allocateForGood(sizeof(OwnLists)));
    if (!lists) return nullptr;
    uint32_t slot = allOwnLists ? ((allOwnLists->word & 0xFF) + 1) % settings.slotCount : 0;
    lists->word = has_links | slot;
    lists->next = allOwnLists;
    return allOwnLists = lists;
}

void giveOwnLists() {
    Locked locked(threadLock);
    OwnLists* lists = allOwnLists;
    while (lists && lists->taken) lists = lists->next;
    if (!lists) lists = makeOwnLists();
    if (!lists) return;
    lists->taken = true;
    ownLists = lists;
    departure.expect();
}

uint32_t slotFor(uint32_t classIndex) {
    if (!ownLists && !threadEnds) giveOwnLists();
    return ownLists && classIndex <= settings.lastSlotClass ? ownLists->word & 0xFF : 0;
}

bool isOwn(uint32_t slot) {
    return ownLists && (ownLists->word & 0xFF) == slot;
}

// ---- cutting new blocks -----------------------------------------------------------------------------

uint32_t roomIn(const Piece& piece) {
    return static_cast<uint32_t>(piece.end - piece.next);
}

char* cut(Piece& piece, uint32_t bytes) {
    char* start = piece.next;
    piece.next += bytes;
    return start;
}

// Chunks hold a hundred of the largest blocks asked for so far, and grow.
bool startChunk(uint32_t bytes) {
    chunk.rest = {};
    if (chunk.size < 100 * bytes) {
        chunk.classIndex = std::max(classOf(100 * bytes), first_large_class);
        chunk.size = class_sizes[chunk.classIndex];
    }
    BuddyBlock* block = takeBuddyBlock(chunk.classIndex, true);
    if (!block) {
        chunk.size = 0;   // start small again: there may be room for that
        return false;
    }
    countInUse(block->classIndex, -1);   // its blocks will be counted
    if (!commit(block, block->size)) return false;
    if (block->size > chunk.size) {
        chunk.size = block->size;
        chunk.classIndex = classOf(block->size);
    }
    chunk.rest = {block->address, block->address + block->size};
    chunk.bytes += block->size;
    ++chunk.count;
    return true;
}

bool provideRoom(uint32_t bytes) {
    return roomIn(chunk.rest) >= bytes || startChunk(bytes) || startChunk(bytes);
}

char* cutFromChunk(uint32_t bytes) {
    Locked locked(chunk.lock);
    if (!provideRoom(bytes)) return nullptr;
    chunk.carved += bytes;
    return cut(chunk.rest, bytes);
}

// A new piece; the rest of the old one goes back if that was the last cut from the chunk.
bool renew(Piece& piece, uint32_t least) {
    Locked locked(chunk.lock);
    if (piece.end == chunk.rest.next) chunk.rest.next = piece.next;
    piece = {};
    if (!provideRoom(least)) return false;
    uint32_t size = std::min(roomIn(chunk.rest), piece_size);
    piece.next = cut(chunk.rest, size);
    piece.end = chunk.rest.next;
    return true;
}

Block* blockAt(char* start, bool debug) {
    return reinterpret_cast<Block*>(start + (debug ? debug_header_size - sizeof(Block) : 0));
}

Block* prepare(Block* block, uint32_t slot, uint32_t classIndex, bool debug) {
    *block = {nullptr, nullptr, has_links | classIndex << 8 | slot, nullptr};
    if (!debug) return block;
    block->word |= has_large_part | has_debug_part;
    *largePart(block) = {nullptr, 0, class_sizes[classIndex], 0};
    return block;
}

// ---- between a thread's lists and the shared ones ----------------------------------------------------

void put(SharedLists& shared, bool debug, Block* first, Block* last, uint32_t count) {
    Locked locked(shared.lock);
    last->owner = shared.first[debug];
    shared.first[debug] = first;
    shared.free[debug].add(count);
}

void fetchBlocks(SharedLists& shared, uint32_t classIndex) {
    if (shared.free[0].get() == 0) return;
    Locked locked(shared.lock);
    Block *first = shared.first[0], *last = first;
    if (!first) return;
    uint32_t count = 1;
    for (; count < most_own_blocks / 2 && last->owner; ++count) last = last->owner;
    shared.first[0] = last->owner;
    shared.free[0].add(-count);
    last->owner = nullptr;
    ownLists->first[classIndex] = first;
    ownLists->free[classIndex].add(count);
}

void handBackBlocks(SharedLists& shared, uint32_t classIndex) {
    constexpr uint32_t count = most_own_blocks / 2;
    Block *first = ownLists->first[classIndex], *last = first;
    for (uint32_t i = 1; i < count; ++i) last = last->owner;
    ownLists->first[classIndex] = last->owner;
    ownLists->free[classIndex].add(-count);
    put(shared, false, first, last, count);
}

Block* takeOwn(uint32_t slot, uint32_t classIndex) {
    if (!ownLists->first[classIndex]) fetchBlocks(slots[slot][classIndex], classIndex);
    if (Block* block = takeOwnBlock(classIndex)) return block;

    OwnLists& own = *ownLists;
    uint32_t unit = unitOf(classIndex, false);
    if (roomIn(own.piece) < unit && !renew(own.piece, unit)) return nullptr;
    own.carved.add(unit);
    own.made[classIndex].add(1);
    return prepare(blockAt(cut(own.piece, unit), false), slot, classIndex, false);
}

Block* takeShared(uint32_t slot, uint32_t classIndex, bool debug) {
    SharedLists& shared = slots[slot][classIndex];
    {
        Locked locked(shared.lock);
        if (Block* block = shared.first[debug]) {
            shared.first[debug] = block->owner;
            shared.free[debug].add(-1);
            return prepare(block, slot, classIndex, debug);
        }
    }
    char* start = cutFromChunk(unitOf(classIndex, debug));
    if (!start) return nullptr;
    Locked locked(shared.lock);
    shared.made[debug].add(1);
    return prepare(blockAt(start, debug), slot, classIndex, debug);
}

}  // namespace

Block* takeSmallBlock(uint32_t classIndex, bool debug) {
    uint32_t slot = slotFor(classIndex);
    return isOwn(slot) && !debug ? takeOwn(slot, classIndex) : takeShared(slot, classIndex, debug);
}

void returnSmallBlock(Block* block) {
    if (returnOwnBlock(block)) return;
    bool debug = isDebug(block);
    uint32_t classIndex = block->classIndex();
    SharedLists& shared = slots[block->slot()][classIndex];
    if (!debug && isOwn(block->slot())) {
        handBackBlocks(shared, classIndex);
        returnOwnBlock(block);
    } else {
        block->word = freed_word;
        put(shared, debug, block, block, 1);
    }
}

// ---- figures ----------------------------------------------------------------------------------------

void countSmallBlocks(uint32_t classIndex, bool debug, int32_t change) {
    {
        Locked locked(slots[0][classIndex].lock);
        slots[0][classIndex].made[debug].add(change);
    }
    Locked locked(chunk.lock);
    chunk.carved += change * unitOf(classIndex, debug);
    chunk.bytes += change * unitOf(classIndex, debug);
}

SmallFigures smallFigures(uint32_t classIndex) {
    SmallFigures sum{};
    for (auto& slot : slots) {
        SharedLists& shared = slot[classIndex];
        for (int debug : {0, 1}) {
            sum.free[debug] += shared.free[debug].get();
            sum.inUse[debug] += shared.made[debug].get();
        }
    }
    for (OwnLists* own = allOwnLists; own; own = own->next) {
        sum.free[0] += own->free[classIndex].get();
        sum.inUse[0] += own->made[classIndex].get();
    }
    for (int debug : {0, 1}) sum.inUse[debug] -= sum.free[debug];
    return sum;
}

ChunkFigures chunkFigures() {
    uint32_t carved = chunk.carved;
    for (OwnLists* own = allOwnLists; own; own = own->next) carved += own->carved.get();
    return {chunk.count, carved, chunk.bytes - carved};
}

void lockSlots() {
    for (auto& slot : slots)
        for (SharedLists& shared : slot) EnterCriticalSection(&shared.lock);
    EnterCriticalSection(&threadLock);
    EnterCriticalSection(&chunk.lock);
}

void unlockSlots() {
    for (auto& slot : slots)
        for (SharedLists& shared : slot) LeaveCriticalSection(&shared.lock);
    LeaveCriticalSection(&threadLock);
    LeaveCriticalSection(&chunk.lock);
}

}  // namespace heap
