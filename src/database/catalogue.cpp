/*
 * Reads tables, columns, indexes and keys through the database driver, asks it for the SQL of
 * keys, and frees the records again. The transaction block carries it all: a function puts its
 * input into `statement`, `owner` and the numbered arguments, calls `ask` or `query`, and takes
 * the answer from there. These fields keep their values between requests, so each one that matters
 * has to be set anew before a request. The exported functions here return 0 even after a failure,
 * which has to be read from the block.
 */
#include "database/catalogue.h"

#include <cstdio>
#include <string>

#include "database/memory.h"
#include "database/request.h"
#include "database/sql_text.h"
#include "database/statements.h"
#include "foundation/text/storage_text.h"

using namespace database;

namespace database {

// The record itself is left to the caller: `freeTable` frees it with its list, others free it
// singly.
void freeColumnTexts(STG_CONTEXT* storage, DBI_COLUMN* column) {
    for (char* text : {column->name, column->label, column->defaultText, column->tableName, column->formatName,
                       column->ruleName, column->styleName})
        kzstg_fee(storage, text);
    for (char* text : column->attributeTexts) kzstg_fee(storage, text);
    kzstg_fee(storage, column->value.data);
}

// The texts of each item go before the list that holds it, since they are reached only through the
// items.
void freeTable(STG_CONTEXT* storage, DBI_TABLE* table) {
    for (auto* column : itemsOf<DBI_COLUMN>(table->columns)) freeColumnTexts(storage, column);
    if (table->columns) shlist_deleteFree(table->columns);
    for (auto* index : itemsOf<DBI_INDEX>(table->indexes)) {
        kzstg_fee(storage, index->name);
        kzstg_fee(storage, index->owner);
    }
    if (table->indexes) shlist_deleteFree(table->indexes);
    for (auto* key : itemsOf<DBI_FOREIGN_KEY>(table->foreignKeys)) {
        for (char* text : {key->name, key->owner, key->table}) kzstg_fee(storage, text);
        if (key->columns) shlist_deleteFree(key->columns);
        if (key->referencedColumns) shlist_deleteFree(key->referencedColumns);
    }
    if (table->foreignKeys) shlist_deleteFree(table->foreignKeys);
    if (table->primaryKey) {
        kzstg_fee(storage, table->primaryKey->name);
        kzstg_fee(storage, table->primaryKey->owner);
        kzstg_fee(storage, table->primaryKey);
    }
    for (char* text : {table->name, table->owner, table->remark}) kzstg_fee(storage, text);
    for (char* text : table->attributeTexts) kzstg_fee(storage, text);
    kzstg_fee(storage, table);
}

namespace {

// After a failure the caller gets a null list instead of whatever the result field holds.
int32_t tables(DBI_TRANS_BLOCK* block, DBI_REQUEST request, SH_LIST** out) {
    ask(block, request);
    *out = failed(block) ? nullptr : reinterpret_cast<SH_LIST*>(block->result);
    return 0;
}

// The primary key as its index tells it.
DBI_KEY* keyOf(DBI_TRANS_BLOCK* block, const DBI_INDEX* index) {
    auto* key = newPiece<DBI_KEY>(block->storage, nullptr);
    if (!key) return nullptr;
    // The names are copied because the index and the key each free their own in `freeTable`.
    key->name = kzstg_strdup(block->storage, index->name, nullptr);
    key->owner = kzstg_strdup(block->storage, index->owner, nullptr);
    key->columnCount = index->columnCount;
    std::copy(std::begin(index->columns), std::end(index->columns), key->columns);
    return key;
}

// What a request about one table needs; the keys are asked for with the table's columns.
void setTable(DBI_TRANS_BLOCK* block, DBI_TABLE* table) {
    block->statement = table;
    block->argument2 = table;
    block->owner = table->owner;
    block->argument1 = 1;
    block->argument3 = table->columns;
}

// `window` and `value` overwrite `argument1` and `argument5`, and stay there for later requests.
int32_t keySyntax(DBI_TRANS_BLOCK* block, DBI_REQUEST request, void* key, intptr_t value, int32_t window, void** out) {
    block->argument2 = key;
    block->argument5 = value;
    block->argument1 = window;
    ask(block, request);
    if (out) *out = reinterpret_cast<void*>(block->result);
    return 0;
}

}   // namespace
}   // namespace database

