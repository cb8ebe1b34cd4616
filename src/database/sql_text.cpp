/*
 * Takes SQL and option texts apart character by character. The keyword functions test words where
 * `SqlWalk` or `findKeyword` stops, and identifiers are cut at their dots and assigned from the
 * last part backwards. The DBParm half rests on `readOption`, which takes one entry off a cursor.
 * `DBI_ParseParms` makes a list of the entries, `DBI_GetParm` searches it and `DBI_FreeParmList`
 * releases it. `DBI_ReplaceDbParm` rewrites the text itself, so a list parsed earlier doesn't show
 * the change.
 */
#include "database/sql_text.h"

#include <strings.h>

#include <cstring>
#include <optional>

#include "database/memory.h"
#include "database/request.h"
#include "foundation/text/storage_text.h"
#include "platform/within_memory.h"

namespace database {

namespace {

// One part of an identifier. A delimited one has lost its delimiters.
struct NamePart {
    std::string text;
    bool delimited = false;
};

char delimiterOf(const DBI_TRANS_BLOCK* block) {
    return block->delimiter ? block->delimiter : '"';
}

// Leaves `at` behind the part. The part is empty when `at` is already on a dot, which is how
// `DBI_ParseIdentifier` notices parts that are left out.
NamePart readPart(const char*& at, char delimiter) {
    NamePart part;
    if (*at == '"' || *at == delimiter) {
        const char *begin = at, quote = *at++;
        for (; *at; ++at) {
            // The second test moves past the quote, so a doubled one adds a single quote and a
            // lone one ends the part: `"a""b"` gives a"b. Without a closing quote the part runs to
            // the end of the text.
            if (*at == quote && *++at != quote) break;
            part.text += *at;
        }
        part.delimited = quote == delimiter && !part.text.empty();
        if (!part.delimited) part.text.assign(begin, at);   // a text, in databases that delimit otherwise
    } else {
        while (*at && !isBlank(*at) && *at != ',' && *at != '.') part.text += *at++;
    }
    return part;
}

// A part that isn't delimited is shown to the driver, which tells expressions from names.
bool isName(DBI_TRANS_BLOCK* block, const NamePart& part) {
    // Keeps `store` within bounds: 138 * 4 = 552 characters and the closing zero just fill a
    // field's 553 bytes.
    if (part.text.size() > DBI_IDENTIFIER::most_characters * 4) return false;
    return part.delimited || !isExpression(block, part.text);
}

// Checks no length itself. Parts come here after `isName`, and a user put in for a missing owner
// is cut to fit.
void store(char* out, std::string_view text) {
    std::memcpy(out, text.data(), text.size());
    out[text.size()] = 0;
}

bool isOneOf(const char* start, const char* at, std::initializer_list<std::string_view> words) {
    for (const auto word : words)
        if (isKeywordAt(start, at, word)) return true;
    return false;
}

// An aggregate's parenthesis may follow at once: count(*).
bool isAggregateAt(const char* start, const char* at) {
    // A word has to begin here, or the end of `discount(` would pass for `count(`. An opening
    // parenthesis isn't accepted before it, so `(sum(a)` doesn't match at `sum`.
    if (at > start && !isBlank(at[-1]) && at[-1] != ',') return false;
    for (const std::string_view word : {"avg", "count", "max", "min", "sum"})
        if (isKeywordAt(start, at, word) || (strncasecmp(at, word.data(), word.size()) == 0 && at[word.size()] == '('))
            return true;
    return false;
}

}   // namespace
}   // namespace database

using namespace database;

KZ_API int32_t DBI_DoCompare(const char* text, const char* keyword) {
    return isKeywordAt(text - 1, text, keyword);
}

KZ_API int32_t DBI_DoCompareFirst(const char* text, const char* keyword) {
    const size_t length = std::strlen(keyword);
    if (strncasecmp(text, keyword, length) != 0) return 0;
    // Reached after all `length` characters have matched, so it reads no further than the closing
    // zero. `by` fits `by a` and `by,` but not `bytes`.
    return !text[length] || isBlank(text[length]) || text[length] == ',';
}

