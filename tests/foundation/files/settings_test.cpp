// Which file holds the product's settings, and what is read from and written to it.

#include "foundation/files/settings.h"

#include <filesystem>

#include "../file_fixture.h"
#include "platform/module.h"
#include "platform/path.h"

using namespace platform;

namespace {

class Settings : public FileTest {
protected:
    Settings() { testing_platform::setSettingsRoot(in("root")); }

    static std::string file(int32_t create = 0, int32_t size = 260) {
        std::string buffer(260, '#');
        return UtilIniFile(buffer.data(), size, create);
    }
    static std::string get(const char* section, const char* key) {
        char text[100];
        OS_UtilGetProfStr(section, key, "none", text, sizeof text);
        return text;
    }

    std::string besideProgram = systemPath(programFolder()) + "kz.ini";
};

}   // namespace

TEST_F(Settings, LieBesideTheProgramUntilADirectoryIsChosen) {
    EXPECT_EQ(file(), besideProgram);
    EXPECT_EQ(OS_UtilPutInitPath(folder.path().c_str()), 0);   // no settings there
    EXPECT_EQ(file(), besideProgram);

    write("kz.ini");
    EXPECT_NE(OS_UtilPutInitPath((" " + folder.path() + " ").c_str()), 0);
    EXPECT_EQ(file(), folder.path() + "\\kz.ini");
    EXPECT_EQ(file(0, 10), "kz.ini");
    EXPECT_EQ(file(0, 3), "");
    char path[260];
    EXPECT_EQ(OS_UtilGetInitPath(path, sizeof path, "x.txt"), folder.path() + "\\x.txt");
    EXPECT_STREQ(OS_UtilGetInitPath(path, 6, "x.txt"), "x.txt");

    OS_UtilPutInitPath(folder.path().c_str());
    std::remove(in("kz.ini").c_str());
    EXPECT_EQ(file(1), besideProgram);   // and the choice is forgotten
    EXPECT_EQ(file(), besideProgram);
}

TEST_F(Settings, CanBeSavedWhenTheChosenDirectoryHasGone) {
    mkdir(in("chosen").c_str(), 0700);
    write("chosen/kz.ini", "[Section]\nkey=old\n");
    OS_UtilPutInitPath(in("chosen").c_str());
    EXPECT_EQ(get("Section", "key"), "old");
    std::filesystem::remove_all(in("chosen"));
    EXPECT_EQ(OS_UtilGetProfInt(nullptr, "key", 7), 7);
    EXPECT_NE(OS_UtilPutProfStr("Section", "key", "new"), 0);
    EXPECT_EQ(get("Section", "key"), "new");
    std::filesystem::remove(hostPath(besideProgram));
}

TEST_F(Settings, FollowTheUsersOwnProfileWithoutARegisteredDirectory) {
    mkdir(in("root").c_str(), 0700);
    write("root/win.ini", "[Velmorandine]\nInitPath=" + in("old") + "\n");
    EXPECT_EQ(file(), in("old") + "\\kz.ini");
    EXPECT_NE(OS_UtilPutInitPath(""), 0);
    write("root/win.ini", "[Velmorandine]\nInitPath=" + in("old") + "\nInitPath80=D:\n");
    EXPECT_EQ(file(), "D:kz.ini");
}

TEST_F(Settings, TakeOneLineAndShareAnotherFile) {
    write("kz.ini");
    OS_UtilPutInitPath(folder.path().c_str());
    EXPECT_EQ(OS_UtilPutProfStr("Section", "key", "first\n[Other]\nkey=second"), 0);   // has no place on one line
    EXPECT_EQ(get("Section", "key"), "none");
    EXPECT_EQ(get("Other", "key"), "none");
    EXPECT_EQ(OS_UtilGetProfInt("Section", "number", 7), 7);

    char text[4];
    EXPECT_EQ(OS_NetworkSharedProfileAccessible(), 0);
    EXPECT_EQ(OS_NetworkPutProfStr("Section", "number", "8"), 0);
    EXPECT_EQ(OS_NetworkGetProfInt("Section", "number", 7), 7);
    EXPECT_EQ(OS_NetworkGetProfStr("Section", "number", "default", text, sizeof text), 3);
    EXPECT_STREQ(text, "def");
    EXPECT_EQ(OS_NetworkGetProfStr("Section", "number", nullptr, text, sizeof text), 0);

    OS_UtilPutProfStr("kz", "sharedIni", in("shared.ini").c_str());
    EXPECT_NE(OS_NetworkSharedProfileAccessible(), 0);
    EXPECT_NE(OS_NetworkPutProfStr("Section", "number", "8"), 0);
    EXPECT_EQ(OS_NetworkGetProfInt("Section", "number", 7), 8);
    EXPECT_EQ(OS_UtilGetProfInt("Section", "number", 7), 7);
}
