/*
 * Turns queries that are kept as clauses, such as TABLE(NAME="orders"), into SQL for the connected
 * database, and reads their arguments into a table. A Scanner hands out the tokens; a Converter
 * collects the clauses of one SELECT in separate strings, and text() puts them together in SQL's
 * order. A nested SELECT gets its own Converter on the same Scanner, so the outer one goes on
 * right behind it. statement() has to run before rest(), which reads what follows the first
 * SELECT. Text that doesn't fit throws Unreadable, which the two entry points turn into the
 * unchanged text with an error, or into no arguments.
 */
#include "database/graphical_query.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <optional>
#include <vector>

#include "database/memory.h"
#include "database/request.h"
#include "database/select_analysis.h"
#include "database/sql_text.h"
#include "database/statements.h"
#include "foundation/text/storage_text.h"
#include "foundation/text/tokens.h"
#include "platform/resources.h"
#include "platform/text.h"
#include "platform/within_memory.h"

using namespace database;

namespace {

// Serves both as the number of the message resource and as the database code in the block.
constexpr uint32_t text_conversion_failed = 140;

// Blanks stand where a person would begin a new line.
const std::string next_line(10, ' '), next_item = ", " + next_line, connector = "and" + next_line;

struct Unreadable {};

// ---- the text: clauses with attributes, such as  ORDER(NAME="orders.id" ASC=yes)

using Attributes = std::map<std::string, std::string>;

// Owns the token context and moves through the text once. The converters share it by reference, so
// it must outlive them.
class Scanner {
public:
    Scanner(STG_CONTEXT* storage, const char* text) : storage_(storage), tokens_(shtokenInit(storage, nullptr, text)) {
        if (!tokens_) throw std::bad_alloc();
    }
    ~Scanner() { shtokenEnd(tokens_); }
    // Declaring this one also removes the copy operations, so the context can't be ended twice.
    Scanner& operator=(Scanner&&) = delete;

    bool takes(ShTokenKind kind) { return shtokenCheck(tokens_, kind); }
    void expect(ShTokenKind kind) {
        if (!takes(kind)) throw Unreadable();
    }
    std::optional<std::string> next(ShTokenKind kind) {   // nothing when another kind comes
        SH_TOKEN* token = shtoken(tokens_, kind);
        if (!token) return {};
        // Copied before the reference is given back, since the token may be freed with it.
        std::string text = token->text;
        if (--token->references == 0) kzstg_fee(storage_, token);
        return text;
    }
    std::string text(ShTokenKind kind) {
        const std::optional<std::string> found = next(kind);
        return found ? *found : throw Unreadable();
    }
    // Upper case lets clause and attribute names be written in any case, while the code compares
    // with one spelling.
    std::string word() {   // in upper case
        std::string word = text(token_name);
        _strupr(word.data());
        return word;
    }
    void equals() {
        if (text(token_operator) != "=") throw Unreadable();
    }
    // "yes" or "no" where these are asked for.
    std::string value(const std::string& attribute) {
        // TYPE takes a bare word, the three switches a yes or no, and the others a quoted string.
        // Switches come out as "yes" or "no" in lower case, which is what the callers compare
        // with.
        equals();
        if (attribute == "TYPE") return word();
        if (attribute != "ALL" && attribute != "ASC" && attribute != "HOLDLOCK") return text(token_string);
        const std::string answer = word();
        if (answer == "YES" || answer == "TRUE") return "yes";
        return answer == "NO" || answer == "FALSE" ? "no" : throw Unreadable();
    }
    // Up to the clause's end, in any order. The last of several with one name counts.
    Attributes attributes(std::initializer_list<const char*> known) {
        // The opening bracket must be consumed already; the closing one is consumed here. If the
        // text ends early, word() finds no name and throws, so the loop can't run on.
        Attributes all;
        while (!takes(token_close)) {
            const std::string name = word();
            if (std::find(known.begin(), known.end(), name) == known.end()) throw Unreadable();
            all[name] = value(name);
        }
        return all;
    }

private:
    STG_CONTEXT* storage_;
    SH_TOKEN_CTX* tokens_;
};

std::string required(const Attributes& attributes, const char* name) {
    const auto found = attributes.find(name);
    return found == attributes.end() ? throw Unreadable() : found->second;
}
// A missing attribute and an empty one look the same here; where that matters, use required() or
// count().
std::string given(const Attributes& attributes, const char* name) {
    const auto found = attributes.find(name);
    return found == attributes.end() ? "" : found->second;
}

// The last part keeps the remaining dots: with `most` 3, a.b.c.d gives a, b and c.d. An empty name
// gives one empty part.
std::vector<std::string> partsOf(const std::string& name, size_t most) {
    std::vector<std::string> parts(1);
    for (const char* at = name.c_str(); *at;) {
        // Steps over a quoted piece as a whole, so its dots don't split; the max makes sure of one
        // character of progress where nothing is quoted.
        const char* after = std::max(afterQuoted(at), at + 1);
        if (*at == '.' && parts.size() < most)
            parts.emplace_back();
        else
            parts.back().append(at, after);
        at = after;
    }
    return parts;
}

// ---- one SELECT of the query

class Converter {
public:
    // Asks the driver once, for the outermost SELECT. OUTER marks are considered only where joins
    // can't be written in FROM.
    Converter(DBI_TRANS_BLOCK* block, Scanner& scanner) : Converter(block, scanner, false) {
        joinsInFrom_ = query(block, DBI_REQUEST::joins_in_from) != 0;
        marksOuterTables_ = !joinsInFrom_ && query(block, DBI_REQUEST::joins_need_outer) != 0;
    }

