/*
 * Keeps prepared statements for texts that come again. A lookup takes the matching entry out of
 * the list, and a newly registered entry starts outside it;
 * `DBI_SQLCacheMakeSQLStatementAvailable` puts either at the front and discards from the back to
 * keep to the size. The list has a current position, which the get functions move and
 * `shlist_remove` acts on, so a removal depends on the get before it. Entries in use aren't
 * reached by a flush or by the end of the cache.
 */
#include "database/statement_cache.h"

#include <algorithm>
#include <cstdio>

#include "database/memory.h"
#include "database/request.h"
#include "database/sql_text.h"
#include "foundation/text/storage_text.h"

using namespace database;

namespace {

// A cached column has the name and what describes its type.
DBI_COLUMN* describedCopy(DBI_TRANS_BLOCK* block, const DBI_COLUMN* column) {
    auto* copy = newPiece<DBI_COLUMN>(block->storage, block->statementPool);
    if (!copy) return nullptr;
    // The texts are copied too, since `DBI_SQLCacheDiscardEntry` frees those of the entry's
    // columns while a list handed out may still be in use.
    copy->name = kzstg_strdup(block->storage, column->name, block->statementPool);
    copy->label = kzstg_strdup(block->storage, column->label, block->statementPool);
    copy->length = column->length;
    copy->databaseType = column->databaseType;
    copy->type = column->type;
    copy->scale = column->scale;
    copy->nullRule = column->nullRule;
    copy->ordinal = column->ordinal;
    copy->hasLength = column->hasLength;
    return copy;
}

SH_LIST* describedCopies(DBI_TRANS_BLOCK* block, SH_LIST* columns) {
    SH_LIST* copies = shlist_new(block->storage, block->statementPool);
    for (auto* column : itemsOf<DBI_COLUMN>(columns))
        if (DBI_COLUMN* copy = copies ? describedCopy(block, column) : nullptr) shlist_insert(copies, copy);
    return copies;
}

// The list must not be empty; both callers check its count. The entry leaves the list before it is
// freed, so the list doesn't keep a dead address.
void discardOldest(DBI_TRANS_BLOCK* block, DBI_STATEMENT_CACHE* cache) {
    auto* oldest = static_cast<DBI_CACHED_STATEMENT*>(shlist_get_last(cache->available));
    shlist_remove(cache->available);
    DBI_SQLCacheDiscardEntry(block, oldest, 1);
}

}   // namespace

KZ_API int32_t DBI_SQLCacheBegin(DBI_TRANS_BLOCK* block, uint32_t size, DBI_STATEMENT_CACHE** out) {
    auto* cache = newPiece<DBI_STATEMENT_CACHE>(block->storage, block->statementPool);
    if (cache) {
        cache->available = shlist_new(block->storage, block->statementPool);
        cache->size = size;
    }
    *out = cache;
    return 0;
}

KZ_API int32_t DBI_SQLCacheFlushEntries(DBI_TRANS_BLOCK* block, DBI_STATEMENT_CACHE* cache) {
    while (cache && shlist_get_count(cache->available)) discardOldest(block, cache);
    return 0;
}

KZ_API int32_t DBI_SQLCacheEnd(DBI_TRANS_BLOCK* block, DBI_STATEMENT_CACHE* cache) {
    if (!cache) return 0;
    DBI_SQLCacheFlushEntries(block, cache);
    shlist_delete(cache->available);
    kzstg_fee(block->storage, cache);
    return 0;
}

KZ_API int32_t DBI_SQLCacheSetSelectCacheSize(DBI_TRANS_BLOCK* block) {
    if (!block->statementCache) return 0;
    SH_LIST* options = nullptr;
    DBI_PARAMETER* size = nullptr;
    DBI_ParseParms(block, &options);
    DBI_GetParm(block, options, "SQLCache", &size);
    // Without the option the size stays as it is. It is unsigned, so a negative number is raised
    // to 0 rather than turning into a huge size. A smaller size discards nothing until the next
    // release.
    if (size) block->statementCache->size = std::max(size->number, 0);
    return DBI_FreeParmList(block, &options);
}

