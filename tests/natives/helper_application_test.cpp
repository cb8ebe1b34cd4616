// An application beside the running one: a session and a thread of its own.

#include <unistd.h>

#include <cstdlib>

#include "../compiler/fixture.h"
#include "window/runtime.h"

namespace {

TEST(HelperApplications, OpenOnAThreadOfTheirOwn) {
    // The environment belongs to the whole process, so the script can leave its command line there
    // for the test to find, although it runs on another thread.
    Compiled application(Compiled::Sources{{"helper.sra", R"(global type helper from Application
end type
external prototypes
   function long setenv (readonly string name, readonly string value, long replace) library "libc.so.6"
end prototypes
event long Open (string commandline)
   setenv("KZ_TEST_HELPER", commandline, 1)
   return 0
end event
)"}});
    ASSERT_EQ(application.messages, "");
    const char* const library = application.library().c_str();
    // Neither result below is 7, so each must have been written.
    int32_t status = 7;
    EXPECT_EQ(FN_RunHelperApp(nullptr, "nobody", &library, 1, 0, "", application.session(), &status), nullptr);
    EXPECT_EQ(status, 2);
    ASSERT_NE(FN_RunHelperApp(nullptr, "helper", &library, 1, 0, "hello", application.session(), &status), nullptr);
    EXPECT_EQ(status, 0);
    const char* heard = nullptr;
    // The call returns before Open has run. This looks every 10 milliseconds, 500 times at most,
    // so about 5 seconds pass before the test gives up.
    for (int i = 0; i < 500 && !(heard = getenv("KZ_TEST_HELPER")); ++i) usleep(10000);
    EXPECT_STREQ(heard, "hello");
    FN_TerminateHelperApps();
}

}   // namespace