KZ_API int32_t DBI_DoCompareFirstWithSkip(const char* text, const char* keyword) {
    return DBI_DoCompareFirst(skipBlanks(text), keyword);
}

KZ_API int32_t DBI_LookForKeyWord(DBI_TRANS_BLOCK* block, const char* keyword, const char* text, int32_t* found,
                                  int32_t* position, int32_t* length) {
    const char* at = text ? findKeyword(text, keyword) : nullptr;
    block->statement = text;
    // Place 0 means either not found or found at the very beginning, so `found` has to be asked
    // first. For `from` in `select a from t` the place is 9 and the length 4.
    const auto place = at ? static_cast<int32_t>(at - text) : 0;
    block->argument1 = at ? static_cast<int32_t>(std::strlen(keyword)) : 0;
    block->argument2 = reinterpret_cast<void*>(static_cast<intptr_t>(place));
    *found = at != nullptr;
    if (position) *position = place;
    if (length) *length = block->argument1;
    return 0;
}

KZ_API int32_t DBI_ParseKeyWords(DBI_TRANS_BLOCK* block, const char* text, int32_t* result) {
    *result = 0;
    block->statement = text;
    // Aggregates count up to the first FROM: `select max(a) from t` gives 1, but a `max` in a
    // later subquery doesn't by itself.
    bool behindFrom = false;
    for (SqlWalk sql(text ? text : ""); sql; sql.next()) {
        const char* at = sql.at();
        const bool groups = isKeywordAt(text, at, "group") && DBI_DoCompareFirstWithSkip(at + 5, "by");
        if (groups || isOneOf(text, at, {"union", "distinct"}) || (!behindFrom && isAggregateAt(text, at))) {
            *result = 1;
            return 0;
        }
        behindFrom |= isKeywordAt(text, at, "from");
    }
    return 0;
}

// `clause` points into `text` and lives as long as that does. WHERE is preferred, then the earlier
// of GROUP and HAVING, then ORDER.
KZ_API int32_t DBI_ParseBasicSelect(DBI_TRANS_BLOCK* block, const char* text, const char** clause) {
    *clause = nullptr;
    if (!text) return 0;
    *clause = findKeyword(text, "where");
    if (!*clause) {
        const char *group = findKeyword(text, "group"), *having = findKeyword(text, "having");
        *clause = group && having ? std::min(group, having) : group ? group : having;
    }
    if (!*clause) *clause = findKeyword(text, "order");
    block->result = reinterpret_cast<intptr_t>(*clause);
    return 0;
}

// Reads one name and leaves the cursor on what follows, such as a comma, which the caller has to
// pass. `identifier->cursor` goes before `*cursor`, so a structure reused for another text needs
// it reset. A wrong name leaves the three texts as they were.
KZ_API int32_t DBI_ParseIdentifier(DBI_TRANS_BLOCK* block, DBI_IDENTIFIER* identifier, const char** cursor) {
    return withinMemory(0, [&] {
        const char* at = skipBlanks(identifier->cursor ? identifier->cursor : cursor && *cursor ? *cursor : "");
        const std::string user = block->user ? block->user : "";
        std::string parts[5];
        int32_t count = 0;
        identifier->isWrong = false;
        while (count < 5) {
            NamePart part = readPart(at, delimiterOf(block));
            if (part.text.empty() && identifier->isTable) {
                if (!count && at[0] == '.' && at[1] == '.')   // `..orders`
                    part = readPart(at += 2, delimiterOf(block));
                else if (count && *at == '.')   // `archive..orders` has the owner left out: it is the user
                    part = {user, true};
                // For a column an empty part merely ends the name: `a.` is wrong as a table but
                // reads as column `a`.
                identifier->isWrong |= part.text.empty();
            }
            const bool empty = part.text.empty();
            if (!empty && !isName(block, part)) identifier->isWrong = true;
            if (identifier->isWrong || empty) break;
            parts[count++] = std::move(part.text);
            if (*at != '.') break;
            at = skipBlanks(at + 1);
        }
        identifier->cursor = skipBlanks(at);
        if (cursor) *cursor = identifier->cursor;
        if (identifier->isWrong) return 0;
        // Counts from the last part, as leading ones may be missing. Column `t.c` gives name `c`,
        // table `t` and the user as owner. Table `archive..orders` gives `orders` and the user,
        // and `archive` is dropped.
        const auto fromEnd = [&](int32_t place) { return place < count ? parts[count - 1 - place] : std::string(); };
        const int32_t table = identifier->isTable ? 0 : 1;
        store(identifier->name, identifier->isTable ? "" : fromEnd(0));
        store(identifier->table, fromEnd(table));
        const std::string owner = fromEnd(table + 1);
        store(identifier->owner, owner.empty() ? user.substr(0, sizeof identifier->owner - 1) : owner);
        return 0;
    });
}

