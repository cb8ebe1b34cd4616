#include "declared_call.h"

#include "database/sql_scan.h"

namespace odbc {

using namespace database;

std::string declaredCall(const char* text) {
    const auto wordEnd = [](const char* at) {
        while (*at && !isBlank(*at) && *at != '(') at = SqlWalk(at).end();
        return at;
    };
    const char* begin = skipBlanksAndComments(text);
    std::string name(begin, wordEnd(begin));
    if (isSameName(name.c_str(), "execute") || isSameName(name.c_str(), "exec")) {
        begin = skipBlanks(wordEnd(begin));
        name.assign(begin, wordEnd(begin));
    }
    for (const char* word : {"select", "with", "values", "call"})
        if (isSameName(name.c_str(), word)) return {};
    if (name.empty() || name[0] == '{') return {};
    const char* at = skipBlanks(wordEnd(begin));
    if (*at == '(') return name + at;

    std::string arguments;
    SqlWalk sql(at);
    while (sql) {
        if (isKeywordAt(at, sql.at(), "output") || isKeywordAt(at, sql.at(), "out")) {
            sql.goTo(wordEnd(sql.at()));
            continue;
        }
        if (*sql == '=' && !sql.depth())
            arguments += "=>";
        else if (*sql != '@')
            arguments.append(sql.at(), sql.end());
        sql.next();
    }
    return name + "(" + arguments + ")";
}

}   // namespace odbc
