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
#include "platform/resources.h"
#include "platform/within_memory.h"

using namespace database;

namespace {

constexpr uint32_t text_conversion_failed = 140;
constexpr char indentation[] = "         ";

struct Unreadable {};

// ---- the text: words, "=", texts in double quotes, brackets

class Scanner {
public:
    explicit Scanner(const char* text) : at_(text) {}

    bool isEnd() { return !*(at_ = skipBlanks(at_)); }
    bool takes(char sign) {
        at_ = skipBlanks(at_);
        return *at_ == sign && (++at_, true);
    }
    void expect(char sign) {
        if (!takes(sign)) throw Unreadable();
    }
    // In upper case; empty when something else comes.
    std::string word() {
        at_ = skipBlanks(at_);
        std::string word;
        for (; std::isalnum(static_cast<unsigned char>(*at_)) || *at_ == '_'; ++at_)
            word += static_cast<char>(std::toupper(static_cast<unsigned char>(*at_)));
        return word;
    }
    // What stands behind "=". "~" takes the next character as it is.
    std::string value() {
        expect('=');
        if (!takes('"')) {
            const std::string plain = word();
            return plain.empty() ? throw Unreadable() : plain;
        }
        std::string text;
        for (; *at_ != '"'; ++at_) {
            if (!*at_) throw Unreadable();
            if (*at_ == '~' && at_[1]) ++at_;
            text += *at_;
        }
        ++at_;
        return text;
    }
    // The attributes of a clause, in their order, up to its end.
    std::vector<std::pair<std::string, std::string>> attributes() {
        std::vector<std::pair<std::string, std::string>> all;
        while (!takes(')')) {
            const std::string name = word();
            if (name.empty()) throw Unreadable();
            all.emplace_back(name, value());
        }
        return all;
    }
    const char* place() const { return at_; }

private:
    const char* at_;
};

using Attributes = std::vector<std::pair<std::string, std::string>>;
std::string attribute(const Attributes& attributes, const char* name) {
    std::string found;   // the last one counts
    for (const auto& [key, value] : attributes)
        if (key == name) found = value;
    return found;
}
std::string required(const Attributes& attributes, const char* name) {
    const std::string value = attribute(attributes, name);
    return value.empty() ? throw Unreadable() : value;
}
bool isTrue(const std::string& value) {
    return equalWords(value.c_str(), "true") || equalWords(value.c_str(), "yes");
}

std::vector<std::string> partsOf(const std::string& name, size_t most) {
    std::vector<std::string> parts(1);
    for (const char character : name) {
        if (character == '.' && parts.size() < most)
            parts.emplace_back();
        else
            parts.back() += character;
    }
    return parts;
}

// ---- one SELECT of the query

class Converter {
public:
    Converter(DBI_TRANS_BLOCK* block, Scanner& scanner) : block_(block), scanner_(scanner) {
        leavesOwnerOut_ = query(block, DBI_REQUEST::joins_need_owner) != 0;
        joinsInFrom_ = query(block, DBI_REQUEST::joins_in_from) != 0;
    }

    // Behind "KZSELECT".
    std::string statement() {
        scanner_.expect('(');
        while (!scanner_.takes(')')) clause(scanner_.word());
        return text();
    }
    // ORDER, UNION and ARG follow the first statement.
    std::string rest() {
        std::string more;
        bool ordered = false;
        while (!scanner_.isEnd()) {
            const std::string word = scanner_.word();
            if (word == "ARG") break;
            scanner_.expect('(');
            if (word == "ORDER") {
                const Attributes attributes = scanner_.attributes();
                more += ordered ? std::string(", ") : std::string(" ORDER BY ");
                more += column(required(attributes, "NAME")) + (isTrue(attribute(attributes, "ASC")) ? "ASC" : "DESC");
                ordered = true;
            } else if (word == "UNION") {
                more += "   UNION " + nested();
                scanner_.expect(')');
            } else {
                throw Unreadable();
            }
        }
        return more;
    }

private:
    struct Table {
        std::string name, correlation;
        bool hasHoldLock, isJoined;
    };

    std::string nested() {
        if (scanner_.word() != "KZSELECT") throw Unreadable();
        return Converter(block_, scanner_).statement();
    }

    std::string delimited(const std::string& name) const {
        if (block_->noDelimiting) return name;
        std::string room(2 * name.size() + 3, 0);
        DBI_DelimitReservedWord(block_, name.c_str(), room.data());
        return room[0] ? room.c_str() : name;
    }
    std::string joined(std::vector<std::string> parts) const {
        std::string name;
        for (const std::string& part : parts) name.append(name.empty() ? "" : ".").append(delimited(part));
        return name;
    }
    bool isExpression(const std::string& name) const {
        std::vector<std::string> parts = partsOf(name, 3);
        for (std::string& part : parts) {
            if (!part.empty() && part[0] == '"') continue;
            block_->argument2 = part.data();
            ask(block_, DBI_REQUEST::is_expression);
            const bool isOne = block_->databaseCode != 0;
            block_->databaseCode = database_code_none;
            block_->argument2 = nullptr;
            if (isOne) return true;
        }
        return false;
    }
    std::string column(const std::string& name) const {
        if (isExpression(name)) return name + " ";
        std::vector<std::string> parts = partsOf(name, 3);
        if (parts.size() == 3 && leavesOwnerOut_) parts.erase(parts.begin());
        return joined(parts) + " ";
    }
    std::string joinColumn(const std::string& name) const {
        return (isExpression(name) ? name : joined(partsOf(name, 3))) + " ";
    }
    std::string table(const Table& one) const {
        std::vector<std::string> parts = partsOf(one.name, 2);
        if (parts.size() == 1 && leavesOwnerOut_ && block_->user) parts.insert(parts.begin(), block_->user);
        return joined(parts) + " " + (one.correlation.empty() ? "" : delimited(one.correlation) + " ") +
               (one.hasHoldLock ? " HOLDLOCK" : "");
    }

