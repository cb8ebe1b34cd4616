// Profile files: what is read, what a change leaves alone, and several writers at once.

#include "platform/profile.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

#include "platform/code_page.h"
#include "platform/testing.h"
#include "platform/text.h"

namespace {

class ProfileFile : public testing::Test {
protected:
    ProfileFile() { testing_platform::setSettingsRoot(folder_.path()); }

    void write(const std::string& text) { std::ofstream(path()) << text; }
    std::string text() const {
        std::ostringstream text;
        text << std::ifstream(path()).rdbuf();
        return text.str();
    }
    std::string path() const { return folder_.path() + "/app.ini"; }

    static std::string get(const char* section, const char* key, uint32_t size = 100) {
        std::string buffer(size, '#');
        uint32_t length = GetPrivateProfileStringA(section, key, "none", buffer.data(), size, "app.ini");
        EXPECT_EQ(buffer[length], 0);
        buffer.resize(length);
        return buffer;
    }
    static bool set(const char* section, const char* key, const char* value) {
        return WritePrivateProfileStringA(section, key, value, "app.ini");
    }

    testing_platform::TemporaryFolder folder_;
};

}   // namespace

TEST_F(ProfileFile, ReadsValues) {
    write(
        "stray=1\n; remark=2\n[First]\nName = some text \r\nQuoted=\" x \"\nnumber=-42abc\nempty=\n[Second] ; "
        "remark\nname=other\n");
    struct Case {
        const char *section, *key;
        std::string expected;
    };
    const Case cases[] = {
        {"first", "NAME", "some text"}, {"First", "quoted", " x "}, {"First", "empty", ""}, {"SECOND", "name", "other"},
        {"First", "missing", "none"},   {"Third", "name", "none"},  {"", "stray", "none"},
    };
    for (const Case& test : cases) EXPECT_EQ(get(test.section, test.key), test.expected) << test.section << test.key;
    EXPECT_EQ(get("First", "Name", 5), "some");
    EXPECT_EQ(GetPrivateProfileIntA("First", "number", 7, "app.ini"), -42);
    EXPECT_EQ(GetPrivateProfileIntA("First", "missing", 7, "APP.INI"), 7);
    EXPECT_EQ(GetPrivateProfileStringA("First", "missing", nullptr, nullptr, 0, "app.ini"), 0u);
}

TEST_F(ProfileFile, ListsNamesAndCutsTheListWithTwoNuls) {
    write("[one]\na=1\n;c=3\nlong=2\n[two]\n");
    EXPECT_EQ(get("one", nullptr), std::string("a\0long\0", 7));
    EXPECT_EQ(get(nullptr, nullptr), std::string("one\0two\0", 8));
    char buffer[] = "########";
    EXPECT_EQ(GetPrivateProfileStringA("one", nullptr, "", buffer, 6, "app.ini"), 4u);
    EXPECT_EQ(std::string(buffer, 8), std::string("a\0lo\0\0##", 8));
}

TEST_F(ProfileFile, AChangeLeavesEverythingElseAlone) {
    write("; mine\r\n[One]\r\nKey = old\r\n\r\n; next\r\n[Two]\r\nx=1\r\n");
    EXPECT_TRUE(set("one", "KEY", "new"));
    EXPECT_TRUE(set("two", "y", "2"));
    EXPECT_TRUE(set("Three", "z", "3"));
    EXPECT_EQ(text(), "; mine\r\n[One]\r\nKey=new\r\n\r\n; next\r\n[Two]\r\nx=1\r\ny=2\r\n\r\n[Three]\r\nz=3\r\n");
    EXPECT_TRUE(set("Two", "X", nullptr));
    EXPECT_TRUE(set("three", nullptr, nullptr));
    EXPECT_TRUE(set("one", "missing", nullptr));
    EXPECT_EQ(text(), "; mine\r\n[One]\r\nKey=new\r\n\r\n; next\r\n[Two]\r\ny=2\r\n\r\n");
}

TEST_F(ProfileFile, KeepsItsEncoding) {
    const std::string before = "[Größe]\r\nname=Älter\r\n", after = before + "new=ü\r\n";
    const auto wide = [](const std::string& text, bool highFirst) {
        std::u16string units(text.size(), 0);
        units.resize(platform::widenText(units.data(), text.c_str(), static_cast<uint32_t>(units.size() + 1)));
        std::string bytes;
        for (char16_t unit : units) {
            const char low = static_cast<char>(unit), high = static_cast<char>(unit >> 8);
            bytes += highFirst ? std::string{high, low} : std::string{low, high};
        }
        return bytes;
    };
    const auto old = [](const std::string& text) { return platform::inCodePage(text, platform::CodePage::western); };
    const std::string mark = "\xEF\xBB\xBF";
    const struct {
        std::string before, after;
    } cases[] = {
        {before, after},
        {mark + before, mark + after},
        {"\xFF\xFE" + wide(before, false), "\xFF\xFE" + wide(after, false)},
        {"\xFE\xFF" + wide(before, true), "\xFE\xFF" + wide(after, true)},
        {old(before), old(after)},
    };
    for (const auto& one : cases) {
        write(one.before);
        EXPECT_EQ(get("GRÖßE", "NAME"), "Älter");
        EXPECT_TRUE(set("größe", "new", "ü"));
        EXPECT_EQ(text(), one.after);
    }
    EXPECT_TRUE(set("Größe", "new", "ł"));   // which the old code page lacks
    EXPECT_EQ(text(), before + "new=ł\r\n");
    EXPECT_TRUE(set("Größe", "new", "half \xC3"));   // must not make the file an old one
    EXPECT_EQ(get("Größe", "name"), "Älter");
}

