// A piece is a block of the buddy system, and its descriptor also keeps what the list knows of it. The piece of
// any small block is found by the page that the block begins in.
//
// A list's lock guards its pieces. The buddy system's lock may be taken inside it.

#include "foundation/memory/heap/shared_lists.h"

#include <atomic>

#include "foundation/memory/heap/buddy.h"
#include "platform/lock.h"
#include "platform/memory.h"

namespace heap {

struct SharedList {
    CRITICAL_SECTION lock;
    uint32_t unit;        // bytes of a block with its header; set with the first piece
    BuddyBlock* pieces;   // with free blocks
    char* next;           // new blocks are cut from here
    char* end;
    Count free;
    uint32_t made;   // blocks, free or not
    uint32_t pieceCount;
    uint32_t bytes;    // of all pieces
    uint32_t unused;   // of them, not cut into blocks
};

namespace {

constexpr uint32_t piece_class = first_large_class + 2;   // 20 KB; the class above it serves as well
constexpr uint32_t first_piece_class = first_large_class, most_in_first_piece = 1024;   // for small programs

LARGE_TABLE constinit BuddyBlock* pieceOfPage[1 << 20];   // of all pages that there can be, see `pieceAt`
LARGE_TABLE alignas(
    page_size) constinit SharedList lists[most_slots][small_classes][2];   // without and with a debug part
constinit std::atomic<uint32_t> usedSlots;                                 // all others have no pieces yet

// ---- the pieces that have free blocks -----------------------------------------------------------------

void link(SharedList& list, BuddyBlock* piece) {
    piece->previous = nullptr;
    piece->next = list.pieces;
    if (list.pieces) list.pieces->previous = piece;
    list.pieces = piece;
}

void unlink(SharedList& list, BuddyBlock* piece) {
    if (piece->previous)
        piece->previous->next = piece->next;
    else
        list.pieces = piece->next;
    if (piece->next) piece->next->previous = piece->previous;
    piece->previous = piece->next = nullptr;
}

Chain takeFree(SharedList& list, uint32_t most) {
    Chain chain{};
    while (BuddyBlock* piece = chain.count < most ? list.pieces : nullptr) {
        Block* block = piece->small.firstFree;
        piece->small.firstFree = block->owner;
        ++piece->small.away;
        if (!block->owner) unlink(list, piece);
        block->owner = chain.first;
        chain = {block, chain.count + 1};
    }
    list.free.add(-chain.count);
    return chain;
}

// ---- pieces come and go -------------------------------------------------------------------------------

bool startPiece(SharedList& list, uint32_t unit) {
    const auto slot = static_cast<uint32_t>(&list - &lists[0][0][0]) / (2 * small_classes);
    for (uint32_t used = usedSlots; used <= slot && !usedSlots.compare_exchange_weak(used, slot + 1);) {
    }
    const uint32_t least = list.pieceCount || unit > most_in_first_piece ? piece_class : first_piece_class;
    BuddyBlock* piece = takeBuddyBlock(least, least + 1);
    if (!piece) return false;
    if (!commit(piece, piece->size)) {
        freeBuddyBlock(piece);
        return false;
    }
    countInUse(piece->classIndex, -1);   // its blocks are counted
    list.unit = unit;
    piece->small = {&list, nullptr, piece->size / unit};
    list.next = piece->address;
    list.end = list.next + piece->size;
    for (char* page = list.next; page < list.end; page += page_size) pieceAt(page) = piece;
    ++list.pieceCount;
    list.bytes += piece->size;
    list.unused += piece->size;
    return true;
}

void endPiece(SharedList& list, BuddyBlock* piece) {
    uint32_t blocks = piece->size / list.unit;
    unlink(list, piece);
    list.free.add(-blocks);
    list.made -= blocks;
    --list.pieceCount;
    list.bytes -= piece->size;
    list.unused -= piece->size - blocks * list.unit;
    countInUse(piece->classIndex, 1);
    freeBuddyBlock(piece);
}

uint32_t roomIn(const SharedList& list) {
    return static_cast<uint32_t>(list.end - list.next);
}

// New memory is used about a page at a time.
Chain cutNew(SharedList& list, uint32_t classIndex, bool debug, uint32_t most) {
    uint32_t unit = unitOf(classIndex, debug);
    if (roomIn(list) < unit && !startPiece(list, unit)) return {};
    Chain chain{nullptr, std::min({most, std::max(page_size / unit, 1u), roomIn(list) / unit})};
    for (uint32_t i = chain.count; i-- > 0;) {
        Block* block = blockOf(list.next + i * unit + (debug ? debug_header_size : sizeof(Block)));
        block->owner = chain.first;
        chain.first = block;
    }
    list.next += chain.count * unit;
    list.unused -= chain.count * unit;
    list.made += chain.count;
    return chain;
}

// One piece stays even when all its blocks are free: they may be wanted again at once.
void putBack(SharedList& list, BuddyBlock* piece, Block* block) {
    block->owner = piece->small.firstFree;
    piece->small.firstFree = block;
    if (!block->owner) link(list, piece);
    list.free.add(1);
    if (--piece->small.away == 0 && (piece->previous || piece->next)) endPiece(list, piece);
}

// Only from those that have many: blocks of two threads in one cache line slow both down.
Chain takeFromOthers(uint32_t classIndex, uint32_t most) {
    constexpr uint32_t many_bytes = 256 << 10;
    for (uint32_t slot = 0, used = usedSlots; slot < used; ++slot) {
        SharedList& list = lists[slot][classIndex][0];
        if (list.free.get() < many_bytes / unitOf(classIndex, false)) continue;
        Locked locked(list.lock);
        if (list.pieces) return takeFree(list, most);
    }
    return {};
}

}   // namespace

// Small programs use the table's first page, since the first region of the heap lies here.
BuddyBlock*& pieceAt(const void* address) {
    constexpr uintptr_t first = 0x5680'0000 / page_size;
    return pieceOfPage[reinterpret_cast<uintptr_t>(address) / page_size ^ first];
}

Chain takeFromSlot(uint32_t slot, uint32_t classIndex, uint32_t most) {
    SharedList& list = lists[slot][classIndex][0];
    {
        Locked locked(list.lock);
        if (list.pieces) return takeFree(list, most);
        if (roomIn(list) >= unitOf(classIndex, false)) return cutNew(list, classIndex, false, most);
    }
    Chain others = takeFromOthers(classIndex, most);
    if (others.first) return others;
    Locked locked(list.lock);
    return cutNew(list, classIndex, false, most);
}

Block* takeDebugBlock(uint32_t slot, uint32_t classIndex) {
    SharedList& list = lists[slot][classIndex][1];
    Locked locked(list.lock);
    return (list.pieces ? takeFree(list, 1) : cutNew(list, classIndex, true, 1)).first;
}

void returnToSlots(Chain blocks) {
    while (blocks.count) {
        SharedList& list = *pieceAt(blocks.first)->small.home;
        Locked locked(list.lock);
        for (; blocks.count; --blocks.count) {
            Block* block = blocks.first;
            BuddyBlock* piece = pieceAt(block);
            if (piece->small.home != &list) break;
            blocks.first = block->owner;
            putBack(list, piece, block);
        }
    }
}

// ---- figures ------------------------------------------------------------------------------------------

void countSmallBlocks(uint32_t classIndex, bool debug, int32_t change) {
    SharedList& list = lists[0][classIndex][debug];
    Locked locked(list.lock);
    list.made += change;
    list.bytes += change * unitOf(classIndex, debug);
}

SharedFigures sharedFigures(uint32_t classIndex, bool debug) {
    SharedFigures sum{};
    for (auto& slot : lists) {
        const SharedList& list = slot[classIndex][debug];
        sum.free += list.free.get();
        sum.made += list.made;
        sum.pieces += list.pieceCount;
        sum.bytes += list.bytes;
        sum.carved += list.bytes - list.unused;
    }
    return sum;
}

bool pagesAreDear() {
    return platform::pagesAreDear({lists, pieceOfPage});
}

void lockSharedLists() {
    for (auto& slot : lists)
        for (auto& kinds : slot)
            for (SharedList& list : kinds) EnterCriticalSection(&list.lock);
}

void unlockSharedLists() {
    for (auto& slot : lists)
        for (auto& kinds : slot)
            for (SharedList& list : kinds) LeaveCriticalSection(&list.lock);
}

}   // namespace heap
