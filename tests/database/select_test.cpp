// SELECT statements taken apart.

#include <gtest/gtest.h>

#include <cstring>

#include "database/select_analysis.h"
#include "foundation/text/storage_text.h"

namespace {

const char* const after_from[] = {"limit", ""};
const char* const none[] = {""};

// Knows tables `a` and `b` with two columns each.
int32_t smallDriver(DBI_TRANS_BLOCK* block) {
    switch (block->request) {
    case DBI_REQUEST::words_after_from: block->result = reinterpret_cast<intptr_t>(after_from); break;
    case DBI_REQUEST::table_hints:
    case DBI_REQUEST::words_before_table: block->result = reinterpret_cast<intptr_t>(none); break;
    case DBI_REQUEST::table_columns: {
        SH_LIST* columns = shlist_new(block->storage, nullptr);
        for (const char* name : {"id", "name"}) {
            auto* column = static_cast<DBI_COLUMN*>(kzstg_alc(block->storage, sizeof(DBI_COLUMN), nullptr));
            *column = {};
            column->name = kzstg_strdup(block->storage, name, nullptr);
            shlist_insert(columns, column);
        }
        block->result = reinterpret_cast<intptr_t>(columns);
        break;
    }
    case DBI_REQUEST::is_expression:
        block->databaseCode = std::strpbrk(static_cast<char*>(block->argument2), "()+' ") ? 5 : 0;
        break;
    default: block->result = 0;
    }
    return 0;
}

class Select : public testing::Test {
protected:
    Select() {
        block.storage = kzstg_begin(0);
        block.entry = smallDriver;
        block.user = user;
    }
    ~Select() override { kzstg_end(block.storage); }
    static std::string text(const char* value) { return value ? value : "-"; }

    std::string tables(const char* sql) {
        std::string all;
        SH_LIST* list = nullptr;
        int32_t correlated = 0;
        DBI_ParseFrom(&block, sql, &list, &correlated);
        if (!list) return block.message;
        for (auto* table : itemsOf<DBI_FROM_TABLE>(list))
            all += text(table->owner) + "." + table->name + " " + text(table->correlation) +
                   (table->hasHoldLock ? " lock" : "") + "; ";
        DBI_FreeFromList(&block, list);
        return all;
    }
    std::string columns(const char* sql, bool resolves = false) {
        SH_LIST *from = nullptr, *list = nullptr;
        DBI_ParseFrom(&block, sql, &from, nullptr);
        DBI_ParseColList(&block, sql, from, resolves, &list);
        return take(list);
    }
    std::string subset(const char* sql, int32_t kind) {
        SH_LIST* list = nullptr;
        DBI_ParseColSubset(&block, sql, nullptr, kind, 0, &list);
        return take(list);
    }
    std::string take(SH_LIST* list) {
        std::string all;
        for (auto* item : itemsOf<DBI_COLUMN_ITEM>(list))
            all += (item->isExpression ? "<" + text(item->name) + ">" : text(item->table) + "." + item->name) +
                   (item->isDescending ? " desc" : "") + "; ";
        DBI_FreeColBlkList(&block, list);
        return all;
    }
    std::string conditions(const char* sql, int32_t kind = where_predicates) {
        SH_LIST* list = nullptr;
        int32_t position = 0, length = 0;
        DBI_ParseWhere(&block, sql, kind, &list, &position, &length);
        std::string all;
        for (auto* one : itemsOf<DBI_PREDICATE>(list))
            all += text(one->left) + "|" + one->comparison + "|" + one->right + "|" + one->connector + "; ";
        DBI_FreeWhereList(&block, list);
        return all + (length ? "at " + std::string(sql + position, static_cast<size_t>(length)) : "");
    }

    char user[4] = "dbo";
    DBI_TRANS_BLOCK block = {};
};

TEST_F(Select, FromHasTables) {
    const std::pair<const char*, const char*> cases[] = {
        {"select * from orders", "dbo.orders -; "},
        {"select * from sales.orders o, customer as c where o.id = c.id", "sales.orders o; dbo.customer c; "},
        {"select * from a left outer join b on a.id = b.id inner join c x on b.id = x.id order by 1",
         "dbo.a -; dbo.b -; dbo.c x; "},
        {"select * from a holdlock, a limit 5", "dbo.a - lock; "},
        {"select (select 1 from hidden) from {oj a left join (b) on a.x = b.x}", "dbo.a -; dbo.b -; "},
        {"select * from (select id from inner_one where 1 = 1) d", "dbo.inner_one -; "},
        {"select 'from x' /* from y */", ""},
    };
    for (const auto& [sql, expected] : cases) EXPECT_EQ(tables(sql), expected) << sql;
    EXPECT_NE(tables("select * from a)").find("Unexpected token"), std::string::npos);
}

TEST_F(Select, ColumnsAreNamesExpressionsOrAll) {
    EXPECT_EQ(columns("select distinct a.id, name, count(*), 'x, y' , price * 2 from a"),
              "a.id; -.name; <count(*)>; <'x, y'>; <price * 2>; ");
    EXPECT_EQ(columns("select * from a, b"), "-.id; -.name; -.id; -.name; ");
    EXPECT_EQ(columns("select x.* from a x, b", true), "a.id; a.name; ");
    char* item = nullptr;
    DBI_GetColumnExpression(&block, "select a, sum(b) as total, c from t", 2, &item);
    EXPECT_STREQ(item, "total");
}

TEST_F(Select, GroupsAndOrder) {
    const char sql[] = "select a from t group by t.a, substr(b, 1, 2) having count(*) > 1 order by 2, t.a desc, b asc";
    EXPECT_EQ(subset(sql, group_by_items), "t.a; <substr(b, 1, 2)>; ");
    EXPECT_EQ(subset(sql, order_by_items), "-.2; t.a desc; -.b; ");
    EXPECT_EQ(subset("select a from t", order_by_items), "");
}

TEST_F(Select, Conditions) {
    EXPECT_EQ(conditions("select a from t where a = 1 and (b between 2 and 3 or c not in ('x y', 2)) order by a"),
              "a|=|1|and; b|between|2 and 3|or; c|not in|('x y', 2)|; ");
    EXPECT_EQ(conditions("select a from t having x >= 5", having_predicates), "x|>=|5|; ");
    EXPECT_EQ(conditions("select a from t where a = 1 and b ! 2"), "a|=|1|; at !");
    EXPECT_EQ(conditions("select a from t where not exists (select 1)"), "at not exists");
}

TEST_F(Select, OuterJoinsAreWrittenAgain) {
    DBI_ParseFrom(&block, "select * from dbo.a x left join dbo.b y on x.id = y.id left join c on y.id = c.id", nullptr,
                  nullptr);
    ASSERT_TRUE(block.result);
    block.statement = reinterpret_cast<void*>(block.result);
    const int16_t braces = 2;
    DBI_OuterJoinSyntax_ANSI(&block, &braces);
    EXPECT_STREQ(reinterpret_cast<char*>(block.result),
                 "{oj \"dbo\".\"a\" \"x\" LEFT OUTER JOIN \"dbo\".\"b\" \"y\" ON \"dbo\".\"x\".\"id\" = "
                 "\"dbo\".\"y\".\"id\" LEFT OUTER "
                 "JOIN \"dbo\".\"c\" ON \"dbo\".\"y\".\"id\" = \"dbo\".\"c\".\"id\"}");
}

}   // namespace
