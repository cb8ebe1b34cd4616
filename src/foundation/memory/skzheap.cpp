// Blocks and who owns them: allocation, adoption, sizes, and freeing a block with all that it owns.
//
// An allocation goes from `KzHeap_alloc` to `allocate`, which checks the size and the parent, and to `make`, which finds
// the size class. A small block comes from the free list of the calling thread (heap/slots.cpp); when that is empty, the
// lists that threads share refill it (heap/shared_lists.cpp), and they cut new blocks from pieces of the buddy system
// (heap/buddy.cpp). A large block is one the thread has kept, or a part of the buddy system for itself.
//
// A free goes the same way back. `releaseUser` puts a small block that the thread took itself straight into its list.
// All others pass the checks of `release`, which frees the children too, and `unmake` returns the memory to where it came
// from: the thread's list, the shared ones, or the buddy system. Cells of a pool go back to the pool (heap/pool.cpp).
//
// A parent with its children is used by one thread at a time: the links between them take no lock.

#include "foundation/memory/skzheap.h"

#include <cstring>

#include "foundation/memory/heap/labels.h"
#include "foundation/memory/heap/pool.h"
#include "foundation/memory/heap/report.h"
#include "foundation/memory/heap/tree.h"
#include "platform/memory.h"

namespace heap {

LARGE_TABLE constinit std::atomic<bool> large_block_begins[1 << 20];
constinit const KzHeapAllocInfo malloc_info{"void*", "malloc", "free", "skzheap", 0};

namespace {

constexpr KzHeapAllocInfo unnamed_info{"void*", "alloc", "free", "skzheap", 0};   // when the caller gives none
constexpr KzHeapAllocInfo calloc_info{"void*", "calloc", "free", "skzheap", 0};
constexpr KzHeapAllocInfo realloc_info{"void*", "realloc", "free", "skzheap", 0};

// ---- making and unmaking ----------------------------------------------------------------------------

void markLargeBlock(const BuddyBlock* buddy, bool begins) {
    large_block_begins[nearAddress(buddy->address.get()) / page_size].store(begins, std::memory_order_relaxed);
}

Block* takeLargeBlock(uint32_t classIndex, uint32_t size, bool debug) {
    Block* own = isPlain() ? takeOwnLargeBlock(classIndex) : nullptr;
    BuddyBlock* buddy = own ? largePart(own)->buddy.get() : takeBuddyBlock(classIndex);
    if (!buddy) return nullptr;
    if (!commit(buddy, roundUpToPages(size + overhead))) {
        freeBuddyBlock(buddy);
        return nullptr;
    }
    Block* block = blockOf(buddy->address + (debug ? debug_header_size : large_header_size));
    *block = {nullptr, nullptr, has_links | has_large_part | classIndex << 8, nullptr};
    if (debug) block->word |= has_debug_part;
    *largePart(block) = {buddy, size, capacityOf(classIndex), 0};
    markLargeBlock(buddy, !debug);
    return block;
}

Block* make(uint32_t size, const KzHeapAllocInfo& info) {
    uint32_t classIndex = classOf(size);
    bool debug = flag(debug_blocks);
    Block* block = separate_blocks                  ? takeSeparateBlock(classIndex, debug)
                   : classIndex < first_large_class ? takeSmallBlock(classIndex, debug)
                                                    : takeLargeBlock(classIndex, size, debug);
    if (!block) return nullptr;
    if (block->word & has_large_part) largePart(block)->size = size;
    if (debug) label(block, size, info);
    openBytes(block, size);
    return block;
}

void unmake(Block* block) {
    if (isDebug(block)) unlabel(block);
    if (MemoryPool* pool = poolOf(block)) freeChunks(pool);
    if (block->word & is_lasting) return;
    block->word &= ~is_pool;
    if (separate_blocks) return returnSeparateBlock(block);
    if (block->classIndex() < first_large_class) return returnSmallBlock(block);
    if (!(block->word & has_large_part)) fail(block, "free: missing large header");
    if (!isDebug(block) && isPlain() && returnOwnLargeBlock(block)) return;
    block->word = freed_word;
    markLargeBlock(largePart(block)->buddy, false);
    freeBuddyBlock(largePart(block)->buddy);
}

// ---- parents and children -----------------------------------------------------------------------------

void detach(Block* child) {
    Block* parent = child->owner;
    MemoryPool* pool = poolOf(parent);
    PoolUse use(pool);
    if (child->previous)
        child->previous->next = child->next;
    else
        parent->next = child->next;
    if (child->next) child->next->previous = child->previous;
    child->owner = child->previous = child->next = nullptr;
    if (pool) pool->total -= class_sizes[child->classIndex()];
}

void moveChildren(Block* from, Block* to) {
    while (Block* child = from->next) {
        detach(child);
        attach(child, to);
    }
}

// The links among the children are not kept up: all of them go.
void releaseChildren(Block* parent) {
    Block* next = parent->next;
    parent->next = nullptr;
    while (Block* child = next) {
        next = child->next;
        child->owner = child->previous = child->next = nullptr;
        child->word &= ~more_holders;
        if (separate_blocks || !isPlain() || !returnOwnBlock(child)) release(child);
    }
}

Block* topmostOf(Block* block) {
    while (block->owner && !isFreed(block)) block = block->owner;
    return block;
}

void adopt(Block* child, Block* parent) {
    parent = topmostOf(parent);
    if (isFreed(child)) fail(child, "adopt: child block was previously freed");
    if (isFreed(parent)) fail(parent, "adopt: parent block was previously freed");
    if (child->owner) fail(child, "adopt: child block was already adopted");
    if (!(child->word & has_links)) fail(child, "adopt: child block does not have child header");
    if (!(parent->word & has_links)) fail(parent, "adopt: parent block does not have child header");
    checkBlock(child);
    checkBlock(parent);
    if (child == parent) return;   // it is the parent's ancestor already
    moveChildren(child, parent);
    traceBlock(child, "adopt:child");
    traceBlock(parent, "adopt:parent");
    attach(child, parent);
}

void checkAllIfAsked() {
    if (flag(check_always)) KzHeap_checkAll();
}

}   // namespace

uint32_t sizeOf(Block* block) {
    return block->word & (has_large_part | has_debug_part) ? largePart(block)->size : class_sizes[block->classIndex()];
}

Block* allocate(uint32_t size, const KzHeapAllocInfo* info, Block* parent) {
    ensureInitialised();
    checkAllIfAsked();
    if (size > maximum_size - overhead) {
        KzHeap_exception("alloc(%llu) failed: buddy system maximum size = %u", size + 0ull + overhead, maximum_size);
        return nullptr;
    }
    if (parent && isFreed(parent)) fail(parent, "alloc: parent was already freed");
    if (parent) checkBlock(parent);
    if (!info) info = &unnamed_info;
    Block* block = make(size, *info);
    if (!block) {
        KzHeap_exception("%s(type %s, size %u) failed", info->allocating, info->type, size);
        KzHeap_dump(2);
        return nullptr;
    }
    traceBlock(block, "alloc");
    if (parent) adopt(block, parent);
    return block;
}

void release(Block* block) {
    ensureInitialised();
    checkAllIfAsked();
    if (isFreed(block)) fail(block, "free: block was previously freed");
    traceBlock(block, "free");
    checkBlock(block);
    if (!(block->word & has_links)) return freeCell(block);
    if (letGo(block)) return;
    if (block->owner)
        detach(block);
    else
        releaseChildren(block);
    unmake(block);
}

void releaseUser(void* user) {
    if (!user) return;
    Block* block = blockOf(user);
    if (separate_blocks || !isPlain()) return release(block);
    if (!isFreed(block) && letGo(block)) return;
    if (!(block->word & has_links)) return freeCell(block);
    if (isOwnBlock(block) && (block->owner || !block->next)) {
        if (block->owner) detach(block);
        if (returnOwnBlock(block)) return;
    }
    release(block);
}

}   // namespace heap

