// What the catalogue adds to the columns of a SELECT: their table, display format, validation rule and edit style.

#include <cstdio>
#include <utility>
#include <vector>

#include "database/catalogue.h"
#include "database/definitions.h"
#include "database/request.h"
#include "database/select_analysis.h"
#include "database/sql_text.h"
#include "foundation/text/storage_text.h"
#include "platform/text.h"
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

bool loadDefinitions(DBI_TRANS_BLOCK* block) {
    for (const auto& [table, load] :
         {std::pair(&block->rules, &DBI_ValidHash), std::pair(&block->formats, &DBI_FormatHash),
          std::pair(&block->styles, &DBI_EditStyleHash)}) {
        if (*table) continue;
        load(block);
        if (failed(block)) return false;
    }
    return true;
}

DBI_FROM_TABLE* firstOf(SH_LIST* tables) {
    return static_cast<DBI_FROM_TABLE*>(shlist_get_first(tables));
}

// The table that a column is written with. One with the same owner counts first: a column without an owner has the user.
DBI_FROM_TABLE* tableNamed(SH_LIST* tables, const char* name, const char* owner) {
    DBI_FROM_TABLE* found = nullptr;
    for (auto* from : itemsOf<DBI_FROM_TABLE>(tables)) {
        if (!isSameName(name, from->correlation) && !isSameName(name, from->name)) continue;
        if (isSameName(owner, from->owner)) return from;
        if (!found) found = from;
    }
    return found;
}

void setText(DBI_TRANS_BLOCK* block, char*& text, const char* value) {
    kzstg_fee(block->storage, text);
    text = kzstg_strdup(block->storage, value, nullptr);
}

// The described columns with the items of the statement that they come from, but for expressions.
template <class Work>
bool eachColumn(DBI_TRANS_BLOCK* block, SH_LIST* items, Work work) {
    auto* item = static_cast<DBI_COLUMN_ITEM*>(shlist_get_first(items));
    for (auto* column : itemsOf<DBI_COLUMN>(block->columns)) {
        if (!item) break;
        if (!item->isExpression && !work(item, column)) return false;
        item = static_cast<DBI_COLUMN_ITEM*>(shlist_get_next(items));
    }
    return true;
}

// ---- asking the catalogue about each column

// The driver is asked by the column's own name, which the statement may have replaced by another.
DBI_COLUMN* attributesOf(DBI_TRANS_BLOCK* block, const char* table, const char* owner, const DBI_COLUMN_ITEM* item,
                         DBI_COLUMN* column) {
    char* described = column->name;
    column->name = item->name;
    block->statement = table;
    block->argument2 = column;
    block->owner = owner;
    auto* attributes = reinterpret_cast<DBI_COLUMN*>(query(block, DBI_REQUEST::column_attributes));
    block->argument2 = nullptr;
    block->owner = nullptr;
    column->name = described;
    return failed(block) ? nullptr : attributes;
}

// The catalogue's record takes the column's place, but for its length and its name.
void replace(DBI_TRANS_BLOCK* block, DBI_COLUMN* column, DBI_COLUMN* attributes) {
    std::swap(*column, *attributes);
    std::swap(column->length, attributes->length);
    std::swap(column->value, attributes->value);
    if (!block->describesProcedure) std::swap(column->name, attributes->name);
    if (!column->tableName) std::swap(column->tableName, attributes->tableName);
    if (column->formatName && block->formats && !block->describesProcedure) {   // it gives way to the format itself
        const auto* format = static_cast<DBI_DEFINITION*>(shhash_search(block->formats, column->formatName));
        setText(block, column->formatName, format ? format->value : nullptr);
    }
    freeColumnTexts(block->storage, attributes);
    kzstg_fee(block->storage, attributes);
}

