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
#include "platform/blanks.h"
#include "platform/within_memory.h"

using namespace database;

namespace {

// Up to the next comma, or one of the words, outside brackets and quotes. `start` is where the text begins.
const char* endOfItem(const char* start, const char* at, std::initializer_list<std::string_view> words) {
    // The depth counts from this item on, not from the statement's start. So a ")" at depth 0
    // closes a bracket opened before the item, as at the end of a subquery, and ends the item too.
    // In "f(a, b), c" the first comma lies at depth 1 and is passed; the second ends the item.
    SqlWalk sql(at);
    // `start` is needed because a keyword is recognised by the character before it as well.
    const auto isHere = [&](std::string_view word) { return isKeywordAt(start, sql.at(), word); };
    for (; sql; sql.next())
        if (!sql.depth() && (*sql == ',' || *sql == ')' || std::any_of(words.begin(), words.end(), isHere))) break;
    return sql.at();
}

// Anything that is more than the name of a column.
bool isExpression(const std::string& item) {
    if (item[0] >= '0' && item[0] <= '9') return true;
    for (SqlWalk sql(item.c_str()); sql; sql.next()) {
        const char* at = sql.at();
        // A comment is a single piece beginning with "/" or "-", so an item with a comment counts
        // as an expression too. A name in double quotes is passed as a whole: "a-b" in quotes
        // stays a name.
        if (*at == '\'' || std::strchr("()%+-/=", *at) || (at[0] == '|' && at[1] == '|')) return true;
        // A star with something behind it multiplies, as in "price*2". At the end it stands for
        // columns, as in "orders.*", and the item is no expression by that.
        if (*at == '*' && at[1]) return true;
    }
    return false;
}

// What an item is called: behind the "as" of an expression, else all of it.
const char* nameOf(const std::string& item) {
    const char *start = item.c_str(), *name = start;
    bool isComputed = false;
    for (SqlWalk sql(start); sql; sql.next()) {
        // In "sum(a) as total" the bracket marks the item as computed, and the "as" at depth 0
        // moves the name to "total". The one in "cast(a as int)" lies within brackets and doesn't
        // count. "price as p" has no sign of an expression, so it stays whole. The result points
        // into `item` and lives no longer than that.
        if (isComputed && !sql.depth() && isKeywordAt(start, sql.at(), "as")) name = skipBlanks(sql.at() + 2);
        isComputed |= sql.isCharacter() && std::strchr("()%+-/=*|", *sql);
    }
    return name;
}

// Where a clause begins. That of the statement itself counts first, then that of a subquery.
const char* findClause(const char* text, const char* word, const char* next = nullptr, bool endsEarly = false) {
    const char* inner = nullptr;
    for (SqlWalk sql(text); sql; sql.next()) {
        const char* at = sql.at();
        // `isKeywordAt` wants a blank or comma in front, which the text's first word can't have;
        // that one is compared by itself.
        const bool isHere = at == text ? DBI_DoCompareFirst(at, word) != 0 : isKeywordAt(text, at, word);
        if (isHere && (!next || DBI_DoCompareFirstWithSkip(at + std::strlen(word), next))) {
            if (!sql.depth()) return at;
            // Kept while the walk goes on, as the statement's own clause may still follow. For
            // "select a from (select b from t group by b) x" the inner GROUP BY is the answer,
            // because none stands outside the brackets.
            if (!inner) inner = at;
        }
        // Tested after the match above, so a search for "order" still finds its own clause.
        // Stopping here gives null even if a subquery had one.
        if (endsEarly && !sql.depth() && (isKeywordAt(text, at, "having") || isKeywordAt(text, at, "order")))
            return nullptr;
    }
    return inner;
}

// The columns of a SELECT, one after the other.
class SelectItems {
public:
    // The blank in front lets the first word be recognised as a keyword, as in a text that begins
    // with "from".
    explicit SelectItems(const char* text) : text_(std::string(" ") + text) {
        at_ = skipBlanks(text_.c_str());
        // The words are tried once each, in this order, so "select distinct a" begins at "a".
        for (const char* word : {"select", "distinct", "all"})
            if (DBI_DoCompareFirst(at_, word)) at_ = skipBlanks(at_ + std::strlen(word));
    }
    bool next(std::string& item) {
        const char* start = text_.c_str();
        if (!*at_ || isKeywordAt(start, at_, "from") || isKeywordAt(start, at_, "into")) return false;
        const char* end = endOfItem(start, at_, {"from", "into"});
        item = platform::trimmed({at_, end});
        // Past a comma, else on what ended the item. FROM, INTO or the text's end then stops the
        // next call at once.
        at_ = *end == ',' ? skipBlanks(end + 1) : end;
        // An empty item ends the list: "a,,b" gives "a" and nothing more. So callers may look at
        // the last character of an item without a test.
        return !item.empty();
    }

private:
    // `at_` points into this text, which therefore must be declared first and not change. A copy
    // of the object would still point into the text of the old one.
    const std::string text_;
    const char* at_;
};

// Builds the list of column items for both a SELECT's columns and GROUP BY or ORDER BY. The list
// lies in the block's storage and isn't freed here; whoever takes `list()` has to pass it on.
class Items {
public:
    Items(DBI_TRANS_BLOCK* block, SH_LIST* tables, bool resolves)
        : block_(block), tables_(tables), resolves_(resolves), list_(newList(block->storage)) {}
    SH_LIST* list() const { return list_; }

