// Growable arrays in a storage context.
//
// A growable block's items move when it grows: keep indexes, not addresses, and hand in no item of the same
// block.

#pragma once

#include "foundation/memory/storage.h"

struct SH_GRWBLK {
    void* items;
    uint32_t growStep;   // items added to the capacity when it runs out
    uint32_t capacity;
    uint32_t count;
    uint32_t itemSize;
};

inline constexpr uint32_t no_index = 0xFFFFFFFF;   // the array could not grow; nothing was stored

// Adding and setting return the item's index. Items that setting skips over are zero.
KZ_API void sh_grwblk_init(SH_GRWBLK* block, uint32_t growStep, uint32_t itemSize);
KZ_API SH_GRWBLK* sh_new_grwblk(STG_CONTEXT* context, uint32_t growStep, uint32_t itemSize, STG_POOL* pool);
KZ_API uint32_t sh_add_to_grwblk(STG_CONTEXT* context, SH_GRWBLK* block, const void* item, STG_POOL* pool);
KZ_API uint32_t sh_append_to_grwblk(STG_CONTEXT* context, SH_GRWBLK* block, const void* items, uint32_t count,
                                    STG_POOL* pool);   // the new count; 0 when the array could not grow
KZ_API uint32_t sh_set_grwblk_item(STG_CONTEXT* context, SH_GRWBLK* block, uint32_t index, const void* item,
                                   STG_POOL* pool);
KZ_API void sh_grwblk_delete(STG_CONTEXT* context, SH_GRWBLK* block);
KZ_API void* sh_grwblk_close(STG_CONTEXT* context, SH_GRWBLK* block,
                             uint32_t* count);   // the items are the caller's now
