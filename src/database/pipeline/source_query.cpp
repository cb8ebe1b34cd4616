// The query of a pipeline: its arguments, its columns, and whether they fit the definition.

#include <cstring>

#include "database/graphical_query.h"
#include "database/pipeline/pipeline.h"
#include "database/request.h"
#include "database/select_analysis.h"
#include "database/sql_text.h"
#include "database/statements.h"
#include "foundation/dates/datetime.h"
#include "foundation/text/storage_text.h"
#include "platform/within_memory.h"

namespace pipeline {

namespace {

constexpr uint32_t text_columns_differ = 205;

// The value of an argument as SQL has it; several with commas between.
std::string literal(DBI_TRANS_BLOCK* block, const DP_ARGVALUES::Value& value) {
    constexpr uint8_t text_value = 1, number_value = 2, date_value = 4, time_value = 5;
    std::string all;
    for (const std::optional<std::string>& item : value.items) {
        if (!all.empty()) all += ",";
        if (!item) {
            all += "NULL";
        } else if (value.type == text_value) {
            all += "'" + database::doubled(*item, '\'') + "'";
        } else if (value.type == number_value) {
            all += *item;
        } else {
            SH_TIME moment;
            std::memcpy(&moment, item->data(), sizeof moment);
            const DBI_TYPE_CODE type = value.type == date_value   ? dbi_date
                                       : value.type == time_value ? dbi_time
                                                                  : dbi_datetime;
            all += database::literalOf(block, moment, type);
        }
    }
    return all;
}

// The statement with `:name` replaced by the values. False when a name has none.
bool takeArguments(DBI_TRANS_BLOCK* block, const DP_ARGUMENTS& arguments, const DP_ARGVALUES& values,
                   std::string& statement) {
    std::string out;
    bool allFound = true;
    const char* begin = statement.c_str();
    for (const char* at = begin; *(at = database::nextVariable(at));) {
        const std::string name(database::variableName(at));
        const char* end = at + 1 + name.size();
        out.append(begin, at);
        bool found = false;
        for (size_t i = 0; i < arguments.size() && !found; ++i) {
            found = strcasecmp(arguments[i].name.c_str(), name.c_str()) == 0;
            if (found) out += literal(block, values.values[i]);
        }
        if (!found) out.append(at, end);
        allFound &= found;
        begin = at = end;
    }
    out += begin;
    statement = std::move(out);
    return allFound;
}

// How a described column is fetched into the kind that the definition says; nothing when they don't fit.
std::optional<DBI_TYPE_CODE> boundType(DBI_TYPE_CODE described, int32_t kind) {
    const auto oneOf = [&](std::initializer_list<int32_t> kinds) -> std::optional<DBI_TYPE_CODE> {
        for (const int32_t candidate : kinds)
            if (candidate == kind) return static_cast<DBI_TYPE_CODE>(kind);
        return std::nullopt;
    };
    switch (described) {
    case dbi_char:
    case dbi_varchar:
    case dbi_string: return kind == dbi_char ? std::optional(dbi_varchar) : std::nullopt;
    case dbi_double:
    case dbi_decimal:
    case dbi_bit:
    case dbi_money: return oneOf({dbi_double, dbi_decimal, dbi_long_cell});
    case dbi_long:
    case dbi_short:
    case dbi_small:
    case dbi_long_cell: return oneOf({dbi_long_cell, dbi_double, dbi_real, dbi_decimal});
    case dbi_date:
    case dbi_time:
    case dbi_datetime: return oneOf({dbi_date, dbi_time, dbi_datetime});
    case dbi_timestamp: return kind == dbi_timestamp ? std::optional(dbi_timestamp) : std::nullopt;
    case dbi_ushort:
    case dbi_ulong: return oneOf({dbi_ulong, dbi_double, dbi_real, dbi_decimal});
    case dbi_real: return oneOf({dbi_double, dbi_real, dbi_decimal, dbi_long_cell});
    case dbi_blob: break;
    }
    return std::nullopt;
}

}   // namespace

std::optional<std::string> queryText(DP_INFO& info, const std::string& definition, const DP_ARGUMENTS& arguments,
                                     const DP_ARGVALUES* values, bool* knowsAll) {
    DBI_TRANS_BLOCK* block = info.source;
    std::string statement = database::skipBlanks(definition.c_str());
    if (strncasecmp(statement.c_str(), "KZSELECT", 8) == 0) {
        char *sql = nullptr, *squished = nullptr;
        DBI_KZToSQL(statement.c_str(), block->storage, nullptr, block, &sql);
        if (database::failed(block)) return kzstg_fee(block->storage, sql), info.fail(block), std::nullopt;
        DBI_SquishSyntax(block->storage, nullptr, sql, &squished);
        statement = squished ? squished : "";
        kzstg_fee(block->storage, squished);
        kzstg_fee(block->storage, sql);
    }
    if (!arguments.empty() && (!values || values->values.size() < arguments.size()))
        return info.fail(pipeline_bad_arguments, Origin::none), std::nullopt;
    const bool areKnown = (arguments.empty() && !knowsAll) || takeArguments(block, arguments, *values, statement);
    if (!knowsAll && !areKnown) return info.fail(pipeline_bad_arguments, Origin::none), std::nullopt;
    if (knowsAll) *knowsAll = areKnown;
    return statement;
}

DP_ARGVALUES defaultValues(const DP_ARGUMENTS& arguments) {
    constexpr uint8_t text = 1, number = 2, moment = 3;
    SH_TIME now;
    shdtNow(&now);
    const std::string today = bytesOf(now);
    DP_ARGVALUES defaults;
    for (const DP_TABLE::Argument& argument : arguments) {
        const uint8_t type = argument.type <= 2 ? number : argument.type <= 4 ? text : moment;
        defaults.values.push_back({type, false, {type == number ? "0" : type == text ? std::string() : today}});
    }
    return defaults;
}

bool prepareQuery(DBI_TRANS_BLOCK* block, const char* statement, int32_t option) {
    const char* text = database::skipBlanks(statement);
    const bool isNumbered = *text >= '0' && *text <= '9';
    if (!isNumbered && !DBI_DoCompareFirst(text, "execute")) return DBI_Prepare(block, text, option), false;
    int16_t number = 1;
    if (isNumbered) {
        number = static_cast<int16_t>(std::atoi(text));
        while (*text >= '0' && *text <= '9') ++text;
        text = database::skipBlanks(text);
    }
    return DBI_ProcPrepare(block, text, number), true;
}

std::optional<std::string> sourceStatement(DP_INFO& info) {
    const DP_ARGUMENTS& arguments = info.sourceTable->arguments;
    std::optional<DP_ARGVALUES> typed;
    if (!info.arguments && !arguments.empty() && info.gridPlace)
        typed = askForArguments(info.gridPlace->parent, arguments);
    return queryText(info, info.sourceTable->statement, arguments, typed ? &*typed : info.arguments);
}

int32_t prepareSource(DP_INFO& info, const std::string& statement) {
    DBI_TRANS_BLOCK* block = info.source;
    prepareQuery(block, statement.c_str(), 1);
    if (database::failed(block)) return info.fail(block);
    DBI_CleanUpColumnList(block);
    SH_LIST* columns = nullptr;
    DBI_Describe(block, 1, &columns);
    if (database::failed(block)) return info.fail(block);

    const std::vector<DP_COLUMN>& expected = info.sourceTable->columns;
    bool fits = columns && shlist_get_count(columns) == expected.size();
    size_t place = 0;
    for (auto* column : itemsOf<DBI_COLUMN>(fits ? columns : nullptr)) {
        const std::optional<DBI_TYPE_CODE> type = boundType(column->type, expected[place].kind);
        fits &= type.has_value();
        if (type) column->type = *type;
        if (type == dbi_decimal && expected[place].hasScale) column->scale = expected[place].scale;
        ++place;
    }
    if (!fits) return info.fail(pipeline_columns_differ, Origin::pipeline, formatted(text_columns_differ));
    return pipeline_done;
}

namespace {

// As far as their logins tell.
bool haveOneDatabase(const DBI_TRANS_BLOCK& a, const DBI_TRANS_BLOCK& b) {
    const auto whole = [](const DBI_TRANS_BLOCK& block) { return block.parent ? block.parent : &block; };
    if (whole(a) == whole(b)) return true;
    const auto same = [](const char* one, const char* other) {
        return std::string_view(one ? one : "") == std::string_view(other ? other : "");
    };
    const bool isInMemory = a.dbParm && std::strstr(a.dbParm, ":memory:");   // then each connection has its own
    return !isInMemory && database::isSameName(a.dbms, b.dbms) && same(a.server, b.server) &&
           same(a.database, b.database) && same(a.dbParm, b.dbParm);
}

// The clause that begins at a FROM, up to the end of its query.
std::string fromClause(database::SqlWalk from) {
    database::SqlWalk end = from;
    while (end && !(*end == ')' && end.depth() == from.depth())) end.next();
    return {from.at(), end.at()};
}

}   // namespace

bool readsDestination(const DP_INFO& info, const std::string& statement) {
    if (!haveOneDatabase(*info.source, *info.destination)) return false;
    const DP_TABLE& destination = *info.destinationTable;
    const std::string text = " " + statement;   // a keyword has a blank before it
    bool isRead = false;
    for (database::SqlWalk sql(text.c_str()); sql && !isRead; sql.next()) {
        if (!database::isKeywordAt(text.c_str(), sql.at(), "from")) continue;
        SH_LIST* tables = nullptr;
        DBI_ParseFrom(info.source, fromClause(sql).c_str(), &tables, nullptr);
        for (const auto* table : itemsOf<DBI_FROM_TABLE>(tables))
            isRead |= database::isSameName(table->name, destination.name.c_str()) &&
                      database::isSameName(table->owner ? table->owner : "", destination.owner.c_str());
        DBI_FreeFromList(info.source, tables);
    }
    info.source->databaseCode = database_code_none;   // what can't be read here, the database may understand
    return isRead;
}

int32_t openSource(DP_INFO& info, const std::string& statement) {
    if (prepareSource(info, statement)) return info.status;
    DBI_TRANS_BLOCK* block = info.source;
    DBI_Execute(block, 0, nullptr);
    if (database::failed(block)) return info.fail(block);
    constexpr int32_t select_executed = 3;
    block->pipelineState = select_executed;
    return pipeline_done;
}

}   // namespace pipeline

char* DP_DefaultStatement(STG_CONTEXT* memory, const char* statement, DBI_TRANS_BLOCK* block,
                          const DP_ARGUMENTS* arguments) {
    return withinMemory(static_cast<char*>(nullptr), [&]() -> char* {
        DP_INFO info;
        info.source = block;
        const DP_ARGUMENTS known = arguments ? *arguments : DP_ARGUMENTS();
        const DP_ARGVALUES values = pipeline::defaultValues(known);
        bool knowsAll = false;
        const std::optional<std::string> text = pipeline::queryText(info, statement, known, &values, &knowsAll);
        return text && knowsAll ? kzstg_strdup(memory, text->c_str(), nullptr) : nullptr;
    });
}