    DBI_COLUMN_ITEM* add(const std::string& name) {
        auto* item = piece<DBI_COLUMN_ITEM>(block_->storage);
        item->name = copied(block_->storage, name);
        // The item is in the list before its other fields are set; callers complete it through the
        // returned pointer.
        shlist_insert(list_, item);
        return item;
    }
    // A column's name, or an expression.
    DBI_COLUMN_ITEM* addItem(const std::string& text) {
        if (!isExpression(text)) {
            const DBI_IDENTIFIER name = identifier(text);
            // Text that doesn't parse as a name, or gives an empty one, isn't lost: it becomes an
            // expression with its whole text.
            if (!name.isWrong && *name.name) return addNamed(name.name, name.table, name.owner);
        }
        DBI_COLUMN_ITEM* item = add(text);
        item->isExpression = true;
        return item;
    }
    // "*" or "orders.*": each column of these tables.
    void addStar(std::string text) {
        while (!text.empty() && (isBlank(text.back()) || text.back() == '*' || text.back() == '.')) text.pop_back();
        // With the star and dot gone, the last part parses as the name and the one before it as
        // the table. So "smith.orders.*" gives `orders` as the name, which is the table here, and
        // `smith` as the table, which is the owner here. A plain "*" leaves an empty text, and an
        // empty table means each table of FROM.
        const DBI_IDENTIFIER qualifier = identifier(text);
        const std::string table = qualifier.isWrong ? text : qualifier.name, owner = qualifier.table,
                          user = block_->user ? block_->user : "";
        for (auto* from : itemsOf<DBI_FROM_TABLE>(tables_)) {
            const bool isMeant =
                table.empty() || isSameName(table.c_str(), from->name) || isSameName(table.c_str(), from->correlation);
            // An owner narrows the choice only where the text names one.
            if (!isMeant || (!owner.empty() && !isSameName(owner.c_str(), from->owner))) continue;
            DBI_TABLE named = {};
            named.name = from->name;
            named.owner = from->owner;
            // Without a record of the driver, one with just name and owner stands in for the
            // question. It lives for this round of the loop, which is why the block's pointers are
            // cleared right after the answer.
            block_->statement = from->table ? from->table : &named;
            block_->argument2 = from->table;
            block_->owner = from->owner;
            auto* columns = reinterpret_cast<SH_LIST*>(query(block_, DBI_REQUEST::table_columns));
            block_->statement = nullptr;
            block_->argument2 = nullptr;
            block_->owner = nullptr;
            // The table goes in as the text names it, so that `addNamed` can still resolve a
            // correlation name. Without a written owner the connected user is put in.
            for (auto* column : itemsOf<DBI_COLUMN>(columns))
                addNamed(column->name, table, owner.empty() ? user : owner);
            // The items hold copies by now, so the driver's columns can go.
            freeColumns(block_, columns);
        }
    }

private:
    DBI_IDENTIFIER identifier(const std::string& text) const {
        DBI_IDENTIFIER name = {};
        name.cursor = text.c_str();
        DBI_ParseIdentifier(block_, &name, nullptr);
        return name;
    }
    DBI_COLUMN_ITEM* addNamed(const std::string& name, const std::string& table, const std::string& owner) {
        DBI_COLUMN_ITEM* item = add(name);
        if (!owner.empty()) item->owner = copied(block_->storage, owner);
        // Without a table there is no correlation name to resolve.
        if (table.empty()) return item;
        item->table = copied(block_->storage, table);
        // A null list has no items, so without `resolves_` the table stays as written.
        for (auto* from : itemsOf<DBI_FROM_TABLE>(resolves_ ? tables_ : nullptr)) {
            if (!isSameName(table.c_str(), from->correlation)) continue;
            // The piece moves and a new one takes its place, so that each is freed once. With
            // "orders o" in FROM, the column "o.id" ends with correlation "o" and table "orders".
            item->correlation = item->table;
            item->table = copied(block_->storage, from->name);
            break;
        }
        return item;
    }

