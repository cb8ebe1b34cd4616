// The definition of a pipeline as text.
//
//     PIPELINE(source_connect=shop,destination_connect=archive,type=replace,commit=100,errors=100,keyname="orders_x")
//     SOURCE(name="orders",COLUMN(type=long,name="id",dbtype="integer",key=yes,nulls_allowed=no)
//      COLUMN(type=varchar,name="customer",dbtype="varchar(40)",nulls_allowed=yes))
//     RETRIEVE(statement="select id, customer from orders where due < :until",arguments((until,Date)))
//     DESTINATION(name="old_orders",COLUMN(…))
//     BLOB(source_table="orders",keylist="id",SOURCE_COLUMN(…)
//      DESTINATION_COLUMN(…))
//
// "~" stands before a character that would otherwise end a value. Nothing is stored in the pipeline before the whole text was read.

#include <strings.h>

#include <algorithm>
#include <cstdarg>
#include <cstring>

#include "database/pipeline/pipeline.h"
#include "foundation/text/storage_text.h"
#include "objmgr/session/session.h"
#include "platform/resources.h"
#include "platform/text.h"
#include "platform/within_memory.h"

using namespace pipeline;

namespace {

constexpr uint32_t text_not_opened = 201, text_too_many_columns = 203;
// A longer statement or argument name is a syntax error, while a longer key name is cut. 40 is
// what `DBI_QUERY_ARGUMENTS::Argument::name` holds besides its terminator.
constexpr size_t longest_statement = 64000, longest_key_name = 31, longest_argument = 40;

struct Word {
    const char* text;
    int32_t code;
};
// The first row with a code is what is written for it.
constexpr Word transfer_words[] = {{"create", 0}, {"replace", 1}, {"refresh", 2}, {"append", 3}, {"update", 4}};
// "int" has two rows. Reading takes the first and gives 6; the second lets a column of type 11 be
// written, which is then read as 6.
constexpr Word type_words[] = {{"char", 1},       {"varchar", 2},  {"double", 3}, {"decimal", 4}, {"int", 6},
                               {"long", 5},       {"datetime", 9}, {"date", 7},   {"time", 8},    {"uint", 19},
                               {"ulong", 20},     {"real", 21},    {"blob", 15},  {"string", 14}, {"int", 11},
                               {"timestamp", 18}, {"money", 17},   {"bit", 16}};
// Both spellings of the last type are read. "Datatime array" stands first and is therefore the one
// that is written for 6.
constexpr Word argument_words[] = {{"Number", 1},      {"String", 3},         {"Date", 7},          {"Time", 9},
                                   {"Datetime", 5},    {"Number array", 2},   {"String array", 4},  {"Date array", 8},
                                   {"Time array", 10}, {"Datatime array", 6}, {"Datetime array", 6}};

// Upper and lower case are the same here. An unknown word gives no code, and the callers turn that
// into a `SyntaxError`.
template <size_t Count>
std::optional<int32_t> codeOf(const Word (&words)[Count], const std::string& text) {
    for (const Word& word : words)
        if (strcasecmp(word.text, text.c_str()) == 0) return word.code;
    return std::nullopt;
}

// Ends reading or writing from any depth. `DP_TextToBlocks` and `DP_BlocksToText` catch it and set
// `pipeline_bad_definition`.
struct SyntaxError {};

// The opposite of `codeOf`, but a code without a word throws: a definition that couldn't be read
// again isn't written.
template <size_t Count>
const char* wordOf(const Word (&words)[Count], int32_t code) {
    for (const Word& word : words)
        if (word.code == code) return word.text;
    throw SyntaxError();
}

// ---- reading

struct Reader {
    // The next character to read, in a text that ends with a zero and must outlive the reader.
    // Each method leaves it behind what it has used.
    const char* at;

