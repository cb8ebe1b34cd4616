// Words of SQL that no common database takes for a name without quotes around it.

#pragma once

#include <algorithm>
#include <string_view>

namespace text {

inline constexpr std::string_view sql_words[] = {"all",          "alter",        "and",          "any",
                                                 "array",        "as",           "asc",          "authorization",
                                                 "between",      "both",         "by",           "case",
                                                 "cast",         "check",        "collate",      "collation",
                                                 "column",       "commit",       "constraint",   "create",
                                                 "cross",        "current_date", "current_time", "current_timestamp",
                                                 "current_user", "default",      "deferrable",   "delete",
                                                 "desc",         "distinct",     "drop",         "else",
                                                 "end",          "escape",       "except",       "exists",
                                                 "false",        "fetch",        "for",          "foreign",
                                                 "from",         "full",         "grant",        "group",
                                                 "having",       "in",           "index",        "initially",
                                                 "inner",        "insert",       "intersect",    "into",
                                                 "is",           "join",         "key",          "leading",
                                                 "left",         "like",         "limit",        "natural",
                                                 "not",          "null",         "offset",       "on",
                                                 "only",         "or",           "order",        "outer",
                                                 "overlaps",     "primary",      "references",   "right",
                                                 "rollback",     "select",       "session_user", "set",
                                                 "some",         "table",        "then",         "to",
                                                 "trailing",     "transaction",  "trigger",      "true",
                                                 "union",        "unique",       "update",       "user",
                                                 "using",        "values",       "view",         "when",
                                                 "where",        "window",       "with"};
static_assert(std::ranges::is_sorted(sql_words));

}   // namespace text