    // Consumes the closing bracket too, so the scanner then stands at whatever follows the SELECT.
    std::string statement() {
        if (scanner_.word() != "KZSELECT") throw Unreadable();
        scanner_.expect(token_open);
        while (!scanner_.takes(token_close)) clause(scanner_.word());
        return text();
    }
    // ORDER, UNION and ARG follow the first statement.
    std::string rest() {
        std::string more;
        bool ordered = false;
        while (!scanner_.takes(token_end)) {
            const std::string word = scanner_.word();
            // Arguments are not part of the SQL; DBI_KZToArgs reads them from the text separately.
            if (word == "ARG") break;
            scanner_.expect(token_open);
            if (word == "ORDER") {
                const Attributes attributes = scanner_.attributes({"NAME", "ASC"});
                // The keyword is written for the first ORDER clause, a comma for those after it. A
                // missing ASC sorts like ASC=no, in descending order.
                more += ordered ? next_item : " ORDER BY ";
                more += column(required(attributes, "NAME")) + "         ";
                more += given(attributes, "ASC") == "yes" ? "ASC" : "DESC";
                ordered = true;
            } else if (word == "UNION") {
                more += "    UNION  " + nested();
                scanner_.expect(token_close);
            } else {
                throw Unreadable();
            }
        }
        return more;
    }

private:
    // isJoined is set once the table stands among the outer joins, so that FROM doesn't name it
    // again. isOuter asks for the word OUTER before the name.
    struct Table {
        std::string name, correlation;
        bool hasHoldLock, isJoined, isOuter;
    };
    // An empty `outer` means an inner join.
    struct Join {
        std::string left, right, comparison, outer;   // `outer` is the column that names the outer table
    };

    // A nested SELECT takes over joinsInFrom; marksOuterTables_ keeps its default of false there.
    Converter(DBI_TRANS_BLOCK* block, Scanner& scanner, bool joinsInFrom)
        : block_(block),
          scanner_(scanner),
          needsOwner_(query(block, DBI_REQUEST::joins_need_owner) != 0),
          joinsInFrom_(joinsInFrom) {}

    // Tables and conditions of the inner SELECT stay apart from the outer ones, as they are
    // collected in an object of their own.
    std::string nested() { return Converter(block_, scanner_, joinsInFrom_).statement(); }

    // ---- names

