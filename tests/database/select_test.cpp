// SELECT statements taken apart.

#include <gtest/gtest.h>

#include <cstring>

#include "database/graphical_query.h"
#include "database/select_analysis.h"
#include "database/sql_text.h"
#include "foundation/text/storage_text.h"

namespace {

const char* const after_from[] = {"limit", ""};
const char* const none[] = {""};
const char* const some_hints[] = {"holdlock", "nolock", ""};
const char* const* hints = none;
// How outer joins are written: in FROM, with the word OUTER, with the owner of tables.
bool joins_in_from = true, joins_need_outer = false, joins_need_owner = false;

// Knows tables `a` and `b` with two columns each.
int32_t smallDriver(DBI_TRANS_BLOCK* block) {
    switch (block->request) {
    case DBI_REQUEST::words_after_from: block->result = reinterpret_cast<intptr_t>(after_from); break;
    case DBI_REQUEST::table_hints: block->result = reinterpret_cast<intptr_t>(hints); break;
    case DBI_REQUEST::joins_in_from: block->result = joins_in_from; break;
    case DBI_REQUEST::joins_need_outer: block->result = joins_need_outer; break;
    case DBI_REQUEST::joins_need_owner: block->result = joins_need_owner; break;
    case DBI_REQUEST::outer_join_text: {
        const auto* join = static_cast<const DBI_JOIN*>(block->statement);
        std::snprintf(join->condition, join->conditionSize, "%s *= %s", join->leftColumn, join->rightColumn);
        break;
    }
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
    ~Select() override {
        kzstg_end(block.storage);
        hints = none;
        joins_in_from = true;
        joins_need_outer = joins_need_owner = false;
    }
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
    std::string joins(const char* sql) {
        DBI_ParseFrom(&block, sql, nullptr, nullptr);
        if (!block.result) return "none";
        std::string all;
        for (auto* join : itemsOf<DBI_JOIN>(reinterpret_cast<SH_LIST*>(block.result)))
            all += text(join->leftTable) + " " + text(join->leftCorrelation) +
                   (join->outerColumn == join->leftColumn ? " < " : " > ") + join->rightTable + " " +
                   text(join->rightCorrelation) + "; ";
        return all;
    }
    std::string converted(const std::string& query) {
        char *sql = nullptr, *squished = nullptr;
        block.databaseCode = 0;
        DBI_KZToSQL(("KZSELECT(" + query).c_str(), block.storage, nullptr, &block, &sql);
        if (block.databaseCode) return "error " + std::to_string(block.databaseCode);
        DBI_SquishSyntax(block.storage, nullptr, sql, &squished);
        return squished;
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
        {"select * from a holdlock, a, a limit 5", "dbo.a holdlock; dbo.a -; "},
        {"select * from sales. a join b on left(a.x, 2) = b.x, c) where 1 = 1", "sales.a -; dbo.b -; dbo.c -; "},
        {"select (select 1 from hidden) from {oj a left join (b) on a.x = b.x}", "dbo.a -; dbo.b -; "},
        {"select * from (select id from inner_one where 1 = 1) d", "dbo.inner_one -; "},
        {"select 'from x' /* from y */", ""},
    };
    for (const auto& [sql, expected] : cases) EXPECT_EQ(tables(sql), expected) << sql;
    EXPECT_NE(tables("select * from a = b").find("Unexpected token"), std::string::npos);
    hints = some_hints;
    EXPECT_EQ(tables("select * from dbo.t1 a, t2 holdlock, t3 x nolock"), "dbo.t1 a; dbo.t2 - lock; dbo.t3 x; ");
}

TEST_F(Select, ColumnsAreNamesExpressionsOrAll) {
    EXPECT_EQ(columns("select distinct a.id, name, count(*), 'x, y' , price * 2 from a"),
              "a.id; -.name; <count(*)>; <'x, y'>; <price * 2>; ");
    EXPECT_EQ(columns("select * from a, b"), "-.id; -.name; -.id; -.name; ");
    EXPECT_EQ(columns("select x.* from a x, b", true), "a.id; a.name; ");
    char* item = nullptr;
    DBI_GetColumnExpression(&block, "select a, sum(b) as total, c from t", 2, &item);
    EXPECT_STREQ(item, "total");
    DBI_GetColumnExpression(&block, "select cast(a as int) + 1 as next from t", 1, &item);
    EXPECT_STREQ(item, "next");
}

TEST_F(Select, GroupsAndOrder) {
    const char sql[] = "select a from t group by t.a, substr(b, 1, 2) having count(*) > 1 order by 2, t.a desc, b asc";
    EXPECT_EQ(subset(sql, group_by_items), "t.a; <substr(b, 1, 2)>; ");
    EXPECT_EQ(subset(sql, order_by_items), "-.2; t.a desc; -.b; ");
    EXPECT_EQ(subset("select rank() over (order by x) from t order by lower(y) desc nulls last, z", order_by_items),
              "<lower(y)> desc; -.z; ");
    EXPECT_EQ(subset("select a from t", order_by_items), "");
    EXPECT_EQ(subset("select a from t group by all a, b", group_by_items), "-.all; -.a; -.b; ");
    block.argument5 = 1;
    EXPECT_EQ(subset("select a from t order by b union select c from u group by c", group_by_items), "");
}

TEST_F(Select, Conditions) {
    EXPECT_EQ(conditions("select a from t where a = 1 and (b between 2 and 3 or c not in ('x y', 2)) order by a"),
              "a|=|1|and; b|between|2 and 3|or; c|not in|('x y', 2)|; ");
    EXPECT_EQ(conditions("select a from t having x >= 5", having_predicates), "x|>=|5|; ");
    EXPECT_EQ(conditions("where a<=5 and existing = 1 limit 5"), "a|<|=5|and; existing|=|1|; ");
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

TEST_F(Select, OuterJoinsAreFound) {
    const std::pair<const char*, const char*> cases[] = {
        {"select * from a left outer join b on a.x = b.x", "dbo.a - < dbo.b -; "},
        {"select * from c, a right join b as y on y.x = a.x", "dbo.a - > dbo.b y; "},
        // The third table is compared with the first, not with the one before it.
        {"select * from {oj sales.a x left join b y on x.k = y.k left join c on x.k = c.k}, d where 1 = 1",
         "sales.a x < dbo.b y; sales.a x < dbo.c -; "},
        {"select * from a left join b on a.x = b.x and a.y = b.y", "none"},
        {"select * from a inner join b on a.x = b.x", "none"},
        {"select * from a left join b on a.x > b.x", "none"},
    };
    for (const auto& [sql, expected] : cases) EXPECT_EQ(joins(sql), expected) << sql;
}

TEST_F(Select, GraphicalQueriesFollowTheDatabase) {
    const std::string tables = R"(TABLE(NAME="a") TABLE(NAME="b" ALIAS="y" HOLDLOCK=yes) )",
                      column = R"(COLUMN(NAME="a.x") )", join = R"(JOIN(LEFT="a.x" OP="=" RIGHT="y.x" OUTER1="a.x") )";
    EXPECT_EQ(converted(tables + column +
                        R"x(WHERE(EXP1="(a.x" OP="=" EXP2="1" LOGIC="or")
                            WHERE(EXP1="a.x" OP="IN" NEST=KZSELECT(TABLE(NAME="c") COLUMN(NAME="c.x"))) WHERE(EXP2=")"))
                            ORDER(NAME="a.x") ORDER(NAME="a.y" ASC=TRUE))x"),
              " SELECT a.x FROM a , b y HOLDLOCK WHERE ( (a.x = 1 ) or ( a.x IN ( SELECT c.x FROM c ) ) ) ORDER BY a.x "
              "DESC, a.y ASC ");
    EXPECT_EQ(converted("COMPUTE(NAME=\"1 + 1\"))"), " SELECT 1 + 1 ");
    joins_in_from = false;
    joins_need_outer = joins_need_owner = true;
    EXPECT_EQ(converted(tables + column + join + R"x(WHERE(EXP1="a.x" OP=">" EXP2="~"q~"")))x"),
              " SELECT a.x FROM dbo.a , OUTER dbo.b y HOLDLOCK WHERE ( a.x *= y.x) and ( ( a.x > \"q\" ) ) ");
    for (const std::string& wrong : {tables + column + join + join + ")",   // one OUTER for a table
                                     column + tables + ")", std::string("TABLE(NAME=a))"), std::string("GROUP())"),
                                     tables + column + "WHERE(EXP3=\"x\"))"})
        EXPECT_EQ(converted(wrong), "error 140") << wrong;
}

}   // namespace
