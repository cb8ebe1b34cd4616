// A plain allocator behind the heap's face: blocks are linked to their parents, and nothing more.
// The real heap takes this file's place.

#include "foundation/skzheap.h"

#include <cstdlib>
#include <cstring>

namespace {

// Lies directly before the caller's bytes. With 64-bit pointers it takes 48 bytes, a multiple of
// 16, so those bytes keep the alignment that calloc gives.
struct Block {
    uint32_t size;
    Block*   parent;
    Block*   child;   // the first one
    Block*   next;
    Block*   prev;
    void*    userData;
};

Block* of(void* user) {
    return static_cast<Block*>(user) - 1;
}

}  // namespace

void* KzHeap_alloc(uint32_t size, const KzHeapAllocInfo*, void* parent) {
    // calloc clears the links, which the other functions read as no parent, child or neighbour;
    // the caller's bytes start as zeros too.
    auto* block = static_cast<Block*>(std::calloc(1, sizeof(Block) + size));
    if (!block) return nullptr;
    block->size = size;
    if (parent) KzHeap_adopt(block + 1, parent);
    return block + 1;
}

void* KzHeap_malloc(uint32_t size) {
    return KzHeap_alloc(size, nullptr, nullptr);
}

void* KzHeap_calloc(uint32_t count, uint32_t size) {
    return KzHeap_alloc(count * size, nullptr, nullptr);
}

void KzHeap_adopt(void* child, void* parent) {
    // The child must not hang from another parent yet, since no earlier list is unlinked here.
    Block *block = of(child), *top = of(parent);
    block->parent = top;
    block->next = top->child;
    if (top->child) top->child->prev = block;
    top->child = block;
}

void KzHeap_free(void* user) {
    if (!user) return;
    // Each call in the loop takes the first child out of the list, so block->child moves on to the
    // next until none is left.
    Block* block = of(user);
    while (block->child) KzHeap_free(block->child + 1);
    if (block->parent) {
        if (block->prev) block->prev->next = block->next;
        else block->parent->child = block->next;
        if (block->next) block->next->prev = block->prev;
    }
    std::free(block);
}

void* KzHeap_parent(void* user) {
    Block* parent = user ? of(user)->parent : nullptr;
    return parent ? parent + 1 : nullptr;
}

uint32_t KzHeap_size(void* user) {
    return of(user)->size;
}

void* KzHeap_realloc(void* user, uint32_t size) {
    if (!user) return KzHeap_malloc(size);
    void* moved = KzHeap_alloc(size, nullptr, KzHeap_parent(user));
    // The old block is still valid when this fails.
    if (!moved) return nullptr;
    std::memcpy(moved, user, size < of(user)->size ? size : of(user)->size);
    KzHeap_free(user);
    return moved;
}

MemoryPool* KzHeap_allocPool(void* userData) {
    // A pool is an ordinary block with others hung below it, so freeing it frees them all.
    void* pool = KzHeap_malloc(4);
    of(pool)->userData = userData;
    return static_cast<MemoryPool*>(pool);
}

void* KzHeap_allocFromPool(uint32_t size, const KzHeapAllocInfo* info, MemoryPool* pool) {
    return KzHeap_alloc(size, info, pool);
}

void* KzHeap_userData(MemoryPool* pool) {
    return of(pool)->userData;
}

void KzHeap_freePool(MemoryPool* pool) {
    KzHeap_free(pool);
}
