// Programs that run a session themselves and reach its scripts.

#include "ole/server/host_functions.h"

#include "fixture.h"

TEST_F(Automation, HostsFindApplications) {
    Compiled application(Compiled::Sources{
        {"n_application.sra", "global type n_application from Application\nend type\n"},
        {"w_main.srw", "global type w_main from Window\nend type\nevent long Timer ()\nreturn 0\nend event\n"}});
    ASSERT_EQ(application.messages, "");
    obThis* session = application.session();
    const std::string file = application.library();
    const char* const libraries[] = {"none.kzl", file.c_str()};
    EXPECT_EQ(KZOLE_ObGlobalRefInLib(session, "n_application", libraries, 2), 1);
    EXPECT_EQ(KZOLE_ObGlobalRefInLib(session, "n_application", libraries, 1), 0);
    EXPECT_EQ(KZOLE_ObGlobalRefInLib(session, "w_main", libraries, 2), 0);
}
