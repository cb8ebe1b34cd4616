/*
 * Starts one shared omniORB ORB when it is first needed and turns its exceptions, log lines and
 * settings into forms that plain C callers can use. Further options must be given before anything
 * asks for the ORB, and creating a settings object already does so. What callers hold as a
 * `CorvORB` is only a block of settings of their own; the ORB behind it is common to all. Log
 * lines from omniORB and from C callers take the same path through a cleaning step to one
 * replaceable receiver.
 */
#include "broker.h"

#include <array>
#include <atomic>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <mutex>
#include <vector>

#include <omniORB4/omniORB.h>

#include "appserver/client_library/client_library.h"
#include "call_context.h"
#include "client_lines.h"
#include "security/transport.h"

namespace broker {

namespace {

// omniORB takes numbers as text too. Units differ: the connect timeout is in milliseconds (8
// seconds), the scan period in seconds.
constexpr const char* usual_options[][2] = {
    {"nativeCharCodeSet", "UTF-8"},
    {"defaultCharCodeSet", "UTF-8"},   // of peers that say nothing
    {"giopMaxMsgSize", "2000000000"},
    {"maxGIOPConnectionPerServer", "1000"},   // one for each call that waits for its reply
    {"clientConnectTimeOutPeriod", "8000"},
    {"outConScanPeriod", "20"},   // earlier than a server closes it: messages that nobody answers would be lost there
    {"throwTransientOnTimeOut", "1"},
    {"verifyObjectExistsAndType", "0"},
    {"traceLevel", "0"},   // strangers could fill a log with what is wrong with their messages
};

// Guards both the creation of the ORB and `furtherOptions`.
std::mutex starting;
std::atomic<CORBA::ORB_ptr> running{nullptr};
std::vector<std::pair<std::string, std::string>> furtherOptions;

std::atomic<void (*)(const char*)> logger{nullptr};

}   // namespace

// The first check spares later callers the lock; the second finds an ORB that another thread made
// while this one waited. If creation throws, `running` stays null and the next call tries again.
CORBA::ORB_ptr orb() {
    if (CORBA::ORB_ptr found = running.load(std::memory_order_acquire)) return found;
    std::lock_guard lock(starting);
    if (CORBA::ORB_ptr found = running.load()) return found;
    std::vector<std::array<const char*, 2>> options;
    for (const auto& each : usual_options) options.push_back({each[0], each[1]});
    // Only pointers are passed on, which stay good because the lock keeps `configure` from growing
    // the list meanwhile.
    for (const auto& [name, value] : furtherOptions) options.push_back({name.c_str(), value.c_str()});
    options.push_back({nullptr, nullptr});
    omniORB::setLogFunction(log);
    security::install();
    int count = 0;
    char* arguments[] = {nullptr};
    CORBA::ORB_ptr made =
        CORBA::ORB_init(count, arguments, "omniORB4", reinterpret_cast<const char*(*)[2]>(options.data()));
    call_context::install();
    client_lines::install();
    // Stored last, so that no other thread gets the ORB before the installs are done. Until then
    // nothing called here may call `orb` or `configure`: the mutex is not recursive.
    running.store(made, std::memory_order_release);
    return made;
}

// Copies the texts, so the caller may free them. False means that the ORB already runs and nothing
// was taken.
bool configure(const char* const (*options)[2], size_t count) {
    std::lock_guard lock(starting);
    if (running.load()) return false;
    for (size_t i = 0; i < count; ++i) furtherOptions.emplace_back(options[i][0], options[i][1]);
    return true;
}

// ---- exceptions

CorvStatus statusOf(const CORBA::SystemException& exception) {
    const char* name = exception._name();
#define ROW(status, exceptionName, scriptClass, number) \
    if (std::strcmp(name, #exceptionName) == 0) return corv_##status;
    CORV_SYSTEM_EXCEPTIONS(ROW)
#undef ROW
    return corv_unknown;
}

// Never returns: a status outside the table, even one for success, throws UNKNOWN. Minor code and
// completion of an exception that went through `statusOf` are not restored.
void raise(int32_t status) {
    switch (status) {
#define ROW(status, exceptionName, scriptClass, number) \
    case number: throw CORBA::exceptionName(0, CORBA::COMPLETED_MAYBE);
        CORV_SYSTEM_EXCEPTIONS(ROW)
#undef ROW
    default: throw CORBA::UNKNOWN(0, CORBA::COMPLETED_MAYBE);
    }
}

// ---- the log

void logTo(void (*log)(const char* line)) {
    logger = log;
}

// Keeps one message on one line: "a\nb\n" arrives as "a\x0Ab". Bytes from 0x80 up pass unchanged,
// so UTF-8 survives.
void log(const char* line) {
    // Read once, so that a change by `logTo` cannot come between check and call.
    void (*const to)(const char*) = logger;
    if (!to) return;
    std::string clean;
    for (const char* c = line; *c; ++c) {
        const auto byte = static_cast<unsigned char>(*c);
        char escape[8];
        if (byte >= 0x20 && byte != 0x7F)
            clean += *c;
        else if (c[1]) {   // not the line's end
            std::snprintf(escape, sizeof escape, "\\x%02X", byte);
            clean += escape;
        }
    }
    to(clean.c_str());
}

}   // namespace broker

void CorvORB_log(const char* format, ...) {
    char line[512];
    va_list arguments;
    va_start(arguments, format);
    // Cuts longer messages to 511 characters.
    std::vsnprintf(line, sizeof line, format, arguments);
    va_end(arguments);
    broker::guarded([&] { broker::log(line); });
}

// ---- what callers set

CorvORB* new_CorvORB(int32_t* status, int32_t argumentCount, char** arguments) {
    auto* made = static_cast<broker::Settings*>(CorvMemory__alloc(nullptr, sizeof(broker::Settings), 0));
    if (!made) {
        *status = corv_no_memory;
        return nullptr;
    }
    *made = {};
    *status = broker::guarded([&] {
        broker::orb();
        for (int32_t i = 0; i < argumentCount && arguments[i]; ++i) {
            // A name and its value are two arguments, or one with a blank in between.
            std::string name = arguments[i], value;
            if (const size_t blank = name.find(' '); blank != std::string::npos) {
                value = name.substr(blank + 1);
                name.resize(blank);
            } else if (i + 1 < argumentCount && arguments[i + 1]) {
                // Taken for unknown names as well, so that their value is not read as the next
                // name.
                value = arguments[++i];
            }
            if (strcasecmp(name.c_str(), "-ORBNameServiceURL") == 0) {
                // `>=` leaves room for the closing zero.
                if (value.size() >= sizeof made->nameService) throw CORBA::BAD_PARAM(0, CORBA::COMPLETED_NO);
                std::memcpy(made->nameService, value.c_str(), value.size() + 1);
            } else if (strcasecmp(name.c_str(), "-ORBclientCallTimeOutPeriod") == 0) {
                made->callTimeOut = static_cast<uint32_t>(std::strtoul(value.c_str(), nullptr, 10));
            }   // others are for brokers of other makes
        }
    });
    if (*status == corv_ok) return reinterpret_cast<CorvORB*>(made);
    // The caller gets either the settings or null with the reason in `status`, never both.
    CorvMemory__free(made, 1);
    return nullptr;
}

CorvORB* CorvORB_init(int32_t* status, int32_t argumentCount, char** arguments) {
    return new_CorvORB(status, argumentCount, arguments);
}

CorvORB* default_CorvORB() {
    int32_t status;
    return new_CorvORB(&status, 0, nullptr);
}

int32_t CorvORB_async(CorvORB*) {
    return 0;
}

int32_t CorvStream_getReplyAsync(CorvStream*) {
    return 1;
}
