// Storage contexts over the plain allocator; the real ones take this file's place.

#include "foundation/storage.h"

STG_CONTEXT* kzstg_begin(uint32_t pageSize) {
    auto* context = static_cast<STG_CONTEXT*>(KzHeap_calloc(1, sizeof(STG_CONTEXT)));
    // Only the low 16 bits count, and 0 in them means 16384: 0x12000 gives 0x2000, 0x10000 gives
    // 0x4000.
    context->pageSize = pageSize & 0xFFFF ? pageSize & 0xFFFF : 0x4000;
    return context;
}

int32_t kzstg_end(STG_CONTEXT* context) {
    // Pools and blocks hang below the context, so they go with it.
    KzHeap_free(context);
    return 1;
}

STG_POOL* kzstg_new_pool(STG_CONTEXT* context) {
    return static_cast<STG_POOL*>(KzHeap_alloc(sizeof(STG_POOL), nullptr, context));
}

uint32_t kzstg_free_pool(STG_CONTEXT*, STG_POOL* pool) {
    if (!pool) return 0;
    KzHeap_free(pool);
    return 1;
}

void* kzstg_alc(STG_CONTEXT* context, uint32_t length, STG_POOL* pool) {
    // The pool is the parent where there is one, so the block goes when the pool does and not just
    // with the context.
    return length ? KzHeap_alloc(length, nullptr, pool ? static_cast<void*>(pool) : context) : nullptr;
}

int32_t kzstg_fee(STG_CONTEXT*, void* block) {
    KzHeap_free(block);
    return block != nullptr;
}

void* kzstg_realc(STG_CONTEXT* context, void* block, uint32_t length, STG_POOL* pool) {
    if (!block) return kzstg_alc(context, length, pool);
    // A block that is resized stays with its parent; pool isn't looked at.
    if (length) return KzHeap_realloc(block, length);
    KzHeap_free(block);
    return nullptr;
}

uint32_t kzstg_sz(STG_CONTEXT*, void* block) {
    return KzHeap_size(block);
}
