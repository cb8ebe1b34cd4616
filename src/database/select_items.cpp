// The parts of a SELECT that are lists: its columns, GROUP BY, ORDER BY, and the conditions of WHERE and HAVING.

#include <algorithm>
#include <cstring>
#include <vector>

#include "database/memory.h"
#include "database/request.h"
#include "database/select_analysis.h"
#include "database/sql_text.h"
#include "database/statements.h"
#include "foundation/text/storage_text.h"
#include "platform/within_memory.h"

using namespace database;

namespace {

std::string trimmed(std::string text) {
    while (!text.empty() && isBlank(text.back())) text.pop_back();
    return text;
}

// Up to the next comma, or one of the words, outside brackets and quotes. `start` is where the text begins.
const char* endOfItem(const char* start, const char* at, std::initializer_list<std::string_view> words) {
    for (int32_t depth = 0; *at;) {
        if (!depth && (*at == ',' || std::any_of(words.begin(), words.end(),
                                                 [&](std::string_view word) { return isKeywordAt(start, at, word); })))
            break;
        if (*at == '(') ++depth;
        if (*at == ')' && depth-- == 0) break;
        const char* after = afterQuoted(at);
        at = after == at ? at + 1 : after;
    }
    return at;
}

// Anything that is more than the name of a column.
bool isExpression(const std::string& item) {
    if (item[0] >= '0' && item[0] <= '9') return true;
    for (const char* at = item.c_str(); *at;) {
        if (*at == '\'' || std::strchr("()%+-/=", *at) || (at[0] == '|' && at[1] == '|')) return true;
        if (*at == '*' && at[1]) return true;
        const char* after = afterQuoted(at);
        at = after == at ? at + 1 : after;
    }
    return false;
}

// The columns of a SELECT, one after the other.
class SelectItems {
public:
    explicit SelectItems(const char* text) : text_(std::string(" ") + text) {
        at_ = skipBlanks(text_.c_str());
        for (const char* word : {"select", "distinct", "all"})
            if (DBI_DoCompareFirst(at_, word)) at_ = skipBlanks(at_ + std::strlen(word));
    }
    bool next(std::string& item) {
        const char* start = text_.c_str();
        if (!*at_ || isKeywordAt(start, at_, "from") || isKeywordAt(start, at_, "into")) return false;
        const char* end = endOfItem(start, at_, {"from", "into"});
        item = trimmed(std::string(at_, end));
        at_ = *end == ',' ? skipBlanks(end + 1) : end;
        return !item.empty();
    }

private:
    const std::string text_;
    const char* at_;
};

class Items {
public:
    Items(DBI_TRANS_BLOCK* block, SH_LIST* tables, bool resolves)
        : block_(block), tables_(tables), resolves_(resolves), list_(shlist_new(block->storage, nullptr)) {}
    SH_LIST* list() const { return list_; }

    DBI_COLUMN_ITEM* add(const std::string& name) {
        auto* item = newPiece<DBI_COLUMN_ITEM>(block_->storage, nullptr);
        if (!item || !list_) throw std::bad_alloc();
        item->name = copied(name);
        shlist_insert(list_, item);
        return item;
    }
    void addExpression(const std::string& text) { add(text)->isExpression = true; }