using namespace heap;

static void* userOf(Block* block) {
    return block ? block->user() : nullptr;
}

static Block* blockOrNull(void* user) {
    return user ? blockOf(user) : nullptr;
}

void* KzHeap_alloc(uint32_t size, const KzHeapAllocInfo* info, void* parent) {
    return userOf(allocate(size, info, blockOrNull(parent)));
}

void* KzHeap__alloc(uint32_t size, const char* type, const char* allocating, const char* freeing, const char* file,
                    uint32_t line, void* parent) {
    KzHeapAllocInfo info{type, allocating, freeing, file, line};
    return KzHeap_alloc(size, &info, parent);
}

void* KzHeap_malloc(uint32_t size) {
    return allocateAlone(size);
}

void* KzHeap_calloc(uint32_t count, uint32_t size) {
    uint64_t product = uint64_t{count} * size;
    auto bytes = static_cast<uint32_t>(std::min<uint64_t>(product, UINT32_MAX));   // which is refused
    void* user = userOf(allocate(bytes, &calloc_info, nullptr));
    return user ? std::memset(user, 0, bytes) : nullptr;
}

// A block that must move takes its place among its parent's children, and its own children with it.
void* KzHeap_realloc(void* user, uint32_t size) {
    if (!user) return userOf(allocate(size, &realloc_info, nullptr));
    uint32_t current, minimum, maximum;
    KzHeap_sizeEx(user, &current, &minimum, &maximum);
    if (minimum <= size && size <= maximum) return KzHeap_resize(user, current, size, minimum, maximum);
    Block* old = blockOf(user);
    Block* moved = allocate(size, &realloc_info, old->owner);
    if (!moved) return nullptr;
    std::memcpy(moved->user(), user, std::min(size, current));
    if (!old->owner) moveChildren(old, moved);
    release(old);
    return moved->user();
}

