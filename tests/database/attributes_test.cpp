// Formats and edit styles that the database keeps for its columns, with a driver that tells what it was asked.

#include <gtest/gtest.h>

#include <cstring>

#include "database/catalogue.h"
#include "database/definitions.h"
#include "database/memory.h"
#include "database/select_analysis.h"
#include "foundation/text/storage_text.h"

namespace {

std::string asked;
bool matches = false;

void* nameOf(void* definition, void*) {
    return static_cast<DBI_DEFINITION*>(definition)->name;
}
SH_HASH* definitions(DBI_TRANS_BLOCK* block) {
    SH_HASH* table = shhash_new(17, nameOf, 0, 0, block->storage, nullptr);
    auto* money = database::newPiece<DBI_DEFINITION>(block->storage, nullptr);
    money->name = kzstg_strdup(block->storage, "money", nullptr);
    money->value = kzstg_strdup(block->storage, "#,##0.00", nullptr);
    shhash_insert(table, money);
    return table;
}

// Column `price` is in table `b`, with a display format.
int32_t attributeDriver(DBI_TRANS_BLOCK* block) {
    const auto give = [&](auto* result) { block->result = reinterpret_cast<intptr_t>(result); };
    const auto text = [&](const char* value) { return kzstg_strdup(block->storage, value, nullptr); };
    asked += std::to_string(static_cast<int32_t>(block->request)) + " ";
    block->databaseCode = 0;
    block->result = 0;
    switch (block->request) {
    case DBI_REQUEST::update_attributes_text:
        for (auto* entry : itemsOf<DBI_DEFINITION>(static_cast<SH_LIST*>(block->argument2)))
            DBI_AddSyntaxLine(block, &entry->value);
        break;
    case DBI_REQUEST::execute_step:
        if (std::strcmp(static_cast<const char*>(block->statement), "fails")) break;
        block->databaseCode = 77;
        std::strcpy(block->message, "no");
        break;
    case DBI_REQUEST::display_formats:
    case DBI_REQUEST::edit_styles: give(definitions(block)); break;
    case DBI_REQUEST::table_attributes: {
        SH_LIST* list = shlist_new(block->storage, nullptr);
        auto* table = database::newPiece<DBI_TABLE>(block->storage, nullptr);
        table->name = text(static_cast<const char*>(block->statement));
        shlist_insert(list, table);
        give(list);
        break;
    }
    case DBI_REQUEST::matches_columns: block->result = matches; break;
    case DBI_REQUEST::column_of_table:
        block->result = !std::strcmp(static_cast<const DBI_COLUMN*>(block->statement)->name, "PRICE") &&
                        !std::strcmp(static_cast<DBI_FROM_TABLE*>(block->argument2)->name, "b");
        break;
    case DBI_REQUEST::column_attributes: {
        const auto* column = static_cast<DBI_COLUMN*>(block->argument2);
        if (std::strcmp(column->name, "price") || std::strcmp(static_cast<const char*>(block->statement), "b")) break;
        auto* known = database::newPiece<DBI_COLUMN>(block->storage, nullptr);
        known->name = text("price");
        known->formatName = text("money");
        known->length = 99;
        known->type = dbi_decimal;
        give(known);
        break;
    }
    default: break;
    }
    return 0;
}

class Attributes : public testing::Test {
protected:
    Attributes() {
        block.storage = kzstg_begin(0);
        block.entry = attributeDriver;
        block.user = user;
        asked.clear();
    }
    ~Attributes() override {
        kzstg_end(block.storage);
        matches = false;
    }

    char user[4] = "dbo";
    DBI_TRANS_BLOCK block = {};
};

TEST_F(Attributes, ChangedStylesAreStoredTogether) {
    struct Case {
        bool isNew, isLoaded, fails;
        const char* requests;   // 215 loads the styles
    } cases[] = {{true, true, false, "217 58 2 5 2 5 1 "},
                 {true, true, true, "217 58 2 5 2 5 6 215 "},
                 {false, true, false, "217 58 2 5 2 5 1 215 "},
                 {false, true, true, "217 58 2 5 2 5 6 "},
                 {true, false, false, "217 58 2 5 2 5 1 215 "}};
    for (const Case& one : cases) {
        DBI_FreeValidHash(&block, &block.styles);
        if (one.isLoaded) block.styles = definitions(&block);
        char first[] = "first", second[] = "second", works[] = "works", fails[] = "fails";
        DBI_DEFINITION entries[2] = {{first, works, nullptr, 0, one.isNew, 0},
                                     {second, one.fails ? fails : works, nullptr, 0, one.isNew, 0}};
        SH_LIST* list = shlist_new(block.storage, nullptr);
        for (DBI_DEFINITION& entry : entries) shlist_insert(list, &entry);
        asked.clear();
        DBI_EditUpdate(&block, list, 0);
        EXPECT_EQ(asked, one.requests);
        EXPECT_EQ(block.databaseCode, one.fails ? 77 : 0);
        const bool adds = one.isNew && one.isLoaded && !one.fails;
        EXPECT_EQ(shhash_search(block.styles, "second") != nullptr, adds);
        EXPECT_FALSE(block.syntax);
    }
}

TEST_F(Attributes, DescribedColumnsGetTheirFormats) {
    const std::pair<const char*, const char*> cases[] = {
        {"select y.price as p, id from a, b y", "p 8 #,##0.00 b; id 8 - a; "},
        {"select id, price from a, b", "p 8 - a; id 8 #,##0.00 b; "},
        {"select 1 + 1, id from (b)", "p 8 - -; id 8 - b; "},
        {"select a from b = c", "p 8 - -; id 8 - -; "},   // can't be read, but was described
    };
    for (const bool driverMatches : {false, true}) {
        matches = driverMatches;
        for (const auto& [sql, expected] : cases) {
            block.columns = shlist_new(block.storage, nullptr);
            for (const char* name : {"p", "id"}) {
                auto* column = database::newPiece<DBI_COLUMN>(block.storage, nullptr);
                column->name = kzstg_strdup(block.storage, name, nullptr);
                column->length = 8;
                shlist_insert(block.columns, column);
            }
            SH_LIST* columns = nullptr;
            DBI_DescribeExtra(&block, sql, &columns);
            std::string all, formatless = expected;
            for (auto* column : itemsOf<DBI_COLUMN>(columns))
                all += std::string(column->name) + " " + std::to_string(column->length) + " " +
                       (column->formatName ? column->formatName : "-") + " " +
                       (column->table ? column->table->name : "-") + "; ";
            const size_t format = formatless.find("#,##0.00");
            if (driverMatches && format != std::string::npos) formatless.replace(format, 8, "-");
            EXPECT_EQ(all, formatless) << sql;
            EXPECT_EQ(block.databaseCode, 0);
        }
    }
}

}   // namespace
