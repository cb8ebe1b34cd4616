// Windows of a secured session: their controls load no library that the script names.

#include "fixture.h"
#include "platform/module.h"

namespace {

TEST(SecuredWindows, LoadNoLibraries) {
    for (const bool isSecured : {true, false}) {
        Application application(
            {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
             {"main.srw",
              "global type main from Window\nend type\n"
              "type own from UserObject within main\n UserObjectKind ObjectType = UserObjectExternal\n"
              " string ClassName = \"static\"\n string LibraryName = \"Outside80.dll\"\nend type\n"}});
        application.session()->secured = isSecured ? secured_plugin : 0;
        application.run({[&] {
            EXPECT_TRUE(application.window("own"));
            EXPECT_EQ(GetModuleHandleA("Outside80.dll") != nullptr, !isSecured);
            SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
        }});
    }
}

}   // namespace
