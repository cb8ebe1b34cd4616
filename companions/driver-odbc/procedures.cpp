// Stored procedures: what there is, and calling one.
//
// ODBC's `{call f(?)}` runs functions. What PostgreSQL made by `create procedure` refuses that form; it is called in plain SQL then,
// and gives its outputs as a row, as functions do.

#include <algorithm>
#include <exception>
#include <utility>

#include "catalogue_rows.h"
#include "database/memory.h"
#include "database/sql_scan.h"
#include "database/sql_text.h"
#include "declared_call.h"
#include "names.h"
#include "platform/blanks.h"
#include "requests.h"
#include "statement.h"

namespace odbc {

namespace {

using database::copied;

SH_LIST* procedures(DBI_TRANS_BLOCK& block) {
    const std::string owner = block.owner ? block.owner : "";
    const Argument schema(owner);
    CatalogueRows rows(connectionOf(block), [&](SQLHSTMT statement) {
        return SQLProcedures(statement, nullptr, 0, schema.characters, schema.length, nullptr, 0);
    });
    SH_LIST* list = database::newList(block.storage);
    while (rows.next()) {
        auto* procedure = database::piece<DBI_PROCEDURE>(block.storage);
        procedure->owner = copied(block.storage, rows.text(2));
        procedure->name = copied(block.storage, rows.text(3));
        procedure->returnsValue = rows.number(8) == SQL_PT_FUNCTION;
        shlist_insert(list, procedure);
    }
    return list;
}

struct ArgumentKind {
    std::string owner, name;
    int32_t kind;
    DBI_TYPE_CODE type;
    int32_t place;   // from 1; 0 for the result
};

std::vector<ArgumentKind> argumentKinds(DBI_TRANS_BLOCK& block, const std::string& owner, const std::string& name) {
    const bool hasSchemas = connectionOf(block).number(SQL_SCHEMA_USAGE) != 0;   // else the owner is another database
    const Argument database(hasSchemas ? "" : owner), schema(hasSchemas ? owner : ""), procedure(name);
    CatalogueRows rows(connectionOf(block), [&](SQLHSTMT statement) {
        return SQLProcedureColumns(statement, database.characters, database.length, schema.characters, schema.length,
                                   procedure.characters, procedure.length, nullptr, 0);
    });
    std::vector<ArgumentKind> kinds;
    while (rows.next())
        if (rows.text(3) == name)
            kinds.push_back({rows.text(2), rows.text(4), rows.number(5),
                             typeOf(static_cast<SQLSMALLINT>(rows.number(6)), rows.text(7)), rows.number(18)});
    return kinds;
}

// Those of a procedure as a call names it, perhaps with its owner and with capitals that the database has folded. One without an owner
// may belong to anybody, not only to the user.
std::vector<ArgumentKind> argumentKindsOfCalled(DBI_TRANS_BLOCK& block, const std::string& called) {
    DBI_IDENTIFIER identifier = {};
    identifier.cursor = called.c_str();
    identifier.isTable = true;
    char* const user = std::exchange(block.user, nullptr);
    DBI_ParseIdentifier(&block, &identifier, nullptr);
    block.user = user;
    std::vector<ArgumentKind> kinds = argumentKinds(block, identifier.owner, identifier.table);
    if (!kinds.empty()) return kinds;
    const uint32_t identifierCase = connectionOf(block).number(SQL_IDENTIFIER_CASE);
    return argumentKinds(block, folded(identifier.owner, identifierCase), folded(identifier.table, identifierCase));
}

SH_LIST* arguments(DBI_TRANS_BLOCK& block, DBI_PROCEDURE& procedure) {
    SH_LIST* list = database::newList(block.storage);
    for (const ArgumentKind& kind : argumentKinds(block, procedure.owner ? procedure.owner : "", procedure.name)) {
        if (kind.kind == SQL_RETURN_VALUE) {
            procedure.returnType = kind.type;
            procedure.returnsValue = true;
            continue;
        }
        if (kind.kind == SQL_RESULT_COL) continue;
        auto* argument = database::piece<DBI_PROCEDURE_ARGUMENT>(block.storage);
        argument->name = copied(block.storage, kind.name);
        argument->type = kind.type;
        argument->isOutput = kind.kind == SQL_PARAM_OUTPUT || kind.kind == SQL_PARAM_INPUT_OUTPUT;
        shlist_insert(list, argument);
    }
    return list;
}

// ---- calling

// Outputs come as the columns of the one row that the call gives, after the result.
void readOutputs(DBI_TRANS_BLOCK& block, Statement& statement, DBI_CALL_RESULT* result, SH_LIST* list) {
    if (!statement.fetch()) return;
    uint32_t column = 1;
    const uint32_t columns = statement.columnCount();
    if (result)
        statement.read(column++, {&result->data, &result->size, &result->indicator, result->type}, block.storage);
    for (auto* argument : itemsOf<DBI_CALL_ARGUMENT>(list)) {
        if (!argument->byReference || column > columns) continue;
        statement.read(column++, {&argument->data, &argument->length, &argument->indicator, argument->type},
                       block.storage);
    }
}

// A procedure may select rows of its own first: its outputs are the last result. What fails after the first one is told there, too.
void readLastResult(DBI_TRANS_BLOCK& block, Statement& statement, DBI_CALL_RESULT* result, SH_LIST* list) {
    std::exception_ptr mismatch;
    do {
        if (!statement.columnCount()) continue;
        mismatch = nullptr;
        try {
            readOutputs(block, statement, result, list);
        } catch (const Failure&) {
            mismatch = std::current_exception();
        }
    } while (statement.nextResult());
    if (mismatch) std::rethrow_exception(mismatch);
}

// Which arguments only come back. Only asked when it matters, and there are any by reference. Several procedures may have the name, with
// other arguments or in other schemas.
std::vector<bool> outputsOf(DBI_TRANS_BLOCK& block, const std::string& name, SH_LIST* list) {
    const std::vector<bool> none(list ? shlist_get_count(list) : 0);
    bool any = false;
    for (auto* argument : itemsOf<DBI_CALL_ARGUMENT>(list)) any |= argument->byReference;
    const Database& database = connectionOf(block).database();
    if (!any || !database.callsFunctions) return none;

    struct Procedure {
        std::string owner;
        std::vector<bool> isOutput;
    };
    std::vector<Procedure> found;
    int32_t last = 0;
    for (const ArgumentKind& kind : argumentKindsOfCalled(block, name)) {
        if (found.empty() || kind.place <= last) found.push_back({kind.owner, {}});
        last = kind.place;
        if (kind.kind != SQL_RETURN_VALUE && kind.kind != SQL_RESULT_COL)
            found.back().isOutput.push_back(kind.kind == SQL_PARAM_OUTPUT);
    }
    std::erase_if(found, [&](const Procedure& each) { return each.isOutput.size() != none.size(); });
    if (found.empty()) return none;
    if (found.front().owner != found.back().owner && database.ownSchema) {
        const std::string own = asked(connectionOf(block), database.ownSchema);
        const auto ours = std::ranges::find(found, own, &Procedure::owner);
        if (ours != found.end()) return ours->isOutput;
    }
    return found.front().isOutput;
}

void call(DBI_TRANS_BLOCK& block) {
    const std::string name = static_cast<const char*>(block.argument3);
    auto* list = static_cast<SH_LIST*>(block.argument2);
    auto* result = static_cast<DBI_CALL_RESULT*>(const_cast<void*>(block.argument4));
    const std::vector<bool> isOutput = outputsOf(block, name, list);
    std::string ofFunction, ofProcedure;   // a function takes no arguments for its outputs, a procedure takes nulls
    std::vector<Parameter> parameters;
    size_t place = 0;
    for (auto* argument : itemsOf<DBI_CALL_ARGUMENT>(list)) {
        if (argument->isArray) refuse("ODBC passes no arrays to procedures");
        const bool passes = !isOutput[place++];
        ofProcedure.append(ofProcedure.empty() ? "" : ", ").append(passes ? "?" : "null");
        if (!passes) continue;
        ofFunction.append(ofFunction.empty() ? "" : ", ").append("?");
        parameters.emplace_back(argument->data, argument->indicator, argument->length, argument->type);
    }
    Statement statement(connectionOf(block));
    statement.call(name + "(" + ofFunction + ")", name + "(" + ofProcedure + ")", std::move(parameters));
    readLastResult(block, statement, result, list);
}

struct NamedArgument {
    std::string name, text;
    std::vector<Parameter> parameters;   // for its markers
};

// Those of "name(a => ?, b => 5)".
std::vector<NamedArgument> namedArguments(const std::string& call, const std::vector<Parameter>& parameters) {
    std::vector<NamedArgument> arguments(1);
    auto parameter = parameters.begin();
    database::SqlWalk sql(call.c_str() + call.find('('));
    for (sql.next(); sql && (sql.depth() > 1 || *sql != ')'); sql.next()) {
        NamedArgument& argument = arguments.back();
        if (sql.depth() == 1 && *sql == ',') {
            arguments.emplace_back();
        } else if (sql.depth() == 1 && *sql == '=' && sql.at()[1] == '>') {
            argument.name = platform::trimmed(argument.text);
            argument.text.clear();
            sql.next();
        } else {
            argument.text.append(sql.at(), sql.end());
            if (*sql == '?' && parameter != parameters.end()) argument.parameters.push_back(*parameter++);
        }
    }
    return arguments;
}

}   // namespace

void runDeclared(DBI_TRANS_BLOCK& block, std::string call, std::vector<Parameter> parameters) {
    Statement& statement = statementOf(block);
    if (!connectionOf(block).database().callsFunctions && call.find("=>") != call.npos) {
        std::vector<NamedArgument> arguments = namedArguments(call, parameters);
        const std::string name = call.substr(0, call.find('('));
        parameters.clear();
        std::string inOrder;
        const auto add = [&](const NamedArgument& argument) {
            inOrder.append(inOrder.empty() ? "" : ", ").append(argument.text);
            parameters.insert(parameters.end(), argument.parameters.begin(), argument.parameters.end());
        };
        for (const ArgumentKind& kind : argumentKindsOfCalled(block, name)) {
            if (kind.kind == SQL_RETURN_VALUE || kind.kind == SQL_RESULT_COL) continue;
            const auto found = std::find_if(arguments.begin(), arguments.end(), [&](const NamedArgument& each) {
                return strcasecmp(each.name.c_str(), kind.name.c_str()) == 0;
            });
            if (found == arguments.end()) refuse("The procedure " + name + " also takes " + kind.name);
            add(*found);
            arguments.erase(found);
        }
        for (const NamedArgument& unknown : arguments) add(unknown);   // the database says what is wrong with them
        call = name + "(" + inOrder + ")";
    }
    statement.call(call, call, std::move(parameters));
}

bool handleProcedures(DBI_TRANS_BLOCK& block) {
    switch (block.request) {
    case DBI_REQUEST::procedures: block.result = reinterpret_cast<intptr_t>(procedures(block)); return true;
    case DBI_REQUEST::procedure_arguments:
        block.columns = arguments(block, *static_cast<DBI_PROCEDURE*>(block.argument2));
        return true;
    case DBI_REQUEST::procedure_text: block.result = reinterpret_cast<intptr_t>(""); return true;
    case DBI_REQUEST::procedure_abilities:
        static_cast<DBI_CALL_ABILITIES*>(block.argument2)->blobs = true;
        block.result = connectionOf(block).text(SQL_PROCEDURES) == "Y";
        return true;
    case DBI_REQUEST::call_procedure: return call(block), true;
    default: return false;
    }
}

}   // namespace odbc