void KzHeap_free(void* user) {
    releaseUser(user);
}

void KzHeap_freeIfParent(void* user) {
    if (!KzHeap_parent(user)) KzHeap_free(user);
}

void KzHeap_adopt(void* child, void* parent) {
    ensureInitialised();
    checkAllIfAsked();
    if (!child) fail(nullptr, "adopt: child is NULL");
    if (!parent) fail(nullptr, "adopt: parent is NULL");
    adopt(blockOf(child), blockOf(parent));
}

void* KzHeap_parent(void* user) {
    if (!user) return nullptr;
    Block* block = blockOf(user);
    if (isFreed(block)) fail(block, "parent: block was previously freed");
    checkBlock(block);
    return userOf(block->owner);
}

uint32_t KzHeap_size(void* user) {
    uint32_t current, minimum, maximum;
    KzHeap_sizeEx(user, &current, &minimum, &maximum);
    return current;
}

void KzHeap_sizeEx(void* user, uint32_t* current, uint32_t* minimum, uint32_t* maximum) {
    *current = *minimum = *maximum = 0;
    if (!user) return;
    Block* block = blockOf(user);
    if (isFreed(block)) fail(block, "size: block was previously freed");
    if (!isReporting()) checkBlock(block);
    *current = sizeOf(block);
    *minimum = leastOf(block->classIndex());
    *maximum = capacityOf(block->classIndex());
    openBytes(block, *current);
}

void* KzHeap_resize(void* user, uint32_t, uint32_t size, uint32_t minimum, uint32_t maximum) {
    if (!user) fail(nullptr, "resize: block is NULL");
    Block* block = blockOf(user);
    if (size < minimum) fail(block, "resize: new size is less than minimum size");
    if (size > maximum) fail(block, "resize: new size is greater than maximum size");
    traceBlock(block, "resize:old");
    bool hasLargePart = block->word & has_large_part;
    BuddyBlock* buddy = hasLargePart ? largePart(block)->buddy : nullptr;
    if (buddy && !commit(buddy, roundUpToPages(size + overhead))) return nullptr;
    if (hasLargePart) largePart(block)->textLength = 0;
    if (isDebug(block))
        resizeLabelled(block, size);
    else if (hasLargePart)
        largePart(block)->size = size;
    openBytes(block, size);
    traceBlock(block, "resize:new");
    return user;
}

uint32_t KzHeap_totalSizeVM() {
    return buddyFigures().reserved;
}