bool describe(DBI_TRANS_BLOCK* block, SH_LIST* tables, const DBI_COLUMN_ITEM* item, DBI_COLUMN* column) {
    DBI_FROM_TABLE* from = nullptr;
    DBI_COLUMN* attributes = nullptr;
    if (item->table) {
        from = tableNamed(tables, item->table, item->owner);
        setText(block, column->tableName, item->table);
        attributes =
            attributesOf(block, from ? from->name : item->table, from ? from->owner : item->owner, item, column);
        if (failed(block)) return false;
    } else {
        for (auto* one : itemsOf<DBI_FROM_TABLE>(tables)) {
            attributes = attributesOf(block, one->name, one->owner, item, column);
            if (failed(block)) return false;
            if (!attributes) continue;
            from = one;
            break;
        }
    }
    if (attributes) replace(block, column, attributes);
    column->table = (from ? from : firstOf(tables))->table;
    return true;
}

// ---- letting the driver find the table of each column

void* nameOfMatch(void* match, void*) {
    return static_cast<DBI_MATCH*>(match)->name;
}

void matchColumns(DBI_TRANS_BLOCK* block, SH_LIST* tables, SH_LIST* items) {
    const bool keepsCase = query(block, DBI_REQUEST::keeps_case) != 0;
    std::vector<DBI_MATCH> matches;
    matches.reserve(shlist_get_count(items));
    SH_HASH* byName = shhash_new(259, nameOfMatch, 0, 0, block->storage, nullptr);
    if (!byName) throw std::bad_alloc();
    eachColumn(block, items, [&](DBI_COLUMN_ITEM* item, DBI_COLUMN* column) {
        if (!keepsCase) CharUpperA(item->name);
        if (item->table) setText(block, column->tableName, item->table);
        return shhash_insert(byName, &matches.emplace_back(DBI_MATCH{item->name, item->table, item->owner, column})) !=
               0;
    });
    if (!block->noAttributes) {
        block->statement = byName;
        block->argument2 = tables;
        ask(block, DBI_REQUEST::match_columns);
    }
    shhash_delete(byName);

    for (const DBI_MATCH& match : matches) {
        DBI_COLUMN* column = match.column;
        DBI_FROM_TABLE* from = nullptr;
        if (column->tableName) {
            from = tableNamed(tables, column->tableName, match.owner);
        } else if (shlist_get_count(tables) > 1) {
            char* described = column->name;
            column->name = match.name;
            block->statement = column;
            for (auto* one : itemsOf<DBI_FROM_TABLE>(tables)) {
                block->argument2 = one;
                if (!query(block, DBI_REQUEST::column_of_table)) continue;
                from = one;
                break;
            }
            column->name = described;
            if (from) setText(block, column->tableName, from->name);
        }
        column->table = (from ? from : firstOf(tables))->table;
    }
    block->statement = block->argument2 = nullptr;
    block->databaseCode = database_code_none;   // what a driver can't match is no failure
}

// False after a failure. A statement whose tables or columns can't be read stays as it was described.
bool addAttributes(DBI_TRANS_BLOCK* block, const char* text, SH_LIST* tables, SH_LIST*& items) {
    if (!loadTables(block, tables)) return false;
    DBI_ParseColList(block, text, tables, 0, &items);
    if (!items || !shlist_get_count(items)) return true;
    if (!loadDefinitions(block)) return false;
    if (!block->describesProcedure && query(block, DBI_REQUEST::matches_columns))
        return matchColumns(block, tables, items), true;
    return eachColumn(block, items,
                      [&](DBI_COLUMN_ITEM* item, DBI_COLUMN* column) { return describe(block, tables, item, column); });
}

}   // namespace

KZ_API int32_t DBI_DescribeExtra(DBI_TRANS_BLOCK* block, const char* text, SH_LIST** out) {
    *out = nullptr;
    if (!block->columns) return refuse(block, "Where is my column list?!"), 0;
    return withinMemory(0, [&] {
        SH_LIST *tables = nullptr, *items = nullptr;
        DBI_ParseFrom(block, text, &tables, nullptr);
        if (!tables) succeed(block);   // it was described all the same
        const bool works = !tables || !shlist_get_count(tables) || addAttributes(block, text, tables, items);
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