KZ_API int32_t DBI_SQLCacheRequestSqlStatement(void*, DBI_STATEMENT_CACHE* cache, const char* text,
                                               DBI_CACHED_STATEMENT** out) {
    *out = nullptr;
    if (!cache) return 0;
    // Leading blanks are cut here as they are at registration; after that, case and inner blanks
    // must match exactly. The search stops with the list's position on the match, for the removal
    // below.
    text = skipBlanks(text);
    auto* entry = static_cast<DBI_CACHED_STATEMENT*>(shlist_get_first(cache->available));
    while (entry && std::strcmp(entry->text, text) != 0)
        entry = static_cast<DBI_CACHED_STATEMENT*>(shlist_get_next(cache->available));
    if (!entry) return ++cache->misses, 0;
    shlist_remove(cache->available);
    ++entry->uses;
    ++cache->hits;
    *out = entry;
    return 0;
}

KZ_API int32_t DBI_SQLCacheRegisterSQLStatement(DBI_TRANS_BLOCK* block, const char* text, void* statement,
                                                DBI_CACHED_STATEMENT** out) {
    auto* entry = newPiece<DBI_CACHED_STATEMENT>(block->storage, block->statementPool);
    if (entry) {
        entry->text = kzstg_strdup(block->storage, skipBlanks(text), block->statementPool);
        entry->statement = statement;
    }
    *out = entry;
    return 0;
}

KZ_API int32_t DBI_SQLCacheMakeSQLStatementAvailable(DBI_TRANS_BLOCK* block, DBI_CACHED_STATEMENT* entry,
                                                     DBI_STATEMENT_CACHE* cache) {
    if (!cache) return 0;
    if (!entry) return note(block, "assertion failed! pEntry && pListkzdbi6"), 0;   // a fault of the driver
    // Makes room for one: with size 2 and two entries, one goes and the new one makes it two
    // again. The first test ends the loop at size 0, where the second always holds.
    while (shlist_get_count(cache->available) && shlist_get_count(cache->available) >= cache->size)
        discardOldest(block, cache);
    // Moves the position to the front for `shlist_addbefore`. An empty list has no such place and
    // takes a plain insert.
    shlist_get_first(cache->available);
    if (!shlist_get_count(cache->available) || !shlist_addbefore(cache->available, entry))
        shlist_insert(cache->available, entry);
    return 0;
}

KZ_API int32_t DBI_SQLCacheDiscardEntry(DBI_TRANS_BLOCK* block, DBI_CACHED_STATEMENT* entry, int32_t freeRecord) {
    // The driver is asked first, while the entry still has its text and statement. With
    // `freeRecord` 0 the emptied record stays with the caller.
    block->argument1 = 0;
    block->argument2 = entry;
    ask(block, DBI_REQUEST::discard_cached);
    block->argument2 = nullptr;
    kzstg_fee(block->storage, entry->text);
    for (auto* column : itemsOf<DBI_COLUMN>(entry->columns)) {
        kzstg_fee(block->storage, column->name);
        kzstg_fee(block->storage, column->label);
    }
    if (entry->columns) shlist_deleteFree(entry->columns);
    *entry = {};
    if (freeRecord) kzstg_fee(block->storage, entry);
    return 0;
}

KZ_API int32_t DBI_SQLCacheRegisterDescribe(DBI_TRANS_BLOCK* block, DBI_CACHED_STATEMENT* entry, SH_LIST* columns) {
    // An empty list isn't kept, so `DBI_SQLCacheRequestDescribe` gives null for it, as for an
    // entry never described.
    if (entry && columns && shlist_get_count(columns)) entry->columns = describedCopies(block, columns);
    return 0;
}

KZ_API SH_LIST* DBI_SQLCacheRequestDescribe(DBI_TRANS_BLOCK* block, DBI_CACHED_STATEMENT* entry) {
    return entry->columns ? describedCopies(block, entry->columns) : nullptr;
}

KZ_API char* DBI_SQLCacheStatistics(DBI_TRANS_BLOCK* block, int32_t setReturnData) {
    thread_local const database::TextOfThread<128> room;
    char* text = room.get();
    text[0] = 0;
    const DBI_STATEMENT_CACHE* cache = block->statementCache;
    // Stays empty until a lookup has been counted. Three numbers of up to 10 digits and 43 fixed
    // characters make 73, within the 128 bytes.
    if (cache && (cache->hits || cache->misses))
        std::snprintf(text, room.size, "%u Cache Hits,%u Cache Misses,%u entries in Cache", cache->hits, cache->misses,
                      shlist_get_count(cache->available));
    if (setReturnData) block->returnData = text;
    return text;
}
