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

// The inner event can read the text that it was fired with, and the outer one's only where all memory can be read.
TEST(SecuredWindows, ReadNoMemoryOfOthers) {
    for (const bool isSecured : {true, false}) {
        Application application(
            {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
             {"main.srw",
              "global type main from Window\n event Outer ()\n event Inner ()\n long Place\nend type\n"
              "event Open ()\n TriggerEvent(\"outer\", 0, \"first\")\nend event\n"
              "event Outer ()\n Place = Message.LongParameter\n TriggerEvent(\"inner\", 0, \"second\")\n"
              " Title += String(Place, \"address\")\nend event\n"
              "event Inner ()\n Title = String(Message.LongParameter, \"address\") + String(Place, \"address\")\n"
              "end event\n"}});
        application.session()->secured = isSecured ? secured_plugin : 0;
        application.run({[&] {
            char title[40] = "";
            GetWindowTextA(application.window("main"), title, sizeof title);
            EXPECT_STREQ(title, isSecured ? "secondfirst" : "secondfirstfirst");
            SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
        }});
    }
}

}   // namespace
