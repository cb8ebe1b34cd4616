// Paths in both forms, drives, names in the wrong case, searching.

#include "platform/path.h"

#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <thread>

#include "platform/environment.h"
#include "platform/file.h"
#include "platform/testing.h"

using namespace platform;

namespace {

using testing_platform::setDrive;

void write(const std::string& path, const std::string& text = "x") {
    std::filesystem::create_directories(std::filesystem::path(path).parent_path());
    std::ofstream(path) << text;
}

std::string currentFolder() {
    char path[260];
    return {path, GetCurrentDirectoryA(sizeof path, path)};
}

class Path : public testing::Test {
protected:
    testing_platform::TemporaryFolder folder;
    const std::string& root = folder.path();
};

TEST_F(Path, HasOneSystemFormForEveryWayToWriteIt) {
    setDrive('D', root);
    ASSERT_EQ(SetCurrentDirectoryA("/usr"), 1);
    const struct {
        std::string path, system;
    } cases[] = {
        {R"(C:\data\x.ini)", R"(C:\data\x.ini)"},
        {"/data/x.ini", R"(C:\data\x.ini)"},
        {R"(C:/data\\one/..\.\x.ini)", R"(C:\data\x.ini)"},
        {R"(C:\..\..\x)", R"(C:\x)"},
        {"C:/data/", R"(C:\data\)"},
        {"/", R"(C:\)"},
        {"x.ini", R"(C:\usr\x.ini)"},
        {"C:x.ini", R"(C:\usr\x.ini)"},
        {R"(..\x.ini)", R"(C:\x.ini)"},
        {R"(\x.ini)", R"(C:\x.ini)"},
        {"D:x.ini", R"(D:\x.ini)"},
        {root + "/deep/x.ini", R"(D:\deep\x.ini)"},
        {root + "x", R"(C:)" + systemPath(root + "x").substr(2)},
        {R"(\\server\share\one\..\..\x)", R"(\\server\share\x)"},
    };
    for (const auto& one : cases) EXPECT_EQ(systemPath(one.path), one.system) << one.path;
}

TEST_F(Path, FindsNamesInTheWrongCaseButPrefersTheExactOne) {
    write(root + "/Data/Read.Me");
    write(root + "/Data/\xC4pfel.txt");   // as a program wrote it that knew nothing of UTF-8
    const struct {
        std::string path, host;
    } cases[] = {
        {"/Data/Read.Me", "/Data/Read.Me"},
        {R"(\DATA\read.me)", "/Data/Read.Me"},
        {"/data/\xE4PFEL.TXT", "/Data/\xC4pfel.txt"},
        {"/data/New.txt", "/Data/New.txt"},   // to be created: under the folder's real name
        {"/data/New/Deep.txt", "/Data/New/Deep.txt"},
    };
    for (const auto& one : cases) EXPECT_EQ(hostPath(root + one.path), root + one.host) << one.path;

    write(root + "/data/read.me");
    EXPECT_EQ(hostPath(root + "/data/read.me"), root + "/data/read.me");
    EXPECT_EQ(hostPath(root + "/data/READ.ME"), root + "/data/read.me");
}

TEST_F(Path, SeesWhatIsNewInAFolderThatItKnows) {
    write(root + "/One");
    std::this_thread::sleep_for(std::chrono::milliseconds(150));   // names are kept when a folder has settled
    EXPECT_EQ(hostPath(root + "/ONE"), root + "/One");
    EXPECT_EQ(hostPath(root + "/TWO"), root + "/TWO");
    write(root + "/Two");
    EXPECT_EQ(hostPath(root + "/TWO"), root + "/Two");
    std::filesystem::remove(root + "/One");
    EXPECT_EQ(hostPath(root + "/ONE"), root + "/ONE");
}

TEST_F(Path, KeepsTheCurrentDirectoryOnItsDrive) {
    write(root + "/Work/x.ini");
    setDrive('D', root);
    EXPECT_EQ(GetLogicalDrives(), 0b1100u);
    ASSERT_EQ(SetCurrentDirectoryA(R"(d:\work)"), 1);
    EXPECT_EQ(currentFolder(), R"(D:\Work)");
    for (const char* path : {"x.ini", "D:x.ini", R"(\Work\x.ini)", R"(D:\..\Work\x.ini)"})
        EXPECT_EQ(hostPath(path), root + "/Work/x.ini") << path;

    for (const char* unmapped : {R"(E:\x.ini)", R"(\\)", R"(\\server:)"}) EXPECT_EQ(hostPath(unmapped), "");
    EXPECT_EQ(SetCurrentDirectoryA(R"(E:\)"), 0);
    EXPECT_EQ(GetLastError(), ERROR_PATH_NOT_FOUND);
    EXPECT_EQ(currentFolder(), R"(D:\Work)");
}

TEST_F(Path, KeepsNamesAsTheyAreAndFindsThemInTheOtherCase) {
    for (const char* name : {"Grüße €.txt", "表ソ.txt", "\xFC.txt"}) {
        const std::string path = root + "/" + name;
        write(path);
        EXPECT_EQ(hostPath(root + "\\" + name), path);
        EXPECT_EQ(systemPath(path), systemPath(root) + "\\" + name);
        WIN32_FIND_DATAA found;
        FindClose(FindFirstFileA((root + "\\*.TXT").c_str(), &found));
        EXPECT_STREQ(found.fileName, name);
        std::filesystem::remove(path);
    }
    write(root + "/Äpfel/Öl.txt");
    EXPECT_EQ(hostPath(root + "/äPFEL/öL.TXT"), root + "/Äpfel/Öl.txt");
}

TEST_F(Path, FindsAndMakesNothingInADeletedCurrentDirectory) {
    ASSERT_TRUE(std::filesystem::create_directory(root + "/gone"));
    ASSERT_EQ(SetCurrentDirectoryA((root + "/gone").c_str()), 1);
    std::filesystem::remove(root + "/gone");
    EXPECT_EQ(currentFolder(), systemPath(root + "/gone"));
    EXPECT_EQ(hostPath("x.ini"), root + "/gone/x.ini");
}

TEST_F(Path, GivesTheFullPathWithItsNameOrTheRoomItNeeds) {
    char buffer[14];
    char* name;
    EXPECT_EQ(GetFullPathNameA("/data/x.ini", 14, buffer, &name), 13u);
    EXPECT_STREQ(buffer, R"(C:\data\x.ini)");
    EXPECT_STREQ(name, "x.ini");
    buffer[0] = 0;
    EXPECT_EQ(GetFullPathNameA("/data/x.ini", 13, buffer, &name), 14u);
    EXPECT_STREQ(buffer, "");
    GetFullPathNameA("/data/", 14, buffer, &name);
    EXPECT_EQ(name, nullptr);
}

TEST_F(Path, SearchesTheCurrentDirectoryAndTheSearchPath) {
    write(root + "/here/One.txt");
    write(root + "/here/test_platform");   // has a namesake beside the program
    write(root + "/there/one.txt");
    write(root + "/there/two.txt");
    write(root + "/there/sort");
    write(root + "/last/two.txt");
    ASSERT_EQ(SetCurrentDirectoryA((root + "/here").c_str()), 1);
    SetEnvironmentVariableA("PATH", (root + "/missing:" + root + "/there:" + root + "/last").c_str());
    const std::string lists = systemPath(root + "/last") + ";" + systemPath(root + "/there");
    const struct {
        const char *path, *name, *extension;
        std::string found;
    } cases[] = {
        {nullptr, "one.txt", nullptr, root + "/here/one.txt"},
        {nullptr, "test_platform", nullptr, root + "/here/test_platform"},
        {nullptr, "TWO", ".txt", root + "/there/TWO.txt"},
        {lists.c_str(), "two.txt", ".ini", root + "/last/two.txt"},
        {lists.c_str(), "one.txt", nullptr, root + "/there/one.txt"},
        {nullptr, "three.txt", nullptr, ""},
        {nullptr, "sort", nullptr, ""},
        {lists.c_str(), "sort", nullptr, root + "/there/sort"},
        {nullptr, "", nullptr, ""},
    };
    for (const auto& one : cases) {
        char found[260] = "";
        SearchPathA(one.path, one.name, one.extension, sizeof found, found, nullptr);
        EXPECT_EQ(found, one.found.empty() ? "" : systemPath(one.found)) << one.name;
    }
}

}   // namespace
