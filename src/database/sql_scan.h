// Finding words in SQL, for the run time and its drivers.
//
// Nothing here parses SQL as a database does. Words are found outside strings ('it''s'), quoted names ("order") and comments
// (/* … */), which `afterQuoted` steps over as a whole. A keyword is a word of its own: blanks or commas stand around it. All
// comparisons go without case, in ASCII.

#pragma once

#include <strings.h>

#include <cstring>
#include <string>
#include <string_view>

namespace database {

inline bool isBlank(char character) {
    return character == ' ' || character == '\t' || character == '\r' || character == '\n';
}
inline const char* skipBlanks(const char* at) {
    while (isBlank(*at)) ++at;
    return at;
}

// Behind the string, quoted name or comment that begins here, or `at` itself. One without an end goes to the text's end.
inline const char* afterQuoted(const char* at) {
    if (*at == '\'' || *at == '"') {
        const char quote = *at++;
        for (; *at; ++at)
            if (*at == quote && *++at != quote) return at;
        return at;
    }
    if (at[0] == '/' && at[1] == '*') {
        const char* end = std::strstr(at + 2, "*/");
        return end ? end + 2 : at + std::strlen(at);
    }
    return at;
}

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
    for (const char* at = text; *at;) {
        if (isKeywordAt(text, at, keyword)) return at;
        const char* after = afterQuoted(at);
        at = after == at ? at + 1 : after;
    }
    return nullptr;
}

// Each quote in it is written twice.
inline std::string doubled(std::string_view text, char quote) {
    std::string out;
    for (const char character : text) out.append(character == quote ? 2 : 1, character);
    return out;
}

inline bool equalWords(const char* a, const char* b) {
    return a && b && strcasecmp(a, b) == 0;
}

}   // namespace database