// Shortens runs of spaces to one. A quoted text is one piece of the walk, from `at()` to `end()`,
// so the spaces in it stay. A leading run leaves one space.
KZ_API int32_t DBI_SquishSyntax(STG_CONTEXT* storage, STG_POOL* pool, const char* text, char** out) {
    *out = nullptr;
    if (!text) return 0;
    if (!*text) return *out = const_cast<char*>(text), 0;   // itself: there is nothing to copy
    return withinMemory(0, [&] {
        std::string squished;
        for (SqlWalk sql(text); sql; sql.next())
            if (*sql != ' ' || squished.empty() || squished.back() != ' ') squished.append(sql.at(), sql.end());
        *out = kzstg_strdup(storage, squished.c_str(), pool);
        return 0;
    });
}

// ---- DBParm

namespace {

// A text in single quotes; doubled ones inside stand for one.
std::string readString(const char*& at) {
    std::string text;
    for (++at; *at; ++at) {
        // The same step as in `readPart`: `'it''s'` gives it's, with `at` behind the closing
        // quote.
        if (*at == '\'' && *++at != '\'') break;
        text += *at;
    }
    return text;
}

// One entry, from its name to the comma behind it. Its value is a text, a number, or neither.
struct Option {
    std::string name, text;
    int32_t number = 0;
    bool hasText = false, isUnreadable = false;
};

// What an option says without quotes; nothing for a word that means no number.
std::optional<int32_t> numberOf(const std::string& value) {
    if (isSameName(value.c_str(), "yes") || isSameName(value.c_str(), "true")) return 1;
    if (isSameName(value.c_str(), "no") || isSameName(value.c_str(), "false")) return 0;
    // Digits alone pass, so `-5` has no number.
    if (value.empty() || value.find_first_not_of("0123456789") != value.npos) return std::nullopt;
    return kzstg_atol_imp(value.c_str());
}

// Leaves `at` on the comma behind the entry or at the end; callers step over the comma.
Option readOption(const char*& at) {
    Option option;
    while (*at && !isBlank(*at) && *at != '=' && *at != ',') option.name += *at++;
    at = skipBlanks(at);
    if (*at == '=') {
        at = skipBlanks(at + 1);
        if (*at == '\'') {
            option.text = readString(at);
            option.hasText = !option.text.empty();
        } else {
            const char* begin = at;
            while (*at && !isBlank(*at) && *at != ',') ++at;
            const std::optional<int32_t> number = numberOf(std::string(begin, at));
            at = skipBlanks(at);
            // An empty value, as in `a=,`, is readable and counts as 0. `a=20 x` isn't, because
            // more follows before the comma.
            option.isUnreadable = (begin < at && !number) || (*at && *at != ',');
            option.number = option.isUnreadable ? 0 : number.value_or(0);
        }
    }
    // Quoted texts are jumped as a whole, so the comma in `a='b' 'c,d'` doesn't end the entry.
    while (*at && *at != ',') {
        const char* after = afterQuoted(at);
        at = after == at ? at + 1 : after;
    }
    return option;
}

}   // namespace

