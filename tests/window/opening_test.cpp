// Windows open with what is in them, and leave nothing behind.

#include "fixture.h"

namespace {

const std::string application_source =
    "global type test from Application\nend type\n"
    "event Open ()\n Open(main)\nend event\n";

TEST(OpeningTest, WindowWithControlsOpensAndCloses) {
    Application application({{"test.sra", application_source},
                             {"main.srw",
                              "global type main from Window\n string Title = \"Orders\"\nend type\n"
                              "type caption from Label within main\n string Text = \"Name\"\nend type\n"
                              "type name from TextField within main\n string Text = \"Bert\"\nend type\n"
                              "type find from PushButton within main\n string Text = \"&Find\"\nend type\n"}});
    application.run({[&] {
                         EXPECT_EQ(application.text("main"), "Orders");
                         EXPECT_EQ(application.text("name"), "Bert");
                         EXPECT_EQ(application.text("find"), "&Find");
                         EXPECT_EQ(treeOf(application.window("main")),
                                   "FNWND380 \"Orders\" id 0 at 417, 221 size 190 x 140 style 16CF0000 00000000 focus\n"
                                   "  button \"Name\" id 1000 at 16, 17 size 35 x 16 style 5400000B 00000000\n"
                                   "  edit \"Bert\" id 1001 at 16, 46 size 150 x 22 style 54000080 00000200\n"
                                   "  button \"&Find\" id 1002 at 16, 76 size 80 x 26 style 54000000 00000000\n");
                     },
                     [&] { SendMessageA(application.window("main"), WM_CLOSE, 0, 0); }});
}

}   // namespace
