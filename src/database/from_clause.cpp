// The FROM clause: its tables, and its outer joins.
//
// The clause is read word by word, with a small state for what may come next. Words that only some databases know are asked of the
// driver: those that end the clause, hints behind a table, and words before one. A derived table has no name; when the clause has
// nothing else, the tables of its own FROM clause count.

#include <algorithm>
#include <cstring>
#include <vector>

#include "database/memory.h"
#include "database/request.h"
#include "database/select_analysis.h"
#include "database/sql_text.h"
#include "foundation/text/storage_text.h"
#include "platform/within_memory.h"

using namespace database;

namespace {

// Goes to refuse() when a table list was asked for. A clause that gives no join list passes null
// instead, since other kinds of joins are no error there.
constexpr char unexpected[] = "Error parsing command: Unexpected token in FROM clause, could not create table list.";

// Thrown wherever a word doesn't fit, from any depth of the reading. DBI_ParseFrom catches it, so
// half-read lists never reach the caller.
struct Unexpected {};

// Words that have a meaning in FROM clauses everywhere.
constexpr const char* join_words[] = {"join", "left", "right", "cross", "natural", "full", "inner", "key", "outer"};
constexpr const char* condition_words[] = {"on", "using", "and"};
// These end the clause at bracket depth 0 alone; inside brackets they belong to a subselect and
// are read like other words.
constexpr const char* end_words[] = {"where", "group", "having", "union", "for", "order"};

template <size_t Count>
bool isOneOf(const std::string& word, const char* const (&words)[Count]) {
    return std::any_of(std::begin(words), std::end(words),
                       [&](const char* one) { return isSameName(word.c_str(), one); });
}
bool isWord(const std::string& word, const char* one) {
    return isSameName(word.c_str(), one);
}
// The size is tested first, because strchr finds the terminating zero too and an empty word would
// pass for a sign.
bool isSign(const std::string& word, const char* signs = "(),{}=<>") {
    return word.size() == 1 && std::strchr(signs, word[0]);
}

// Reads the clause once, forwards: at_ and depth_ move with each word and are not set back. So one
// object serves one call of tables() or joins(), and the text must outlive it.
class FromClause {
public:
    FromClause(DBI_TRANS_BLOCK* block, const char* text)
        : block_(block),
          afterFrom_(wordsOf(block, DBI_REQUEST::words_after_from)),
          hints_(wordsOf(block, DBI_REQUEST::table_hints)),
          beforeTable_(wordsOf(block, DBI_REQUEST::words_before_table)) {
        at_ = beginOf(text);
    }

    // Has to be true before tables() or joins() is called, since peek() reads through at_ without
    // a test.
    bool isThere() const { return at_ != nullptr; }

    // An empty owner or correlation means that none was written. joins() passes over hints, so
    // hasHoldLock is set by tables() alone.
    struct Table {
        std::string name, owner, correlation;
        bool hasHoldLock = false;

        std::string qualified() const { return owner.empty() ? name : owner + "." + name; }
    };
    std::vector<Table> tables();

    // The columns keep the order in which the condition names them, so leftColumn may belong to
    // the right table. Which table stands opposite is worked out by leftOf().
    struct Join {
        std::string leftColumn, rightColumn;
        Table left, right;
        bool isRight = false;
    };
    std::vector<Join> joins();

private:
    // Behind the first FROM that stands outside brackets.
    static const char* beginOf(const char* text) {
        const std::string padded = std::string(" ") + text;   // it may begin the text
        // A FROM in a subselect of the column list has a depth and is passed over.
        for (SqlWalk sql(padded.c_str()); sql; sql.next())
            if (!sql.depth() && isKeywordAt(padded.c_str(), sql.at(), "from"))
                return text + (sql.at() + 4 - padded.c_str()) - 1;
        return nullptr;
    }

