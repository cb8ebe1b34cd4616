// A small application server: a session manager for one user, with components that scripts have no part in.
//
// Every component has a factory. Instances answer the operations of `Instance`, and whoever asks the manager for "state" is told which
// names and interfaces were asked for since, and how many sessions and instances live.

#pragma once

#include <unistd.h>
#include <string>

#include "../other_process.h"
#include "appserver/client_library/stub_call.h"

namespace small_server {

inline void serve() {
    execl("/proc/self/exe", "test_corvane_client", "--gtest_also_run_disabled_tests",
          "--gtest_filter=Server.DISABLED_Serves", nullptr);
}

inline std::string stateOf(const std::string& location) {
    int32_t status = 0;
    CorvORB* orb = corvane::library().new_CorvORB(&status, 0, nullptr);
    const corvane::Reference manager(corvane::library().CorvORB_string_to_object(&status, orb, location.c_str()));
    corvane::library().CorvMemory__free(orb, 1);
    corvane::StubCall call("Manager", "state", manager.get());
    call.send();
    corvane::ReceivedText text;
    call->readString(text.out());
    call.finish();
    return text.get();
}

}   // namespace small_server
