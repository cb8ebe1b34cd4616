// Preparing, executing and fetching.

#include <cstring>

#include "database/memory.h"
#include "database/sql_text.h"
#include "declared_call.h"
#include "requests.h"
#include "statement.h"

namespace odbc {

namespace {

const char* textOf(const DBI_TRANS_BLOCK& block) {
    if (!block.statement) refuse("There is no statement");
    return static_cast<const char*>(block.statement);
}

std::vector<Parameter> parametersOf(SH_LIST* list) {
    std::vector<Parameter> parameters;
    for (auto* value : itemsOf<DBI_PARAMETER_VALUE>(list))
        parameters.emplace_back(value->data, value->indicator, value->length, value->type);
    return parameters;
}

// Values that stand in column descriptors.
std::vector<Parameter> parametersOfColumns(SH_LIST* columns) {
    std::vector<Parameter> parameters;
    for (auto* column : itemsOf<DBI_COLUMN>(columns))
        parameters.emplace_back(column->value.data, column->value.indicator, column->value.capacity, column->type);
    return parameters;
}

bool goesBackwards(const DBI_TRANS_BLOCK& block) {
    return block.cursorName && block.scrolls;
}

// The call of a declared procedure, or an empty text.
std::string callOf(const DBI_TRANS_BLOCK& block) {
    return block.isProcedure ? declaredCall(textOf(block)) : std::string();
}

void prepareWithParameters(DBI_TRANS_BLOCK& block) {
    Statement& statement = statementOf(block);
    if (callOf(block).empty()) statement.prepare(textOf(block), goesBackwards(block));
    statement.setParameters(parametersOf(static_cast<SH_LIST*>(block.argument2)));
}

// Runs the text; when it was prepared for that and hasn't run yet, with the parameters that it has.
void runPrepared(DBI_TRANS_BLOCK& block) {
    Statement& statement = statementOf(block);
    const char* text = textOf(block);
    if (const std::string call = callOf(block); !call.empty()) return runDeclared(block, call, statement.parameters());
    if (!statement.isPreparedFor(text)) statement.prepare(text, goesBackwards(block));
    statement.execute();
}

void runText(DBI_TRANS_BLOCK& block) {
    Statement& statement = statementOf(block);
    if (const std::string call = callOf(block); !call.empty()) return runDeclared(block, call, {});
    statement.prepare(textOf(block), goesBackwards(block));
    statement.execute();
}

// For a pipeline, which asks for the columns before it runs.
void prepareProcedure(DBI_TRANS_BLOCK& block) {
    const std::string call = declaredCall(textOf(block));
    statementOf(block).prepare(call.empty() ? textOf(block) : "{call " + call + "}");
}

void noMoreRows(DBI_TRANS_BLOCK& block) {
    block.databaseCode = database_code_no_more_rows;
    block.sqlCode = sql_code_no_more_rows;
}

void fetch(DBI_TRANS_BLOCK& block, SQLSMALLINT direction) {
    Statement& statement = statementOf(block);
    if (!statement.fetch(direction, block.argument1)) return noMoreRows(block);
    statement.read(block.items, block.itemCount, block.storage);
}

// A blob is read and written by a statement of its own, beside the rows that are open.
std::string columnName(const DBI_TRANS_BLOCK& block) {
    return static_cast<const char*>(block.argument3);
}

void readBlob(DBI_TRANS_BLOCK& block) {
    Statement statement(connectionOf(block));
    statement.prepare("select " + columnName(block) + " " + textOf(block));
    statement.execute();
    block.result = 0;
    if (!statement.fetch()) return noMoreRows(block);
    void* data = nullptr;
    int32_t capacity = 0, indicator = 0;
    auto* storage = reinterpret_cast<STG_CONTEXT*>(block.argument5);
    statement.read(1, {&data, &capacity, &indicator, dbi_blob}, storage);
    if (indicator == indicator_null) kzstg_fee(storage, data);
    block.result = indicator == indicator_null ? 0 : reinterpret_cast<intptr_t>(data);
}

void writeBlob(DBI_TRANS_BLOCK& block) {
    const char* condition = database::findKeyword(textOf(block), "where");
    Statement statement(connectionOf(block));
    const std::string table = static_cast<const char*>(block.argument4);
    statement.prepare("update " + table + " set " + columnName(block) + " = ? " + (condition ? condition : ""));
    std::vector<Parameter> value;
    value.emplace_back(block.argument2, 0, 0, dbi_blob);
    statement.setParameters(std::move(value));
    statement.execute();
    statementOf(block).setRows(statement.rows());
}

// The question marks of a statement, described as columns; types where the database tells them.
SH_LIST* describedParameters(DBI_TRANS_BLOCK& block) {
    const SQLHSTMT handle = statementOf(block).handle();
    SQLSMALLINT count = 0;
    check(SQLNumParams(handle, &count), SQL_HANDLE_STMT, handle);
    SH_LIST* columns = database::newList(block.storage);
    for (SQLSMALLINT i = 1; i <= count; ++i) {
        auto* column = database::piece<DBI_COLUMN>(block.storage);
        SQLSMALLINT type = SQL_VARCHAR, digits = 0, nullable = 0;
        SQLULEN size = 0;
        if (SQL_SUCCEEDED(SQLDescribeParam(handle, static_cast<SQLUSMALLINT>(i), &type, &size, &digits, &nullable))) {
            column->length = static_cast<int32_t>(std::min<SQLULEN>(size, INT32_MAX));
            column->scale = digits;
        }
        column->type = typeOf(type, "");
        column->databaseType = type;
        shlist_insert(columns, column);
    }
    return columns;
}

}   // namespace

bool handleStatement(DBI_TRANS_BLOCK& block) {
    switch (block.request) {
    case DBI_REQUEST::prepare_step:
    case DBI_REQUEST::prepare:
    case DBI_REQUEST::prepare_rows: return statementOf(block).prepare(textOf(block), goesBackwards(block)), true;
    case DBI_REQUEST::prepare_procedure: return prepareProcedure(block), true;
    case DBI_REQUEST::parse: Statement(connectionOf(block)).prepare(textOf(block)); return true;
    case DBI_REQUEST::prepare_with_parameters: return prepareWithParameters(block), true;
    case DBI_REQUEST::execute_step:
        if (!statementOf(block).isDescribing) statementOf(block).execute();
        return true;
    case DBI_REQUEST::execute_text: return runText(block), true;
    case DBI_REQUEST::execute_prepared: return runPrepared(block), true;
    case DBI_REQUEST::bind_columns: statementOf(block).setParameters(parametersOfColumns(block.columns)); return true;
    case DBI_REQUEST::execute_bound: return statementOf(block).execute(), true;
    case DBI_REQUEST::bind_rows:
        statementOf(block).setParameters(parametersOf(static_cast<SH_LIST*>(block.argument2)));
        return true;
    case DBI_REQUEST::write_row: return statementOf(block).execute(), true;
    case DBI_REQUEST::end_rows: return true;

    case DBI_REQUEST::describe: return block.columns = statementOf(block).describe(block), true;
    case DBI_REQUEST::described_parameters:
        statementOf(block).isDescribing = false;
        return block.columns = describedParameters(block), true;
    case DBI_REQUEST::described_columns:
        statementOf(block).isDescribing = false;
        return block.columns = statementOf(block).describe(block), true;
    case DBI_REQUEST::count_items: return block.result = statementOf(block).columnCount(), true;
    case DBI_REQUEST::describe_items: return statementOf(block).describe(block.items, block.itemCount), true;
    case DBI_REQUEST::bind_items: return true;   // they stay in the block

    case DBI_REQUEST::fetch_next:
    case DBI_REQUEST::fetch_next_own: return fetch(block, SQL_FETCH_NEXT), true;
    case DBI_REQUEST::fetch_first: return fetch(block, SQL_FETCH_FIRST), true;
    case DBI_REQUEST::fetch_prior: return fetch(block, SQL_FETCH_PRIOR), true;
    case DBI_REQUEST::fetch_last: return fetch(block, SQL_FETCH_LAST), true;
    case DBI_REQUEST::fetch_random: return fetch(block, SQL_FETCH_ABSOLUTE), true;
    case DBI_REQUEST::fetch_relative: return fetch(block, SQL_FETCH_RELATIVE), true;
    case DBI_REQUEST::fetch_columns:
        if (!statementOf(block).fetch()) return noMoreRows(block), true;
        return statementOf(block).read(block.columns, block.storage), true;
    case DBI_REQUEST::next_result_set:
        if (!statementOf(block).nextResult()) noMoreRows(block);
        return true;
    case DBI_REQUEST::cancel:
        if (Statement* statement = existingStatementOf(block)) statement->cancel();
        return true;
    case DBI_REQUEST::discard_cached:   // none is handed to the cache
        return true;
    case DBI_REQUEST::read_blob: return readBlob(block), true;
    case DBI_REQUEST::write_blob: return writeBlob(block), true;
    default: return false;
    }
}

}   // namespace odbc