// ---- tables

KZ_API int32_t DBI_DatabaseLoad(DBI_TRANS_BLOCK* block, SH_LIST** out) {
    if (readTableCache(block, false, out)) return 0;
    // The field may still hold the name or table of an earlier request.
    block->statement = nullptr;
    tables(block, DBI_REQUEST::tables, out);
    // A failed load isn't written, so it can't be taken for the list of tables later on.
    if (!failed(block)) writeTableCache(block, false, *out);
    return 0;
}

KZ_API int32_t DBI_SystemDatabaseLoad(DBI_TRANS_BLOCK* block, SH_LIST* current, SH_LIST** out) {
    if (readTableCache(block, true, out)) {
        // With the list from the cache no driver gets `current`, so it is freed here. The caller
        // must not use it afterwards.
        if (current) DBI_DeleteDir(block->storage, current);
        return 0;
    }
    block->statement = nullptr;
    block->argument2 = current;
    tables(block, DBI_REQUEST::system_tables, out);
    if (!failed(block)) writeTableCache(block, true, *out);
    return 0;
}

KZ_API int32_t DBI_TableLoad(DBI_TRANS_BLOCK* block, const char* name, SH_LIST** out) {
    block->statement = name;
    return tables(block, DBI_REQUEST::tables_named, out);
}

namespace {

// Columns come first, then indexes with their columns, then keys. A failure in the first two ends
// the work with the code left in the block; what was loaded by then already hangs on the table and
// goes with `freeTable`.
int32_t explode(DBI_TRANS_BLOCK* block, DBI_TABLE* table, bool full) {
    // `setTable` passes this list on as `argument3`, so the request for the columns starts with
    // none.
    table->columns = nullptr;
    setTable(block, table);
    ask(block, DBI_REQUEST::table_columns);
    if (failed(block)) return 0;
    table->columns = reinterpret_cast<SH_LIST*>(block->result);
    if (table->hasNoKeys) return 0;

    // The first request may have changed the arguments, and `argument3` now has the columns just
    // read.
    setTable(block, table);
    // This argument goes both ways: it is cleared here, and anything else after the request means
    // that the primary key needs no request of its own.
    block->argument5 = 0;
    ask(block, DBI_REQUEST::table_indexes);
    if (failed(block)) return 0;
    table->indexes = reinterpret_cast<SH_LIST*>(block->result);
    bool keyIsKnown = block->argument5 != 0, anyUnique = false;
    table->indexCount = 0;   // the list of tables may have told it
    for (auto* index : itemsOf<DBI_INDEX>(table->indexes)) {
        anyUnique |= index->unique;
        ++table->indexCount;
        block->statement = table;
        block->argument2 = index;
        // The index is handed over as `argument2`, and its columns are in it when `keyOf` copies
        // them below.
        ask(block, DBI_REQUEST::index_columns);
        if (failed(block)) return 0;
        // The first index of the primary key makes the key, unless the table already has one.
        if (index->ofPrimaryKey && !table->primaryKey) {
            table->primaryKey = keyOf(block, index);
            keyIsKnown = true;
        }
    }
    // A table with a unique index isn't asked about here. For the others a failed answer just
    // leaves the flag as it was.
    if (!anyUnique) {
        // The loop has put an index into `argument2`, so the table has to be set again.
        setTable(block, table);
        if (query(block, DBI_REQUEST::has_primary_key) && !block->databaseCode) table->hasPrimaryKey = true;
    }
    // `hasNoKeys` isn't set in this function, so this second test matters only if a request has
    // changed the table it was given.
    if (table->hasNoKeys || !full) return 0;

    if (!keyIsKnown) {
        setTable(block, table);
        table->primaryKey = reinterpret_cast<DBI_KEY*>(query(block, DBI_REQUEST::primary_key));
    }
    setTable(block, table);
    table->foreignKeys = reinterpret_cast<SH_LIST*>(query(block, DBI_REQUEST::foreign_keys));
    // Trouble with the keys doesn't count as a failure: the table is of use with its columns and
    // indexes alone.
    block->databaseCode = database_code_none;
    return 0;
}

}   // namespace

KZ_API int32_t DBI_TableExplode(DBI_TRANS_BLOCK* block, DBI_TABLE* table, int32_t full) {
    if (!block || !table) return 0;
    // The work is in a function of its own so that its early returns also reach the clearing
    // below.
    explode(block, table, full != 0);
    // The table may be freed next; a later request must not read it.
    block->statement = block->argument3 = nullptr;
    block->argument2 = nullptr;
    block->owner = nullptr;
    return 0;
}

