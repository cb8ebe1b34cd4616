// The statement cache of a connection: statements that a driver has prepared and may use again for the same text.
//
// An entry is either available, and in the cache's list with the last released one first, or in use by the driver. When a
// driver looks up, registers and releases entries is its own affair; the size comes from the option `SQLCache`.

#pragma once

#include "database/driver.h"

struct DBI_STATEMENT_CACHE {
    SH_LIST* available;   // `DBI_CACHED_STATEMENT`
    uint32_t size;        // with 0 there is still one: the last released
    uint32_t hits, misses;
};

struct DBI_CACHED_STATEMENT {
    char* text;         // without leading blanks
    SH_LIST* columns;   // `DBI_COLUMN`, or null
    void* statement;    // the driver's
    uint32_t uses;
};

// All return 0, and accept a null cache.
KZ_API int32_t DBI_SQLCacheBegin(DBI_TRANS_BLOCK* block, uint32_t size, DBI_STATEMENT_CACHE** out);
KZ_API int32_t DBI_SQLCacheEnd(DBI_TRANS_BLOCK* block, DBI_STATEMENT_CACHE* cache);
KZ_API int32_t DBI_SQLCacheFlushEntries(DBI_TRANS_BLOCK* block, DBI_STATEMENT_CACHE* cache);
KZ_API int32_t DBI_SQLCacheSetSelectCacheSize(DBI_TRANS_BLOCK* block);

KZ_API int32_t DBI_SQLCacheRequestSqlStatement(void* ignored, DBI_STATEMENT_CACHE* cache, const char* text,
                                               DBI_CACHED_STATEMENT** out);   // null when there is none
KZ_API int32_t DBI_SQLCacheRegisterSQLStatement(DBI_TRANS_BLOCK* block, const char* text, void* statement,
                                                DBI_CACHED_STATEMENT** out);
KZ_API int32_t DBI_SQLCacheMakeSQLStatementAvailable(DBI_TRANS_BLOCK* block, DBI_CACHED_STATEMENT* entry,
                                                     DBI_STATEMENT_CACHE* cache);
KZ_API int32_t DBI_SQLCacheDiscardEntry(DBI_TRANS_BLOCK* block, DBI_CACHED_STATEMENT* entry, int32_t freeRecord);

KZ_API int32_t DBI_SQLCacheRegisterDescribe(DBI_TRANS_BLOCK* block, DBI_CACHED_STATEMENT* entry, SH_LIST* columns);
KZ_API SH_LIST* DBI_SQLCacheRequestDescribe(DBI_TRANS_BLOCK* block,
                                            DBI_CACHED_STATEMENT* entry);   // a new list, or null

// A text for people; with `setReturnData` also for the transaction object. The thread's, until its next call.
KZ_API char* DBI_SQLCacheStatistics(DBI_TRANS_BLOCK* block, int32_t setReturnData);
