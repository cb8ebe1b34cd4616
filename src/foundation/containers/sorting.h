// Sorting and searching arrays.
//
// Names with "huge" come from a time of 64 KB segments and do the same as the others.

#pragma once

#include "foundation/export.h"

#include <cstdint>

using SH_COMPARE = int32_t (*)(void* a, void* b);
using SH_COMPARE_PARAM = int32_t (*)(void* parameter, void* a, void* b);
// Sorts ascending, with a negative answer placing `a` before `b`; equal items may change their
// order.
KZ_API void sh_heapsort(void** items, uint32_t count, SH_COMPARE compare);
KZ_API void sh_heapsort_param(void* parameter, void** items, uint32_t count, SH_COMPARE_PARAM compare);
KZ_API void sh_hugeheapsort(void** items, uint32_t count, SH_COMPARE compare);
KZ_API void sh_hugeheapsort_param(void* parameter, void** items, uint32_t count, SH_COMPARE_PARAM compare);
// `test` answers 0 when `b` may follow `a`. Fewer than four items are left as they are.
KZ_API void sh_simplesort_param(void* parameter, void** items, uint32_t count, SH_COMPARE_PARAM test);
KZ_API void sh_hugesimplesort_param(void* parameter, void** items, uint32_t count, SH_COMPARE_PARAM test);

using SH_KEY_COMPARE = int32_t (*)(const void* key, const void* element);
// The array must be ascending under `compare`. Among equal elements, whichever is hit first is
// returned.
KZ_API int32_t sh_binary_search(const void* key, const void* base, uint32_t width, uint32_t count,
                                SH_KEY_COMPARE compare);
// Without a match, returns the last element before the key, or -1: 25 in 10, 20, 30 gives 1, so it
// belongs at index 2.
KZ_API int32_t sh_bin_search(const void* key, const void* base, uint32_t width, uint32_t count, SH_KEY_COMPARE compare,
                             int32_t* found);

struct SH_STRING_ENTRY {
    const char* text;
    int32_t value;
};
KZ_API int32_t shBinSrch(const char* key, const SH_STRING_ENTRY* table, uint32_t count);   // -1 when absent
// The table must be sorted without regard to case.
KZ_API int32_t shBinSrchi(const char* key, const SH_STRING_ENTRY* table, uint32_t count);
