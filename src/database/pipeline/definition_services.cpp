// Definitions made from what is there: the source's side from a query, the destination's from its table. For tools.

#include <algorithm>
#include <cstring>

#include "database/catalogue.h"
#include "database/definitions.h"
#include "database/graphical_query.h"
#include "database/pipeline/pipeline.h"
#include "database/request.h"
#include "database/select_analysis.h"
#include "database/sql_text.h"
#include "database/statements.h"
#include "platform/within_memory.h"

using namespace pipeline;
using database::isSameName;

namespace {

constexpr uint32_t text_bad_arguments = 200;
constexpr size_t longest_key_name = 29;

std::string textOf(const char* text) {
    return text ? text : "";
}

// The columns of a unique key.
std::vector<std::string> keyOf(DBI_TRANS_BLOCK* block, const std::string& table, const std::string& owner) {
    char* names = nullptr;
    DBI_UniqueKey(block, table.c_str(), owner.empty() ? nullptr : owner.c_str(), &names);
    block->statement = nullptr;
    block->owner = nullptr;
    std::vector<std::string> key;
    for (const char* name = names; name && *name; name += key.back().size() + 1) key.emplace_back(name);
    kzstg_fee(block->storage, names);
    return key;
}

void clearKey(DP_TABLE& table) {
    table.keyCount = 0;
    for (DP_COLUMN& column : table.columns) column.isKey = false, column.keyOrder = 0;
}

// The key is that of the first table whose key columns are all selected. Further ones only mark their columns as unique.
void markKeys(DP_INFO& info, DP_TABLE& definition, SH_LIST* tables) {
    for (const auto* from : itemsOf<DBI_FROM_TABLE>(tables)) {
        const bool isFirst = definition.keyName.empty();
        bool isWhole = true;
        for (const std::string& name : keyOf(info.source, from->name, textOf(from->owner))) {
            const auto column =
                std::find_if(definition.columns.begin(), definition.columns.end(), [&](const DP_COLUMN& candidate) {
                    return isSameName(candidate.name.substr(candidate.name.find('.') + 1), name) &&
                           (candidate.table.empty() || isSameName(candidate.table, from->name));
                });
            if (column == definition.columns.end()) {
                isWhole = false;
                break;
            }
            if (isFirst) {
                column->isKey = true;
                column->keyOrder = static_cast<int16_t>(++definition.keyCount);
            }
            column->isUniqueKeyMember = true;
            if (column->table.empty()) column->table = from->name;
        }
        if (isWhole) {
            if (isFirst && definition.keyCount)
                definition.keyName = std::string(from->name).substr(0, longest_key_name) + "_x";
            continue;
        }
        if (isFirst) clearKey(definition);
        for (DP_COLUMN& column : definition.columns)
            if (isSameName(column.table, from->name)) column.isUniqueKeyMember = false;
    }
    info.hasKeys = definition.keyCount != 0;
}

// "execute shop.total;1" reads shop's `total`.
void nameAfterProcedure(DP_TABLE& table, const std::string& statement, const DBI_TRANS_BLOCK* block) {
    const char* text = strcasestr(statement.c_str(), "execute");
    const char* begin = text ? database::skipBlanks(text + std::strlen("execute")) : "";
    table.rawName = std::string(begin, std::strcspn(begin, " ;")).substr(0, 127);
    if (table.rawName.empty()) table.rawName = "output";
    readTableName(table, block);
}

void nameAfterTables(DP_TABLE& table, SH_LIST* tables, const DBI_TRANS_BLOCK* block) {
    for (const auto* from : itemsOf<DBI_FROM_TABLE>(tables)) {
        table.name += (table.name.empty() ? "" : "/") + std::string(from->name);
        table.owner = textOf(from->owner);
    }
    if (table.owner.empty()) table.owner = textOf(block->user);
}

DP_COLUMN columnOf(DBI_TRANS_BLOCK* block, const DBI_COLUMN& described, size_t place) {
    DP_COLUMN column;
    column.name = textOf(described.name);
    if (column.name.empty() || database::isExpression(block, column.name)) {
        char name[32];
        std::snprintf(name, sizeof name, "compute_%04zu", place);
        column.name = name;
    }
    column.table = textOf(described.tableName);
    column.bufferSize = described.length;
    column.length = std::max(described.length - 1, 0);
    column.databaseType = described.databaseType;
    column.type = described.type;
    column.scale = described.scale;
    column.initialValue = textOf(described.defaultText);
    column.nullRule = described.nullRule == null_allowed ? null_allowed : null_refused;
    column.kind = kindOf(column.type);
    matchType(typesOf(block), column, true);
    return column;
}

DP_COLUMN destinationColumn(DP_INFO& info, const DBI_COLUMN& described, size_t place) {
    DP_COLUMN column;
    column.name = textOf(described.name);
    column.databaseType = described.databaseType;
    column.type = described.type;
    column.scale = described.scale;
    column.bufferSize = column.length = described.length;
    column.defaultValue = textOf(described.defaultText);
    column.initialValue = column.defaultValue.empty() ? proposedValue(column.type) : column.defaultValue;
    column.nullRule = described.nullRule == null_allowed ? null_allowed : null_refused;
    column.kind = kindOf(column.type);
    matchType(typesOf(info.destination), column, false);
    if (column.kind == dbi_char) ++column.bufferSize;
    const bool hasSource = info.sourceTable && place < info.sourceTable->columns.size();
    if (column.nullRule == null_refused)
        column.initialBinding =
            initialBinding(hasSource ? info.sourceTable->columns[place].kind : column.kind, column.initialValue);
    return column;
}

}   // namespace

