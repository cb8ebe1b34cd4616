// An SQL script that creates a table with the file's name and inserts the rows.
//
// Names and texts come from outside and must not become statements: texts are quoted, and so are names that are no
// plain words. Dates and times are literals in the standard's notation, whatever the user's settings. A number that is
// infinite or none has no literal and becomes NULL.

#include <algorithm>
#include <map>
#include <set>

#include "foundation/save_as/writer.h"
#include "foundation/text/multibyte.h"
#include "foundation/text/sql_words.h"

using namespace save_as;

namespace {

constexpr uint32_t widest_char = 255;   // in some databases; also of a text column whose width is not given
constexpr uint32_t usual_digits = 16;   // of decimals
constexpr ptrdiff_t float_digits = 6;

// What common databases refuse as a name beside SQL's own words. Those that few of them reserve, like `date`, are not
// here: some know no quotes around names.
constexpr std::string_view reserved_words[] = {
    "add",       "begin",    "cascade",     "char",     "character",  "close",    "coalesce", "continue",
    "convert",   "current",  "cursor",      "database", "deallocate", "dec",      "decimal",  "declare",
    "describe",  "double",   "exec",        "execute",  "external",   "file",     "float",    "function",
    "goto",      "identity", "insensitive", "int",      "integer",    "interval", "match",    "national",
    "nullif",    "numeric",  "of",          "open",     "option",     "percent",  "plan",     "precision",
    "procedure", "public",   "read",        "real",     "restrict",   "return",   "revoke",   "rule",
    "schema",    "smallint", "system_user", "top",      "usage",      "varchar",  "varying",  "write"};
static_assert(std::ranges::is_sorted(reserved_words));

bool isPlainWord(std::string_view name) {
    auto isWordCharacter = [](char character) {
        return (character >= 'a' && character <= 'z') || (character >= 'A' && character <= 'Z') || character == '_' ||
               (character >= '0' && character <= '9');
    };
    return !name.empty() && !(name[0] >= '0' && name[0] <= '9') &&
           std::all_of(name.begin(), name.end(), isWordCharacter);
}

bool isReserved(std::string_view name) {
    std::string word(name);
    text::lowerText(word.data());
    return std::ranges::binary_search(text::sql_words, word) || std::ranges::binary_search(reserved_words, word);
}

class SqlWriter final : public OS_SAVE {
    void writeHead() override {
        put("CREATE TABLE ");
        putName(baseName());
        put(" (");
    }

    void writeColumn(OS_SAVE_COLUMN& column) override {
        put("\r\n\t");
        putName(column.name);
        switch (column.type) {
        case SaveType::text:
            put(column.width > widest_char ? " varchar(" : " char(", column.width ? column.width : widest_char, ")");
            break;
        case SaveType::number: put(" float"); break;
        case SaveType::date_time: put(" datetime"); break;
        case SaveType::date: put(" date"); break;
        case SaveType::time: put(" time"); break;
        case SaveType::decimal:
            put(" decimal(");
            digitsAt_[this->column()] = position();
            column.decimals = column.width;
            put(usual_digits, ", ", column.width, ")");   // callers give the number of decimal places as its width
            break;
        default: return fail();
        }
        put(isLastColumn() ? ");" : ",");
        if (isLastColumn()) endStatement();
    }

    void writeItem(const SaveValue& value) override {
        if (isFirstColumn()) {
            put("\r\nINSERT INTO ");
            putName(baseName());
            put(" VALUES (\r\n\t");
        } else {
            put(",\r\n\t");
        }
        if (value.isNull() || !value.isFinite())
            put("NULL");
        else if (value.isNumber())
            putNumber(value);
        else if (value.isMoment())
            putMoment(value);
        else
            putQuoted(displayText(value), '\'');
        if (!isLastColumn()) return;
        put(");");
        endStatement();
    }

    void writeTail() override {
        put("\r\n");
        endStatement();
        for (const auto& [column, at] : digitsAt_)
            if (const uint32_t digits = columns()[column].decimals; digits > usual_digits)
                correct(at, std::to_string(digits));
    }

    // MariaDB takes a backslash for an escape, so that a text could end before its quote, until it is told that this is standard SQL. To others
    // that is a comment.
    void endStatement() {
        constexpr std::string_view as_standard =
            "\r\n/*!40101 SET sql_mode = concat(@@sql_mode, ',NO_BACKSLASH_ESCAPES') */;";
        if (!isTold_ && statement_.find('\\') != statement_.npos) before_ += as_standard, isTold_ = true;
        if (isNaming())
            for (auto& [column, at] : digitsAt_) at += before_.size();
        if (!OS_SAVE::write(before_ + statement_)) fail();
        before_.clear();
        statement_.clear();
    }
    bool write(std::string_view bytes) override {
        statement_ += bytes;
        return true;
    }

    void putName(std::string_view name) {
        if (isPlainWord(name) && !isReserved(name))
            put(name);
        else
            putQuoted(name, '"');
    }

    void putNumber(const SaveValue& value) {
        const std::string_view number = plainNumber(value);
        const size_t whole = number.substr(0, number.find('.')).size() - number.starts_with('-');
        OS_SAVE_COLUMN& column = columns()[this->column()];
        column.decimals = std::max(column.decimals, static_cast<uint32_t>(whole) + column.width);
        put(number);
        const auto digits = std::ranges::count_if(number, [](char each) { return each >= '0' && each <= '9'; });
        const bool isFarFromOne = number.find('E') != number.npos;
        if (column.type == SaveType::number && (digits > float_digits || isFarFromOne)) widen(column.name);
    }

    // A `float` of MariaDB has only six digits, and ends at 3E+38. The names can't end the comment.
    void widen(const std::string_view column) {
        if (!isPlainWord(column) || !isPlainWord(baseName()) || !widened_.emplace(column).second) return;
        before_ +=
            "\r\n/*!40101 ALTER TABLE " + std::string(baseName()) + " MODIFY " + std::string(column) + " double */;";
    }

    void putMoment(const SaveValue& value) {
        std::string text = value.standardText();
        if (text.empty())
            put("NULL");
        else
            putQuoted(text, '\'');
    }

    std::map<uint32_t, uint32_t> digitsAt_;        // where the definition of a column of decimals has their number
    std::set<std::string, std::less<>> widened_;   // columns
    std::string before_, statement_;
    bool isTold_ = false;
};

}   // namespace

OS_SAVE* osSaveSqlBegin(STG_CONTEXT* context, STG_POOL* pool, const char* fileName, uint32_t rows, uint32_t columns,
                        uint32_t flags) {
    return beginSaving<SqlWriter>({context, pool, fileName, rows, columns, flags});
}
