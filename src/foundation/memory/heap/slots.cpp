// Which thread belongs to which slot, and the exchange of free blocks with the shared lists.

#include "foundation/memory/heap/slots.h"

#include "foundation/memory/heap/buddy.h"
#include "foundation/memory/heap/settings.h"
#include "platform/lock.h"

namespace heap {

// Serves small blocks from lists that belong to the calling thread, and exchanges them with the
// shared lists 32 at a time. A thread gets its lists at its first request that the fast path can't
// serve. The slot number in a block's header tells a later free whether the block may join the
// thread's own list; debug blocks and blocks of another slot bypass it. Large blocks up to 84 KB
// are kept too, but what the thread can't keep is left to the caller.
constinit thread_local OwnLists* ownLists __attribute__((tls_model("initial-exec")));

namespace {

// ---- which thread belongs where ---------------------------------------------------------------------

constinit CRITICAL_SECTION threadLock;   // guards the list of all own lists, and who has them
constinit OwnLists* allOwnLists;
constinit thread_local bool threadEnds;   // what a thread allocates after this comes from the shared lists

// Leaves the thread's lists, with their blocks, to the next thread.
struct Departure {
    // The flag is set first and stays set: an allocation in a destructor that runs later takes
    // shared blocks of slot 0, not new lists that nobody would give back.
    ~Departure() {
        threadEnds = true;
        if (!ownLists) return;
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
    // Counts on from the newest lists, which stand first: with 4 slots, new lists get 0, 1, 2, 3,
    // 0 and so on.
    uint32_t slot = allOwnLists ? ((allOwnLists->word & 0xFF) + 1) % settings.slotCount : 0;
    lists->word = has_links | slot;
    lists->next = allOwnLists;
    return allOwnLists = lists;
}

void giveOwnLists() {
    departure.expect();   // takes the loader's lock, under which a module that is being loaded may come here
    Locked locked(threadLock);
    OwnLists* lists = allOwnLists;
    while (lists && lists->taken) lists = lists->next;
    if (!lists) lists = makeOwnLists();
    if (!lists) return;
    lists->taken = true;
    ownLists = lists;
}

// Classes above `lastSlotClass` go to slot 0, as does a thread without lists. For such a class a
// thread of slot 3 uses the shared list, while one of slot 0 still uses its own.
uint32_t slotFor(uint32_t classIndex) {
    if (!ownLists && !threadEnds) giveOwnLists();
    return ownLists && classIndex <= settings.lastSlotClass ? ownLists->word & 0xFF : 0;
}

bool isOwn(uint32_t slot) {
    return ownLists && (ownLists->word & 0xFF) == slot;
}

Block* prepare(Block* block, uint32_t slot, uint32_t classIndex, bool debug) {
    *block = {nullptr, nullptr, has_links | classIndex << 8 | slot, nullptr};
    if (!debug) return block;
    // The null buddy below tells `KzHeap_resize` that there is nothing to commit, and `make`
    // replaces the size of 0.
    block->word |= has_large_part | has_debug_part;
    *largePart(block) = {nullptr, 0, class_sizes[classIndex], 0};
    return block;
}

// ---- between a thread's blocks and the shared ones ----------------------------------------------------

Block* takeOwn(uint32_t slot, uint32_t classIndex) {
    if (!ownLists->first[classIndex]) {
        // Half of what the list may hold, which leaves room for frees. Without memory the chain is
        // empty and `takeOwnBlock` returns null.
        Chain blocks = takeFromSlot(slot, classIndex, most_own_blocks / 2);
        ownLists->first[classIndex] = blocks.first;
        ownLists->free[classIndex].add(blocks.count);
    }
    return takeOwnBlock(classIndex);
}

Block* takeShared(uint32_t slot, uint32_t classIndex, bool debug) {
    Block* block = debug ? takeDebugBlock(slot, classIndex) : takeFromSlot(slot, classIndex, 1).first;
    return block ? prepare(block, slot, classIndex, debug) : nullptr;
}

// Needs a full list, since it follows the links without a test for null. The last block handed
// back still links to one that the thread keeps, so `returnToSlots` must go by the count.
void handBackBlocks(uint32_t classIndex) {
    Chain blocks{ownLists->first[classIndex], most_own_blocks / 2};
    Block* last = blocks.first;
    for (uint32_t i = 1; i < blocks.count; ++i) last = last->owner;
    ownLists->first[classIndex] = last->owner;
    ownLists->free[classIndex].add(-blocks.count);
    returnToSlots(blocks);
}

}   // namespace

Block* takeSmallBlock(uint32_t classIndex, bool debug) {
    uint32_t slot = slotFor(classIndex);
    return isOwn(slot) && !debug ? takeOwn(slot, classIndex) : takeShared(slot, classIndex, debug);
}

void returnSmallBlock(Block* block) {
    if (returnOwnBlock(block)) return;
    // An own block is refused only when 64 are there already. Once 32 have left, the second try
    // succeeds.
    if (isOwnBlock(block)) {
        handBackBlocks(block->classIndex());
        returnOwnBlock(block);
    } else {
        // Marked before it goes back, because another thread can take it as soon as it is in the
        // shared list.
        block->word = freed_word;
        returnToSlots({block, 1});
    }
}

Block* takeOwnLargeBlock(uint32_t classIndex) {
    OwnLists* own = ownLists;
    const uint32_t index = classIndex - first_large_class;
    Block* block = own && index < own_large_classes ? own->large[index] : nullptr;
    if (!block) return nullptr;
    own->large[index] = block->owner;
    own->largeBytes -= class_sizes[classIndex];
    countInUse(classIndex, 1);
    return block;
}

bool returnOwnLargeBlock(Block* block) {
    OwnLists* own = ownLists;
    const uint32_t classIndex = block->classIndex(), index = classIndex - first_large_class;
    // The index of a small class wraps around and is refused too. Of blocks of 86016 bytes, 24 fit
    // into the 2 MB and a 25th does not.
    if (!own || index >= own_large_classes || own->largeBytes + class_sizes[classIndex] > most_own_large_bytes)
        return false;
    uncommit(largePart(block)->buddy);
    countInUse(classIndex, -1);
    // The class was read above, as this overwrites the word that holds it.
    block->word = freed_word;
    block->owner = own->large[index];
    own->large[index] = block;
    own->largeBytes += class_sizes[classIndex];
    return true;
}

// To the shared lists, a thread's free blocks look taken, so they are added here: 100 made, 30
// free there and 20 with threads leave 50 in use. Own lists hold no debug blocks.
SmallFigures smallFigures(uint32_t classIndex, bool debug) {
    SharedFigures shared = sharedFigures(classIndex, debug);
    for (OwnLists* own = debug ? nullptr : allOwnLists; own; own = own->next)
        shared.free += own->free[classIndex].get();
    return {shared.free, shared.made - shared.free};
}

void lockSlots() {
    lockSharedLists();
    EnterCriticalSection(&threadLock);
}

void unlockSlots() {
    unlockSharedLists();
    LeaveCriticalSection(&threadLock);
}

}   // namespace heap