    DBI_TRANS_BLOCK* block_;
    SH_LIST* tables_;
    bool resolves_;
    SH_LIST* list_;
};

// The caller's pointer and the block's `result` are the same list, to be freed once.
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
        // The driver is asked first, with text, tables and `resolve` in the block. A list from it
        // is handed on as it is; 0 leaves the work to the code below.
        if (auto* list = reinterpret_cast<SH_LIST*>(query(block, DBI_REQUEST::builds_columns)))
            return give(block, list, columns);
        Items items(block, tables, resolve != 0);
        SelectItems select(text);
        for (std::string item; select.next(item);) {
            // "count(*)" ends in a bracket and is added as an expression. "orders.*" and "*" are
            // spread into columns.
            if (item.back() == '*' && !isExpression(item))
                items.addStar(item);
            else
                items.addItem(item);
        }
        return give(block, items.list(), columns);
    });
}

KZ_API int32_t DBI_GetColumnExpression(DBI_TRANS_BLOCK* block, const char* text, int32_t number, char** out) {
    *out = nullptr;
    // Cleared before the first return, so that a bad number or a missing column leaves no old
    // result behind.
    block->result = 0;
    if (!text || number < 1) return 0;
    return withinMemory(0, [&] {
        SelectItems select(text);
        std::string item;
        // Counts from 1, and counts items, not columns: "orders.*" is one. A bare "*" up to the
        // wanted place gives up, since it isn't spread here. For "a, sum(b) as s" number 2 gives
        // "s".
        for (int32_t i = 0; i < number; ++i)
            if (!select.next(item) || item == "*") return 0;
        *out = kzstg_strdup(block->storage, nameOf(item), nullptr);
        block->result = reinterpret_cast<intptr_t>(*out);
        return 0;
    });
}