    // The word or sign that comes next; nothing at the end of the clause.
    std::string peek() {
        // Moves at_ to the first character of the word but not past it. tables() relies on that to
        // remember where a derived table begins, and skipCondition() to look behind the word.
        at_ = skipBlanksAndComments(at_);
        if (!*at_) return {};
        if (std::strchr("(),{}=<>", *at_)) return std::string(1, *at_);
        // A name runs up to a blank, a sign or a comment. SqlWalk steps over a quoted part as a
        // whole, so blanks and signs inside quotes don't end it.
        const char* end = at_;
        while (*end && !isBlank(*end) && !std::strchr("(),{}=<>", *end) && afterComment(end) == end)
            end = *end == '.' ? skipBlanks(end + 1) : SqlWalk(end).end();   // "sales. orders" is one name
        std::string word(at_, end);
        // At an ending word the result is empty and at_ stays there, so further calls of peek()
        // and take() report the end again.
        return !depth_ && (isOneOf(word, end_words) || contains(afterFrom_, word)) ? std::string() : word;
    }
    // Counts round brackets, not braces. A closing bracket too many leaves the depth at 0, so that
    // the ending words are still recognized.
    std::string take() {
        std::string word = peek();
        at_ += word.size();
        if (word == "(") ++depth_;
        if (word == ")" && depth_) --depth_;
        return word;
    }
    // Consumes the word only when it matches; otherwise the next peek() returns it again.
    bool takes(const char* word) { return isWord(peek(), word) && !take().empty(); }
    void takeBrace() {   // "{oj"
        take();
        takes("oj");
    }
    // Also stops loops at the clause's end: take() gives an empty word there, and the exception
    // ends the reading of a join that has no ON.
    static std::string unquoted(std::string word) {
        std::erase(word, '"');
        return word.empty() ? throw Unexpected() : word;
    }

    // The whole word must be one identifier: if the parser leaves the cursor before the end, the
    // rest is unexpected. Callers may use the name parts of the result but not its cursor, which
    // points into the local word.
    DBI_IDENTIFIER identifier(bool isTable) {
        const std::string word = take();
        DBI_IDENTIFIER name = {};
        name.cursor = word.c_str();
        name.isTable = isTable;
        DBI_ParseIdentifier(block_, &name, nullptr);
        return word.empty() || isSign(word) || name.isWrong || *name.cursor ? throw Unexpected() : name;
    }
    Table table() {
        const DBI_IDENTIFIER name = identifier(true);
        return {name.table, name.owner, {}};
    }
    // A column with the owner and the table that it is written with.
    std::string column() {
        // An owner is written only together with a table: "sales.orders.id", "orders.id" or "id".
        const DBI_IDENTIFIER name = identifier(false);
        const std::string table = name.table, owner = name.owner;
        return (table.empty() ? "" : (owner.empty() ? "" : owner + ".") + table + ".") + name.name;
    }

    bool readAfterTable(Table& table);
    void skipCondition();
    void skipDerivedTable();

    // Words that can't be a table's name or correlation. Hints and the words before a table are
    // not among them, so callers test those first.
    bool isReserved(const std::string& word) const {
        return isSign(word) || isOneOf(word, join_words) || isOneOf(word, condition_words) || isWord(word, "as");
    }
    Join join();
    Table leftOf(const Join& join) const;

