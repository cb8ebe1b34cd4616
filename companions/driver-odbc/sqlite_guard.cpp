#include "sqlite_guard.h"

#include <dlfcn.h>
#include <sqlite3.h>
#include <strings.h>

#include <algorithm>

namespace odbc {

namespace {

enum class State { off, waits, guarded };
thread_local State state = State::off;

decltype(&sqlite3_set_authorizer) setAuthorizer = nullptr;

// The file is empty for the work of `vacuum`, and null for what only running the statement tells.
int judge(void*, int action, const char* file, const char* function, const char*, const char*) {
    constexpr const char* refused[] = {"load_extension", "blob_import", "blob_export"};
    const bool opensFile = action == SQLITE_ATTACH && (!file || *file);
    const bool isRefused = action == SQLITE_FUNCTION && std::ranges::any_of(refused, [&](const char* name) {
                               return function && strcasecmp(function, name) == 0;
                           });
    return opensFile || isRefused ? SQLITE_DENY : SQLITE_OK;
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

}   // namespace odbc
