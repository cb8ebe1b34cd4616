// The hash table: a fixed number of buckets, each a list with a cursor.
//
// Its order of iteration (bucket by bucket, then by insertion) is visible in saved files. A table has one
// position, which searching and inserting move: neither fits into an iteration.

#pragma once

#include "foundation/containers/list.h"

// Called as key(item) without a user argument and key(item, argument) with one.
using SH_HASH_KEY = void* (*)(void* item, void* argument);

struct SH_HASH {
    STG_CONTEXT* context;
    STG_POOL* pool;
    SH_LIST** buckets;
    SH_HASH_KEY key;   // null: the item is its own key
    void* keyArgument;
    int32_t bucketCount;
    int32_t currentBucket;
    uint32_t count;
    int32_t unique;
    int32_t multiKey;   // keys are lists of texts
};

struct SH_HASH_STATISTICS {
    double idealLength, averageLength;
    uint32_t longest;
};

KZ_API SH_HASH* shhash_new(int32_t buckets, SH_HASH_KEY key, int32_t unique, int32_t multiKey, STG_CONTEXT* context,
                           STG_POOL* pool);
KZ_API SH_HASH* shhash_new_arg(int32_t buckets, SH_HASH_KEY key, int32_t unique, int32_t multiKey, STG_CONTEXT* context,
                               STG_POOL* pool, void* argument);
KZ_API int32_t shhash_delete(SH_HASH* table);
KZ_API int32_t shhash_insert(SH_HASH* table, void* item);   // 1, 2 when the key is taken, 0 on failure
KZ_API void* shhash_search(SH_HASH* table, const void* key);
KZ_API void* shhash_searchNext(SH_HASH* table, const void* key);
KZ_API void* shhash_search_unique(SH_HASH* table, const void* key);
KZ_API SH_LIST* shhash_searchSlot(SH_HASH* table, const void* key);
KZ_API void* shhash_remove(SH_HASH* table);   // the item found last
KZ_API int32_t shhash_clear(SH_HASH* table);
KZ_API void* shhash_get_first(SH_HASH* table);
KZ_API void* shhash_get_next(SH_HASH* table);
KZ_API int32_t shhash_traversal(SH_HASH* table, void* argument, int32_t (*visit)(void* item, void* argument));
KZ_API SH_HASH_STATISTICS* shhash_statistics(SH_HASH* table, SH_HASH_STATISTICS* out);

namespace hash_table {

// For tables that threads share or that fill beyond what they were made for.
SH_LIST* chainOf(const SH_HASH* table, const char* key);   // the items that may have the key; moves no position
void addBuckets(SH_HASH* table, int32_t buckets);          // items of one key keep their order. Nothing without memory

}   // namespace hash_table
