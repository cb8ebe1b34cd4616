// Functions that deal with the application that runs: starting it anew, its errors, what it knows of itself.

#include "window/application.h"
#include "fixture.h"
#include "objmgr/session/session.h"
#include "window/runtime.h"

namespace {

class ApplicationTest : public Functions {
protected:
    // Runs an application whose events do this. What they noted comes back, a line for each note.
    std::string run(const std::string& open, const std::string& systemError = "") {
        Compiled application(
            {{"test.sra",
              "global type test from Application\n event long Open (string commandline)\n"
              " event long SystemError ()\n event long Close ()\n event long Told (long n)\nend type\n"
              "forward prototypes\n subroutine Note (string text)\nend prototypes\n"
              "public subroutine Note (string text)\n"
              " integer f = FileOpen(\"notes\", ByLine, ForWrite)\n FileWrite(f, text)\n FileClose(f)\n"
              "end subroutine\n"
              "event long Open (string commandline)\n" +
                  open +
                  "\n return 0\nend event\n"
                  "event long Told (long n)\n"
                  " if IsNull(n) then Note(String(Message.WordParameter + Message.LongParameter))\n return 5\nend "
                  "event\n"
                  "event long SystemError ()\n" +
                  systemError +
                  "\n return 0\nend event\n"
                  "event long Close ()\n Note(\"closed\")\n return 0\nend event\n"}});
        EXPECT_EQ(application.messages, "");
        obThis* session = application.session();
        ob_end_run(session);
        if (!session->window_data) FN_Init(session, session->heap, 0, 0);
        int32_t exitCode = 0, succeeded = 0;
        FN_RunApplicationChecked(session, application.library().c_str(), "test", "one two", &exitCode, &succeeded);
        FN_Uninit(session);
        EXPECT_TRUE(succeeded);
        return read("notes");
    }
};

TEST_F(ApplicationTest, RestartOpensItAgain) {
    EXPECT_EQ(run("Note(\"opened \" + CommandParm())\n if FileLength(\"notes\") < 20 then Restart()"),
              "opened one two\r\nopened one two\r\nclosed\r\n");
}

TEST_F(ApplicationTest, EachRunHasItsOwnClock) {
    EXPECT_EQ(run("if FileLength(\"notes\") < 5 then\n  Sleep(1)\n  Note(String(CPU() >= 1000))\n  Restart()\n"
                  " else\n  Note(String(CPU() < 1000))\n end if"),
              "true\r\ntrue\r\nclosed\r\n");
}

TEST_F(ApplicationTest, ErrorsOfAScriptsOwn) {
    EXPECT_EQ(run("PopulateError(5, \"x\")\n Note(String(Error.Number) + Error.Text)\n SignalError(7, \"y\")\n"
                  " SignalError()",
                  "Note(\"error \" + String(Error.Number) + Left(Error.Text, 9))"),
              "5x\r\nerror 7y at line\r\nerror 7y at line\r\nclosed\r\n");
}

TEST_F(ApplicationTest, FiresEventsByName) {
    EXPECT_EQ(
        run("if PostEvent(\"TOLD\", 3, 4) then Note(String(TriggerEvent(\"told\", 1, 2)))\n"
            " Note(String(TriggerEvent(\"Missing\")) + String(TriggerEvent(OnIdle)) + String(PostEvent(OnPageUp)))\n"
            " string s\n SetNull(s)\n if IsNull(TriggerEvent(s)) then TriggerEvent(OnSystemError, 0, \"text\")\n"
            " Note(String(Message.LongParameter))",
            "Note(\"error\")"),
        "3\r\n1\r\n-1-1false\r\nerror\r\n0\r\n7\r\nclosed\r\n");
}

TEST_F(ApplicationTest, KnowsItself) {
    EXPECT_EQ(run("Application a\n a = GetApplication()\n Note(ClassName(a))\n if a = this then Note(\"same\")"),
              "test\r\nsame\r\nclosed\r\n");
}

TEST_F(ApplicationTest, TheActionCodeGoesToTheMessage) {
    EXPECT_EQ(run("PushButton b\n b = create PushButton\n Note(String(b.SetActionCode(70000)))\n"
                  " if Message.Processed then Note(String(Message.Result))"),
              "1\r\n70000\r\nclosed\r\n");
}

TEST_F(ApplicationTest, ADebuggerMakesItReadyAndGivesTheSessionBack) {
    Compiled application(Compiled::Sources{{"test.sra", "global type test from Application\nend type\n"}});
    obThis* session = application.session();
    ob_end_run(session);
    if (!session->window_data) FN_Init(session, session->heap, 0, 0);
    const ob_group_class_id before = session->appl_class;
    EXPECT_EQ(
        FN_StartCorvaneDebug(session, nullptr, application.library().c_str(), "none", nullptr, nullptr, 0, nullptr), 0);
    EXPECT_EQ(FN_RtActive(session), 0);
    EXPECT_EQ(
        FN_StartCorvaneDebug(session, nullptr, application.library().c_str(), "test", nullptr, nullptr, 0, nullptr), 1);
    EXPECT_EQ(FN_RtActive(session), 1);
    EXPECT_EQ(FN_StopCorvaneDebug(session), 1);
    EXPECT_EQ(FN_RtActive(session), 0);
    EXPECT_EQ(session->appl_class.handle, before.handle);
    FN_Uninit(session);
}

}   // namespace
