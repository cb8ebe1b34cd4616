// A table's position is its current bucket together with the cursor of that bucket's list. Searching,
// inserting and iterating move it, and removing acts on it. Buckets get their list with their first item.
//
// The hash decides the order of iteration, and so the order of records in saved files: it never changes.

#include "foundation/containers/hash_table.h"
#include "foundation/containers/list.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace {

// Each byte shifts what came before by one bit, so the order of letters counts: from 0, "ab" gives
// 97, then 194 ^ 98 = 160, while "ba" gives 165.
uint32_t addText(uint32_t hash, const char* text) {
    // The cast keeps bytes above 127 from being sign-extended over the upper bits of the hash.
    for (; *text; ++text) hash = std::rotl(hash, 1) ^ static_cast<uint8_t>(*text);
    return hash;
}

// The hash runs on from text to text without a separator, so "ab", "c" and "a", "bc" share a
// bucket and only sameTexts tells them apart. Texts after a null one do not count here, though
// sameTexts still compares them.
uint32_t addTexts(uint32_t hash, SH_LIST* texts) {
    for (const char* text : itemsOf<char>(texts)) {
        if (!text) break;
        hash = addText(hash, text);
    }
    shlist_set_current(texts, nullptr);   // callers find their key list unpositioned
    return hash;
}

int32_t bucketOf(const SH_HASH* table, const void* key) {
    uint32_t hash = table->multiKey ? addTexts(0, static_cast<SH_LIST*>(const_cast<void*>(key)))
                                    : addText(0, static_cast<const char*>(key));
    // The hash is reduced by its magnitude as a signed number: 0xFFFFFFFB becomes 5 and falls into
    // bucket 5 of 7, where a plain unsigned remainder would give 6. Negating it unsigned also
    // leaves 0x80000000 well defined.
    uint32_t magnitude = static_cast<int32_t>(hash) < 0 ? 0 - hash : hash;
    return static_cast<int32_t>(magnitude % static_cast<uint32_t>(table->bucketCount));
}

bool sameTexts(SH_LIST* a, SH_LIST* b) {
    // Equal counts also keep `other` from being read at its end position, which has no node.
    if (shlist_get_count(a) != shlist_get_count(b)) return false;
    auto other = itemsOf<char>(b).begin();
    for (const char* text : itemsOf<char>(a)) {
        const char* otherText = *other;
        // A null text equals only another null; strcmp sees two real texts.
        if (!text || !otherText ? text != otherText : std::strcmp(text, otherText) != 0) return false;
        ++other;
    }
    return true;
}

// A key function without a second parameter does not mind being given one.
void* keyOf(const SH_HASH* table, void* item) {
    return table->key ? table->key(item, table->keyArgument) : item;
}

bool hasKey(const SH_HASH* table, void* item, const void* key) {
    void* itemKey = keyOf(table, item);
    if (table->multiKey)
        return sameTexts(static_cast<SH_LIST*>(const_cast<void*>(key)), static_cast<SH_LIST*>(itemKey));
    return std::strcmp(static_cast<const char*>(key), static_cast<const char*>(itemKey)) == 0;
}

// Follows the chain from the item at its cursor, which comes to rest on the item found.
void* findFrom(const SH_HASH* table, SH_LIST* chain, void* item, const void* key) {
    while (item && !hasKey(table, item, key)) item = shlist_get_next(chain);
    // On a miss the item is null and the chain's cursor has run off the end, so a shhash_remove
    // that follows removes nothing.
    return item;
}

void* firstFrom(SH_HASH* table, int32_t bucket) {
    for (; bucket < table->bucketCount; ++bucket) {
        // Removing items can leave an empty list in its bucket, so the count is tested and not the
        // pointer. A missing list counts 0.
        if (!shlist_get_count(table->buckets[bucket])) continue;
        table->currentBucket = bucket;
        return shlist_get_first(table->buckets[bucket]);
    }
    // currentBucket stays where it was. At the end of an iteration that bucket's cursor is already
    // null, so further calls of shhash_get_next return null again.
    return nullptr;
}

SH_LIST* currentChain(const SH_HASH* table) {
    return table->buckets[table->currentBucket];
}

// Frees lists and nodes but not the items. The null pointers let shhash_insert start a new list in
// the bucket.
void freeChains(SH_HASH* table) {
    for (int32_t bucket = 0; bucket < table->bucketCount; ++bucket) {
        shlist_delete(table->buckets[bucket]);
        table->buckets[bucket] = nullptr;
    }
}

}   // namespace

SH_HASH* shhash_new(int32_t buckets, SH_HASH_KEY key, int32_t unique, int32_t multiKey, STG_CONTEXT* context,
                    STG_POOL* pool) {
    return shhash_new_arg(buckets, key, unique, multiKey, context, pool, nullptr);
}

SH_HASH* shhash_new_arg(int32_t buckets, SH_HASH_KEY key, int32_t unique, int32_t multiKey, STG_CONTEXT* context,
                        STG_POOL* pool, void* argument) {
    // At least one bucket is needed because bucketOf divides by the count. The upper limit keeps
    // the size in bytes within an int32_t: with 8-byte pointers, 268435455 buckets.
    if (buckets < 1 || buckets > INT32_MAX / static_cast<int32_t>(sizeof(SH_LIST*))) return nullptr;
    uint32_t size = static_cast<uint32_t>(buckets) * sizeof(SH_LIST*);
    auto* table = newRecord<SH_HASH>(context, pool);
    if (!table) return nullptr;
    table->buckets = static_cast<SH_LIST**>(kzstg_alc(context, size, pool));
    if (!table->buckets) {
        kzstg_fee(context, table);
        return nullptr;
    }
    std::memset(table->buckets, 0, size);
    table->context = context;
    table->pool = pool;
    table->key = key;
    table->keyArgument = argument;
    table->bucketCount = buckets;
    table->unique = unique;
    table->multiKey = multiKey;
    return table;
}