    // False when it isn't the name of a column.
    bool addColumn(const std::string& text, bool isDescending = false) {
        DBI_IDENTIFIER name = {};
        name.cursor = text.c_str();
        DBI_ParseIdentifier(block_, &name, nullptr);
        if (name.isWrong || !*name.name) return false;
        addNamed(name.name, name.table, name.owner)->isDescending = isDescending;
        return true;
    }
    // "*" or "orders.*": each column of these tables.
    void addStar(const std::string& text) {
        const std::string qualifier = text.size() > 2 ? text.substr(0, text.size() - 2) : "";
        const size_t dot = qualifier.rfind('.');
        const std::string table = dot == std::string::npos ? qualifier : qualifier.substr(dot + 1);
        const std::string owner = dot == std::string::npos ? "" : qualifier.substr(0, dot);
        for (auto* from : itemsOf<DBI_FROM_TABLE>(tables_)) {
            const bool isMeant =
                table.empty() || equalWords(table.c_str(), from->name) || equalWords(table.c_str(), from->correlation);
            if (!isMeant || (!owner.empty() && !equalWords(owner.c_str(), from->owner))) continue;
            DBI_TABLE named = {};
            named.name = from->name;
            named.owner = from->owner;
            block_->statement = from->table ? from->table : &named;
            block_->argument2 = from->table;
            block_->owner = from->owner;
            auto* columns = reinterpret_cast<SH_LIST*>(query(block_, DBI_REQUEST::table_columns));
            block_->statement = nullptr;
            block_->argument2 = nullptr;
            block_->owner = nullptr;
            for (auto* column : itemsOf<DBI_COLUMN>(columns)) addNamed(column->name, table, owner);
            freeColumns(block_, columns);
        }
    }

private:
    char* copied(const std::string& text) const {
        char* copy = kzstg_strdup(block_->storage, text.c_str(), nullptr);
        return copy ? copy : throw std::bad_alloc();
    }
    DBI_COLUMN_ITEM* addNamed(const std::string& name, const std::string& table, const std::string& owner) {
        DBI_COLUMN_ITEM* item = add(name);
        if (!owner.empty()) item->owner = copied(owner);
        if (table.empty()) return item;
        item->table = copied(table);
        for (auto* from : itemsOf<DBI_FROM_TABLE>(resolves_ ? tables_ : nullptr)) {
            if (!equalWords(table.c_str(), from->correlation)) continue;
            item->correlation = item->table;
            item->table = copied(from->name);
            break;
        }
        return item;
    }

    DBI_TRANS_BLOCK* block_;
    SH_LIST* tables_;
    bool resolves_;
    SH_LIST* list_;
};

int32_t give(DBI_TRANS_BLOCK* block, SH_LIST* list, SH_LIST** out) {
    block->result = reinterpret_cast<intptr_t>(list);
    *out = list;
    return 0;
}

}   // namespace

KZ_API int32_t DBI_ParseColList(DBI_TRANS_BLOCK* block, const char* text, SH_LIST* tables, int32_t resolve,
                                SH_LIST** columns) {
    *columns = nullptr;
    if (!text) return 0;
    return withinMemory(0, [&] {
        block->statement = text;
        block->argument2 = tables;
        block->argument1 = resolve;
        if (auto* list = reinterpret_cast<SH_LIST*>(query(block, DBI_REQUEST::builds_columns)))
            return give(block, list, columns);
        Items items(block, tables, resolve != 0);
        SelectItems select(text);
        for (std::string item; select.next(item);) {
            if (item.back() == '*' && !isExpression(item))
                items.addStar(item);
            else if (isExpression(item) || !items.addColumn(item))
                items.addExpression(item);
        }
        return give(block, items.list(), columns);
    });
}

KZ_API int32_t DBI_GetColumnExpression(DBI_TRANS_BLOCK* block, const char* text, int32_t number, char** out) {
    *out = nullptr;
    if (!text) return 0;
    return withinMemory(0, [&] {
        SelectItems select(text);
        std::string item;
        for (int32_t i = 0; i < number; ++i)
            if (!select.next(item) || item == "*") return 0;
        // The name that an expression is given counts more than its text.
        const char* as = isExpression(item) ? findKeyword(item.c_str(), "as") : nullptr;
        *out = kzstg_strdup(block->storage, as ? skipBlanks(as + 2) : item.c_str(), nullptr);
        block->result = reinterpret_cast<intptr_t>(*out);
        return 0;
    });
}

