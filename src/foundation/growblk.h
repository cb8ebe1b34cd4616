// Growable arrays in a storage context, sorting and searching, sequence numbers, byte order.
//
// A growable block's items move when it grows: keep indexes, not addresses, and hand in no item of the same
// block.

#pragma once

#include "foundation/storage.h"

struct SH_GRWBLK {
    void*    items;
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
KZ_API uint32_t sh_set_grwblk_item(STG_CONTEXT* context, SH_GRWBLK* block, uint32_t index, const void* item, STG_POOL* pool);
KZ_API void sh_grwblk_delete(STG_CONTEXT* context, SH_GRWBLK* block);
KZ_API void* sh_grwblk_close(STG_CONTEXT* context, SH_GRWBLK* block, uint32_t* count);   // the items are the caller's now

using SH_COMPARE = int32_t (*)(void* a, void* b);
using SH_COMPARE_PARAM = int32_t (*)(void* parameter, void* a, void* b);
KZ_API void sh_heapsort(void** items, uint32_t count, SH_COMPARE compare);
KZ_API void sh_heapsort_param(void* parameter, void** items, uint32_t count, SH_COMPARE_PARAM compare);
KZ_API void sh_hugeheapsort(void** items, uint32_t count, SH_COMPARE compare);
KZ_API void sh_hugeheapsort_param(void* parameter, void** items, uint32_t count, SH_COMPARE_PARAM compare);
KZ_API void sh_simplesort_param(void* parameter, void** items, uint32_t count, SH_COMPARE_PARAM test);
KZ_API void sh_hugesimplesort_param(void* parameter, void** items, uint32_t count, SH_COMPARE_PARAM test);

using SH_KEY_COMPARE = int32_t (*)(const void* key, const void* element);
KZ_API int32_t sh_binary_search(const void* key, const void* base, uint32_t width, uint32_t count, SH_KEY_COMPARE compare);
KZ_API int32_t sh_bin_search(const void* key, const void* base, uint32_t width, uint32_t count, SH_KEY_COMPARE compare,
                             int32_t* found);

struct SH_STRING_ENTRY {
    const char* text;
    int32_t     value;
};
KZ_API int32_t shBinSrch(const char* key, const SH_STRING_ENTRY* table, uint32_t count);    // -1 when absent
KZ_API int32_t shBinSrchi(const char* key, const SH_STRING_ENTRY* table, uint32_t count);

KZ_API uint32_t sh_get_next_sequence_number();   // 1, 2, 3 ... over all threads

// Each returns the address behind what it flipped.
KZ_API void* shFlipShort(void* value);
KZ_API void* shFlipLong(void* value);
KZ_API void* shFlipDouble(void* value);
KZ_API void* shFlipTimeT(void* value, void* unused);
KZ_API void* shFlipSHDEC(void* value);
KZ_API void* shFlipSHTime(void* value, void* unused);
KZ_API void shFlipDataLoop(void* record, void* (*flip)(void* value, void* argument), uint32_t count, void* argument);
KZ_API void shFlipDataLoopNative(void* record, void* (*flip)(void* value, void* argument), uint32_t count, void* argument);
KZ_API void shSetFlipDataNative(int32_t native);
KZ_API int32_t shGetFlipDataNative();