TEST_F(ProfileFile, NoValueBecomesAnotherKeyOrSection) {
    EXPECT_FALSE(set("one", "key", "value\r\n[two]\nother=1"));
    EXPECT_EQ(get("one", "key"), "none");
    EXPECT_EQ(get("two", "other"), "none");
    for (const char* name : {"", " ", "a=b", "a\nb=c", ";a", "[a"}) EXPECT_FALSE(set("one", name, "1")) << name;
    EXPECT_FALSE(set("a]\n[b", "key", "1"));
    EXPECT_TRUE(set("list[1]", "key", "kept"));
    EXPECT_EQ(get("list[1]", "key"), "kept");
}

TEST_F(ProfileFile, SeesWhatOthersWrite) {
    write("[one]\nkey=1\n");
    EXPECT_EQ(get("one", "key"), "1");
    write("[one]\nkey=22\n");
    EXPECT_EQ(get("one", "key"), "22");
    std::remove(path().c_str());
    EXPECT_EQ(get("one", "key"), "none");
}

TEST_F(ProfileFile, KeepsLinksAndRightsAndReportsWhatCannotBeWritten) {
    write("[one]\n");
    chmod(path().c_str(), 0640);
    const std::string neighbour = path() + ".new";   // a person's own, as it comes with an upgrade
    std::ofstream(neighbour) << "[one]\n";
    std::string link = folder_.path() + "/link.ini";
    ASSERT_EQ(symlink("app.ini", link.c_str()), 0);
    EXPECT_EQ(WritePrivateProfileStringA("one", "key", "1", link.c_str()), 1);
    EXPECT_EQ(text(), "[one]\nkey=1\n");
    EXPECT_TRUE(std::filesystem::exists(neighbour));
    struct stat status;
    lstat(link.c_str(), &status);
    EXPECT_TRUE(S_ISLNK(status.st_mode));
    stat(path().c_str(), &status);
    EXPECT_EQ(status.st_mode & 0777, 0640u);
    EXPECT_EQ(WritePrivateProfileStringA("one", "key", "1", "C:\\no such folder\\x.ini"), 0);
}

TEST_F(ProfileFile, IsNotWrittenWhenItCannotBeReadWhole) {
    write("[one]\nkey=1\n");
    constexpr uint64_t size = (uint64_t{4} << 30) + 12;   // the sizes of memory here would take it for 12
    std::filesystem::resize_file(path(), size);
    EXPECT_EQ(get("one", "key"), "none");
    EXPECT_FALSE(set("one", "other", "2"));
    EXPECT_EQ(std::filesystem::file_size(path()), size);
    std::filesystem::resize_file(path(), 12);
    EXPECT_EQ(get("one", "key"), "1");
}

TEST_F(ProfileFile, SeveralWritersLoseNothing) {
    constexpr int writers = 4, keys = 100;
    for (int writer = 0; writer < writers; ++writer) {
        if (fork() != 0) continue;
        for (int i = 0; i < keys; ++i) set("all", (std::to_string(writer) + "-" + std::to_string(i)).c_str(), "x");
        _exit(0);
    }
    while (wait(nullptr) > 0) {
    }
    int found = 0;
    for (int writer = 0; writer < writers; ++writer)
        for (int i = 0; i < keys; ++i)
            found += get("all", (std::to_string(writer) + "-" + std::to_string(i)).c_str()) == "x";
    EXPECT_EQ(found, writers * keys);
}

TEST_F(ProfileFile, AKilledWriterLeavesTheOldOrTheNewText) {
    const std::string values[] = {std::string(5000, 'a'), std::string(5000, 'b')};
    ASSERT_TRUE(set("all", "key", values[0].c_str()));
    for (int attempt = 0; attempt < 20; ++attempt) {
        pid_t writer = fork();
        for (int i = 0; writer == 0; ++i) set("all", "key", values[i % 2].c_str());
        usleep(1000);
        kill(writer, SIGKILL);
        waitpid(writer, nullptr, 0);
        std::string left = get("all", "key", 6000);
        EXPECT_TRUE(left == values[0] || left == values[1]) << left.size();
    }
}