KZ_API int32_t DBI_ParseColSubset(DBI_TRANS_BLOCK* block, const char* text, SH_LIST* tables, int32_t kind,
                                  int32_t resolve, SH_LIST** out) {
    *out = nullptr;
    if (!text) return 0;
    return withinMemory(0, [&] {
        // Every other kind is read as GROUP BY.
        const bool isOrder = kind == order_by_items;
        Items items(block, tables, resolve != 0);
        // Positions below point into this copy, not into the caller's text. The blank in front
        // lets a keyword at the very beginning be recognised.
        const std::string padded = std::string(" ") + text;
        const char* start = padded.c_str();
        const bool endsEarly = block->argument5 == 1;   // the caller wants nothing from behind HAVING or ORDER BY
        const char* at = findClause(start, isOrder ? "order" : "group", "by", endsEarly);
        // No such clause gives an empty list, whereas a null text gives none.
        if (!at) return give(block, items.list(), out);
        // "order" and "group" both have 5 letters, and "by" has 2; `findClause` has made sure that
        // it follows.
        for (at = skipBlanks(skipBlanks(at + 5) + 2); *at;) {
            // "asc" and "desc" end an item of ORDER BY, which keeps them out of its text and
            // leaves `end` on the word for the test further down.
            const char* end = isOrder ? endOfItem(start, at, {"asc", "desc", "union", "for"})
                                      : endOfItem(start, at, {"having", "order", "union", "for"});
            const std::string item(platform::trimmed({at, end}));
            if (item.empty()) break;
            if (!isOrder && DBI_DoCompareFirst(item.c_str(), "all")) {   // the first column may follow without a comma
                items.add("all");
                at = skipBlanks(at + 3);
                // Steps over a comma if there is one, so "all a" and "all, a" both go on at "a".
                if (*at == ',') at = skipBlanks(at + 1);
                continue;
            }
            // A number of up to four characters names a column by its place. It is added as it
            // stands, because `addItem` would take the leading digit for the sign of an
            // expression.
            const bool isPosition = item.size() <= 4 && std::atoi(item.c_str()) != 0;
            DBI_COLUMN_ITEM* added = isPosition ? items.add(item) : items.addItem(item);
            // Must come before `end` moves on. In "a desc nulls last, b" it stands on "desc" here
            // and on the comma after the next step.
            added->isDescending = isOrder && isKeywordAt(start, end, "desc");
            if (isOrder) end = endOfItem(start, end, {"union", "for"});   // "nulls last" may follow
            if (*end != ',') break;
            at = skipBlanks(end + 1);
        }
        return give(block, items.list(), out);
    });
}

// ---- conditions

namespace {

// The first match counts, so longer ones stand before those they begin with: "<= all" before "<=",
// that before "<", and "is not" before "is". Words must be in lower case, as `comparisonAt` tells
// them from signs by their last character.
constexpr const char* comparisons[] = {"= all",  "< all",    "> all",   "<= all", ">= all", "<> all",      "= any",
                                       "< any",  "> any",    "<= any",  ">= any", "<> any", "not between", "not exists",
                                       "not in", "not like", "is not",  "=",      "<=",     ">=",          "<>",
                                       "<",      ">",        "between", "exists", "in",     "like",        "is"};
// They end the conditions for each database; `isEnd` adds the words that the driver names.
constexpr std::string_view clause_ends[] = {"group", "having", "order", "union", "for"};

// Thrown by `Conditions::read` at the place it can't read, and caught in DBI_ParseWhere, which
// makes position and length of it. So it must point into the text given there.
struct Fault {
    const char* at;
};

// Reads a chain of simple conditions: left side, comparison, right side, connector. Conditions go
// into the list one by one, so those before a fault are kept. `start` has to be the beginning of
// the whole text, because keywords are judged by the character before them.
class Conditions {
public:
    Conditions(DBI_TRANS_BLOCK* block, const char* start, SH_LIST* list)
        : block_(block), start_(start), list_(list), endWords_(wordsOf(block, DBI_REQUEST::words_after_from)) {}