    // A tab is no blank, so one between two parts of the text is a syntax error.
    static bool isSpace(char character) { return character == ' ' || character == '\r' || character == '\n'; }
    void skip() {
        while (isSpace(*at)) ++at;
    }
    static void trim(std::string& text) {
        while (!text.empty() && text.back() == ' ') text.pop_back();
    }
    // Compares case, unlike the keywords inside a section, and looks only at the beginning of what
    // follows. When the word isn't there only blanks are skipped, so the caller can try another.
    bool takes(const char* word) {
        skip();
        const size_t length = std::strlen(word);
        if (std::strncmp(at, word, length) != 0) return false;
        at += length;
        return true;
    }
    void open() {
        skip();
        if (*at++ != '(') throw SyntaxError();
    }

    // What stands between "=" and the next comma or bracket outside quotes.
    std::string value() {
        skip();
        std::string text;
        bool quoted = false;
        for (;; ++at) {
            // A text that ends inside a value is an error, which also covers a quote that is never
            // closed.
            if (!*at) throw SyntaxError();
            if (*at == '"') {
                // Quotes aren't kept; they only switch whether a comma or bracket ends the value.
                // That is how dbtype="varchar(40)" keeps its bracket.
                quoted = !quoted;
            } else if (*at == '~' && at[1]) {
                // The character after "~" is taken without a look at its meaning: ~" gives a quote
                // and ~~ gives one "~".
                text += *++at;
            } else if (!quoted && (*at == ',' || *at == ')')) {
                break;
            } else {
                text += *at;
            }
        }
        // The comma is used up, but a bracket stays, because `section` has to see it as its own
        // end.
        if (*at == ',') ++at;
        // Blanks at the end are lost even if they stood inside the quotes.
        trim(text);
        return text;
    }

