// However an application ends, no window stays open: the fixture looks.

#include "fixture.h"
#include "toolkit/input.h"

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

// Menus, drops and response windows have loops of their own, and a timer comes in any of them.
TEST(EndingTest, ScriptsEndTheApplicationOutOfAnyLoop) {
    enum Place { in_menu, in_drop, in_timer, in_response_window, while_it_opens, places };
    for (const char* ending : {"none = 1 / none", "halt", "halt now"})
        for (int place = in_menu; place < places; ++place) {
            SCOPED_TRACE(std::string(ending) + " " + std::to_string(place));
            const auto event = [&](const std::string& name, Place own) {
                return "event " + name + " ()\n integer none = 0\n " + (own == place ? ending : "") + "\nend event\n";
            };
            Application application(
                {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
                 {"bar.srm",
                  "global type bar from Menu\nend type\ntype jobs from Menu within bar\nend type\n"
                  "type job from Menu within jobs\nend type\n" +
                      event("job.Clicked", in_menu)},
                 {"main.srw",
                  "global type main from Window\n string MenuName = \"bar\"\nend type\n"
                  "type source from PushButton within main\n boolean DragAuto = true\nend type\n"
                  "type target from PushButton within main\nend type\ntype pops from PushButton within main\nend type\n"
                  "type asks from PushButton within main\nend type\ntype waits from PushButton within main\nend type\n"
                  "event pops.Clicked ()\n MenuObject.Items[1].PopMenu(10, 10)\nend event\n"
                  "event asks.Clicked ()\n Open(ask)\nend event\n"
                  "event waits.Clicked ()\n integer answer = Timer(0.01)\nend event\n" +
                      event("target.DragDrop", in_drop) + event("Timer", in_timer)},
                 {"ask.srw",
                  "global type ask from Window\n WindowType WindowType = WindowResponse\nend type\n"
                  "type yes from PushButton within ask\nend type\n" +
                      event("yes.Clicked", in_response_window) + event("Open", while_it_opens)}});
            const auto clicks = [&](const char* name) { return [&, name] { clickOn(application.window(name)); }; };
            const Application::Steps steps[] = {{clicks("pops"), [] { typeKey(VK_DOWN), typeKey(VK_RETURN); }},
                                                {[&] {
                                                    pressButton(middleOf(application.window("source")));
                                                    moveMouse(middleOf(application.window("target")));
                                                    releaseButton(middleOf(application.window("target")));
                                                }},
                                                {clicks("waits")},
                                                {clicks("asks"), clicks("yes")},
                                                {clicks("asks")}};
            takeBoxes();
            application.run(steps[place]);
            EXPECT_EQ(takeBoxes().size(), ending[0] == 'n');
        }
}

// Its event Close asks something first. What that leaves open, and what would open later, keeps nobody waiting.
TEST(EndingTest, ATimerEndsTheApplicationAlthoughWindowsOpen) {
    Application application(
        {{"test.sra",
          "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"
          "event Close ()\n Open(ask)\n Open(other)\nend event\n"},
         {"Answers.sru",
          "global type Answers from UserObject\nend type\ntype yes from PushButton within Answers\nend type\n"
          "event yes.Clicked ()\n Close(ask)\nend event\n"},
         {"ask.srw",
          "global type ask from Window\n WindowType WindowType = WindowResponse\nend type\n"
          "type all from Answers within ask\nend type\n"},
         {"main.srw",
          "global type main from Window\nend type\nevent Open ()\n Timer(0.01)\nend event\n"
          "event Timer ()\n halt\nend event\n"},
         {"other.srw",
          "global type other from Window\nend type\ntype name from TextField within other\nend type\n"
          "event name.Destructor ()\n other next\n Open(next)\nend event\n"}});
    const auto answer = [&] { application.control("yes") ? clickOn(application.window("yes")) : application.again(); };
    EXPECT_EQ(application.run({answer}), 0);
}

// Each one that goes opens another one in its place, for which there is none any more.
TEST(EndingTest, AWindowEndsWithAllThatBelongsToIt) {
    for (const char* opens : {"OpenSheet(next, main)", "Open(next, main)"}) {
        SCOPED_TRACE(opens);
        const std::string opening = "next next\n " + std::string(opens);
        Application application(
            {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
             {"main.srw",
              "global type main from Window\n WindowType WindowType = WindowFrame\nend type\n"
              "event Open ()\n " +
                  opening + "\nend event\n"},
             {"next.srw",
              "global type next from Window\n WindowType WindowType = WindowPopup\nend type\n"
              "type name from TextField within next\nend type\n"
              "event name.Destructor ()\n " +
                  opening + "\nend event\n"}});
        application.run({[&] { SendMessageA(application.window("main"), WM_CLOSE, 0, 0); }});
    }
}

TEST(EndingTest, APopupThatEndsWithItsWindowMayAsk) {
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"main.srw", "global type main from Window\nend type\nevent Open ()\n Open(notes, main)\nend event\n"},
         {"notes.srw",
          "global type notes from Window\n WindowType WindowType = WindowPopup\nend type\n"
          "type text from TextField within notes\nend type\nevent text.Destructor ()\n Open(ask)\nend event\n"},
         {"ask.srw", "global type ask from Window\n WindowType WindowType = WindowResponse\nend type\n"}});
    const auto close = [&](const char* name) {
        return [&, name] { SendMessageA(application.window(name), WM_CLOSE, 0, 0); };
    };
    application.run({close("main"), close("ask")});
}

// The second question opens before the first one waits for its answer.
TEST(EndingTest, QuestionsCloseWithTheLastWindow) {
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"main.srw", "global type main from Window\nend type\nevent Clicked ()\n Open(first)\nend event\n"},
         {"first.srw",
          "global type first from Window\n WindowType WindowType = WindowResponse\nend type\n"
          "event Open ()\n Open(second)\nend event\n"},
         {"second.srw", "global type second from Window\n WindowType WindowType = WindowResponse\nend type\n"}});
    const auto send = [&](uint32_t message) {
        return [&, message] { SendMessageA(application.window("main"), message, 0, 0); };
    };
    application.run({send(WM_LBUTTONUP), send(WM_CLOSE)});
}

}   // namespace