KZ_API int32_t DBI_ParseColSubset(DBI_TRANS_BLOCK* block, const char* text, SH_LIST* tables, int32_t kind,
                                  int32_t resolve, SH_LIST** out) {
    *out = nullptr;
    if (!text) return 0;
    return withinMemory(0, [&] {
        const bool isOrder = kind == order_by_items;
        Items items(block, tables, resolve != 0);
        const std::string padded = std::string(" ") + text;
        const char* start = padded.c_str();
        const char* at = findKeyword(start, isOrder ? "order" : "group");
        if (!at || !DBI_DoCompareFirstWithSkip(at + 5, "by")) return give(block, items.list(), out);
        for (at = skipBlanks(skipBlanks(at + 5) + 2); *at;) {
            const char* end = isOrder ? endOfItem(start, at, {"asc", "desc", "union", "for"})
                                      : endOfItem(start, at, {"having", "order", "union", "for"});
            const std::string item = trimmed(std::string(at, end));
            const bool descends = isKeywordAt(start, end, "desc");
            if (item.empty()) break;
            const bool isAll = !isOrder && DBI_DoCompareFirst(item.c_str(), "all");
            const bool isPosition = item.size() <= 4 && std::atoi(item.c_str()) != 0;
            if (isAll || isPosition)
                items.add(isAll ? "all" : item)->isDescending = descends;
            else if (isExpression(item) || !items.addColumn(item, descends))
                items.addExpression(item);
            if (isOrder && (descends || isKeywordAt(start, end, "asc"))) end = skipBlanks(end + (descends ? 4 : 3));
            if (*end != ',') break;
            at = skipBlanks(end + 1);
        }
        return give(block, items.list(), out);
    });
}

// ---- conditions

namespace {

constexpr const char* comparisons[] = {"= all",  "< all",    "> all",   "<= all", ">= all", "<> all",      "= any",
                                       "< any",  "> any",    "<= any",  ">= any", "<> any", "not between", "not exists",
                                       "not in", "not like", "is not",  "=",      "<=",     ">=",          "<>",
                                       "<",      ">",        "between", "exists", "in",     "like",        "is"};
constexpr std::string_view clause_ends[] = {"group", "having", "order", "union", "for"};

struct Fault {
    const char* at;
};

class Conditions {
public:
    Conditions(DBI_TRANS_BLOCK* block, const char* start, SH_LIST* list) : block_(block), start_(start), list_(list) {}

    void read(const char* at) {
        int32_t depth = 0;
        while (true) {
            at = skipBlanks(at);
            while (*at == '(') ++depth, at = skipBlanks(at + 1);
            if (isEnd(at)) break;
            if (DBI_DoCompareFirst(at, "not") || strncasecmp(at, "exist", 5) == 0 || *at == ')') throw Fault{at};
            const char* end = at + std::strcspn(at, " \t\r\n()<=>");
            if (end == at || !*end || *end == '(' || *end == ')') throw Fault{at};
            const std::string left(at, end);
            at = skipBlanks(end);
            const char* comparison = comparisonAt(at);
            if (!comparison) throw Fault{at};
            at = skipBlanks(at + std::strlen(comparison));
            end = endOfValue(at, std::strstr(comparison, "between") != nullptr);
            const std::string right = trimmed(std::string(at, end));
            if (right.empty()) throw Fault{at};
            at = skipBlanks(end);
            while (*at == ')' && depth) --depth, at = skipBlanks(at + 1);
            const char* connector = isKeywordAt(start_, at, "and") ? "and" : isKeywordAt(start_, at, "or") ? "or" : "";
            add(left, comparison, right, connector);
            if (!*connector) {
                if (!isEnd(at)) throw Fault{at};
                break;
            }
            at += std::strlen(connector);
        }
        if (depth) throw Fault{at};
    }

private:
    bool isEnd(const char* at) const {
        return !*at || *at == ';' ||
               std::any_of(std::begin(clause_ends), std::end(clause_ends),
                           [&](std::string_view word) { return isKeywordAt(start_, at, word); });
    }
    const char* comparisonAt(const char* at) const {
        for (const char* comparison : comparisons) {
            const size_t length = std::strlen(comparison);
            if (strncasecmp(at, comparison, length) != 0) continue;
            const bool isWord = comparison[length - 1] >= 'a';
            if (!isWord || isBlank(at[length]) || at[length] == '(') return comparison;
        }
        return nullptr;
    }
    // Both bounds of a BETWEEN, with the "and" between them.
    const char* endOfValue(const char* at, bool hasTwo) const {
        for (int32_t depth = 0; *at;) {
            if (!depth && *at == ')') break;
            if (!depth && isBlank(*at)) {
                if (!hasTwo) break;
                const char* next = skipBlanks(at);
                if (isKeywordAt(start_, next, "and")) {
                    hasTwo = false;
                    at = skipBlanks(next + 3);
                    continue;
                }
            }
            depth += *at == '(' ? 1 : *at == ')' ? -1 : 0;
            const char* after = afterQuoted(at);
            at = after == at ? at + 1 : after;
        }
        return at;
    }
    void add(const std::string& left, const char* comparison, const std::string& right, const char* connector) const {
        auto* predicate = newPiece<DBI_PREDICATE>(block_->storage, nullptr);
        if (!predicate) throw std::bad_alloc();
        predicate->left = kzstg_strdup(block_->storage, left.c_str(), nullptr);
        predicate->right = kzstg_strdup(block_->storage, right.c_str(), nullptr);
        predicate->comparison = kzstg_strdup(block_->storage, comparison, nullptr);
        predicate->connector = connector;
        shlist_insert(list_, predicate);
    }

