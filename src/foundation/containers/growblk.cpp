// Growth is linear, by whole steps: callers choose a step that suits what they collect. A block that
// cannot grow stays as it was, and the caller is told.

#include "foundation/containers/growblk.h"

#include <algorithm>
#include <cstring>

namespace {

uint32_t stepOf(const SH_GRWBLK* block) {
    return std::max(block->growStep, 1u);
}

char* itemAt(const SH_GRWBLK* block, uint32_t index) {
    return static_cast<char*>(block->items) + index * block->itemSize;
}

// 64 bits, since a capacity or its size in bytes may pass 4 GB before it is refused.
bool growTo(STG_CONTEXT* context, SH_GRWBLK* block, uint64_t capacity, STG_POOL* pool) {
    if (capacity >= no_index || capacity * block->itemSize > UINT32_MAX) return false;
    void* items = kzstg_realc(context, block->items, static_cast<uint32_t>(capacity) * block->itemSize, pool);
    if (!items) return false;
    block->items = items;
    block->capacity = static_cast<uint32_t>(capacity);
    return true;
}

}   // namespace

void sh_grwblk_init(SH_GRWBLK* block, uint32_t growStep, uint32_t itemSize) {
    *block = {nullptr, growStep, 0, 0, itemSize};
}

SH_GRWBLK* sh_new_grwblk(STG_CONTEXT* context, uint32_t growStep, uint32_t itemSize, STG_POOL* pool) {
    auto* block = newRecord<SH_GRWBLK>(context, pool);
    if (block) sh_grwblk_init(block, growStep, itemSize);
    return block;
}

uint32_t sh_add_to_grwblk(STG_CONTEXT* context, SH_GRWBLK* block, const void* item, STG_POOL* pool) {
    if (block->count >= block->capacity && !growTo(context, block, uint64_t{block->capacity} + stepOf(block), pool))
        return no_index;
    std::memcpy(itemAt(block, block->count), item, block->itemSize);
    return block->count++;
}

uint32_t sh_append_to_grwblk(STG_CONTEXT* context, SH_GRWBLK* block, const void* items, uint32_t count,
                             STG_POOL* pool) {
    if (!count) return block->count;
    uint32_t free = block->capacity - block->count;
    if (count > free) {
        uint64_t steps = (count - free) / stepOf(block) + 1;
        if (!growTo(context, block, block->capacity + steps * stepOf(block), pool)) return 0;
    }
    std::memcpy(itemAt(block, block->count), items, count * block->itemSize);
    return block->count += count;
}

uint32_t sh_set_grwblk_item(STG_CONTEXT* context, SH_GRWBLK* block, uint32_t index, const void* item, STG_POOL* pool) {
    if (index >= block->capacity && !growTo(context, block, uint64_t{index} + stepOf(block), pool)) return no_index;
    if (index >= block->count) {
        std::memset(itemAt(block, block->count), 0, (index - block->count) * block->itemSize);
        block->count = index + 1;
    }
    std::memcpy(itemAt(block, index), item, block->itemSize);
    return index;
}

void sh_grwblk_delete(STG_CONTEXT* context, SH_GRWBLK* block) {
    if (!block) return;
    kzstg_fee(context, block->items);
    kzstg_fee(context, block);
}

void* sh_grwblk_close(STG_CONTEXT* context, SH_GRWBLK* block, uint32_t* count) {
    void* items = block->items;
    *count = block->count;
    kzstg_fee(context, block);
    return items;
}