    void read(const char* at) {
        // Brackets around conditions are counted but not recorded. "(a = 1 or b = 2) and c = 3"
        // gives three predicates with the connectors "or", "and" and "", and the grouping is lost.
        int32_t depth = 0;
        while (true) {
            at = skipBlanks(at);
            while (*at == '(') ++depth, at = skipBlanks(at + 1);
            // A clause with nothing in it ends here without a fault.
            if (isEnd(at)) break;
            // NOT, EXISTS and comments have no place in a predicate's left side, so they are
            // refused before one is read.
            if (isWordAt(at, "not") || isWordAt(at, "exists") || afterComment(at) != at) throw Fault{at};
            SqlWalk word(at);
            while (word && !std::strchr(" \t\r\n()<=>", *word)) word.next();
            const char* end = word.at();
            // The left side has to be a single word followed by a comparison. In "upper(a) = 1" it
            // would end at the bracket, which is a fault at "upper".
            if (end == at || !*end || *end == '(' || *end == ')') throw Fault{at};
            const std::string left(at, end);
            at = skipBlanks(end);
            const char* comparison = comparisonAt(at);
            if (!comparison) throw Fault{at};
            at = skipBlanks(at + std::strlen(comparison));
            end = endOfValue(at, std::strstr(comparison, "between") != nullptr);
            const std::string right(platform::trimmed({at, end}));
            if (right.empty()) throw Fault{at};
            at = skipBlanks(end);
            while (*at == ')' && depth) --depth, at = skipBlanks(at + 1);
            const char* connector = isWordAt(at, "and") ? "and" : isWordAt(at, "or") ? "or" : "";
            add(left, comparison, right, connector);
            if (!*connector) {
                // This also catches values that go on behind a blank: in "a = b + 1" the right
                // side is "b", and the fault lies at the "+".
                if (!isEnd(at)) throw Fault{at};
                break;
            }
            at += std::strlen(connector);
        }
        // A bracket is still open where the conditions end.
        if (depth) throw Fault{at};
    }

private:
    // At the beginning of a word.
    static bool isWordAt(const char* at, const char* word) {
        // A bracket may follow directly, as in "and(b = 2)", which the first comparison needn't
        // accept.
        return DBI_DoCompareFirst(at, word) ||
               (strncasecmp(at, word, std::strlen(word)) == 0 && at[std::strlen(word)] == '(');
    }
    bool isEnd(const char* at) const {
        const auto isHere = [&](std::string_view word) { return isKeywordAt(start_, at, word); };
        return !*at || *at == ';' || std::any_of(std::begin(clause_ends), std::end(clause_ends), isHere) ||
               std::any_of(endWords_.begin(), endWords_.end(), isHere);
    }
    const char* comparisonAt(const char* at) const {
        for (const char* comparison : comparisons) {
            const size_t length = std::strlen(comparison);
            if (strncasecmp(at, comparison, length) != 0) continue;
            // "a<=5" has "<" and "=5": only a sign of its own is known as a whole.
            const bool isWord = comparison[length - 1] >= 'a',
                       ends = !at[length] || isBlank(at[length]) || at[length] == ',';
            // One-character signs need nothing behind them. A word may also be followed by a
            // bracket, so "in(1,2)" is known, while "inner" isn't taken for "in".
            if (length == 1 || ends || (isWord && at[length] == '(')) return comparison;
        }
        return nullptr;
    }
    // Both bounds of a BETWEEN, with the "and" between them.
    const char* endOfValue(const char* at, bool hasTwo) const {
        SqlWalk sql(at);
        // A ")" at depth 0 belongs to a bracket around the condition and is left for `read` to
        // count.
        while (sql && (sql.depth() || *sql != ')')) {
            const char* next = skipBlanks(sql.at());
            // Blanks within brackets don't end a value, so a list or subquery stays whole. Quoted
            // strings are one piece anyway.
            if (sql.depth() || next == sql.at()) {
                sql.next();
                continue;
            }
            // A single value ends at its first blank outside brackets.
            if (!hasTwo) break;
            const bool isBetween = isKeywordAt(start_, next, "and");
            // From here on the second bound is read like a single value. In "1 and 5 and b = 2"
            // the first "and" is passed and the value ends as "1 and 5"; the next "and" is left as
            // the connector. Blanks before the first "and", as in "1 + 2 and 5", are stepped over.
            hasTwo = !isBetween;
            sql.goTo(isBetween ? skipBlanks(next + 3) : next);
        }
        return sql.at();
    }
    void add(const std::string& left, const char* comparison, const std::string& right, const char* connector) const {
        auto* predicate = piece<DBI_PREDICATE>(block_->storage);
        predicate->left = copied(block_->storage, left);
        predicate->right = copied(block_->storage, right);
        predicate->comparison = copied(block_->storage, comparison);
        // Points to a constant text, not into storage, so DBI_FreeWhereList leaves it out. The
        // other three are copies.
        predicate->connector = connector;
        shlist_insert(list_, predicate);
    }