    // Reads `keyword=value` or `keyword(…)` until the section's end. A keyword before "(" has no value: `entry` reads what is in
    // the brackets.
    template <class Entry>
    void section(Entry entry) {
        open();
        while (true) {
            skip();
            // Also reached right after a comma or the opening bracket, so "(a=1,)" and "()" are
            // both accepted here. Callers that need an entry check for it themselves.
            if (*at == ')') return void(++at);
            std::string keyword;
            while (*at && *at != '=' && *at != '(') keyword += *at++;
            if (!*at) throw SyntaxError();
            trim(keyword);
            if (*at == '(') {
                // `at` still points to the bracket, and `entry` must read through the matching
                // one. No comma is expected after such a list: it would become part of the next
                // keyword.
                entry(keyword, std::string(), true);
            } else {
                ++at;
                entry(keyword, value(), false);
            }
        }
    }
};

bool is(const std::string& keyword, const char* word) {
    return strcasecmp(keyword.c_str(), word) == 0;
}
bool isYes(const std::string& value) {
    return is(value, "yes");
}
int32_t numberOf(const std::string& text) {
    // A text of 40 characters or more isn't converted and counts as 100, which is also what `read`
    // starts with for commit and errors.
    return text.size() < 40 ? kzstg_atol_imp(text.c_str()) : 100;
}
std::string required(const std::string& text) {
    return text.empty() ? throw SyntaxError() : text;
}

// "varchar(30)", "decimal(18,2)"
void readLength(DP_COLUMN& column) {
    // Needs the type, so it runs after the whole column is read. "decimal(18,2)" gives length 18,
    // buffer 19 and scale 2; "varchar(30)" gives 30 and 31, and no scale because ")" is found
    // before a comma. Without a bracket the buffer is 44, or 32767 for `dbi_string`, and the
    // length one less.
    const size_t bracket = column.dbtype.find('(');
    if (bracket == std::string::npos) {
        column.bufferSize = column.type == dbi_string ? 32767 : 44;
        column.length = column.bufferSize - 1;
        return;
    }
    column.hasLength = true;
    column.length = kzstg_atol_imp(column.dbtype.c_str() + bracket + 1);
    column.bufferSize = column.length + 1;
    const size_t comma = column.dbtype.find_first_of(",)", bracket);
    column.hasScale = comma != std::string::npos && column.dbtype[comma] == ',';
    if (column.hasScale) column.scale = kzstg_atol_imp(column.dbtype.c_str() + comma + 1);
}

DP_COLUMN readColumn(Reader& reader, bool isBlob) {
    DP_COLUMN column;
    reader.section([&](const std::string& keyword, const std::string& value, bool isList) {
        if (isList) throw SyntaxError();
        if (is(keyword, "type")) {
            const std::optional<int32_t> type = codeOf(type_words, value);
            column.type = type ? *type : throw SyntaxError();
        } else if (is(keyword, "dbtype")) {
            column.dbtype = required(value);
        } else if (is(keyword, "name")) {
            column.rawName = required(value);
        } else if (isBlob) {
            // The order of the tests matters: a blob's column may have only the three keywords
            // above, and this stops it before those of ordinary columns.
            throw SyntaxError();
        } else if (is(keyword, "key")) {
            column.isKey = isYes(value);
        } else if (is(keyword, "nulls_allowed")) {
            // Any word other than yes refuses nulls.
            column.nullRule = isYes(value) ? null_allowed : null_refused;
        } else if (is(keyword, "initial_value")) {
            column.initialValue = value;
        } else if (is(keyword, "default_value")) {
            column.defaultValue = value;
        } else {
            throw SyntaxError();
        }
    });
    // A blob's column can't say `nulls_allowed`, so the rule is set for it.
    if (isBlob) column.nullRule = null_allowed;
    column.kind = kindOf(column.type);
    // Worked out after the section, because the keywords may come in any order. "exclude" has this
    // meaning only where nulls are refused, and only in lower case.
    column.isExcluded = column.nullRule == null_refused && column.initialValue == "exclude";
    readLength(column);
    return column;
}

// Kept apart from `SyntaxError` so that the message can name the number of columns.
struct TooManyColumns {
    size_t count;
};

std::unique_ptr<DP_TABLE> readTable(Reader& reader, const std::string& keyName) {
    auto table = std::make_unique<DP_TABLE>();
    reader.section([&](const std::string& keyword, const std::string& value, bool isList) {
        if (is(keyword, "name") && !isList)
            table->rawName = value;
        else if (is(keyword, "column") && isList)
            table->columns.push_back(readColumn(reader, false));
        else
            throw SyntaxError();
    });
    if (table->columns.empty()) throw SyntaxError();
    // Checked after all columns are read, so that the count in the message is the full one.
    if (table->columns.size() > most_columns) throw TooManyColumns{table->columns.size()};
    const auto length = static_cast<uint32_t>(std::min(keyName.size(), longest_key_name));
    // The cut at 31 bytes is moved to the end of a whole character, so that one of several bytes
    // isn't split.
    table->keyName = keyName.substr(0, platform::wholeCharacters(keyName.c_str(), length));
    for (const DP_COLUMN& column : table->columns) table->keyCount += column.isKey;
    return table;
}

// Reads "((until,Date),(least,Number))": one bracket around the list and one around each pair. An
// empty list "()" fails, since a pair must follow the first bracket.
void readArguments(Reader& reader, std::vector<DP_TABLE::Argument>& arguments) {
    reader.open();
    while (true) {
        reader.open();
        reader.skip();
        // A name ends at the first comma. Neither quotes nor "~" mean anything here, so a name
        // can't contain a comma or a bracket.
        const char* end = std::strpbrk(reader.at, ",)");
        if (!end || *end != ',') throw SyntaxError();
        std::string name(reader.at, end);
        const char* close = std::strchr(end, ')');
        if (!close) throw SyntaxError();
        std::string word(end + 1, close);   // no blank before it
        Reader::trim(name);
        Reader::trim(word);
        const std::optional<int32_t> type = codeOf(argument_words, word);
        if (!type || name.size() > longest_argument) throw SyntaxError();
        arguments.push_back({name, static_cast<uint8_t>(*type)});
        reader.at = close + 1;
        reader.skip();
        const char next = *reader.at++;
        if (next == ')') return;
        if (next != ',') throw SyntaxError();
    }
}

DP_BLOB readBlob(Reader& reader) {
    DP_BLOB blob;
    reader.section([&](const std::string& keyword, const std::string& value, bool isList) {
        if (is(keyword, "source_table") && !isList)
            blob.sourceTable = required(value);
        else if (is(keyword, "keylist") && !isList)
            blob.keyList = required(value);
        else if (is(keyword, "SOURCE_COLUMN") && isList)
            blob.source = readColumn(reader, true);
        else if (is(keyword, "DESTINATION_COLUMN") && isList)
            blob.destination = readColumn(reader, true);
        else
            throw SyntaxError();
    });
    // `write` leaves out blobs that lack this mark.
    blob.isUsed = true;
    return blob;
}

// The sections must come in this fixed order, though the keywords within one are free. The tables,
// the blobs and the three settings below are collected in locals until the last step that can
// throw a `SyntaxError` has passed.
void read(DP_INFO& info, const char* text) {
    Reader reader{text};
    std::string keyName;
    int32_t commit = 100, errors = 100;
    bool attributes = false;
    if (!reader.takes("PIPELINE")) throw SyntaxError();
    reader.section([&](const std::string& keyword, const std::string& value, bool isList) {
        if (isList) throw SyntaxError();
        if (is(keyword, "source_connect")) {
            // An empty value leaves the connection that the pipeline already has.
            if (!value.empty()) info.sourceConnect = value;
        } else if (is(keyword, "destination_connect")) {
            if (!value.empty()) info.destinationConnect = value;
        } else if (is(keyword, "keyname")) {
            keyName = value;
        } else if (is(keyword, "type")) {
            const std::optional<int32_t> type = codeOf(transfer_words, value);
            info.type = static_cast<Transfer>(type ? *type : throw SyntaxError());
        } else if (is(keyword, "commit")) {
            commit = numberOf(value);
        } else if (is(keyword, "errors")) {
            errors = numberOf(value);
        } else if (is(keyword, "attributes")) {
            attributes = isYes(value);
        } else {
            throw SyntaxError();
        }
    });
    if (!reader.takes("SOURCE")) throw SyntaxError();
    std::unique_ptr<DP_TABLE> source = readTable(reader, keyName);
    if (!reader.takes("RETRIEVE")) throw SyntaxError();
    reader.section([&](const std::string& keyword, const std::string& value, bool isList) {
        // A statement that is too long falls through to the last branch and is treated like an
        // unknown keyword.
        if (is(keyword, "statement") && !isList && value.size() <= longest_statement)
            source->statement = value;
        else if (is(keyword, "arguments") && isList)
            readArguments(reader, source->arguments);
        else
            throw SyntaxError();
    });
    if (!reader.takes("DESTINATION")) throw SyntaxError();
    std::unique_ptr<DP_TABLE> destination = readTable(reader, keyName);
    // There may be any number of blobs, also none. Reading stops at the first thing that isn't
    // one, and what comes after it isn't looked at.
    std::vector<DP_BLOB> blobs;
    while (reader.takes("BLOB")) blobs.push_back(readBlob(reader));

    for (size_t i = 0; i < destination->columns.size(); ++i) {
        DP_COLUMN& column = destination->columns[i];
        // Only columns that must have a value, and aren't left out, need an initial one.
        if (column.nullRule != null_refused || column.isExcluded) continue;
        // Columns belong together by their place, so the kind comes from the source's column at
        // the same place. A destination column beyond the source's last uses its own kind.
        column.initialBinding =
            initialBinding(i < source->columns.size() ? source->columns[i].kind : column.kind, column.initialValue);
    }
    info.existingDestination = nullptr;
    info.sourceTable = std::move(source);
    info.destinationTable = std::move(destination);
    info.blobs = std::move(blobs);
    info.commit = commit;
    info.errors = errors;
    info.copiesAttributes = attributes;
}

// ---- writing

std::string escaped(const std::string& text, const char* characters) {
    std::string out;
    for (const char character : text) {
        // `Reader::value` takes the "~" away again: with "()," as characters, "a,b" is written as
        // "a~,b" and read as "a,b".
        if (std::strchr(characters, character)) out += '~';
        out += character;
    }
    return out;
}
std::string quoted(const std::string& text) {
    return '"' + escaped(text, "\"") + '"';
}
std::string number(int64_t value) {
    return std::to_string(value);
}

std::string typeAndName(const DP_COLUMN& column, const std::string& name, bool withLength) {
    std::string dbtype = required(column.dbtype);
    // "varchar" with length 40 becomes "varchar(40)", and with a scale "decimal" becomes
    // "decimal(18,2)", the forms `readLength` takes apart. A bracket that is already there is
    // kept, so the length isn't added twice.
    if (withLength && column.hasLength && dbtype.find('(') == std::string::npos) {
        dbtype += "(" + number(column.length);
        if (column.hasScale) dbtype += "," + number(column.scale);
        dbtype += ")";
    }
    return std::string("type=") + wordOf(type_words, column.type) + ",name=" + quoted(required(name)) + ",dbtype=\"" +
           dbtype + "\"";
}

// The reader fills only `rawName`, so a column that was just read is written under that.
const std::string& nameOf(const DP_COLUMN& column) {
    return column.name.empty() ? column.rawName : column.name;
}

std::string columnsText(const DP_TABLE& table, bool isSource) {
    std::string text;
    for (const DP_COLUMN& column : table.columns) {
        // A "/" in the source's name marks several tables. Their columns are then written with the
        // table in front, such as "orders.id", because the same name may occur in more than one.
        const bool severalTables = isSource && table.name.find('/') != std::string::npos;
        const std::string name =
            severalTables && !column.table.empty() ? column.table + "." + nameOf(column) : nameOf(column);
        if (!text.empty()) text += "\r\n ";
        text += "COLUMN(" + typeAndName(column, name, !isSource);
        if (column.isKey) text += ",key=yes";
        // Written in both cases, so that the reader doesn't depend on the value a new `DP_COLUMN`
        // starts with.
        text += column.nullRule == null_allowed ? ",nulls_allowed=yes" : ",nulls_allowed=no";
        if (column.nullRule != null_allowed && !column.initialValue.empty())
            text += ",initial_value=" + quoted(column.initialValue);
        if (!column.defaultValue.empty()) text += ",default_value=" + quoted(column.defaultValue);
        text += ")";
    }
    return text;
}

std::string write(const DP_INFO& info) {
    if (!info.sourceTable || !info.destinationTable) throw SyntaxError();
    const DP_TABLE &source = *info.sourceTable, &destination = *info.destinationTable;
    std::string text = "PIPELINE(source_connect=" + escaped(info.sourceConnect, "(),") +
                       ",destination_connect=" + escaped(info.destinationConnect, "(),") +
                       ",type=" + wordOf(transfer_words, static_cast<int32_t>(info.type)) +
                       ",commit=" + number(info.commit) + ",errors=" + number(static_cast<uint32_t>(info.errors));
    if (!destination.keyName.empty()) text += ",keyname=" + quoted(destination.keyName);
    // For the other types the setting isn't written even if it is on, and reading that text
    // switches it off.
    if (info.copiesAttributes && (info.type == Transfer::create || info.type == Transfer::replace))
        text += ",attributes=yes";
    const std::string& sourceName = source.name.empty() ? source.rawName : source.name;
    text += ")\r\nSOURCE(name=\"" + sourceName + "\"," + columnsText(source, true) + ")\r\n";

    // "~" has to be escaped along with the quote: the reader drops a single one, which would
    // change the statement.
    text += "RETRIEVE(statement=\"" + escaped(source.statement, "\"~") + "\"";
    // The first argument opens the list and the others bring their comma: two of them give
    // ",arguments((a,Number),(b,String)". The line after the loop closes the list and then the
    // section.
    for (size_t i = 0; i < source.arguments.size(); ++i)
        text += std::string(i ? "," : ",arguments(") + "(" + source.arguments[i].name + "," +
                wordOf(argument_words, source.arguments[i].type) + ")";
    text += source.arguments.empty() ? ")\r\n" : "))\r\n";

    // A quoted name, or one that wasn't split into its parts, goes out as it was given. Otherwise
    // `tableText` puts it together from name, owner and qualifier.
    const std::string name =
        destination.isQuoted || destination.name.empty()
            ? required(destination.rawName)
            : tableText(info.destination, destination.name, destination.owner, destination.qualifier, false);
    text += "DESTINATION(name=" + quoted(name) + "," + columnsText(destination, false) + ")\r\n";

    for (const DP_BLOB& blob : info.blobs) {
        if (!blob.isUsed) continue;
        // With an owner the name is put together by `tableText`; without one the blob's own name
        // comes before the `sourceTable` that was read.
        const std::string table = blob.owner.empty() ? (blob.name.empty() ? blob.sourceTable : blob.name)
                                                     : tableText(info.destination, blob.name, blob.owner, "", false);
        text += "BLOB(source_table=\"" + table + "\",keylist=\"" + required(blob.keyList) + "\",SOURCE_COLUMN(" +
                typeAndName(blob.source, nameOf(blob.source), false) + ")\r\n DESTINATION_COLUMN(" +
                typeAndName(blob.destination, nameOf(blob.destination), true) + "))\r\n";
    }
    return text;
}

}   // namespace

