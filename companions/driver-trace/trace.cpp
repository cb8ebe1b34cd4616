// The trace driver: what an application asks of its database, line by line.
//
// With DBMS "TRACE ODBC" the run time loads this module, which loads the driver for "ODBC" and hands it each request. The file that
// the option `TraceFile` in DBParm names gets a line for each: the request's number first, then how long it took, its statement, and
// what went wrong. Neither passwords nor values are written.

#include <chrono>
#include <cstdio>
#include <cstring>
#include <string>

#include "database/connection.h"
#include "database/sql_text.h"

namespace {

constexpr char prefix[] = "TRACE ";

// The name of the DBMS behind this driver.
const char* innerDbms(const char* dbms) {
    return strncasecmp(dbms, prefix, sizeof prefix - 1) == 0 ? dbms + sizeof prefix - 1 : "";
}

DBI_ENTRY* innerEntry(const DBI_TRANS_BLOCK& block) {
    char name[12];
    const char* dbms = innerDbms(block.dbms);
    if (!*dbms || *innerDbms(dbms)) return nullptr;   // not this one again
    DBI_LibraryName(block.storage, 0, name, dbms, nullptr);
    uint32_t flags = 0;
    void* module = DBI_LoadDBInterface(name, &flags);
    return module ? KZGetDBIProc(name, module) : nullptr;
}

std::string traceFile(DBI_TRANS_BLOCK& block) {
    if (block.loginFlags & login_secured) return {};   // its scripts write no files
    const intptr_t result = block.result;              // an argument or an answer of the request that is traced
    SH_LIST* options = nullptr;
    DBI_PARAMETER* file = nullptr;
    DBI_ParseParms(&block, &options);
    DBI_GetParm(&block, options, "TraceFile", &file);
    std::string path = file && file->text ? file->text : "";
    DBI_FreeParmList(&block, &options);
    block.result = result;
    return path;
}

// Those whose `statement` is a text.
bool hasText(DBI_REQUEST request) {
    switch (request) {
    case DBI_REQUEST::prepare_step:
    case DBI_REQUEST::prepare:
    case DBI_REQUEST::prepare_with_parameters:
    case DBI_REQUEST::prepare_procedure:
    case DBI_REQUEST::execute_text:
    case DBI_REQUEST::prepare_rows: return true;
    default: return false;
    }
}

std::string lineOf(const DBI_TRANS_BLOCK& block, DBI_REQUEST request, const char* statement, int64_t microseconds) {
    std::string line = std::to_string(static_cast<int32_t>(request)) + " " + std::to_string(microseconds) + " us";
    if (statement) line.append(" ").append(statement);
    if (block.databaseCode < 0 || block.databaseCode > 2)
        line.append(" -> ").append(std::to_string(block.databaseCode)).append(" ").append(block.message);
    for (char& character : line)
        if (character == '\n' || character == '\r') character = ' ';
    return line + "\n";
}

}   // namespace

KZ_API int32_t TraceMainDispatcher(DBI_TRANS_BLOCK* block) {
    try {
        DBI_ENTRY* inner = innerEntry(*block);
        if (!inner) {
            std::snprintf(block->message, sizeof block->message, "There is no driver behind \"%s\"", block->dbms);
            block->databaseCode = database_code_of_run_time;
            block->sqlCode = sql_code_error;
            return 0;
        }
        const DBI_REQUEST request = block->request;
        const std::string statement =
            hasText(request) && block->statement ? static_cast<const char*>(block->statement) : "";
        const std::string path = traceFile(*block);   // the block may be gone afterwards
        const auto begin = std::chrono::steady_clock::now();
        const int32_t result = inner(block);
        const auto taken = std::chrono::steady_clock::now() - begin;
        if (std::FILE* file = path.empty() ? nullptr : std::fopen(path.c_str(), "a")) {
            const std::string line = lineOf(*block, request, statement.empty() ? nullptr : statement.c_str(),
                                            std::chrono::duration_cast<std::chrono::microseconds>(taken).count());
            std::fwrite(line.data(), line.size(), 1, file);
            std::fclose(file);
        }
        return result;
    } catch (const std::exception&) {   // no memory for the line
        return 0;
    }
}