KZ_API int32_t DBI_DeleteDir(STG_CONTEXT* storage, SH_LIST* list) {
    for (auto* table : itemsOf<DBI_TABLE>(list)) freeTable(storage, table);
    // `freeTable` has freed the records already, so only the list itself is left to delete.
    if (list) shlist_delete(list);
    return 0;
}

// ---- keys

KZ_API int32_t DBI_PrimaryKeyReferences(DBI_TRANS_BLOCK* block, const char* table, const char* owner, DBI_KEY* key,
                                        SH_LIST** out) {
    *out = nullptr;
    block->statement = table;
    block->owner = owner;
    block->argument2 = key;
    ask(block, DBI_REQUEST::referencing_tables);
    // The owner is the caller's text and would otherwise apply to later requests too.
    block->owner = nullptr;
    if (!block->databaseCode) *out = reinterpret_cast<SH_LIST*>(block->result);
    return 0;
}

KZ_API int32_t DBI_CreatePrimaryKeySyntax(DBI_TRANS_BLOCK* block, DBI_KEY* key, int32_t window, void** out) {
    void* result = nullptr;
    // The value is the one that `argument5` already holds, so a caller can set it in the block
    // beforehand.
    keySyntax(block, DBI_REQUEST::create_primary_key_text, key, block->argument5, window, &result);
    if (out) *out = block->databaseCode ? result : nullptr;
    return 0;
}

KZ_API int32_t DBI_CreateNoLogPKeySyntax(DBI_TRANS_BLOCK* block, DBI_KEY* key, const char* owner, int32_t window,
                                         intptr_t value) {
    // Without an owner the block's own stays in force, and it isn't cleared afterwards either.
    if (owner) block->owner = owner;
    // Set for this one request only; the other functions for keys share the same block.
    block->rawSyntax = true;
    keySyntax(block, DBI_REQUEST::create_primary_key_text, key, value, window, nullptr);
    block->rawSyntax = false;
    if (owner) block->owner = nullptr;
    return 0;
}

KZ_API int32_t DBI_AlterPrimaryKeySyntax(DBI_TRANS_BLOCK* block, DBI_KEY* key, intptr_t value, int32_t window,
                                         void** out) {
    return keySyntax(block, DBI_REQUEST::alter_primary_key_text, key, value, window, out);
}
KZ_API int32_t DBI_CreateForeignKeySyntax(DBI_TRANS_BLOCK* block, DBI_FOREIGN_KEY* key, void** out) {
    // Both arguments are put back as they are, so the request sees what the caller or an earlier
    // request left in them.
    return keySyntax(block, DBI_REQUEST::create_foreign_key_text, key, block->argument5, block->argument1, out);
}
KZ_API int32_t DBI_AlterForeignKeySyntax(DBI_TRANS_BLOCK* block, DBI_FOREIGN_KEY* key, intptr_t value, int32_t window,
                                         void** out) {
    return keySyntax(block, DBI_REQUEST::alter_foreign_key_text, key, value, window, out);
}
KZ_API int32_t DBI_GetForeignKYOptions(DBI_TRANS_BLOCK* block, void* record) {
    // What the driver doesn't fill in reads as 0.
    std::memset(record, 0, 12);
    block->argument2 = record;
    ask(block, DBI_REQUEST::foreign_key_options);
    return 0;
}

// ---- generated SQL

KZ_API int32_t DBI_AddSyntaxLine(DBI_TRANS_BLOCK* block, char** text) {
    // The list is made with the first line. If it or the copy can't be made, the line is left out
    // and the result is still 0.
    if (!block->syntax) block->syntax = shlist_new(block->storage, nullptr);
    char* copy = block->syntax ? kzstg_strdup(block->storage, *text, nullptr) : nullptr;
    if (copy) shlist_insert(block->syntax, copy);
    return 0;
}

KZ_API int32_t DBI_DeleteSyntaxList(DBI_TRANS_BLOCK* block) {
    if (block->syntax) shlist_deleteFree(block->syntax);
    // With null here the next line starts a new list, and deleting twice does no harm.
    block->syntax = nullptr;
    return 0;
}