    void clause(const std::string& word) {
        scanner_.expect('(');
        if (word == "VERSION") {
            version_ = std::atoi(scanner_.word().c_str());
            return scanner_.expect(')');
        }
        if (word == "DISTINCT") {
            distinct_ = true;
            return scanner_.expect(')');
        }
        if (word == "WHERE") return where();
        const Attributes attributes = scanner_.attributes();
        if (word == "TABLE") {
            tables_.push_back({required(attributes, "NAME"), attribute(attributes, "ALIAS"),
                               isTrue(attribute(attributes, "HOLDLOCK")), false});
        } else if (word == "COLUMN" || word == "COMPUTE") {
            columns_.push_back(column(required(attributes, "NAME")));
        } else if (word == "JOIN") {
            join(attributes);
        } else if (word == "GROUP") {
            if (isTrue(attribute(attributes, "ALL"))) groups_.push_back("ALL ");
            if (const std::string name = attribute(attributes, "NAME"); !name.empty()) groups_.push_back(column(name));
        } else if (word == "HAVING") {
            having(attributes);
        } else {
            throw Unreadable();
        }
    }

    void join(const Attributes& attributes) {
        const std::string left = required(attributes, "LEFT"), right = required(attributes, "RIGHT"),
                          comparison = required(attributes, "OP");
        const std::string outer1 = attribute(attributes, "OUTER1"), outer2 = attribute(attributes, "OUTER2");
        if (outer1.empty() && outer2.empty()) {
            joins_.push_back("( " + joinColumn(left) + comparison + " " + joinColumn(right) + ") ");
            return;
        }
        if (!joinsInFrom_) throw Unreadable();   // such a driver would write a condition of its own kind
        Outer join;
        join.leftColumn = left;
        join.rightColumn = right;
        join.outerIsRight = (outer1.empty() ? outer2 : outer1) == right;
        for (auto [column, side] : {std::pair(&left, &join.left), std::pair(&right, &join.right)}) {
            const size_t dot = column->rfind('.');
            if (dot == std::string::npos) throw Unreadable();
            const std::string name = column->substr(0, dot);
            side->name = name;
            for (Table& one : tables_)
                if (equalWords(one.name.c_str(), name.c_str()) || equalWords(one.correlation.c_str(), name.c_str())) {
                    one.isJoined = true;
                    *side = one;
                }
        }
        outers_.push_back(std::move(join));
    }

    // The attributes count in their order, since a subquery may stand among them.
    void where() {
        std::string text;
        int32_t depth = 0;
        while (!scanner_.takes(')')) {
            const std::string name = scanner_.word();
            if (name == "NEST") {
                scanner_.expect('=');
                text += "(" + nested() + " ) ";
                continue;
            }
            std::string value = scanner_.value();
            if (name == "EXP1") {
                if (!depth) text += "( ";
                for (const char character : value) depth += character == '(' ? 1 : character == ')' ? -1 : 0;
                text += value + " ";
            } else if (name == "OP") {
                operator_ = value;
                text += value + " ";
            } else if (name == "EXP2") {
                std::string lower = operator_;
                std::transform(lower.begin(), lower.end(), lower.begin(),
                               [](unsigned char c) { return std::tolower(c); });
                const bool isList = lower.find("in") != std::string::npos && value.find('(') == std::string::npos;
                text += isList ? "(" + value + ") " : value + " ";
            } else if (name == "LOGIC") {
                logic_ = value;
            } else {
                throw Unreadable();
            }
        }
        conditions_ += text + ") " + (logic_.empty() ? "" : logic_ + " ");
        logic_.clear();
    }

    void having(const Attributes& attributes) {
        const std::string left = required(attributes, "EXP1"), comparison = required(attributes, "OP");
        std::string right = required(attributes, "EXP2");
        if (strncasecmp(right.c_str(), "select", 6) == 0) right = "(" + right + ")";
        const bool isOpen = *skipBlanks(left.c_str()) == '(';
        const std::string logic = attribute(attributes, "LOGIC");
        having_ += (isOpen ? "" : "(") + left + " " + comparison + " " + right + " " + (isOpen ? "" : ")") +
                   (logic.empty() ? "" : logic + " ");
    }

    struct Outer {
        std::string leftColumn, rightColumn;
        Table left{}, right{};
        bool outerIsRight = false;
    };

