// The driver's single entry: it passes each request to its subject and reports what became of it.

#include "requests.h"

#include <algorithm>
#include <cstring>
#include <new>

#include "connection.h"

namespace {

void report(DBI_TRANS_BLOCK& block, int32_t databaseCode, int32_t sqlCode, const char* text) {
    block.databaseCode = databaseCode;
    block.sqlCode = sqlCode;
    size_t length = std::min(std::strlen(text), sizeof block.message - 1);
    if (text[length])   // cut, but never within a character
        while (length && (text[length] & 0xC0) == 0x80) --length;
    std::memcpy(block.message, text, length);
    block.message[length] = 0;
}

void handle(DBI_TRANS_BLOCK& block, bool& isProtected) {
    using namespace odbc;
    if (answerQuery(block) || answerText(block)) return;
    report(block, database_code_none, sql_code_success, "");
    if (handleConnection(block)) return;
    isProtected = block.connection && block.request != DBI_REQUEST::cancel;
    if (isProtected) connectionOf(block).protect();
    if (handleStatement(block) || handleCatalogue(block) || handleProcedures(block) || writeSyntax(block)) return;
    refuse("The ODBC driver doesn't know request " + std::to_string(static_cast<int32_t>(block.request)));
}

}   // namespace

KZ_API int32_t KZ_DB_Rout(DBI_TRANS_BLOCK* block) {
    bool isProtected = false;
    try {
        handle(*block, isProtected);
        return 0;
    } catch (const odbc::Failure& failure) {
        report(*block, failure.databaseCode, sql_code_error, failure.what());
    } catch (const std::exception&) {
        report(*block, odbc::first_error_code + odbc::error_without_number, sql_code_error, "HY001 Out of memory");
    }
    if (isProtected) static_cast<odbc::Connection*>(block->connection)->undo();
    return 0;
}