    bool isDelimited(const std::string& name) const {
        return !name.empty() && (name[0] == '"' || name[0] == block_->delimiter);
    }
    std::string delimited(const std::string& name) const {
        // An empty name stays empty, so a table without a correlation doesn't get a pair of
        // delimiters.
        return name.empty() || isDelimited(name) ? name : delimitedWord(block_, name);
    }
    std::string joined(const std::vector<std::string>& parts) const {
        std::string name;
        // An empty first part leaves no dot behind: of ".orders" only the name orders remains.
        for (const std::string& part : parts) name.append(name.empty() ? "" : ".").append(delimited(part));
        return name;
    }
    // Delimited parts are names whatever they contain, so only the others are tested. An
    // expression is written as it stands, because delimiters would turn it into a name.
    bool isExpression(const std::string& name) const {
        return std::ranges::any_of(partsOf(name, 3), [&](const std::string& part) {
            return !isDelimited(part) && database::isExpression(block_, part);
        });
    }
    std::string column(const std::string& name) const {
        if (isExpression(name)) return name + " ";
        std::vector<std::string> parts = partsOf(name, 3);
        // With needsOwner_, "sales.orders.id" is written as orders and id.
        if (parts.size() == 3 && needsOwner_) parts.erase(parts.begin());   // its table has it
        return joined(parts) + " ";
    }
    // Unlike column(), keeps the owner in a name of three parts.
    std::string joinColumn(const std::string& name) const {
        return (isExpression(name) ? name : joined(partsOf(name, 3))) + " ";
    }
    std::string table(const Table& one) const {
        std::vector<std::string> parts = partsOf(one.name, 2);
        // A table without an owner gets the user as its owner, so "orders" of the user kim is
        // written as kim and orders.
        if (parts.size() == 1 && needsOwner_ && block_->user) parts.insert(parts.begin(), block_->user);
        return (one.isOuter ? " OUTER " : "") + joined(parts) + " " + delimited(one.correlation) +
               (one.hasHoldLock ? " HOLDLOCK" : "");
    }

    // ---- clauses

    void clause(const std::string& word) {
        // Each branch has to consume the closing bracket: attributes() and where() do so
        // themselves, VERSION and DISTINCT expect it here.
        scanner_.expect(token_open);
        if (word == "VERSION") {
            const std::optional<std::string> whole = scanner_.next(token_integer);
            // Of a real number such as 4.5 the whole part counts, as atoi stops at the point.
            version_ = std::atoi((whole ? *whole : scanner_.text(token_real)).c_str());
            scanner_.expect(token_close);
        } else if (word == "DISTINCT") {
            isDistinct_ = true;
            scanner_.expect(token_close);
        } else if (word == "TABLE") {
            if (!columns_.empty()) throw Unreadable();   // tables come first
            const Attributes attributes = scanner_.attributes({"NAME", "ALIAS", "HOLDLOCK"});
            tables_.push_back({required(attributes, "NAME"), given(attributes, "ALIAS"),
                               given(attributes, "HOLDLOCK") == "yes", false, false});
        } else if (word == "COLUMN" || word == "COMPUTE") {
            const std::string name = required(scanner_.attributes({"NAME"}), "NAME");
            columns_ += (columns_.empty() ? "" : next_item) + column(name);
        } else if (word == "JOIN") {
            join(scanner_.attributes({"LEFT", "OP", "RIGHT", "OUTER1", "OUTER2"}));
        } else if (word == "WHERE") {
            where();
        } else if (word == "GROUP") {
            group(scanner_.attributes({"ALL", "NAME"}));
        } else if (word == "HAVING") {
            having(scanner_.attributes({"EXP1", "OP", "EXP2", "LOGIC"}));
        } else {
            throw Unreadable();
        }
    }

    // An inner join becomes a condition of WHERE. An outer join is kept for FROM, or becomes a
    // condition in the driver's notation at once. If both OUTER1 and OUTER2 are given, OUTER1
    // counts.
    void join(const Attributes& attributes) {
        const std::string outer1 = given(attributes, "OUTER1"), outer2 = given(attributes, "OUTER2");
        const Join join = {required(attributes, "LEFT"), required(attributes, "RIGHT"), required(attributes, "OP"),
                           outer1.empty() ? outer2 : outer1};
        if (join.outer.empty()) {
            addCondition(joinColumn(join.left) + join.comparison + " " + joinColumn(join.right));
        } else if (joinsInFrom_) {
            outers_.push_back(join);
        } else {
            addCondition(outerCondition(join));
            if (marksOuterTables_) markOuterTable(outer1.empty() ? join.left : join.right);
        }
    }
    void addCondition(const std::string& condition) {
        // Each condition has brackets of its own, and the connector comes before the second and
        // later ones.
        joins_ += (joins_.empty() ? "( " : connector + "( ") + condition + ") ";
    }
    // The table of the join's other side gets the word OUTER, once.
    void markOuterTable(const std::string& column) {
        // Without a dot rfind gives npos, and the min turns that into the whole name.
        const std::string name = column.substr(0, std::min(column.rfind('.'), column.size()));
        for (Table& one : tables_) {
            if ((one.correlation.empty() ? one.name : one.correlation) != name) continue;
            // The word can stand before a table just once, so a second join that asks for it makes
            // the query unreadable.
            if (one.isOuter) throw Unreadable();
            one.isOuter = true;
            return;
        }
    }

