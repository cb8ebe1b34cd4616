// Memory for small blocks is cut from chunks, which come from the buddy system, and never returns to them.
//
// There is one current chunk. An owner of a slot takes pieces of it at a time, so that the blocks of two
// threads don't share cache lines, and so that cutting a block needs no lock. What does not fit into the
// rest of a chunk makes a new one current; the rest stays unused.

#include "foundation/heap/slots.h"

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

struct Slot {
    OwnLists own;
    SharedLists shared[small_classes];
    std::atomic<bool> owned;
    uint32_t taken;               // when a thread was last given the slot; 0 when it is nobody's
};

constinit Slot slots[most_slots]{};
constinit CRITICAL_SECTION slotLock;      // guards `taken` and its clock

struct Chunk {
    CRITICAL_SECTION lock;
    Piece    rest;
    uint32_t size;
    uint32_t classIndex;
    uint32_t count;
    uint32_t bytes;               // of all chunks
    uint32_t carved;              // for others than owners
};
constinit Chunk chunk{};

// ---- which thread belongs where ---------------------------------------------------------------------

constinit thread_local Slot* slotOfThread;
constinit thread_local bool threadEnds;   // allocations after this are made as a guest

// Leaves the slot, with its blocks, to the next thread.
struct Departure {
    ~Departure() {
        threadEnds = true;
        ownLists = nullptr;
        Locked locked(slotLock);
        slotOfThread->taken = 0;
        slotOfThread->owned.store(false, std::memory_order_release);
    }
    void expect() {}
};
thread_local Departure departure;

// The one that was given away the longest time ago.
Slot* chooseSlot() {
    static constinit uint32_t clock;
    Locked locked(slotLock);
    Slot* oldest = slots;
    for (Slot* slot = slots; slot < slots + settings.slotCount; ++slot)
        if (slot->taken < oldest->taken) oldest = slot;
    oldest->taken = ++clock;
    return oldest;
}

void tryToOwn(Slot* slot) {
    if (slot->owned.load(std::memory_order_relaxed) || slot->owned.exchange(true, std::memory_order_acquire)) return;
    slot->own.word = has_links | static_cast<uint32_t>(slot - slots);
    ownLists = &slot->own;
    departure.expect();
}

Slot& slotFor(uint32_t classIndex) {
    if (!slotOfThread) slotOfThread = chooseSlot();
    if (!ownLists && !threadEnds) tryToOwn(slotOfThread);
    return classIndex <= settings.lastSlotClass ? *slotOfThread : slots[0];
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

// Gives an owner a new piece, for the rest of the old one if that was the last cut from the chunk.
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

Block* prepare(Block* block, Slot& slot, uint32_t classIndex, bool debug) {
    *block = {nullptr, nullptr, has_links | classIndex << 8 | static_cast<uint32_t>(&slot - slots), nullptr};
    if (!debug) return block;
    block->word |= has_large_part | has_debug_part;
    *largePart(block) = {nullptr, 0, class_sizes[classIndex], 0};
    return block;
}

// ---- the two ways to a block ------------------------------------------------------------------------

Block* takeAsOwner(Slot& slot, uint32_t classIndex) {
    OwnLists& own = slot.own;
    SharedLists& shared = slot.shared[classIndex];
    if (!own.first[classIndex] && shared.free[0].get() != 0) {
        Locked locked(shared.lock);
        own.first[classIndex] = shared.first[0];
        own.free[classIndex].add(shared.free[0].get());
        shared.first[0] = nullptr;
        shared.free[0].add(-shared.free[0].get());
    }
    if (Block* block = takeOwnBlock(classIndex)) return block;

    uint32_t unit = unitOf(classIndex, false);
    if (roomIn(own.piece) < unit && !renew(own.piece, unit)) return nullptr;
    own.carved.add(unit);
    own.made[classIndex].add(1);
    return prepare(blockAt(cut(own.piece, unit), false), slot, classIndex, false);
}

Block* takeAsGuest(Slot& slot, uint32_t classIndex, bool debug) {
    SharedLists& shared = slot.shared[classIndex];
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
    Slot& slot = slotFor(classIndex);
    return &slot.own == ownLists && !debug ? takeAsOwner(slot, classIndex) : takeAsGuest(slot, classIndex, debug);
}

void returnSmallBlock(Block* block) {
    if (returnOwnBlock(block)) return;
    bool debug = isDebug(block);
    SharedLists& shared = slots[block->slot()].shared[block->classIndex()];
    Locked locked(shared.lock);
    block->word = freed_word;
    block->owner = shared.first[debug];
    shared.first[debug] = block;
    shared.free[debug].add(1);
}

// ---- figures ----------------------------------------------------------------------------------------

void countSmallBlocks(uint32_t classIndex, bool debug, int32_t change) {
    {
        Locked locked(slots[0].shared[classIndex].lock);
        slots[0].shared[classIndex].made[debug].add(change);
    }
    Locked locked(chunk.lock);
    chunk.carved += change * unitOf(classIndex, debug);
    chunk.bytes += change * unitOf(classIndex, debug);
}

SmallFigures smallFigures(uint32_t classIndex) {
    SmallFigures sum{};
    for (Slot& slot : slots) {
        SharedLists& shared = slot.shared[classIndex];
        sum.free[0] += slot.own.free[classIndex].get();
        sum.inUse[0] += slot.own.made[classIndex].get();
        for (int debug : {0, 1}) {
            sum.free[debug] += shared.free[debug].get();
            sum.inUse[debug] += shared.made[debug].get();
        }
    }
    for (int debug : {0, 1}) sum.inUse[debug] -= sum.free[debug];
    return sum;
}

ChunkFigures chunkFigures() {
    uint32_t carved = chunk.carved;
    for (Slot& slot : slots) carved += slot.own.carved.get();
    return {chunk.count, carved, chunk.bytes - carved};
}

void lockSlots() {
    for (Slot& slot : slots)
        for (SharedLists& shared : slot.shared) EnterCriticalSection(&shared.lock);
    EnterCriticalSection(&chunk.lock);
}

void unlockSlots() {
    for (Slot& slot : slots)
        for (SharedLists& shared : slot.shared) LeaveCriticalSection(&shared.lock);
    LeaveCriticalSection(&chunk.lock);
}

}  // namespace heap
