// The process's one object request broker.
//
// It starts with the first reference or call, or when a server opens. What callers set for "their" broker is kept beside it. A client
// opens no port.

#pragma once

#include <functional>
#include <string>

#include <omniORB4/CORBA.h>

#include "appserver/client_library/stream.h"

namespace broker {

// What a caller has set. It lies in client memory as one block, since callers free it as one.
struct Settings {
    char nameService[512];   // where names are looked up: "iiop://host:port"
    uint32_t callTimeOut;    // in ms; 0: none
};

CORBA::ORB_ptr orb();   // stays the broker's; throws a system exception when it can't be had
// Before the first `orb()`: pairs of names and values. False when it runs already.
bool configure(const char* const (*options)[2], size_t count);

CorvStatus statusOf(const CORBA::SystemException& exception);
[[noreturn]] void raise(int32_t status);   // the system exception of that number

// Runs what may throw; the result is a status.
template <class Work>
int32_t guarded(Work work) noexcept {
    try {
        work();
        return corv_ok;
    } catch (const CORBA::SystemException& exception) {
        return statusOf(exception);
    } catch (const std::exception&) {
        return corv_no_memory;
    } catch (...) {   // other exceptions of the broker, which are no standard ones
        return corv_unknown;
    }
}

// The same for what `work` makes; nothing when it fails.
template <class Work>
auto guarded(int32_t* status, Work work) noexcept {
    decltype(work()) made{};
    *status = guarded([&] { made = work(); });
    return made;
}

// What the broker calls may throw exceptions of the broker alone.
template <class Work>
void calledByBroker(Work work) {
    try {
        work();
    } catch (const std::exception&) {
        throw CORBA::NO_MEMORY(0, CORBA::COMPLETED_MAYBE);
    }
}

void logTo(void (*log)(const char* line));   // null: nowhere
void log(const char* line);                  // control characters become escapes

}   // namespace broker
