// SQL that makes and drops tables, indexes and keys, for the run time to execute. Each statement goes into the block's list.

#include <string>

#include "database/catalogue.h"
#include "link.h"
#include "names.h"
#include "requests.h"
#include "types.h"

namespace odbc {

namespace {

void add(DBI_TRANS_BLOCK& block, std::string statement) {
    char* text = statement.data();
    DBI_AddSyntaxLine(&block, &text);
}

std::string qualified(DBI_TRANS_BLOCK& block, const char* name) {
    const bool leavesOwnerOut = connectionOf(block).number(SQL_SCHEMA_USAGE) == 0;
    const std::string owner = block.owner && !leavesOwnerOut ? block.owner : "";
    const std::string schema = owner.empty() ? "" : delimited(block, owner, nullptr) + ".";
    return schema + delimited(block, name, schema.c_str());
}

std::string columnNames(DBI_TRANS_BLOCK& block, const std::string& table, SH_LIST* columns) {
    std::string names;
    for (auto* column : itemsOf<DBI_COLUMN>(columns))
        names.append(names.empty() ? "" : ", ").append(delimited(block, column->name, table.c_str()));
    return names;
}

void createTable(DBI_TRANS_BLOCK& block, const DBI_TABLE& table) {
    const std::string name = qualified(block, table.name);
    std::string columns;
    for (auto* column : itemsOf<DBI_COLUMN>(table.columns)) {
        columns.append(columns.empty() ? "" : ", ").append(delimited(block, column->name, name.c_str())).append(" ");
        columns += typeText(connectionOf(block).database(), *column);
        if (column->defaultText && *column->defaultText) columns.append(" default ").append(column->defaultText);
        if (column->nullRule == null_refused) columns += " not null";
    }
    add(block, "create table " + name + " (" + columns + ")");
}

void createIndex(DBI_TRANS_BLOCK& block, const DBI_TABLE& table) {
    const std::string name = qualified(block, table.name);
    for (auto* index : itemsOf<DBI_INDEX>(table.indexes))
        add(block, std::string("create ") + (index->unique ? "unique " : "") + "index " +
                       delimited(block, index->name, "") + " on " + name + " (" +
                       columnNames(block, name, table.columns) + ")");
}

void createKey(DBI_TRANS_BLOCK& block, const DBI_KEY& key) {
    if (!key.table) refuse("The key's table is unknown");
    const std::string table = qualified(block, key.table->name), name = delimited(block, key.name, "");
    const std::string columns = " (" + columnNames(block, table, key.table->columns) + ")";
    if (!connectionOf(block).database().addsKeys)   // a unique index does the same
        add(block, "create unique index " + name + " on " + table + columns);
    else
        add(block, "alter table " + table + " add constraint " + name + " primary key" + columns);
}

void createForeignKey(DBI_TRANS_BLOCK& block, const DBI_FOREIGN_KEY& key) {
    const auto names = [&](const std::string& of, SH_LIST* list) {
        std::string all;
        for (auto* name : itemsOf<char>(list))
            all.append(all.empty() ? "" : ", ").append(delimited(block, name, of.c_str()));
        return all;
    };
    if (!connectionOf(block).database().addsKeys) refuse("This database makes foreign keys only with their table");
    const auto* table = static_cast<const char*>(block.statement);
    if (!table) refuse("The key's table is unknown");
    const std::string from = qualified(block, table), to = delimited(block, key.table, "");
    add(block, "alter table " + from + " add constraint " + delimited(block, key.name, "") + " foreign key (" +
                   names(from, key.columns) + ") references " + to + " (" + names(to, key.referencedColumns) + ")");
}

// The definition that came first in the list of the arguments.
const DBI_TABLE& definition(DBI_TRANS_BLOCK& block) {
    auto* list = static_cast<SH_LIST*>(block.argument2);
    auto* table = list ? static_cast<DBI_TABLE*>(shlist_get_first(list)) : nullptr;
    if (!table || !table->name) refuse("There is no definition of a table");
    return *table;
}

}   // namespace

bool writeSyntax(DBI_TRANS_BLOCK& block) {
    switch (block.request) {
    case DBI_REQUEST::create_table_text: return createTable(block, definition(block)), true;
    case DBI_REQUEST::drop_table_text:
        return add(block, "drop table " + qualified(block, definition(block).name)), true;
    case DBI_REQUEST::create_index_text: return createIndex(block, definition(block)), true;
    case DBI_REQUEST::create_primary_key_text:
    case DBI_REQUEST::alter_primary_key_text: return createKey(block, *static_cast<DBI_KEY*>(block.argument2)), true;
    case DBI_REQUEST::create_foreign_key_text:
    case DBI_REQUEST::alter_foreign_key_text:
        return createForeignKey(block, *static_cast<DBI_FOREIGN_KEY*>(block.argument2)), true;
    case DBI_REQUEST::drop_attributes_text:   // the catalogue keeps none
    case DBI_REQUEST::write_attributes_text:
    case DBI_REQUEST::update_attributes_text: return true;
    default: return false;
    }
}

}   // namespace odbc