    DBI_TRANS_BLOCK* block_;
    const std::vector<std::string> afterFrom_, hints_, beforeTable_;
    const char* at_ = nullptr;
    int32_t depth_ = 0;
    std::vector<Table> seen_;   // while joins are read: the tables so far, the one before a join last
};

// What may stand behind a table's name: "as x", a hint. False at the clause's end.
bool FromClause::readAfterTable(Table& table) {
    // A comma is consumed, while a join word is left for the caller. In "orders o holdlock, items"
    // the o becomes the correlation, the hint sets the flag, and the comma ends the call with
    // true.
    while (true) {
        const std::string word = peek();
        if (word.empty()) return false;
        if (word == ",") return take(), true;
        if (isOneOf(word, condition_words)) return skipCondition(), true;
        if (isOneOf(word, join_words)) return true;
        // Hints are tested before the correlation, or a hint would be taken for the table's other
        // name.
        if (contains(hints_, word)) {
            table.hasHoldLock |= isWord(word, "holdlock");
            take();
        } else if (isSign(word, "(){}") || isWord(word, "as")) {
            take();
        } else {
            // The signs left over here are =, < and >, which have no place behind a table.
            if (isSign(word)) throw Unexpected();
            table.correlation = unquoted(take());
        }
    }
}

// Of a join: up to the next join, comma or end.
void FromClause::skipCondition() {
    // A comma in deeper brackets, as in f(b.y, 1), doesn't end the condition. The depth may also
    // fall below the start: in "(a join b on a.x = b.x), c" it goes from 1 to 0, so the test is <=
    // and not ==.
    const int32_t outside = depth_;
    while (true) {
        const std::string word = peek();
        if (word.empty()) return;
        if (depth_ <= outside && word == ",") return void(take());
        if (depth_ <= outside && isOneOf(word, join_words)) {
            // at_ still stands on the word after peek(). Behind other join words a bracket begins
            // a table, as in "join (select", so those end the condition all the same.
            const bool hasBracket = *skipBlanks(at_ + word.size()) == '(';
            if (!hasBracket || !(isWord(word, "left") || isWord(word, "right")))
                return;   // left(name, 2) is a function
        }
        take();
    }
}

// Called with at_ on the word select and a depth of at least 1. Inner brackets raise the depth and
// lower it again; the loop ends once the closing bracket of the derived table is consumed. With a
// depth of 0 it couldn't end but by the exception.
void FromClause::skipDerivedTable() {
    for (const int32_t inside = depth_; depth_ >= inside;)
        if (take().empty()) throw Unexpected();
}

std::vector<FromClause::Table> FromClause::tables() {
    std::vector<Table> tables;
    const char* derived = nullptr;
    while (true) {
        const std::string word = peek();
        if (word.empty()) break;
        if (word == "{") {
            takeBrace();
            continue;
        }
        // Join words and brackets don't matter for a plain list of tables, so they are skipped
        // here, where joins() checks their order.
        if (isSign(word, "(),}") || isOneOf(word, join_words) || contains(beforeTable_, word)) {
            take();
            continue;
        }
        if (isOneOf(word, condition_words)) {
            skipCondition();
            continue;
        }
        if (isWord(word, "select") && depth_) {
            // Only the first derived table is remembered, for the case that no named table turns
            // up.
            if (!derived) derived = at_;
            skipDerivedTable();
            // Takes the correlation and the separator behind the derived table, so that its name
            // isn't read as a table. The record itself is dropped.
            Table unnamed;
            if (!readAfterTable(unnamed)) break;
            continue;
        }
        Table table = this->table();
        const bool goesOn = readAfterTable(table);
        // The correlation is part of the comparison, so it must be read before: "orders a, orders
        // b" gives two entries, "orders, orders" one.
        const auto isSame = [&](const Table& other) {
            return isWord(other.name, table.name.c_str()) && isWord(other.owner, table.owner.c_str()) &&
                   isWord(other.correlation, table.correlation.c_str());
        };
        if (std::none_of(tables.begin(), tables.end(), isSame)) tables.push_back(std::move(table));
        if (!goesOn) break;
    }
    // For "from (select id from orders) o" a new reader begins at "select id from orders) o" and
    // finds orders. The bracket is passed over, and o becomes its correlation.
    if (tables.empty() && derived) return FromClause(block_, derived).tables();
    return tables;
}

// ---- outer joins. They are told apart from anything else: one word too many, and there is no list

std::vector<FromClause::Join> FromClause::joins() {
    // After a comma a table may come; after a table its hint or correlation; after a condition a
    // further join, a comma or brackets. In "a left join b on a.x = b.x, c" the state goes table,
    // condition, comma, table.
    enum class After { comma, table, condition } after = After::comma;
    std::vector<Join> joins;
    while (true) {
        const std::string word = peek();
        if (word.empty()) return joins;
        if (isWord(word, "left") || isWord(word, "right")) {
            joins.push_back(join());
            after = After::condition;
        } else if (word == "," && after != After::comma) {
            take();
            after = After::comma;
        } else if (word == "{" && after != After::table) {
            takeBrace();
        } else if (after == After::comma && (word == "(" || contains(beforeTable_, word))) {
            take();
        } else if (after == After::condition && (word == "(" || word == ")" || word == "}")) {
            take();
        } else if (after == After::table && (contains(hints_, word) || isWord(word, "as"))) {
            take();
        } else if (after == After::condition || isReserved(word)) {
            // Reached by inner, cross and natural joins, by a second comma in a row, and by "and"
            // after a comparison: a join with more than one comparison gives no list.
            throw Unexpected();
        } else if (after == After::table) {
            seen_.back().correlation = unquoted(take());
        } else {
            seen_.push_back(table());
            after = After::table;
        }
    }
}

// Begins at left or right and reads up to the right column of one comparison. A closing bracket
// behind it is left to joins().
FromClause::Join FromClause::join() {
    Join join;
    for (std::string word = peek();; word = peek()) {
        if (isWord(word, "left") || isWord(word, "right"))
            join.isRight = isWord(word, "right");
        else if (!isWord(word, "outer") && !isWord(word, "join"))
            break;
        take();
    }
    // An opening bracket is reserved too, so a derived table on the right side gives no list.
    if (isReserved(peek())) throw Unexpected();
    join.right = table();
    while (!takes("on")) {
        if (takes("as")) continue;
        if (isReserved(peek())) throw Unexpected();
        join.right.correlation = unquoted(take());
    }
    while (peek() == "(") take();
    join.leftColumn = column();
    // Signs are read one at a time, so ">=" arrives as ">" and fails here as well.
    if (take() != "=") throw Unexpected();
    join.rightColumn = column();
    // The right table joins seen_ only afterwards; otherwise leftOf() could take it for the table
    // before the join.
    join.left = leftOf(join);
    seen_.push_back(join.right);
    return join;
}

// The table whose column is compared with one of the right table. Columns that don't tell it mean the table before.
FromClause::Table FromClause::leftOf(const Join& join) const {
    const std::string user = block_->user ? block_->user : "";
    const auto isFrom = [&](const std::string& qualifier, const Table& table) {
        // Without a dot rfind gives npos, and npos + 1 is 0: the whole qualifier is the name and
        // the owner is empty. From "sales.orders" come "orders" and "sales.", the dot kept.
        const size_t dot = qualifier.rfind('.');
        const std::string name = qualifier.substr(dot + 1), owner = qualifier.substr(0, dot + 1);
        // A table with a correlation is known by that alone, as SQL has it.
        if (!table.correlation.empty()) return isWord(name, table.correlation.c_str());
        return isWord(name, table.name.c_str()) &&
               (owner.empty() || isWord(owner, (table.owner + ".").c_str()) || isWord(owner, (user + ".").c_str()));
    };
    const auto qualifierOf = [](const std::string& column) {
        const size_t dot = column.rfind('.');
        return column.substr(0, dot == std::string::npos ? 0 : dot);
    };
    const std::string left = qualifierOf(join.leftColumn), right = qualifierOf(join.rightColumn);
    // The condition may be written either way round: for a right table b, both "a.id = b.id" and
    // "b.id = a.id" give "a".
    const std::string other = isFrom(right, join.right) ? left : isFrom(left, join.right) ? right : "";
    if (!other.empty()) {
        // Searched from the end, so the nearest table before the join wins. A qualifier that fits
        // none is kept as a table name as it was written.
        const auto found =
            std::find_if(seen_.rbegin(), seen_.rend(), [&](const Table& one) { return isFrom(other, one); });
        return found == seen_.rend() ? Table{other, {}, {}} : *found;
    }
    return seen_.empty() ? throw Unexpected() : seen_.back();
}

// Null stands for no correlation; hasCorrelation and the comparison of join sides test the
// pointer.
char* keptUnlessEmpty(DBI_TRANS_BLOCK* block, const std::string& text) {
    return text.empty() ? nullptr : copied(block->storage, text);
}

SH_LIST* listOf(DBI_TRANS_BLOCK* block, const std::vector<FromClause::Join>& joins) {
    SH_LIST* list = newList(block->storage);
    for (const FromClause::Join& join : joins) {
        auto* record = piece<DBI_JOIN>(block->storage);
        record->leftColumn = copied(block->storage, join.leftColumn);
        record->rightColumn = copied(block->storage, join.rightColumn);
        record->comparison = copied(block->storage, "=");
        // Points to one of the two column texts and is no copy of its own. isRightJoin() later
        // tells the direction by comparing it with the left column.
        record->outerColumn = join.isRight ? record->rightColumn : record->leftColumn;
        record->leftTable = copied(block->storage, join.left.qualified());
        record->rightTable = copied(block->storage, join.right.qualified());
        record->leftCorrelation = keptUnlessEmpty(block, join.left.correlation);
        record->rightCorrelation = keptUnlessEmpty(block, join.right.correlation);
        shlist_insert(list, record);
    }
    return list;
}

}   // namespace