    // The attributes count in their order, since a subquery may stand among them.
    void where() {
        std::string comparison;
        // Counts the brackets that EXP1 values leave open. While some are open, a new EXP1 gets no
        // bracket of its own.
        int32_t depth = 0;
        bool isOpen = false;
        const auto close = [&] {
            if (isOpen) conditions_ += ") ";
            isOpen = false;
        };
        while (!scanner_.takes(token_close)) {
            const std::string name = scanner_.word();
            if (name == "NEST") {
                scanner_.equals();
                // The nested SELECT follows the equals sign directly. It is consumed with its
                // closing bracket, and the comparison around it ends there.
                conditions_ += "(" + nested() + " ) ";
                close();
                continue;
            }
            std::string value = scanner_.value(name);
            if (name == "EXP1") {
                if (!depth && !isOpen) conditions_ += "( ", isOpen = true;
                // The fallback also keeps the delimiter from being zero, so an empty value, whose
                // first character reads as zero, doesn't match it.
                const char delimiter = block_->delimiter ? block_->delimiter : '"';
                if (block_->noDelimiting && value[0] == delimiter) std::erase(value, delimiter);
                for (const char character : value) depth += character == '(' ? 1 : character == ')' ? -1 : 0;
                conditions_ += value + " ";
            } else if (name == "OP") {
                comparison = value;
                conditions_ += value + " ";
            } else if (name == "EXP2") {
                _strlwr(comparison.data());
                // The list behind IN may come without brackets: OP="IN" EXP2="1, 2" gives IN (1,
                // 2). A value that has a bracket is left alone.
                const bool isList = comparison.find("in") != std::string::npos && value.find('(') == std::string::npos;
                conditions_ += isList ? "(" + value + ") " : value + " ";
                close();
            } else if (name == "LOGIC") {
                // A comparison without EXP2 or NEST is still open here and must end before the
                // connecting word.
                close();
                conditions_ += value + next_line;
            } else {
                throw Unreadable();
            }
        }
        close();
    }

    // ALL and the name may come in one clause or in two. After ALL no comma may follow, which
    // followsAll_ remembers until the next name.
    void group(const Attributes& attributes) {
        const bool hasName = attributes.count("NAME");
        if (!hasName && !attributes.count("ALL")) throw Unreadable();
        if (given(attributes, "ALL") == "yes") {
            groups_ += "ALL " + next_line;
            followsAll_ = true;
        }
        if (!hasName) return;
        groups_ += (groups_.empty() || followsAll_ ? "" : next_item) + column(required(attributes, "NAME"));
        followsAll_ = false;
    }

    void having(const Attributes& attributes) {
        const std::string left = required(attributes, "EXP1"), comparison = required(attributes, "OP"),
                          logic = given(attributes, "LOGIC");
        std::string right = required(attributes, "EXP2");
        // A subselect as the right side needs brackets to be an operand.
        if (strncasecmp(right.c_str(), "select", 6) == 0) right = "(" + right + ")";
        // When EXP1 begins with a bracket, the query brings its own, and neither an opening nor a
        // closing one is added.
        const bool isOpen = *skipBlanks(left.c_str()) == '(';
        having_ += (isOpen ? "" : "(") + left + " " + comparison + " " + right + " " + (isOpen ? "" : ") ") +
                   (logic.empty() ? "" : logic + next_line);
    }

    // ---- outer joins

    DBI_JOIN recordOf(const Join& join) const {
        // Borrows the texts of the join, so the record may be used only as long as the join lives
        // unchanged.
        DBI_JOIN record = {};
        record.leftColumn = const_cast<char*>(join.left.c_str());
        record.rightColumn = const_cast<char*>(join.right.c_str());
        record.comparison = const_cast<char*>(join.comparison.c_str());
        record.outerColumn = join.outer.c_str();
        record.version = version_;
        return record;
    }

