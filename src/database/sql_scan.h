// Going over SQL as text, for the run time, its drivers, the compiler and presentations.
//
// Nothing here parses SQL as a database does. `SqlWalk` goes over a statement piece by piece: a string ('it''s'), a name in double quotes
// or backticks, or a comment (/* … */ or -- to the line's end) is one piece, of all else each character. So what looks for words, signs,
// brackets or variables never sees those within quotes and comments. A keyword is a word of its own: blanks or commas stand around
// it. All comparisons go without case, in ASCII.

#pragma once

#include <strings.h>

#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>

#include "foundation/text/names.h"

namespace database {

inline bool isBlank(char character) {
    return character == ' ' || character == '\t' || character == '\r' || character == '\n';
}
inline const char* skipBlanks(const char* at) {
    while (isBlank(*at)) ++at;
    return at;
}

// Behind the string or quoted name that begins here, or `at` itself. One without an end goes to the text's end.
inline const char* afterQuoted(const char* at) {
    if (*at != '\'' && *at != '"' && *at != '`') return at;
    const char quote = *at++;
    for (; *at; ++at)
        if (*at == quote && *++at != quote) return at;
    return at;
}
inline const char* afterComment(const char* at) {   // the same
    if (at[0] == '-' && at[1] == '-') return at + std::strcspn(at, "\n");
    if (at[0] != '/' || at[1] != '*') return at;
    const char* end = std::strstr(at + 2, "*/");
    return end ? end + 2 : at + std::strlen(at);
}
inline const char* skipBlanksAndComments(const char* at) {
    for (at = skipBlanks(at); afterComment(at) != at; at = skipBlanks(at)) at = afterComment(at);
    return at;
}

class SqlWalk {
public:
    // Where double quotes are ordinary characters, they stand around nothing.
    explicit SqlWalk(const char* text, bool seesDoubleQuotes = true) : at_(text), seesDoubleQuotes_(seesDoubleQuotes) {}

    explicit operator bool() const { return *at_ != 0; }   // false at the end
    const char* at() const { return at_; }
    char operator*() const { return *at_; }
    int32_t depth() const { return depth_; }   // of the brackets around it
    bool isCharacter() const { return end() == at_ + 1; }

    const char* end() const {   // of the piece
        const char* end = *at_ == '"' && !seesDoubleQuotes_ ? at_ : afterQuoted(at_);
        if (end == at_) end = afterComment(at_);
        return end == at_ ? at_ + 1 : end;
    }
    void next() { goTo(end()); }
    void goTo(const char* at) {   // over what has no brackets, or all of them
        depth_ += *at_ == '(' ? 1 : *at_ == ')' ? -1 : 0;
        at_ = at;
    }

private:
    const char* at_;
    int32_t depth_ = 0;
    bool seesDoubleQuotes_;
};

// ---- words

// Whether the keyword stands at `at`, in a text that begins at `start`. A single character needs nothing around it.
inline bool isKeywordAt(const char* start, const char* at, std::string_view keyword) {
    if (strncasecmp(at, keyword.data(), keyword.size()) != 0) return false;
    if (keyword.size() == 1) return true;
    const auto borders = [](char character) { return isBlank(character) || character == ','; };
    const char after = at[keyword.size()];
    return (!after || borders(after)) && at > start && borders(at[-1]);
}

// The first such place, or null.
inline const char* findKeyword(const char* text, std::string_view keyword) {
    for (SqlWalk sql(text); sql; sql.next())
        if (isKeywordAt(text, sql.at(), keyword)) return sql.at();
    return nullptr;
}

// ---- variables

// The name behind the colon of `:name`; empty when none begins there.
inline std::string_view variableName(const char* colon) {
    const auto isLetter = [](char c) {
        return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_' || (c & 0x80);
    };
    const char *begin = colon + 1, *end = begin;
    while (isLetter(*end) || (end > begin && ((*end >= '0' && *end <= '9') || *end == '$'))) ++end;
    return {begin, static_cast<size_t>(end - begin)};
}
// The next `:name`, or the text's end. `due::date` has none: a type follows.
inline const char* nextVariable(const char* text) {
    SqlWalk sql(text);
    for (; sql; sql.next()) {
        if (*sql != ':') continue;
        if (sql.at()[1] == ':')
            sql.next();
        else if (!variableName(sql.at()).empty())
            break;
    }
    return sql.at();
}

using text::isSameName;

// ---- quotes

// Each quote in it is written twice.
inline std::string doubled(std::string_view text, char quote) {
    std::string out;
    for (const char character : text) out.append(character == quote ? 2 : 1, character);
    return out;
}

}   // namespace database