// The driver's list ends with a null pointer or an empty word. No list at all gives no words.
std::vector<std::string> database::wordsOf(DBI_TRANS_BLOCK* block, DBI_REQUEST question) {
    std::vector<std::string> words;
    auto* const* list = reinterpret_cast<const char* const*>(query(block, question));
    for (; list && *list && **list; ++list) words.push_back(*list);
    return words;
}
bool database::contains(const std::vector<std::string>& words, const std::string& word) {
    return std::any_of(words.begin(), words.end(),
                       [&](const std::string& one) { return isSameName(one.c_str(), word.c_str()); });
}

// With `tables` the outcome is a list of DBI_FROM_TABLE, in *tables and in the block's result.
// Without it the result is a list of DBI_JOIN. The return value doesn't tell a failure; a result
// of 0 does.
KZ_API int32_t DBI_ParseFrom(DBI_TRANS_BLOCK* block, const char* text, SH_LIST** tables, int32_t* hasCorrelation) {
    if (tables) *tables = nullptr;
    if (hasCorrelation) *hasCorrelation = 0;
    block->result = 0;
    if (!text) return 0;
    return withinMemory(0, [&] {
        block->statement = text;
        try {
            FromClause clause(block, text);
            if (!tables) {
                block->result = clause.isThere() ? reinterpret_cast<intptr_t>(listOf(block, clause.joins())) : 0;
                return 0;
            }
            // Made even when the text has no FROM, so an empty list differs from the null of a
            // clause that couldn't be read.
            SH_LIST* list = newList(block->storage);
            for (const FromClause::Table& table :
                 clause.isThere() ? clause.tables() : std::vector<FromClause::Table>()) {
                auto* record = piece<DBI_FROM_TABLE>(block->storage);
                record->name = copied(block->storage, table.name);
                record->owner = copied(block->storage, table.owner);
                record->correlation = keptUnlessEmpty(block, table.correlation);
                record->hasHoldLock = table.hasHoldLock;
                if (hasCorrelation && record->correlation) *hasCorrelation = 1;
                shlist_insert(list, record);
            }
            *tables = list;
            block->result = reinterpret_cast<intptr_t>(list);
        } catch (const Unexpected&) {
            block->result = 0;
            refuse(block, tables ? unexpected : nullptr);
        }
        return 0;
    });
}