    DBI_TRANS_BLOCK* block_;
    const char* start_;
    SH_LIST* list_;
    const std::vector<std::string> endWords_;
};

}   // namespace

KZ_API int32_t DBI_ParseWhere(DBI_TRANS_BLOCK* block, const char* text, int32_t kind, SH_LIST** predicates,
                              int32_t* errorPosition, int32_t* errorLength) {
    *predicates = nullptr;
    *errorPosition = *errorLength = 0;
    if (!text) return 0;
    return withinMemory(0, [&] {
        // Cleared first, so that a code found after the question is the driver's own.
        block->databaseCode = database_code_none;
        block->statement = text;
        block->argument1 = 0;
        block->argument2 = nullptr;
        // Only WHERE is offered to the driver. If it answers or fails, the error's place comes
        // from the block and `*predicates` stays null; a result stands in the block alone.
        if (kind == where_predicates && (query(block, DBI_REQUEST::analyses_where) || block->databaseCode)) {
            *errorPosition = static_cast<int32_t>(reinterpret_cast<intptr_t>(block->argument2));
            *errorLength = block->argument1;
            return 0;
        }
        SH_LIST* list = shlist_new(block->storage, nullptr);
        const char* word = kind == where_predicates ? "where" : "having";
        // Searches the caller's text itself, without a blank put before it, because the error
        // position counts from its beginning.
        const char* at = findClause(text, word);
        try {
            if (at) Conditions(block, text, list).read(at + std::strlen(word));
        } catch (const Fault& fault) {
            // The length covers the word up to a blank or comma. For "select a from t where
            // upper(b) = 1" the position is 22 and the length 8.
            const char* end = fault.at + std::strcspn(fault.at, " \t\r\n,");
            if (DBI_DoCompareFirst(fault.at, "not") || DBI_DoCompareFirst(fault.at, "is")) {   // with what it refuses
                end = skipBlanks(end);
                end += std::strcspn(end, " \t\r\n,");
            }
            *errorPosition = static_cast<int32_t>(fault.at - text);
            *errorLength = static_cast<int32_t>(end - fault.at);
            // Null keeps whatever message the block has. Position and length then go where a
            // driver would put them as well.
            refuse(block, nullptr);
            block->argument2 = reinterpret_cast<void*>(static_cast<intptr_t>(*errorPosition));
            block->argument1 = *errorLength;
            // The last predicate may still name a connector to the condition that couldn't be
            // read. What was read before is handed out as a closed chain.
            if (auto* last = static_cast<DBI_PREDICATE*>(shlist_get_last(list))) last->connector = "";
        }
        return give(block, list, predicates);
    });
}

// ---- freeing

KZ_API int32_t DBI_FreeColBlkList(DBI_TRANS_BLOCK* block, SH_LIST* columns) {
    // All four texts are pieces of their own. The resolving of correlation names keeps to that by
    // moving a pointer instead of sharing it.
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
    // There is nothing to free inside the items, so the list is deleted directly.
    if (items) shlist_deleteFree(items);
    return 0;
}
