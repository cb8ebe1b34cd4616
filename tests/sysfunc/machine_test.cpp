// Folders, settings, the registry, other programs, and what a run tells about itself.

#include <chrono>
#include <thread>

#include "fixture.h"
#include "foundation/text/storage_text.h"
#include "objmgr/session/session.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "platform/process.h"
#include "toolkit/message.h"

namespace {

using MachineTest = Functions;

TEST_F(MachineTest, Folders) {
    write("here", "x");
    write("there", "y");
    expectResults({
        {"CreateDirectory(\"sub\") * 10 + CreateDirectory(\"sub\")", "9"},
        {"DirectoryExists(\"sub\") and not DirectoryExists(\"here\") and not DirectoryExists(\"missing\")", "true"},
        {"FileCopy(\"here\", \"there\") * 10 + FileCopy(\"here\", \"there\", true)", "-9"},
        {"FileMove(\"here\", \"there\") * 10 + FileMove(\"here\", \"sub/moved\")", "-9"},
        {"string s\n ChangeDirectory(\"sub\")\n s = GetCurrentDirectory()\n ChangeDirectory(\"..\")\n"
         " return Right(s, 4)",
         "\\sub"},
        {"ChangeDirectory(\"missing\") * 10 + RemoveDirectory(\"sub\")", "-11"},
    });
    EXPECT_EQ(read("there"), "x");
    EXPECT_EQ(read("sub/moved"), "x");
}

TEST_F(MachineTest, PathsOfLettersThatTakeSeveralBytesMayBeAsLongAsOthers) {
    write("here", "x");
    const std::string make = "string folder, file\n folder = FillW(\"ж\", 100)\n file = folder + \"/\" + folder\n ";
    expectResults({
        {make + "CreateDirectory(folder)\n FileCopy(\"here\", file)\n return String(FileExists(file)) + "
                "String(FileLength(file)) + String(FileDelete(file)) + String(FileExists(file))",
         "true1truefalse"},
        {make + "ChangeDirectory(folder)\n CreateDirectory(folder)\n ChangeDirectory(folder)\n "
                "folder = GetCurrentDirectory()\n ChangeDirectory(\"../..\")\n return Right(folder, 2)",
         "ж"},
    });
    std::string path = "C:\\";
    for (int i = 0; i < 200; ++i) path += "ж";
    testing_platform::answerFileDialog(path);
    expectResults({{"string p, f\n GetFileOpenName(\"t\", p, f)\n return LenW(p)", "203"}});
}

TEST_F(MachineTest, ChoosingFiles) {
    const std::string choose = "string p = \"old\", f\n integer n = GetFileOpenName(\"t\", p, f)\n";
    testing_platform::answerFileDialog("");
    expectResults({{choose + "return String(n) + p + f", "0old"}});
    testing_platform::answerFileDialog("C:\\data\\x.txt");
    expectResults({{choose + "return String(n) + p + f", "1C:\\data\\x.txtx.txt"}});
    testing_platform::answerFileDialog("C:\\b.txt");
    expectResults(
        {{"string p = \"C:\\data\\proposed.txt\", f\n GetFileSaveName(\"t\", p, f)\n return p + f", "C:\\b.txtb.txt"}});
    testing_platform::answerFileDialog(std::string("C:\\data\0a\0b", 11));
    expectResults(
        {{"string p, f[]\n GetFileOpenName(\"t\", p, f, \"txt\", \"Texts,*.txt\")\n"
          " return p + String(UpperBound(f)) + f[1] + f[2]",
          "C:\\data2ab"}});
    testing_platform::answerFileDialog("C:\\data");
    expectResults({{"string f\n return String(GetFolder(\"t\", f)) + f", "1C:\\data"}});
}

TEST_F(MachineTest, ProfileFiles) {
    write("x.ini", "[a]\nn=70\ns=text\n");
    const std::string file = "\"" + read("x.ini").substr(0, 0) + "x.ini\", \"a\", ";
    expectResults({
        {"ProfileInt(" + file + "\"n\", 5) * 10 + ProfileInt(" + file + "\"m\", 5)", "705"},
        {"ProfileString(" + file + "\"s\", \"-\") + ProfileString(" + file + "\"t\", \"-\")", "text-"},
        {"SetProfileString(" + file + "\"s\", \"new\")\n return ProfileString(" + file + "\"s\", \"\")", "new"},
        {"SetProfileString(" + file + "\"s\", \"one~ntwo\") * 10 + Len(ProfileString(" + file + "\"s\", \"\"))", "-7"},
        {"string long-one = Fill(\"Łódź,\", 24000)\n SetProfileString(" + file +
             "\"l\", long-one)\n "
             "return ProfileString(" +
             file + "\"l\", \"\") = long-one",
         "true"},
        {"SetProfileString(\"none.ini\", \"a\", \"b\", \"c\")", "-1"},
        {"ProfileString(\"none.ini\", \"a\", \"b\", \"c\")", "c"},
    });
    EXPECT_EQ(read("none.ini"), "");
}

TEST_F(MachineTest, TheRegistry) {
    testing_platform::TemporaryFolder settings;
    testing_platform::setSettingsRoot(settings.path());
    const std::string key = "\"hkey_current_user\\Software\\Test\", ";
    expectResults({
        {"string s\n RegistrySet(" + key +
             "\"s\", \"text\")\n return String(RegistryGet(\"HKEY_CURRENT\\Software\\Test\","
             " \"s\", s)) + s",
         "1text"},
        {"string s = \"old\"\n return String(RegistryGet(" + key + "\"none\", s)) + s", "-1old"},
        {"string s\n return RegistryGet(\"HKEY_NOBODY\\x\", \"s\", s)", "-1"},
        {"ulong n = 7\n return String(RegistryGet(" + key + "\"s\", RegistryNumber, n)) + String(n)", "-17"},
        {"ulong n = 5, m\n RegistrySet(" + key + "\"n\", RegistryNumber, n)\n RegistryGet(" + key +
             "\"n\", RegistryNumber, m)\n"
             " return m",
         "5"},
        {"string s[] = {\"a\", \"\", \"b\"}, t[]\n integer n = RegistrySet(" + key +
             "\"m\", RegistryMultiString, s)\n RegistryGet(" + key +
             "\"m\", RegistryMultiString, t)\n return String(n) + String(UpperBound(t)) + t[1] + t[3]",
         "13ab"},
        {"blob b\n RegistrySet(" + key + "\"b\", RegistryBinary, Blob(\"xyz\"))\n RegistryGet(" + key +
             "\"b\", RegistryBinary, b)\n"
             " return String(b)",
         "xyz"},
        {"blob layout = Blob(Fill(\"xyz\", 30000)), b\n RegistrySet(" + key +
             "\"b\", RegistryBinary, layout)\n "
             "return String(RegistryGet(" +
             key + "\"b\", RegistryBinary, b)) + String(b = layout)",
         "1true"},
        {"string s[]\n RegistryValues(" + key + "s)\n return String(UpperBound(s)) + s[1] + s[4]", "4sb"},
        {"string s[]\n RegistryKeys(\"HKEY_CURRENT_USER\\Software\", s)\n return String(UpperBound(s)) + s[1]",
         "1Test"},
        {"string s[]\n return String(RegistryKeys(" + key + "s)) + String(UpperBound(s))", "10"},
        {"string s[]\n RegistryDelete(" + key + "\"s\")\n RegistryValues(" + key + "s)\n return UpperBound(s)", "3"},
        {"string s[]\n return RegistryDelete(" + key + "\"\") * 10 + RegistryKeys(" + key + "s)", "9"},
    });
}

TEST_F(MachineTest, OtherPrograms) {
    EXPECT_EQ(platform::commandWords(R"(  "C:\a b\x.exe"  one "" t"w o"  \"q\")"),
              (std::vector<std::string>{R"(C:\a b\x.exe)", "one", "", "tw o", "\"q\""}));
    write("prog", "#!/bin/sh\n");
    platform::allowToRun("prog");
    write("split.exe", "#!/bin/sh\nprintf %s \"$1\" > making; mv making split\n");
    platform::allowToRun("split.exe");
    expectResults({
        {"Run(\"sh -c ~\"echo $0 $1 $2 $3 > made; mv made done~\" 'a b' ~\"C:\\a b\\new.csv~\" C:\\n\", "
         "WindowMinimized)",
         "1"},
        {"Run(\".\\PROG\")", "1"},
        {"Run(\".\\split.exe C:\\a\\new.csv\")", "1"},
        {"Run(\"no-such-program\") * 10 + Run(\"\")", "-11"},
        {"Run(\"prog\")", "-1"},   // whoever owns the current folder may have put it there
        {"Run(\".\")", "-1"},
    });
    for (int i = 0; i < 500 && (read("done").empty() || read("split").empty()); ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    EXPECT_EQ(read("done"), "'a b' /a b/new.csv /n\n");
    EXPECT_EQ(read("split"), "C:\\a\\new.csv");   // other applications look for the backslashes
}

TEST_F(MachineTest, TheRunItself) {
    testing_platform::setClock(2026, 12, 23);
    expectResults(
        {
            {"Environment e\n integer n = GetEnvironment(e)\n return String(n) + String(e.Developing) +"
             " String(e.MajorVersion) + String(e.FixVersion) + String(e.Colors)",
             "118416777216"},
            {"CPU()", "5000"},
            {"CommandParm()", "/x y"},
            {"Yield()", "false"},
        },
        [](obThis* session) {
            session->window_data->startTick = GetTickCount();
            session->window_data->commandLine = kzstg_strdup(session->heap, "/x y", nullptr);
            testing_platform::advanceClock(5000);
        });
}

// A wish to end the thread ends the script's work, and is still there for the loop that started it.
TEST_F(MachineTest, YieldingDispatchesMessages) {
    testing_platform::setClock(2026, 12, 23);
    expectResults(
        {
            {"Yield()", "true"},
            {"Yield()", "false"},
        },
        [](obThis* session) {
            session->script_flags |= yield_dispatches;
            SetTimer(0, 0, 1, [](HWND, uint32_t, uint32_t timer, uint32_t) { KillTimer(0, timer); });
            testing_platform::advanceClock(100);
        });
    expectResults({{"try\n Yield()\n catch (RuntimeError e)\n return e.Number\n end try\n return 0", "6"}},
                  [](obThis* session) {
                      session->script_flags |= yield_dispatches;
                      PostQuitMessage(0);
                  });
    MSG message;
    EXPECT_EQ(GetMessageA(&message, 0, 0, 0), 0);
}

}   // namespace