// For lists of tables only, as the join list holds other records. The texts are freed first
// because they are reached through the records.
KZ_API int32_t DBI_FreeFromList(DBI_TRANS_BLOCK* block, SH_LIST* tables) {
    for (auto* table : itemsOf<DBI_FROM_TABLE>(tables))
        for (char* text : {table->name, table->owner, table->correlation}) kzstg_fee(block->storage, text);
    if (tables) shlist_deleteFree(tables);
    return 0;
}

// ---- the text of outer joins

namespace {

// Puts quotes around each part that has none: sales."a.b" becomes "sales"."a.b", since the dot
// inside quotes doesn't separate.
std::string delimitedParts(const DBI_TRANS_BLOCK* block, const char* name) {
    if (block->noDelimiting) return name;
    std::string out;
    for (const char* at = name; *at;) {
        const char* end = afterQuoted(at);
        const bool isQuoted = end != at;
        if (!isQuoted) end = at + std::strcspn(at, ".");
        const std::string part(at, end);
        out += isQuoted ? part : '"' + part + '"';
        if (*end == '.') out += *end++;
        at = end;
    }
    return out;
}

// A correlation on either side decides alone, so one table under two correlations counts as two
// tables.
struct JoinSide {
    const char *table, *correlation;
    bool operator==(const JoinSide& other) const {
        if (correlation || other.correlation) return isSameName(correlation, other.correlation);
        return isSameName(table, other.table);
    }
};
JoinSide leftOf(const DBI_JOIN* join) {
    return {join->leftTable, join->leftCorrelation};
}
JoinSide rightOf(const DBI_JOIN* join) {
    return {join->rightTable, join->rightCorrelation};
}
bool isRightJoin(const DBI_JOIN* join) {
    return !isSameName(join->outerColumn, join->leftColumn);
}

// Joins that hang together form a group, which is one chain of OUTER JOINs. The text only grows at
// its end, so a join can extend the last group but no earlier one.
std::string joinText(DBI_TRANS_BLOCK* block, SH_LIST* list, bool inBraces) {
    std::string text;
    const auto side = [&](const JoinSide& one) {
        return delimitedParts(block, one.table) +
               (one.correlation ? std::string(" ") + delimitedParts(block, one.correlation) : "");
    };
    std::vector<std::pair<const DBI_JOIN*, int32_t>> before;   // with the number of the group
    int32_t group = 0;
    for (const auto* join : itemsOf<DBI_JOIN>(list)) {
        const char* comparison = join->comparison && *join->comparison ? join->comparison : "=";
        const std::string condition =
            delimitedParts(block, join->leftColumn) + " " + comparison + " " + delimitedParts(block, join->rightColumn);
        const DBI_JOIN* head = before.empty() ? nullptr : before.back().first;
        // Records with the same tables and direction as the one before are further comparisons of
        // one join: "a LEFT OUTER JOIN b ON a.x = b.x AND a.y = b.y".
        if (head && isRightJoin(head) == isRightJoin(join) && leftOf(head) == leftOf(join) &&
            rightOf(head) == rightOf(join)) {
            text += " AND " + condition;
            before.push_back({join, group});
            continue;
        }
        bool continues = false;
        for (const auto& [other, itsGroup] : before) {
            if (leftOf(join) == leftOf(other) || leftOf(join) == rightOf(other)) {
                if (itsGroup == group)
                    continues = true;
                else
                    note(block, "ERROR OJ Syntax: Table is referenced in separate outer joins.");
            }
            if (rightOf(join) == leftOf(other) || rightOf(join) == rightOf(other))
                note(block, "ERROR OJ Syntax: Table is referenced twice without unique correlation name.");
        }
        if (!continues) {
            // Tests the old number, so the first group gets no separator; groups count from 1. A
            // later group closes the brace of the one before, and the last is closed at the
            // return.
            if (group++) text += inBraces ? "}, " : ", ";
            text += (inBraces ? "{oj " : "") + side(leftOf(join));
        }
        text += std::string(isRightJoin(join) ? " RIGHT" : " LEFT") + " OUTER JOIN " + side(rightOf(join)) + " ON " +
                condition;
        before.push_back({join, group});
    }
    return text + (inBraces && group ? "}" : "");
}

}   // namespace

KZ_API int32_t DBI_OuterJoinSyntax_ANSI(DBI_TRANS_BLOCK* block, const int16_t* style) {
    return withinMemory(0, [&] {
        // For this request the block's statement is the list of DBI_JOIN records, not a text.
        auto* list = static_cast<SH_LIST*>(const_cast<void*>(block->statement));
        const std::string text = joinText(block, list, *style == 2);
        block->result = reinterpret_cast<intptr_t>(kzstg_strdup(block->storage, text.c_str(), block->statementPool));
        return 0;
    });
}