    // As a condition, in the driver's own notation.
    std::string outerCondition(const Join& join) const {
        // The driver writes its condition into this room, which starts out as zeros. A zero still
        // in front means that it wrote nothing, and the query counts as unreadable.
        std::string room(3 * (join.left.size() + join.right.size() + join.comparison.size()) + 100, 0);
        DBI_JOIN record = recordOf(join);
        record.condition = room.data();
        record.conditionSize = static_cast<uint32_t>(room.size());
        const char* unused = nullptr;
        DBI_OuterJoinSyntax(block_, &record, &unused);
        return room[0] ? room.c_str() : throw Unreadable();
    }

    // The table of a column; it won't be written again.
    Table& tableOf(const std::string& column, Table& unknown) {
        // The qualifier is what stands before the column: "sales.orders" of sales.orders.id, "o"
        // of o.id. A column without one can't be assigned to a table.
        const std::vector<std::string> parts = partsOf(column, 3);
        if (parts.size() < 2) throw Unreadable();
        unknown.name = parts.size() == 3 ? parts[0] + "." + parts[1] : parts[0];
        // Correlations are compared for every table before names are, since one table's
        // correlation may be another table's name.
        for (const bool byCorrelation : {true, false})
            for (Table& one : tables_)
                if (isSameName((byCorrelation ? one.correlation : one.name).c_str(), unknown.name.c_str())) return one;
        return unknown;
    }

    std::string outerJoins() {
        SH_LIST* list = newList(block_->storage);
        std::vector<DBI_JOIN> records;
        std::vector<Table> unknown(2 * outers_.size());
        // The list holds the addresses of the records, so the vector must not grow beyond its room
        // and move them. `unknown` has its full size from the start for the same reason.
        records.reserve(outers_.size());
        const auto borrowed = [](const std::string& text) {
            return text.empty() ? nullptr : const_cast<char*>(text.c_str());
        };
        const char* text = nullptr;
        try {
            for (const Join& join : outers_) {
                // The number of records so far picks two unused places for each join, so names
                // borrowed from earlier ones stay intact.
                Table &left = tableOf(join.left, unknown[2 * records.size()]),
                      &right = tableOf(join.right, unknown[2 * records.size() + 1]);
                left.isJoined = right.isJoined = true;
                DBI_JOIN& record = records.emplace_back(recordOf(join));
                record.leftTable = borrowed(left.name);
                record.rightTable = borrowed(right.name);
                record.leftCorrelation = borrowed(left.correlation);
                record.rightCorrelation = borrowed(right.correlation);
                shlist_insert(list, &record);
            }
            DBI_OuterJoinSyntax(block_, list, &text);
        } catch (const Unreadable&) {
        }
        // Releases the list but not its records, which belong to the vector. The exception is held
        // back above so that this runs after a failure too; the missing text then throws again.
        shlist_delete(list);
        return text ? std::string(text) + " " : throw Unreadable();
    }

    std::string text() {
        // Must come first: it marks the joined tables that the loop below leaves out.
        std::string from = outers_.empty() ? "" : outerJoins();
        for (const Table& one : tables_)
            if (!one.isJoined) from += (from.empty() ? "" : next_item) + table(one);
        std::string where = joins_;
        // The brackets keep an "or" among the conditions from loosening the joins before it.
        if (!conditions_.empty()) where += where.empty() ? conditions_ : connector + "( " + conditions_ + ") ";
        const auto part = [](const char* word, const std::string& text) { return text.empty() ? "" : word + text; };
        return (isDistinct_ ? "  SELECT DISTINCT " : "  SELECT ") + columns_ + part("     FROM ", from) +
               (from.empty() ? "" : " ") + part("    WHERE ", where) + part(" GROUP BY ", groups_) +
               part("   HAVING ", having_);
    }

