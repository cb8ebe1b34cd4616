#include "sqlite_guard.h"

#include <dlfcn.h>
#include <sqlite3.h>
#include <strings.h>

#include <algorithm>
#include <cstring>
#include <span>

namespace odbc {

namespace {

enum class State { off, opens, opens_secured, guarded };
thread_local State state = State::off;
thread_local std::shared_ptr<SqliteConnection> opened;

decltype(&sqlite3_set_authorizer) setAuthorizer = nullptr;
decltype(&sqlite3_create_function_v2) createFunction = nullptr;
decltype(&sqlite3_txn_state) transactionState = nullptr;
decltype(&sqlite3_total_changes) totalChanges = nullptr;

// Debian's SQLite lets `fts3_tokenizer` take the address of any code.
constexpr const char* refused_functions[] = {"load_extension", "blob_import", "blob_export", "fts3_tokenizer"};
// The first writes what `storesRefused` doesn't see; the second is a folder for the whole process.
constexpr const char* refused_settings[] = {"writable_schema", "temp_store_directory"};

bool isOneOf(const char* name, std::span<const char* const> names) {
    return name && std::ranges::any_of(names, [&](const char* each) { return strcasecmp(name, each) == 0; });
}

// What `first` and `second` are depends on the action. A file is empty for the work of `vacuum`, and null for what only running the
// statement tells.
int judge(void*, int action, const char* first, const char* second, const char*, const char*) {
    const bool isRefused = action == SQLITE_ATTACH     ? !first || *first
                           : action == SQLITE_FUNCTION ? isOneOf(second, refused_functions)
                                                       : action == SQLITE_PRAGMA && isOneOf(first, refused_settings);
    return isRefused ? SQLITE_DENY : SQLITE_OK;
}

// Until it closes: then SQLite gives its functions back, and this one, which does nothing, is there to hear of it.
void keep(sqlite3* connection) {
    opened = std::make_shared<SqliteConnection>(connection);
    createFunction(
        connection, "is_open", 0, SQLITE_UTF8, new std::shared_ptr(opened),
        [](sqlite3_context*, int, sqlite3_value**) {}, nullptr, nullptr,
        [](void* kept) {
            const std::unique_ptr<std::shared_ptr<SqliteConnection>> closed(
                static_cast<std::shared_ptr<SqliteConnection>*>(kept));
            (*closed)->close();
        });
}

int onOpened(sqlite3* connection, char**, const sqlite3_api_routines*) {
    if (state == State::off) return SQLITE_OK;
    try {
        keep(connection);
    } catch (const std::bad_alloc&) {   // not through SQLite's own code
        return SQLITE_NOMEM;
    }
    if (state == State::opens) return SQLITE_OK;
    const int result = setAuthorizer(connection, judge, nullptr);
    if (result == SQLITE_OK) state = State::guarded;
    return result;
}

// The library that the ODBC driver uses, too: a process has it once. It stays, since its connections call back.
bool isInstalled() {
    static const bool done = [] {
        void* const library = dlopen("libsqlite3.so.0", RTLD_NOW);
        const auto find = [=](auto& function, const char* name) {
            function = reinterpret_cast<std::remove_reference_t<decltype(function)>>(dlsym(library, name));
            return function != nullptr;
        };
        decltype(&sqlite3_auto_extension) whenOpened = nullptr;
        return library && find(setAuthorizer, "sqlite3_set_authorizer") &&
               find(createFunction, "sqlite3_create_function_v2") && find(transactionState, "sqlite3_txn_state") &&
               find(totalChanges, "sqlite3_total_changes") && find(whenOpened, "sqlite3_auto_extension") &&
               whenOpened(reinterpret_cast<void (*)()>(onOpened)) == SQLITE_OK;
    }();
    return done;
}

}   // namespace

void SqliteConnection::begin() {
    if (handle_) changedRows_ = totalChanges(handle_);
}

bool SqliteConnection::hasChanged(bool onlyRows) const {
    if (!handle_) return true;
    return onlyRows ? totalChanges(handle_) != changedRows_ : transactionState(handle_, nullptr) == SQLITE_TXN_WRITE;
}

SqliteGuard::SqliteGuard(bool isSecured) {
    if (isInstalled()) state = isSecured ? State::opens_secured : State::opens;
}

SqliteGuard::~SqliteGuard() {
    state = State::off;
    opened.reset();
}

std::shared_ptr<SqliteConnection> SqliteGuard::connection() const {
    return opened;
}

bool SqliteGuard::hasGuarded() const {
    return state == State::guarded;
}

bool storesRefused(const std::string& statement) {
    const auto has = [&](const char* word) { return strcasestr(statement.c_str(), word) != nullptr; };
    return (has("create") || has("alter")) && std::ranges::any_of(refused_functions, has);
}

}   // namespace odbc