    DBI_TRANS_BLOCK* block_;
    const char* start_;
    SH_LIST* list_;
};

}   // namespace

KZ_API int32_t DBI_ParseWhere(DBI_TRANS_BLOCK* block, const char* text, int32_t kind, SH_LIST** predicates,
                              int32_t* errorPosition, int32_t* errorLength) {
    *predicates = nullptr;
    *errorPosition = *errorLength = 0;
    if (!text) return 0;
    return withinMemory(0, [&] {
        block->databaseCode = database_code_none;
        if (kind == where_predicates && (query(block, DBI_REQUEST::analyses_where) || block->databaseCode)) {
            *errorPosition = static_cast<int32_t>(reinterpret_cast<intptr_t>(block->argument2));
            *errorLength = block->argument1;
            return 0;
        }
        SH_LIST* list = shlist_new(block->storage, nullptr);
        const char* word = kind == where_predicates ? "where" : "having";
        const char* at = findKeyword(text, word);
        try {
            if (at) Conditions(block, text, list).read(at + std::strlen(word));
        } catch (const Fault& fault) {
            const char* end = fault.at + std::strcspn(fault.at, " \t\r\n,");
            if (DBI_DoCompareFirst(fault.at, "not") || DBI_DoCompareFirst(fault.at, "is")) {   // with what it refuses
                end = skipBlanks(end);
                end += std::strcspn(end, " \t\r\n,");
            }
            *errorPosition = static_cast<int32_t>(fault.at - text);
            *errorLength = static_cast<int32_t>(end - fault.at);
            block->databaseCode = database_code_of_run_time;
            block->argument2 = reinterpret_cast<void*>(static_cast<intptr_t>(*errorPosition));
            block->argument1 = *errorLength;
            if (auto* last = static_cast<DBI_PREDICATE*>(shlist_get_last(list))) last->connector = "";
        }
        return give(block, list, predicates);
    });
}

// ---- freeing

KZ_API int32_t DBI_FreeColBlkList(DBI_TRANS_BLOCK* block, SH_LIST* columns) {
    for (auto* item : itemsOf<DBI_COLUMN_ITEM>(columns))
        for (char* text : {item->name, item->table, item->owner, item->correlation}) kzstg_fee(block->storage, text);
    if (columns) shlist_deleteFree(columns);
    return 0;
}
KZ_API int32_t DBI_FreeWhereList(DBI_TRANS_BLOCK* block, SH_LIST* predicates) {
    for (auto* predicate : itemsOf<DBI_PREDICATE>(predicates))
        for (char* text : {predicate->left, predicate->right, predicate->comparison}) kzstg_fee(block->storage, text);
    if (predicates) shlist_deleteFree(predicates);
    return 0;
}
KZ_API int32_t DBI_FreePrepList(DBI_TRANS_BLOCK*, SH_LIST* items) {
    if (items) shlist_deleteFree(items);
    return 0;
}
