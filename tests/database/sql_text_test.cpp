// Words, names and options in texts.

#include "database/sql_text.h"

#include <gtest/gtest.h>

#include "database/request.h"
#include "foundation/text/storage_text.h"

namespace {

// A driver that takes words for names and all else for expressions.
int32_t nameDriver(DBI_TRANS_BLOCK* block) {
    const auto* part = static_cast<const char*>(block->argument2);
    if (block->request == DBI_REQUEST::is_expression) block->databaseCode = std::strpbrk(part, "()+ ") ? 5 : 0;
    return 0;
}

class SqlText : public testing::Test {
protected:
    SqlText() {
        block.storage = kzstg_begin(0);
        block.entry = nameDriver;
        block.user = user;
    }
    ~SqlText() override { kzstg_end(block.storage); }

    std::string identifier(const char* text, bool isTable) {
        DBI_IDENTIFIER record = {};
        record.cursor = text;
        record.isTable = isTable;
        DBI_ParseIdentifier(&block, &record, nullptr);
        return record.isWrong
                   ? "wrong"
                   : std::string(record.owner) + "|" + record.table + "|" + record.name + "|" + record.cursor;
    }
    std::string options(const char* text) {
        block.dbParm = const_cast<char*>(text);
        SH_LIST* list = nullptr;
        DBI_ParseParms(&block, &list);
        std::string all;
        for (auto* entry : itemsOf<DBI_PARAMETER>(list))
            all += std::string(entry->name) + "=" + (entry->text ? entry->text : std::to_string(entry->number)) + ";";
        DBI_FreeParmList(&block, &list);
        block.dbParm = nullptr;
        return all;
    }
    std::string replaced(const char* text, const char* name, const char* value) {
        block.dbParm = kzstg_strdup(block.storage, text, nullptr);
        DBI_ReplaceDbParm(&block, name, value);
        return block.dbParm;
    }

    char user[4] = "dbo";
    DBI_TRANS_BLOCK block = {};
};

TEST_F(SqlText, KeywordsStandOutsideQuotesAndComments) {
    const std::tuple<const char*, int32_t> cases[] = {
        {"select a from t where b = 1", 16},
        {"select 'a where b' from t", -1},
        {"select \"x where y\", 'it''s where'", -1},
        {"select a /* where */ from t", -1},
        {"select a -- it's where \nfrom t where b", 31},
        {"select somewhere from t", -1},
        {"where first", -1},
        {"select a\nWHERE\tb", 9},
    };
    for (const auto& [text, place] : cases) {
        int32_t found = 0, position = 0;
        DBI_LookForKeyWord(&block, "where", text, &found, &position, nullptr);
        EXPECT_EQ(found ? position : -1, place) << text;
    }
}

TEST_F(SqlText, TellsWhetherASelectGroupsOrAggregates) {
    const std::pair<const char*, int32_t> cases[] = {
        {" select count(*) from t", 1},          {" select a from t group  by a", 1},
        {" select a, max (b) from t", 1},        {" select discount from t", 0},
        {" select a from t where count = 1", 0}, {" select a from t union select b from u", 1},
    };
    for (const auto& [text, expected] : cases) {
        int32_t result = -1;
        DBI_ParseKeyWords(&block, text, &result);
        EXPECT_EQ(result, expected) << text;
    }
}

TEST_F(SqlText, ReadsNamesOfUpToThreeParts) {
    EXPECT_EQ(identifier("dbo.orders.id , x", false), "dbo|orders|id|, x");
    EXPECT_EQ(identifier("id from", false), "dbo||id|from");
    EXPECT_EQ(identifier("orders o", true), "dbo|orders||o");
    EXPECT_EQ(identifier("archive..orders", true), "dbo|orders||");
    EXPECT_EQ(identifier("..orders", true), "dbo|orders||");
    EXPECT_EQ(identifier("sales.\"my \"\"orders\"\"\"", true), "sales|my \"orders\"||");
    EXPECT_EQ(identifier("count(*)", false), "wrong");
    block.delimiter = '`';
    EXPECT_EQ(identifier("`a b`.c", false), "dbo|a b|c|");
    EXPECT_EQ(identifier("\"a text\"", false), "wrong");
    EXPECT_EQ(identifier(std::string(3000, 'x').c_str(), true), "wrong");
}

TEST_F(SqlText, ReadsAndReplacesOptions) {
    EXPECT_EQ(options("name='it''s',count=5 , Flag"), "name=it's;count=5;Flag=0;");
    EXPECT_EQ(options(" ConnectString='Driver=x;Database=a,b',SQLCache = 20"),
              "ConnectString=Driver=x;Database=a,b;SQLCache=20;");
    EXPECT_EQ(options("a=b c,d=1"), "d=1;");
    EXPECT_EQ(options("a=No,b=other,c=true,d=yes d,e=Yes"), "a=0;c=1;e=1;");
    EXPECT_EQ(options(""), "");
    EXPECT_EQ(replaced("", "a", "1"), "a=1");
    EXPECT_EQ(replaced("x='a,b', SQLCache =20", "sqlcache", "7"), "x='a,b', SQLCache =7");
}

}   // namespace