int32_t shhash_delete(SH_HASH* table) {
    if (!table) return 0;
    freeChains(table);
    // The chains are reached through the array, and the context through the table, so the table
    // itself goes last.
    kzstg_fee(table->context, table->buckets);
    kzstg_fee(table->context, table);
    return 1;
}

// shhash_searchSlot must come first, because it sets the currentBucket under which a new list is
// stored. A refused duplicate leaves the position on the item that holds the key.
int32_t shhash_insert(SH_HASH* table, void* item) {
    void* key = keyOf(table, item);
    SH_LIST* chain = shhash_searchSlot(table, key);
    if (table->unique && findFrom(table, chain, shlist_get_first(chain), key)) return 2;
    // If no list can be made, the chain stays null and shlist_insert answers 0.
    if (!chain) chain = table->buckets[table->currentBucket] = shlist_new(table->context, table->pool);
    if (!shlist_insert(chain, item)) return 0;
    ++table->count;
    return 1;
}

void* shhash_search(SH_HASH* table, const void* key) {
    SH_LIST* chain = shhash_searchSlot(table, key);
    return findFrom(table, chain, shlist_get_first(chain), key);
}

// Continues behind the cursor of the key's chain, so it belongs after a shhash_search for the same
// key. Searches that fall into other buckets in between do no harm, as each chain has its own
// cursor and the bucket is set again here.
void* shhash_searchNext(SH_HASH* table, const void* key) {
    if (table->unique) return nullptr;
    SH_LIST* chain = shhash_searchSlot(table, key);
    return findFrom(table, chain, shlist_get_next(chain), key);
}

// With single texts as keys this leaves the position alone, so shhash_remove would not act on the
// item returned. Keys made of several texts take the way of shhash_search and do move it.
void* shhash_search_unique(SH_HASH* table, const void* key) {
    if (table->multiKey) return shhash_search(table, key);
    for (void* item : itemsOf<void>(table->buckets[bucketOf(table, key)]))
        if (hasKey(table, item, key)) return item;
    return nullptr;
}

// Sets the bucket but not the cursor of its list; null when the bucket has no list yet.
SH_LIST* shhash_searchSlot(SH_HASH* table, const void* key) {
    table->currentBucket = bucketOf(table, key);
    return currentChain(table);
}

void* shhash_remove(SH_HASH* table) {
    SH_LIST* chain = currentChain(table);
    if (!shlist_curr_node(chain)) return nullptr;
    --table->count;
    return shlist_remove(chain);
}

// Returns the number of buckets, or 0 when there was nothing to clear.
int32_t shhash_clear(SH_HASH* table) {
    if (!table->count) return 0;
    freeChains(table);
    table->count = 0;
    table->currentBucket = 0;
    return table->bucketCount;
}

void* shhash_get_first(SH_HASH* table) {
    return table->count ? firstFrom(table, 0) : nullptr;
}

void* shhash_get_next(SH_HASH* table) {
    void* item = shlist_get_next(currentChain(table));
    return item ? item : firstFrom(table, table->currentBucket + 1);
}

int32_t shhash_traversal(SH_HASH* table, void* argument, int32_t (*visit)(void* item, void* argument)) {
    int32_t result = 1;
    // Stops at the first visit that returns 0. Buckets without a list are skipped because
    // shlist_traversal answers 0 for null, which would end the walk early.
    for (int32_t bucket = 0; bucket < table->bucketCount && result; ++bucket)
        if (table->buckets[bucket]) result = shlist_traversal(table->buckets[bucket], argument, visit);
    return result;
}

// Lists emptied by removal still count as chains. Six items in 4 buckets, of which 2 have lists,
// give an ideal length of 1.5 and an average of 3.
SH_HASH_STATISTICS* shhash_statistics(SH_HASH* table, SH_HASH_STATISTICS* out) {
    uint32_t chains = 0;
    *out = {};
    for (int32_t bucket = 0; bucket < table->bucketCount; ++bucket) {
        if (!table->buckets[bucket]) continue;
        ++chains;
        out->longest = std::max(out->longest, table->buckets[bucket]->count);
    }
    out->idealLength = std::max(1.0, static_cast<double>(table->count) / table->bucketCount);
    if (chains) out->averageLength = static_cast<double>(table->count) / chains;
    return out;
}

SH_LIST* hash_table::chainOf(const SH_HASH* table, const char* key) {
    return table->buckets[bucketOf(table, key)];
}

// `buckets` is the new total, not an increment. The contents are swapped, so the caller's pointer
// stays valid, but position and order of iteration become those of the new table.
void hash_table::addBuckets(SH_HASH* table, int32_t buckets) {
    SH_HASH* larger =
        shhash_new_arg(buckets, table->key, 0, table->multiKey, table->context, table->pool, table->keyArgument);
    if (!larger) return;
    bool complete = true;
    for (int32_t bucket = 0; bucket < table->bucketCount; ++bucket)
        for (void* item : itemsOf<void>(table->buckets[bucket]))
            complete = complete && shhash_insert(larger, item) == 1;
    // Uniqueness was off while refilling, which spared comparing keys that the old table had
    // already accepted.
    larger->unique = table->unique;
    if (complete) std::swap(*table, *larger);
    // Frees the old chains after the swap, or the incomplete copy if an insertion failed; then the
    // table is as before.
    shhash_delete(larger);
}
