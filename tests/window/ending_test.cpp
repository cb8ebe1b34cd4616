// However an application ends, no window stays open: the fixture looks.

#include "fixture.h"

#include <fstream>

namespace {

// Clicking the button of the main window runs this. Texts that are handed to Note come back.
std::string notesAfter(const std::string& clicked, std::vector<std::function<void(Application&)>> more = {}) {
    const TemporaryFolder folder;
    Application application({{"test.sra",
                              "global type test from Application\n string Notes\nend type\nforward prototypes\n "
                              "subroutine Note (string text)\n"
                              "end prototypes\npublic subroutine Note (string text)\n integer f = FileOpen(\"" +
                                  folder.path() +
                                  "/notes\", ByLine, ForWrite)\n FileWrite(f, text)\n FileClose(f)\nend subroutine\n"
                                  "event Open ()\n Note(\"opened\")\n Open(main)\nend event\nevent Close ()\n "
                                  "Note(\"ended\")\nend event\n"},
                             {"main.srw",
                              "global type main from Window\nend type\ntype go from PushButton within main\nend type\n"
                              "event go.Clicked ()\n " +
                                  clicked + "\nend event\nevent Close ()\n test.Note(\"closed\")\nend event\n"},
                             {"other.srw", "global type other from Window\nend type\n"}});
    Application::Steps steps{[&] { clickOn(application.window("go")); }};
    for (const auto& step : more) steps.push_back([&, step] { step(application); });
    application.run(steps);
    std::ifstream file(folder.path() + "/notes");
    std::string notes;
    for (std::string line; std::getline(file, line);) notes += line.substr(0, line.find('\r')) + " ";
    return notes;
}

TEST(EndingTest, ScriptsEndTheApplication) {
    EXPECT_EQ(notesAfter("Close(main)"), "opened closed ended ");
    EXPECT_EQ(notesAfter("halt"), "opened ended ");
    EXPECT_EQ(notesAfter("halt now"), "opened ");
    EXPECT_EQ(notesAfter("Open(other)\n halt"), "opened ended ");
}

TEST(EndingTest, AnErrorThatNobodyCatchesIsToldAndEndsIt) {
    EXPECT_EQ(notesAfter("integer none = 0\n none = 1 / none"), "opened ");
    EXPECT_EQ(takeBoxes().size(), 1u);
}

TEST(EndingTest, TheNextWindowMayOpenWhenTheLastHasClosed) {
    EXPECT_EQ(notesAfter("Close(main)\n Open(other)",
                         {[](Application& application) { SendMessageA(application.window("other"), WM_CLOSE, 0, 0); }}),
              "opened closed ended ");
}

TEST(EndingTest, AnApplicationStartsAnew) {
    EXPECT_EQ(notesAfter("Restart()",
                         {[](Application& application) { SendMessageA(application.window("main"), WM_CLOSE, 0, 0); }}),
              "opened opened closed ended ");
}

}   // namespace