// The resource with this number is the format, so the further arguments must fit its placeholders
// in number and type. `vsnprintf` cuts a message to 599 bytes and its terminator.
std::string pipeline::formatted(uint32_t text, ...) {
    char out[600];
    va_list values;
    va_start(values, text);
    std::vsnprintf(out, sizeof out, platform::findString(text), values);
    va_end(values);
    return out;
}

// Does both: answers whether there are too many and, if so, records the failure with its message.
// A caller only has to stop on true.
bool pipeline::hasTooMany(DP_INFO& info, size_t columns, Origin origin) {
    if (columns <= most_columns) return false;
    info.fail(pipeline_too_many_columns, origin,
              formatted(text_too_many_columns, static_cast<int>(columns), static_cast<int>(most_columns)));
    return true;
}

// Brings types together that are handled alike, such as the three whole-number types that share
// `dbi_long_cell`. A type that isn't listed is its own kind.
int32_t pipeline::kindOf(int32_t type) {
    switch (type) {
    case dbi_char:
    case dbi_varchar:
    case dbi_string: return dbi_char;
    case dbi_bit: return dbi_double;
    case dbi_money: return dbi_decimal;
    case dbi_short:
    case dbi_long:
    case dbi_small: return dbi_long_cell;
    case dbi_ushort: return dbi_ulong;
    default: return type;
    }
}

KZ_API void DP_TextToBlocks(DP_INFO* info, const char* text, int32_t) {
    info->status = pipeline_bad_definition;   // unless it can be read
    withinMemory(0, [&] {
        info->fail(pipeline_done, Origin::none);
        try {
            // A null text is read as an empty one, which fails at the missing PIPELINE and so ends
            // as a bad definition.
            read(*info, text ? text : "");
        } catch (const TooManyColumns& columns) {
            // Called for the message alone; the count was already found to be above `most_columns`
            // in `readTable`.
            hasTooMany(*info, columns.count, Origin::pipeline);
        } catch (const SyntaxError&) {
            info->fail(pipeline_bad_definition, Origin::pipeline, formatted(text_not_opened, info->name.c_str()));
        }
        return 0;
    });
}

// The text lies in the session's heap, so it must be freed there. Exceptions don't leave this
// function: each becomes null with `pipeline_bad_definition` as the status.
KZ_API char* DP_BlocksToText(DP_INFO* info) {
    try {
        return kzstg_strdup(info->session->heap, write(*info).c_str(), nullptr);
    } catch (const SyntaxError&) {
    } catch (const std::exception&) {
    }
    info->status = pipeline_bad_definition;
    return nullptr;
}
