// Making the table that a pipeline writes into.
//
// The definition becomes records as the catalogue has them; the driver makes SQL of these, which runs in one go: what drops an old
// table, what creates the new one, then its key.

#include <algorithm>
#include <numeric>

#include "database/catalogue.h"
#include "database/connection.h"
#include "database/memory.h"
#include "database/pipeline/pipeline.h"
#include "database/request.h"
#include "database/statement_cache.h"
#include "database/statements.h"
#include "foundation/text/storage_text.h"

using namespace database;

namespace pipeline {

namespace {

// A table's record with what a request for SQL needs, and all that hangs on it.
class Definition {
public:
    Definition(DBI_TRANS_BLOCK* block, const DP_TABLE& table)
        : block_(block), list_(shlist_new(block->storage, nullptr)) {
        record_ = piece<DBI_TABLE>();
        shlist_insert(list_, record_);
        record_->name = copied(table.name);
        record_->owner = copied(table.owner);
        record_->columns = shlist_new(block->storage, nullptr);
    }
    ~Definition() { DBI_DeleteDir(block_->storage, list_); }
    Definition(const Definition&) = delete;
    Definition& operator=(const Definition&) = delete;

    SH_LIST* list() const { return list_; }
    DBI_TABLE* operator->() const { return record_; }
    DBI_TABLE& operator*() const { return *record_; }