    std::string outerJoins() const {
        SH_LIST* list = shlist_new(block_->storage, nullptr);
        std::vector<DBI_JOIN> records(outers_.size());
        const auto borrowed = [](const std::string& text) {
            return text.empty() ? nullptr : const_cast<char*>(text.c_str());
        };
        for (size_t i = 0; i < records.size() && list; ++i) {
            const Outer& join = outers_[i];
            DBI_JOIN& record = records[i];
            record.leftColumn = borrowed(join.leftColumn);
            record.rightColumn = borrowed(join.rightColumn);
            record.outerColumn = join.outerIsRight ? record.rightColumn : record.leftColumn;
            record.leftTable = borrowed(join.left.name);
            record.rightTable = borrowed(join.right.name);
            record.leftCorrelation = borrowed(join.left.correlation);
            record.rightCorrelation = borrowed(join.right.correlation);
            record.version = version_;
            shlist_insert(list, &record);
        }
        const char* text = nullptr;
        DBI_OuterJoinSyntax(block_, list, &text);
        if (list) shlist_delete(list);
        return text ? std::string(text) + " " : throw Unreadable();
    }

    std::string text() const {
        const auto list = [](const std::vector<std::string>& items) {
            std::string all;
            for (const std::string& item : items)
                all += (all.empty() || all == "ALL " ? "" : std::string(", ") + indentation) + item;
            return all;
        };
        std::string from = outers_.empty() ? "" : outerJoins();
        for (const Table& one : tables_)
            if (!one.isJoined) from += (from.empty() ? "" : std::string(", ") + indentation) + table(one);
        std::string where;
        for (const std::string& one : joins_) where += (where.empty() ? "" : "and ") + one;
        if (!conditions_.empty()) where += where.empty() ? conditions_ : "and ( " + conditions_ + ") ";
        return "  SELECT " + std::string(distinct_ ? "DISTINCT " : "") + list(columns_) + "    FROM " + from +
               (where.empty() ? "" : "   WHERE " + where) + (groups_.empty() ? "" : "GROUP BY " + list(groups_)) +
               (having_.empty() ? "" : "  HAVING " + having_);
    }

    DBI_TRANS_BLOCK* block_;
    Scanner& scanner_;
    bool leavesOwnerOut_, joinsInFrom_, distinct_ = false;
    int32_t version_ = 0;
    std::vector<Table> tables_;
    std::vector<Outer> outers_;
    std::vector<std::string> columns_, joins_, groups_;
    std::string conditions_, having_, operator_, logic_;
};

constexpr std::pair<const char*, uint8_t> argument_types[] = {
    {"number", 1},       {"numberlist", 2}, {"string", 3},   {"stringlist", 4}, {"datetime", 5},
    {"datetimelist", 6}, {"date", 7},       {"datelist", 8}, {"time", 9},       {"timelist", 10}};

}   // namespace

KZ_API int32_t DBI_KZToSQL(const char* text, STG_CONTEXT* storage, STG_POOL* pool, DBI_TRANS_BLOCK* block, char** sql) {
    *sql = nullptr;
    return withinMemory(0, [&] {
        std::string converted = text;
        if (!DBI_DoCompareFirst(text, "select")) {
            try {
                Scanner scanner(text);
                if (scanner.word() != "KZSELECT") throw Unreadable();
                Converter converter(block, scanner);
                converted = converter.statement();
                converted += converter.rest() + " ";
            } catch (const Unreadable&) {
                LoadStringA(text_conversion_failed, block->message, sizeof block->message);
                block->databaseCode = text_conversion_failed;
                converted = text;
            }
        }
        *sql = kzstg_strdup(storage, converted.c_str(), pool);
        return 0;
    });
}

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
            for (Scanner scanner(begin); !scanner.isEnd();) {
                if (scanner.word() != "ARG") throw Unreadable();
                scanner.expect('(');
                const Attributes attributes = scanner.attributes();
                const std::string name = required(attributes, "NAME"), type = required(attributes, "TYPE");
                const auto* known = std::find_if(std::begin(argument_types), std::end(argument_types),
                                                 [&](const auto& one) { return equalWords(one.first, type.c_str()); });
                DBI_QUERY_ARGUMENTS::Argument argument = {};
                if (known == std::end(argument_types) || name.size() >= sizeof argument.name) throw Unreadable();
                std::memcpy(argument.name, name.c_str(), name.size());
                argument.type = known->second;
                found.push_back(argument);
            }
        } catch (const Unreadable&) {
            return 0;
        }
        auto* all = newPiece<DBI_QUERY_ARGUMENTS>(storage, pool);
        const auto size = static_cast<uint32_t>(found.size() * sizeof found[0]);
        void* items = size ? kzstg_alc(storage, size, pool) : nullptr;
        if (!all || (size && !items)) throw std::bad_alloc();
        if (size) std::memcpy(items, found.data(), size);
        all->items = static_cast<DBI_QUERY_ARGUMENTS::Argument*>(items);
        all->count = all->capacity = static_cast<int16_t>(found.size());
        *out = all;
        return 0;
    });
}