KZ_API int32_t DBI_ParseParms(DBI_TRANS_BLOCK* block, SH_LIST** list) {
    *list = nullptr;
    block->result = 0;
    const char* at = skipBlanks(block->dbParm ? block->dbParm : "");
    if (!*at) return 0;
    return withinMemory(0, [&] {
        SH_LIST* options = shlist_new(block->storage, nullptr);
        while (options && *at) {
            at = skipBlanks(at);
            const Option option = readOption(at);
            const bool last = !*at;
            // Must come before the `continue`: left on the comma, the loop would read an empty
            // name forever.
            if (!last) ++at;
            // An unreadable value drops its entry unless it is the last: `SQLCache=abc,A=1` keeps
            // `A` alone, while `A=1,SQLCache=abc` keeps both, with `SQLCache` at 0.
            if (option.name.empty() || (option.isUnreadable && !last)) continue;
            auto* entry = newPiece<DBI_PARAMETER>(block->storage, nullptr);
            if (!entry) break;
            entry->name = kzstg_strdup(block->storage, option.name.c_str(), nullptr);
            if (option.hasText) entry->text = kzstg_strdup(block->storage, option.text.c_str(), nullptr);
            entry->number = option.number;
            shlist_insert(options, entry);
        }
        block->result = reinterpret_cast<intptr_t>(options);
        *list = options;
        return 0;
    });
}

// The first entry of that name wins. `out` points into the list, so it ends with
// `DBI_FreeParmList`.
KZ_API int32_t DBI_GetParm(DBI_TRANS_BLOCK*, SH_LIST* list, const char* name, DBI_PARAMETER** out) {
    *out = nullptr;
    for (auto* entry : itemsOf<DBI_PARAMETER>(list))
        if (isSameName(entry->name, name)) {
            *out = entry;
            break;
        }
    return 0;
}

KZ_API int32_t DBI_FreeParmList(DBI_TRANS_BLOCK* block, SH_LIST** list) {
    for (auto* entry : itemsOf<DBI_PARAMETER>(*list)) {
        kzstg_fee(block->storage, entry->name);
        freeSecret(block->storage, entry->text);   // a connection string may hold a password
    }
    if (*list) shlist_deleteFree(*list);
    *list = nullptr;
    return 0;
}

// Rewrites the first entry of that name or adds one at the end: `A=1,SQLCache=20` with `SQLCache`
// and `50` becomes `A=1,SQLCache=50`. `value` goes in unchanged, so a text must bring its own
// quotes.
KZ_API int32_t DBI_ReplaceDbParm(DBI_TRANS_BLOCK* block, const char* name, const char* value) {
    return withinMemory(0, [&] {
        const std::string old = block->dbParm ? block->dbParm : "";
        std::string changed;
        bool found = false;
        for (const char* at = old.c_str(); *at;) {
            const char* begin = at;
            at = skipBlanks(at);
            const Option option = readOption(at);
            if (!changed.empty()) changed += ',';
            const std::string entry(begin, at);
            if (!found && isSameName(option.name.c_str(), name)) {
                changed.append(entry, 0, entry.find('=')).append("=").append(value);
                found = true;
            } else {
                changed += entry;
            }
            if (*at) ++at;
        }
        if (!found) changed.append(changed.empty() ? "" : ",").append(name).append("=").append(value);
        char* text = kzstg_strdup(block->storage, changed.c_str(), nullptr);
        // If the copy fails, the block keeps its old text, which is released only once the new one
        // exists.
        if (!text) return 0;
        freeSecret(block->storage, block->dbParm);
        block->dbParm = text;
        return 0;
    });
}

// An unquoted yes or true is already 1 through `numberOf`; the comparisons are for quoted ones, as
// in `A='yes'`.
KZ_API int32_t DBI_YesTrue1(const DBI_PARAMETER* parameter) {
    return parameter->number != 0 || isSameName(parameter->text, "yes") || isSameName(parameter->text, "true");
}