    void addColumn(const DP_COLUMN& column, bool withType) {
        auto* record = piece<DBI_COLUMN>();
        shlist_insert(record_->columns, record);
        ++record_->columnCount;
        record->name = copied(column.name);
        if (!withType) return;
        record->length = column.length;
        record->databaseType = column.databaseType;
        record->type = static_cast<DBI_TYPE_CODE>(column.type);
        record->scale = column.scale;
        record->nullRule = column.nullRule;
        record->hasLength = column.hasLength;
        if (!column.defaultValue.empty()) record->defaultText = copied(column.defaultValue);
    }
    // The key's columns: those without an order first, as they stand, then the others by their order.
    void addKeyColumns(const DP_TABLE& table) {
        for (int16_t order = 0; order <= static_cast<int16_t>(table.columns.size()); ++order)
            for (const DP_COLUMN& column : table.columns)
                if (column.isKey && column.keyOrder == order) addColumn(column, false);
    }
    template <class Record>
    Record* piece() const {
        auto* made = newPiece<Record>(block_->storage, nullptr);
        return made ? made : throw std::bad_alloc();
    }
    char* copied(const std::string& text) const { return kzstg_strdup(block_->storage, text.c_str(), nullptr); }

private:
    DBI_TRANS_BLOCK* block_;
    SH_LIST* list_;
    DBI_TABLE* record_;
};

// Asks the driver for SQL, which it adds to the block's list.
void askForSyntax(DBI_TRANS_BLOCK* block, DBI_REQUEST request, const DP_TABLE& table, SH_LIST* definition) {
    constexpr intptr_t number = 60;   // drivers expect it
    block->argument2 = definition;
    block->owner = table.owner.c_str();
    block->argument5 = number;
    block->rawSyntax = true;
    ask(block, request);
    block->rawSyntax = false;
    block->owner = nullptr;
    block->argument2 = nullptr;
}

enum class KeyType { primary, index };
KeyType keyTypeOf(DBI_TRANS_BLOCK* block) {
    const bool isConstraint = query(block, DBI_REQUEST::key_is_constraint) && !query(block, DBI_REQUEST::query_269) &&
                              !query(block, DBI_REQUEST::query_274);
    return isConstraint ? KeyType::primary : KeyType::index;
}

void addKeySyntax(DBI_TRANS_BLOCK* block, const DP_TABLE& table) {
    if (table.keyName.empty() || !table.keyCount) return;
    Definition definition(block, table);
    definition.addKeyColumns(table);
    if (keyTypeOf(block) == KeyType::primary) {
        auto* key = definition.piece<DBI_KEY>();
        definition->primaryKey = key;
        key->name = definition.copied(table.keyName);
        key->owner = definition.copied(table.owner);
        key->table = &*definition;
        key->columnCount = std::min<uint32_t>(definition->columnCount, std::size(key->columns));
        std::iota(key->columns, key->columns + key->columnCount, 1);
        DBI_CreateNoLogPKeySyntax(block, key, table.owner.c_str(), 0, 60);
        block->owner = nullptr;
        return;
    }
    auto* index = definition.piece<DBI_INDEX>();
    definition->indexes = shlist_new(block->storage, nullptr);
    shlist_insert(definition->indexes, index);
    index->name = definition.copied(table.keyName);
    index->owner = definition.copied(table.owner);
    index->unique = true;
    index->columnCount = definition->columnCount;
    askForSyntax(block, DBI_REQUEST::create_index_text, table, definition.list());
}

bool runSyntax(DBI_TRANS_BLOCK* block) {
    for (auto* statement : itemsOf<char>(block->syntax)) {
        DBI_Step(block, statement);
        if (block->databaseCode == sql_code_no_more_rows) block->databaseCode = database_code_none;
        if (block->databaseCode) return false;
    }
    return true;
}

bool hasSyntax(const DBI_TRANS_BLOCK* block) {
    return block->syntax && shlist_get_count(block->syntax);
}

// Runs the block's statements: `within` a transaction, which ends with them, and the next one begins.
void applySyntax(DP_INFO& info, bool within) {
    DBI_TRANS_BLOCK* block = info.destination;
    const bool works = runSyntax(block);
    if (!works) info.fail(block);
    DBI_DeleteSyntaxList(block);
    if (!within) return;
    if (works)
        DBI_Commit(block);
    else
        DBI_RollBack(block);
    if (works && failed(block)) info.fail(block);
    DBI_StartTran(block);
    if (!info.status && failed(block)) info.fail(block);
}

}   // namespace

int32_t createTable(DP_INFO& info, bool controlsTransaction, bool exists) {
    DBI_TRANS_BLOCK* block = info.destination;
    const DP_TABLE& table = *info.destinationTable;
    DBI_TRANS_BLOCK* owner = block->parent ? block->parent : block;
    DBI_SQLCacheFlushEntries(owner, owner->statementCache);   // their table changes

    Definition definition(block, table);
    for (const DP_COLUMN& column : table.columns) definition.addColumn(column, true);
    for (const DP_BLOB& blob : info.blobs)
        if (blob.isUsed) definition.addColumn(blob.destination, true);
    DBI_DeleteSyntaxList(block);
    if (exists) {
        if (!block->noAttributes) askForSyntax(block, DBI_REQUEST::drop_attributes_text, table, definition.list());
        askForSyntax(block, DBI_REQUEST::drop_table_text, table, definition.list());
    }
    askForSyntax(block, DBI_REQUEST::create_table_text, table, definition.list());
    if (failed(block)) return info.fail(block);
    addKeySyntax(block, table);
    if (failed(block)) return info.fail(block);
    if (!hasSyntax(block)) return info.fail(pipeline_no_syntax, Origin::pipeline);

    // Some databases make tables only outside transactions.
    const bool within = controlsTransaction && query(block, DBI_REQUEST::creates_in_transaction) != 0;
    if (controlsTransaction && !within) {
        DBI_Commit(block);
        if (failed(block)) return info.fail(block);
    }
    applySyntax(info, within);
    if (!info.status && info.copiesAttributes && !block->noAttributes && copyAttributes(info, *definition)) {
        block->argument6 = 0;
        askForSyntax(block, DBI_REQUEST::write_attributes_text, table, definition.list());
        if (hasSyntax(block)) addDefinitions(info, *definition);
        if (hasSyntax(block)) applySyntax(info, within);
    }
    if (controlsTransaction && !within) {
        DBI_StartTran(block);
        if (!info.status && failed(block)) info.fail(block);
    }
    return info.status;
}

bool tableExists(DBI_TRANS_BLOCK* block, const DP_TABLE& table) {
    block->owner = table.owner.empty() ? nullptr : table.owner.c_str();
    SH_LIST* found = nullptr;
    DBI_TableLoad(block, table.name.c_str(), &found);
    block->owner = nullptr;
    const bool exists = found && shlist_get_count(found);
    if (found) DBI_DeleteDir(block->storage, found);
    return exists;
}

}   // namespace pipeline
