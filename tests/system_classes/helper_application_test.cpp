// An application beside the running one: a session and a thread of its own.

#include <unistd.h>

#include <string>

#include "../compiler/fixture.h"
#include "platform/testing.h"
#include "sessions/unfinished.h"
#include "window/runtime.h"

namespace {

TEST(HelperApplications, OpenOnAThreadOfTheirOwn) {
    Compiled application(Compiled::Sources{{"helper.sra", R"(global type helper from Application
end type
external prototypes
   function long mkdir (readonly string name, long mode) library "libc.so.6"
end prototypes
event long Open (string commandline)
   mkdir(commandline, 448)
   return 0
end event
)"}});
    ASSERT_EQ(application.messages, "");
    const char* const library = application.library().c_str();
    int32_t status = 7;
    EXPECT_EQ(FN_RunHelperApp(nullptr, "nobody", &library, 1, 0, "", application.session(), &status), nullptr);
    EXPECT_EQ(status, 2);
    const testing_platform::TemporaryFolder folder;
    const std::string made = folder.path() + "/made by the helper";
    ASSERT_NE(FN_RunHelperApp(nullptr, "helper", &library, 1, 0, made.c_str(), application.session(), &status),
              nullptr);
    EXPECT_EQ(status, 0);
    for (int i = 0; i < 500 && access(made.c_str(), F_OK) != 0; ++i) usleep(10000);
    EXPECT_EQ(access(made.c_str(), F_OK), 0);
    FN_TerminateHelperApps();
    waitForUnfinished(application.session());   // their threads use the process's own data to the last
}

}   // namespace