    DBI_TRANS_BLOCK* block_;
    Scanner& scanner_;
    bool needsOwner_, joinsInFrom_, marksOuterTables_ = false, isDistinct_ = false, followsAll_ = false;
    // A join that becomes a condition at once gets the version read up to then, so VERSION has to
    // stand before it.
    int32_t version_ = 0;
    std::vector<Table> tables_;
    std::vector<Join> outers_;
    std::string columns_, joins_, conditions_, groups_, having_;
};

constexpr std::pair<const char*, uint8_t> argument_types[] = {
    {"number", 1},       {"numberlist", 2}, {"string", 3},   {"stringlist", 4}, {"datetime", 5},
    {"datetimelist", 6}, {"date", 7},       {"datelist", 8}, {"time", 9},       {"timelist", 10}};

}   // namespace

// Text that begins with select is copied as it is. A failed conversion also returns the original
// text, so callers must look at the block's codes to notice it.
KZ_API int32_t DBI_KZToSQL(const char* text, STG_CONTEXT* storage, STG_POOL* pool, DBI_TRANS_BLOCK* block, char** sql) {
    *sql = nullptr;
    return withinMemory(0, [&] {
        std::string converted = text;
        if (!DBI_DoCompareFirst(text, "select")) {
            try {
                Scanner scanner(storage, text);
                Converter converter(block, scanner);
                converted = converter.statement();
                // A statement of its own, since both calls read from one scanner and the operands
                // of + have no fixed order.
                converted += converter.rest() + "  ";
            } catch (const Unreadable&) {
                LoadStringA(text_conversion_failed, block->message, sizeof block->message);
                block->databaseCode = text_conversion_failed;
                block->sqlCode = sql_code_error;
                // statement() may have succeeded before rest() failed, so the half-finished text
                // is replaced.
                converted = text;
            }
        }
        *sql = kzstg_strdup(storage, converted.c_str(), pool);
        return 0;
    });
}

// Gives the arguments of either kind of query, or null in *out without any. Plain SQL is changed
// in place: the character 1 behind the statement becomes its end.
KZ_API int32_t DBI_KZToArgs(char* text, STG_CONTEXT* storage, STG_POOL* pool, DBI_QUERY_ARGUMENTS** out) {
    *out = nullptr;
    const char* begin = nullptr;
    if (std::strncmp(text, "KZSELECT", 8) == 0) {
        for (const char* at = text; *at && !begin; ++at)
            if (strncasecmp(at, "ARG(", 4) == 0) begin = at;
    } else if (char* mark = std::strchr(text, 1)) {   // the arguments follow the statement, which ends here
        *mark = 0;
        begin = mark + 1;
    }
    if (!begin) return 0;
    return withinMemory(0, [&] {
        std::vector<DBI_QUERY_ARGUMENTS::Argument> found;
        try {
            for (Scanner scanner(storage, begin); !scanner.takes(token_end);) {
                if (scanner.word() != "ARG") throw Unreadable();
                scanner.expect(token_open);
                const Attributes attributes = scanner.attributes({"NAME", "TYPE"});
                const std::string name = required(attributes, "NAME"), type = required(attributes, "TYPE");
                const auto* known = std::find_if(std::begin(argument_types), std::end(argument_types),
                                                 [&](const auto& one) { return isSameName(one.first, type.c_str()); });
                DBI_QUERY_ARGUMENTS::Argument argument = {};
                // A name must be shorter than its field, so that a zero remains behind it.
                if (known == std::end(argument_types) || name.size() >= sizeof argument.name) throw Unreadable();
                std::memcpy(argument.name, name.c_str(), name.size());
                argument.type = known->second;
                found.push_back(argument);
            }
        } catch (const Unreadable&) {
            // One unreadable argument discards those before it as well, and *out stays null.
            return 0;
        }
        if (found.empty()) return 0;
        const size_t count = found.size();
        // Rounds up to a multiple of 6: 1 to 6 arguments get 6 places, 7 get 12. The added places
        // are zeroed, and `count` tells how many are in use.
        found.resize((count + 5) / 6 * 6);   // with room for more
        auto* all = piece<DBI_QUERY_ARGUMENTS>(storage, pool);
        const auto size = static_cast<uint32_t>(found.size() * sizeof found[0]);
        void* items = kzstg_alc(storage, size, pool);
        if (!items) throw std::bad_alloc();
        std::memcpy(items, found.data(), size);
        all->items = static_cast<DBI_QUERY_ARGUMENTS::Argument*>(items);
        all->capacity = static_cast<int16_t>(found.size());
        all->count = static_cast<int16_t>(count);
        *out = all;
        return 0;
    });
}
