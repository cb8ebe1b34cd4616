// What the catalogue adds to the columns of a SELECT: their table, display format, validation rule and edit style.

#include <cstdio>

#include "database/catalogue.h"
#include "database/definitions.h"
#include "database/request.h"
#include "database/select_analysis.h"
#include "database/sql_text.h"
#include "foundation/text/storage_text.h"
#include "platform/within_memory.h"

using namespace database;

namespace {

// The driver's record of each table. False after a failure.
bool loadTables(DBI_TRANS_BLOCK* block, SH_LIST* tables) {
    for (auto* from : itemsOf<DBI_FROM_TABLE>(tables)) {
        if (from->table) continue;
        block->statement = from->name;
        block->owner = from->owner;
        auto* found = reinterpret_cast<SH_LIST*>(query(block, DBI_REQUEST::table_attributes));
        block->owner = nullptr;
        from->table = found ? static_cast<DBI_TABLE*>(shlist_get_first(found)) : nullptr;
        if (found) shlist_delete(found);
        if (failed(block) || !from->table) return false;
    }
    return true;
}

bool isNamed(const DBI_COLUMN_ITEM* item, const DBI_FROM_TABLE* from) {
    if (!item->table) return true;
    return equalWords(item->table, from->correlation) || equalWords(item->table, from->name);
}

// Takes over what the catalogue says of a column, but for its name and its length.
void take(DBI_TRANS_BLOCK* block, DBI_COLUMN* column, DBI_COLUMN* attributes) {
    std::swap(column->label, attributes->label);
    std::swap(column->defaultText, attributes->defaultText);
    std::swap(column->ruleName, attributes->ruleName);
    std::swap(column->styleName, attributes->styleName);
    std::swap(column->attributeTexts, attributes->attributeTexts);
    std::copy(std::begin(attributes->attributeValues), std::end(attributes->attributeValues), column->attributeValues);
    const char* format = attributes->formatName;
    if (format && block->formats && !block->describesProcedure) {   // the name gives way to the format itself
        const auto* definition = static_cast<DBI_DEFINITION*>(shhash_search(block->formats, format));
        column->formatName = definition ? kzstg_strdup(block->storage, definition->value, nullptr) : nullptr;
    } else {
        std::swap(column->formatName, attributes->formatName);
    }
    freeColumnTexts(block->storage, attributes);
    kzstg_fee(block->storage, attributes);
}

bool describe(DBI_TRANS_BLOCK* block, SH_LIST* tables, const DBI_COLUMN_ITEM* item, DBI_COLUMN* column) {
    for (auto* from : itemsOf<DBI_FROM_TABLE>(tables)) {
        if (!isNamed(item, from)) continue;
        block->statement = from->name;
        block->argument2 = column;
        block->owner = item->owner ? item->owner : from->owner;
        auto* attributes = reinterpret_cast<DBI_COLUMN*>(query(block, DBI_REQUEST::column_attributes));
        block->argument2 = nullptr;
        block->owner = nullptr;
        if (failed(block)) return false;
        if (attributes) take(block, column, attributes);
        if (!attributes && !item->table && shlist_get_count(tables) > 1) continue;
        kzstg_fee(block->storage, column->tableName);
        column->tableName = kzstg_strdup(block->storage, from->name, nullptr);
        column->table = from->table;
        return true;
    }
    return true;
}

}   // namespace

KZ_API int32_t DBI_DescribeExtra(DBI_TRANS_BLOCK* block, const char* text, SH_LIST** out) {
    *out = nullptr;
    if (!block->columns) {
        block->databaseCode = database_code_of_run_time;
        std::snprintf(block->message, sizeof block->message, "Where is my column list?!");
        return 0;
    }
    return withinMemory(0, [&] {
        SH_LIST *tables = nullptr, *items = nullptr;
        DBI_ParseFrom(block, text, &tables, nullptr);
        if (tables && shlist_get_count(tables) && !loadTables(block, tables)) return DBI_FreeFromList(block, tables);
        if (tables && shlist_get_count(tables)) DBI_ParseColList(block, text, tables, 0, &items);
        if (!block->rules) DBI_ValidHash(block);
        if (!block->formats) DBI_FormatHash(block);
        if (!block->styles) DBI_EditStyleHash(block);
        bool works = !failed(block);
        auto* item = items ? static_cast<DBI_COLUMN_ITEM*>(shlist_get_first(items)) : nullptr;
        for (auto* column : itemsOf<DBI_COLUMN>(block->columns)) {
            if (!item || !works) break;
            if (!item->isExpression) works = describe(block, tables, item, column);
            item = static_cast<DBI_COLUMN_ITEM*>(shlist_get_next(items));
        }
        if (works && !block->describesProcedure) *out = block->columns;
        // The tables that no column refers to.
        for (auto* from : itemsOf<DBI_FROM_TABLE>(tables)) {
            bool isUsed = false;
            for (auto* column : itemsOf<DBI_COLUMN>(block->columns)) isUsed |= column->table == from->table;
            if (!isUsed && from->table) freeTable(block->storage, from->table);
        }
        DBI_FreeColBlkList(block, items);
        return DBI_FreeFromList(block, tables);
    });
}
