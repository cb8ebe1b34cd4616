/*
 * Writes failures of components to the server's log, votes against the transaction and, after a
 * fatal error, may end the process. KZCorvLog finds the server's log function at run time and
 * escapes what it writes. Both handlers take their choices from policies(), which reads the
 * environment at its first use, so a variable changed later has no effect.
 */
#include "appserver/component/failures.h"

#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <initializer_list>
#include <string>

#include "appserver/server_libraries.h"
#include "foundation/text/names.h"
#include "objmgr/upper_layers.h"
#include "platform/environment.h"
#include "platform/module.h"
#include "platform/within_memory.h"

namespace {

constexpr size_t longest_line = 512;   // with its end

enum class OnFatalError { goOn, restart, shutDown };
constexpr int exit_ends = 0, exit_restarts = 2;   // what whoever has started the server does then

// Only what is one of these words counts.
template <class Choice>
Choice chosen(const char* variable, Choice usual, std::initializer_list<std::pair<const char*, Choice>> words) {
    char value[16];
    // The result is the length without the end if the value fits, and the size needed if it
    // doesn't. So 16 or more means that the buffer holds nothing usable, and the usual choice
    // stands.
    const uint32_t length = GetEnvironmentVariableA(variable, value, sizeof value);
    if (length == 0 || length >= sizeof value) return usual;
    for (const auto& [word, choice] : words)
        if (text::isSameName(value, word)) return choice;
    return usual;
}

struct Policies {
    const bool rollsBackOnError = chosen("KZRollbackOnRTError", true, {{"false", false}, {"no", false}, {"n", false}});
    const OnFatalError onFatalError = chosen(
        "KZOnFatalError", OnFatalError::goOn,
        {{"continue", OnFatalError::goOn}, {"restart", OnFatalError::restart}, {"shutdown", OnFatalError::shutDown}});
};

const Policies& policies() {
    static const Policies read;
    return read;
}

// Clients choose names and texts: none of them begins a line of its own, or changes a terminal.
std::string printable(const char* text) {
    std::string line;
    for (; *text; ++text) {
        // Unsigned, or bytes from 0x80 on would count as less than a blank. They pass unchanged,
        // while a tab is escaped.
        const auto byte = static_cast<uint8_t>(*text);
        char escaped[8];
        std::snprintf(escaped, sizeof escaped, "\\x%02x", byte);
        if (byte == '\n')
            line += "\\n";
        else if (byte < ' ' || byte == 0x7F)
            line += escaped;
        else
            line += *text;
    }
    return line;
}

}   // namespace

void KZCorvLog(const char* format, ...) {
    static std::atomic<decltype(&CorvLog)> found = nullptr;   // a server's module stays
    decltype(&CorvLog) log = found;
    // A failed search isn't kept: the next call looks again. Threads that search at once store the
    // same address.
    if (!log) {
        const HMODULE server = GetModuleHandleA("libcvdispatch.dll");
        found = log = server ? reinterpret_cast<decltype(&CorvLog)>(GetProcAddress(server, "CorvLog")) : nullptr;
        if (!log) return;
    }
    char text[longest_line];
    va_list arguments;
    va_start(arguments, format);
    // Cuts the text at 511 characters. Escaping follows, so the logged line may be longer.
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    withinMemory(0, [&] { return log(1, (printable(text) + "\n").c_str()), 0; });
}

void corvane::lookForTracing() {
    char none[1];
    isTracing = GetEnvironmentVariableA("CORV_LOGFILE", none, 0) != 0;
}

void corvane::handleRuntimeError() {
    if (policies().rollsBackOnError) KZROI_TxnServerSetAbort();
}

void corvane::handleFatalError() {
    // The vote comes first, because two of the three choices don't return.
    KZROI_TxnServerSetAbort();
    switch (policies().onFatalError) {
    case OnFatalError::goOn: KZCorvLog("Fatal Error Occurs in KZ Component, Transaction Rollbacked."); return;
    case OnFatalError::restart:
        KZCorvLog("Fatal Error Occurs in KZ Component, Corvane Restarted.");
        std::_Exit(exit_restarts);
    case OnFatalError::shutDown:
        KZCorvLog("Fatal Error Occurs in KZ Component, Corvane Terminated.");
        std::_Exit(exit_ends);
    }
}