KZ_API DP_TABLE* DP_genSQLData(DP_INFO* info, const char* statement, const DP_ARGUMENTS* arguments) {
    return withinMemory(static_cast<DP_TABLE*>(nullptr), [&]() -> DP_TABLE* {
        DBI_TRANS_BLOCK* block = info->source;
        const DP_ARGUMENTS known = arguments ? *arguments : DP_ARGUMENTS();
        const DP_ARGVALUES defaults = defaultValues(known);
        bool knowsAll = false;
        const std::optional<std::string> text = queryText(*info, statement, known, &defaults, &knowsAll);
        if (!text) return nullptr;
        if (!knowsAll)
            return info->fail(pipeline_bad_arguments, Origin::pipeline, formatted(text_bad_arguments, statement)),
                   nullptr;
        info->isProcedure = prepareQuery(block, text->c_str(), 0);
        if (database::failed(block)) return info->fail(block), nullptr;
        DBI_CleanUpColumnList(block);
        SH_LIST* columns = nullptr;
        block->describesProcedure = true;
        DBI_Describe(block, 0, &columns);
        block->describesProcedure = false;
        if (database::failed(block)) return info->fail(block), nullptr;
        if (!info->isProcedure) {
            SH_LIST* extended = nullptr;
            DBI_DescribeExtra(block, text->c_str(), &extended);
            database::succeed(block);
        }
        std::unique_ptr<DP_TABLE> table;
        if (!hasTooMany(*info, columns ? shlist_get_count(columns) : 0, Origin::none)) {
            table = std::make_unique<DP_TABLE>();
            table->statement = statement;
            table->arguments = known;
            for (const auto* column : itemsOf<DBI_COLUMN>(columns))
                table->columns.push_back(columnOf(block, *column, table->columns.size() + 1));
            info->hasKeys = false;
            if (info->isProcedure) {
                nameAfterProcedure(*table, *text, block);
            } else {
                SH_LIST* tables = nullptr;
                DBI_ParseFrom(block, text->c_str(), &tables, nullptr);
                nameAfterTables(*table, tables, block);
                markKeys(*info, *table, tables);
                DBI_FreeFromList(block, tables);
                block->databaseCode = database_code_none;
            }
        }
        DBI_CleanUpColumnList(block);
        DBI_Cancel(block);
        return table.release();
    });
}

KZ_API void DP_setKeys(DP_INFO* info, const char* statement, DP_TABLE* source) {
    withinMemory(0, [&] {
        const std::optional<std::string> text = queryText(*info, statement, {}, nullptr);
        if (!text) return 0;
        SH_LIST* tables = nullptr;
        DBI_ParseFrom(info->source, text->c_str(), &tables, nullptr);
        markKeys(*info, *source, tables);
        return DBI_FreeFromList(info->source, tables);
    });
}

KZ_API int32_t DP_getKeyDef(DP_INFO*, DBI_TRANS_BLOCK* block, DP_TABLE* table, const DP_TABLE* source) {
    return withinMemory(0, [&] {
        clearKey(*table);
        const std::vector<std::string> key = keyOf(block, table->name, table->owner);
        if (key.empty()) return 0;
        table->keyName = table->name.substr(0, longest_key_name);
        const size_t common = std::min(table->columns.size(), source ? source->columns.size() : 0);
        for (const std::string& name : key) {
            const auto end = table->columns.begin() + static_cast<std::ptrdiff_t>(common);
            const auto column = std::find_if(table->columns.begin(), end, [&](const DP_COLUMN& candidate) {
                return isSameName(candidate.name, name);
            });
            if (column == end) return clearKey(*table), 0;
            column->isKey = true;
            column->keyOrder = static_cast<int16_t>(++table->keyCount);
        }
        return 0;
    });
}

KZ_API DP_TABLE* DP_getTblDef(DP_INFO* info, const char* name) {
    return withinMemory(static_cast<DP_TABLE*>(nullptr), [&] {
        DBI_TRANS_BLOCK* block = info->destination;
        auto table = std::make_unique<DP_TABLE>();
        table->rawName = name ? database::skipBlanks(name) : "";
        readTableName(*table, block);
        block->owner = table->owner.empty() ? nullptr : table->owner.c_str();
        SH_LIST* found = nullptr;
        if (!table->name.empty()) DBI_TableLoad(block, table->name.c_str(), &found);   // else it would be any table
        block->owner = nullptr;
        auto* entry = found ? static_cast<DBI_TABLE*>(shlist_get_first(found)) : nullptr;
        if (entry)
            DBI_TableExplode(block, entry, 0);
        else
            *table = {};
        if (entry && entry->columns && !hasTooMany(*info, shlist_get_count(entry->columns), Origin::pipeline)) {
            table->name = textOf(entry->name);
            table->owner = textOf(entry->owner);
            for (const auto* column : itemsOf<DBI_COLUMN>(entry->columns))
                table->columns.push_back(destinationColumn(*info, *column, table->columns.size()));
            DP_getKeyDef(info, block, table.get(), info->sourceTable.get());
        }
        if (found) DBI_DeleteDir(block->storage, found);
        return table.release();
    });
}
