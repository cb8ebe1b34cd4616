#include "sqlite_guard.h"

#include <dlfcn.h>
#include <sqlite3.h>
#include <strings.h>

#include <algorithm>
#include <cstring>
#include <span>

namespace odbc {

namespace {

enum class State { off, waits, guarded };
thread_local State state = State::off;

decltype(&sqlite3_set_authorizer) setAuthorizer = nullptr;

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

int onOpened(sqlite3* connection, char**, const sqlite3_api_routines*) {
    if (state == State::off) return SQLITE_OK;
    const int result = setAuthorizer(connection, judge, nullptr);
    if (result == SQLITE_OK) state = State::guarded;
    return result;
}

// The library that the ODBC driver uses, too: a process has it once. It stays, since its connections call back.
bool isInstalled() {
    static const bool done = [] {
        void* const library = dlopen("libsqlite3.so.0", RTLD_NOW);
        if (!library) return false;
        setAuthorizer = reinterpret_cast<decltype(setAuthorizer)>(dlsym(library, "sqlite3_set_authorizer"));
        const auto whenOpened =
            reinterpret_cast<decltype(&sqlite3_auto_extension)>(dlsym(library, "sqlite3_auto_extension"));
        return setAuthorizer && whenOpened && whenOpened(reinterpret_cast<void (*)()>(onOpened)) == SQLITE_OK;
    }();
    return done;
}

}   // namespace

SqliteGuard::SqliteGuard(bool isWanted) {
    if (isWanted && isInstalled()) state = State::waits;
}

SqliteGuard::~SqliteGuard() {
    state = State::off;
}

bool SqliteGuard::hasGuarded() const {
    return state == State::guarded;
}

bool storesRefused(const std::string& statement) {
    const auto has = [&](const char* word) { return strcasestr(statement.c_str(), word) != nullptr; };
    return (has("create") || has("alter")) && std::ranges::any_of(refused_functions, has);
}

}   // namespace odbc
