#include "connection.h"

#include <mutex>

#include "database/sql_text.h"

namespace odbc {

namespace {

// PostgreSQL's driver changes the process's locale while it connects.
std::mutex connecting;

SQLHENV environment() {
    static const SQLHENV shared = [] {
        SQLHENV made = nullptr;
        if (!SQL_SUCCEEDED(SQLAllocHandle(SQL_HANDLE_ENV, nullptr, &made))) refuse("ODBC can't be used");
        SQLSetEnvAttr(made, SQL_ATTR_ODBC_VERSION, number(SQL_OV_ODBC3), 0);
        return made;
    }();
    return shared;
}

// A value of the connection string. Drivers differ in how they read quotes there, so what would need them is refused.
std::string field(const char* name, const char* value) {
    if (!value || !*value) return {};
    if (std::string_view(value).find_first_of(";{}") != std::string_view::npos)
        refuse(std::string("The connection's ") + name + " can't have a semicolon or a brace");
    return std::string(";") + name + "=" + value;
}

bool hasField(const std::string& text, std::string_view name) {
    for (size_t at = 0; at < text.size();) {
        const size_t end = std::min(text.find(';', at), text.size());
        const size_t begin = std::min(text.find_first_not_of(' ', at), end);
        if (end - begin > name.size() && text[begin + name.size()] == '=' &&
            strncasecmp(text.c_str() + begin, name.data(), name.size()) == 0)
            return true;
        at = end + 1;
    }
    return false;
}

std::string connectionString(const DBI_TRANS_BLOCK& block) {
    std::string text = optionOf(block, "ConnectString");
    if (text.empty()) {
        text = field("DSN", block.database);
        if (text.empty()) refuse("Neither a database nor a ConnectString in DBParm tells what to connect to");
        text.erase(0, 1);
    }
    while (!text.empty() && (text.back() == ';' || text.back() == ' ')) text.pop_back();
    if (!hasField(text, "UID")) text += field("UID", block.user);
    if (!hasField(text, "PWD")) text += field("PWD", block.password);
    return text;
}

}   // namespace

[[noreturn]] void failWith(SQLSMALLINT kind, SQLHANDLE handle) {
    SQLCHAR state[6] = "", message[1000] = "";
    SQLINTEGER native = 0;
    SQLSMALLINT length = 0;
    SQLGetDiagRec(kind, handle, 1, state, &native, message, sizeof message, &length);
    const std::string text = std::string(reinterpret_cast<char*>(state)) + " " + reinterpret_cast<char*>(message);
    throw Failure(first_error_code + (native ? std::abs(native) : error_without_number), text);
}

std::string optionOf(const DBI_TRANS_BLOCK& block, const char* name) {
    auto* asked = const_cast<DBI_TRANS_BLOCK*>(&block);
    const intptr_t result = block.result;
    SH_LIST* options = nullptr;
    DBI_PARAMETER* found = nullptr;
    DBI_ParseParms(asked, &options);
    DBI_GetParm(asked, options, name, &found);
    std::string value = !found ? "" : found->text ? found->text : std::to_string(found->number);
    DBI_FreeParmList(asked, &options);
    asked->result = result;
    return value;
}

Connection::Connection(const DBI_TRANS_BLOCK& block) {
    std::string text = connectionString(block);
    const bool isChosen = hasField(text, "Protocol");
    const auto leaveSavepointsOut = [&] {   // PostgreSQL's driver would make its own
        constexpr std::string_view option = ";Protocol=7.4-0";
        std::string longer;
        longer.reserve(text.size() + option.size());
        longer.append(text).append(option);
        explicit_bzero(text.data(), text.size());
        text.swap(longer);
        protects_ = true;
    };
    const auto connect = [&] {
        return SQLDriverConnect(handle_, nullptr, chars(text.c_str()), static_cast<SQLSMALLINT>(text.size()), nullptr,
                                0, nullptr, SQL_DRIVER_NOPROMPT);
    };
    if (!isChosen && strcasestr(text.c_str(), "driver=postgresql")) leaveSavepointsOut();
    const std::lock_guard lock(connecting);
    if (!SQL_SUCCEEDED(SQLAllocHandle(SQL_HANDLE_DBC, environment(), &handle_))) refuse("ODBC can't be used");
    SQLRETURN result = connect();
    if (SQL_SUCCEEDED(result) && !isChosen && !protects_ && this->text(SQL_DBMS_NAME) == "PostgreSQL") {
        SQLDisconnect(handle_);   // a data source had hidden what it is
        leaveSavepointsOut();
        result = connect();
    }
    explicit_bzero(text.data(), text.size());   // it has the password
    if (SQL_SUCCEEDED(result)) return;
    try {
        failWith(SQL_HANDLE_DBC, handle_);
    } catch (...) {
        SQLFreeHandle(SQL_HANDLE_DBC, handle_);
        throw;
    }
}

Connection::~Connection() {
    if (inTransaction_) SQLEndTran(SQL_HANDLE_DBC, handle_, SQL_ROLLBACK);
    const std::lock_guard lock(connecting);
    SQLDisconnect(handle_);
    SQLFreeHandle(SQL_HANDLE_DBC, handle_);
}

bool Connection::isAlive() const {
    SQLUINTEGER dead = SQL_CD_TRUE;
    return SQL_SUCCEEDED(SQLGetConnectAttr(handle_, SQL_ATTR_CONNECTION_DEAD, &dead, 0, nullptr)) &&
           dead == SQL_CD_FALSE;
}

void Connection::begin() {
    if (inTransaction_) return;
    check(SQLSetConnectAttr(handle_, SQL_ATTR_AUTOCOMMIT, odbc::number(SQL_AUTOCOMMIT_OFF), 0), SQL_HANDLE_DBC,
          handle_);
    inTransaction_ = true;
}

void Connection::end(bool commit) {
    if (!inTransaction_) return;
    hasSavepoint_ = hasRun_ = false;
    check(SQLEndTran(SQL_HANDLE_DBC, handle_, commit ? SQL_COMMIT : SQL_ROLLBACK), SQL_HANDLE_DBC, handle_);
    inTransaction_ = false;
    check(SQLSetConnectAttr(handle_, SQL_ATTR_AUTOCOMMIT, odbc::number(SQL_AUTOCOMMIT_ON), 0), SQL_HANDLE_DBC, handle_);
}

bool Connection::runAside(const char* text) {
    SQLHSTMT statement = nullptr;
    if (!SQL_SUCCEEDED(SQLAllocHandle(SQL_HANDLE_STMT, handle_, &statement))) return false;
    const bool works = SQL_SUCCEEDED(SQLExecDirect(statement, chars(text), SQL_NTS));
    SQLFreeHandle(SQL_HANDLE_STMT, statement);
    return works;
}

void Connection::protect() {
    if (!protects_ || !inTransaction_ || (hasSavepoint_ && !hasRun_)) return;
    hasSavepoint_ = runAside(hasSavepoint_ ? "release savepoint last_statement;savepoint last_statement"
                                           : "savepoint last_statement");
    hasRun_ = false;
}

void Connection::hasRun(const std::string& text) {
    hasRun_ = true;
    // What a script's own savepoint has below it must stay, and what it had above it went with it.
    for (const char* word : {"savepoint", "release", "rollback"})
        if (strncasecmp(text.c_str() + text.find_first_not_of(" \t\r\n"), word, std::strlen(word)) == 0)
            hasSavepoint_ = false;
}

void Connection::undo() {
    if (!protects_ || !inTransaction_ || !hasSavepoint_) return;
    runAside("rollback to savepoint last_statement");
    hasRun_ = false;
}

const std::string& Connection::text(SQLUSMALLINT what) {
    const auto [place, isNew] = texts_.try_emplace(what);
    if (isNew) {
        char value[1024] = "";
        SQLSMALLINT length = 0;
        SQLGetInfo(handle_, what, value, sizeof value, &length);
        place->second = value;
    }
    return place->second;
}

uint32_t Connection::number(SQLUSMALLINT what) const {
    SQLUINTEGER value = 0;   // some answers fill only 16 bits of it
    SQLSMALLINT length = 0;
    SQLGetInfo(handle_, what, &value, sizeof value, &length);
    return value;
}

}   // namespace odbc
