// Taking SELECT statements apart: the tables of their FROM clause, columns, groups, order and conditions.
//
// For tools, for drivers and for the engine of presentations. Lists lie in the block's storage and belong to the caller; they also
// stand in the block's `result`. What can't be read sets DB code 999 and gives no list, or only what was read before it.

#pragma once

#include <string>
#include <vector>

#include "database/driver.h"

struct DBI_FROM_TABLE {
    char *name, *owner;   // the connection's user where the text names none
    char* correlation;    // null without one
    DBI_TABLE* table;     // the driver's record, for whoever asks for it
    bool hasHoldLock;
};

// One condition of an outer join. The texts are qualified as far as the statement tells.
struct DBI_JOIN {
    char *leftColumn, *rightColumn, *comparison;
    const char* outerColumn;   // one of the two
    char *leftTable, *rightTable;
    char *leftCorrelation, *rightCorrelation;   // null without one
    int32_t version;                            // of a graphical query
    // For databases that have no outer joins in FROM: the driver writes a condition of its own here.
    char* condition;
    uint32_t conditionSize;
};

struct DBI_COLUMN_ITEM {
    char* name;            // or the text of an expression
    char *table, *owner;   // null where there is none
    char* correlation;     // that the table was named by
    bool isDescending, isExpression;
};

struct DBI_PREDICATE {
    char *left, *right, *comparison;
    const char* connector;   // to the next one: "and", "or" or ""
};

inline constexpr int32_t group_by_items = 1, order_by_items = 2, where_predicates = 3, having_predicates = 4;

// Without `tables` the outer joins: a list of `DBI_JOIN` in `result`.
KZ_API int32_t DBI_ParseFrom(DBI_TRANS_BLOCK* block, const char* text, SH_LIST** tables, int32_t* hasCorrelation);
// `resolve` puts the tables' names in the place of their correlation names.
KZ_API int32_t DBI_ParseColList(DBI_TRANS_BLOCK* block, const char* text, SH_LIST* tables, int32_t resolve,
                                SH_LIST** columns);
KZ_API int32_t DBI_GetColumnExpression(DBI_TRANS_BLOCK* block, const char* text, int32_t number, char** item);
KZ_API int32_t DBI_ParseColSubset(DBI_TRANS_BLOCK* block, const char* text, SH_LIST* tables, int32_t kind,
                                  int32_t resolve, SH_LIST** items);
KZ_API int32_t DBI_ParseWhere(DBI_TRANS_BLOCK* block, const char* text, int32_t kind, SH_LIST** predicates,
                              int32_t* errorPosition, int32_t* errorLength);
// Text for the joins in `statement`; style 2 puts "{oj " and "}" around each group.
KZ_API int32_t DBI_OuterJoinSyntax_ANSI(DBI_TRANS_BLOCK* block, const int16_t* style);

KZ_API int32_t DBI_FreeFromList(DBI_TRANS_BLOCK* block, SH_LIST* tables);
KZ_API int32_t DBI_FreeColBlkList(DBI_TRANS_BLOCK* block, SH_LIST* columns);
KZ_API int32_t DBI_FreeWhereList(DBI_TRANS_BLOCK* block, SH_LIST* predicates);
KZ_API int32_t DBI_FreePrepList(DBI_TRANS_BLOCK* block, SH_LIST* items);   // whose items are single pieces

namespace database {

// A driver's answer to a question for words, such as those that end a FROM clause.
std::vector<std::string> wordsOf(DBI_TRANS_BLOCK* block, DBI_REQUEST question);
bool contains(const std::vector<std::string>& words, const std::string& word);

}   // namespace database
