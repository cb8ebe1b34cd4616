// The registry: typed values, enumeration, and its text form.

#include "platform/registry.h"

#include <gtest/gtest.h>

#include <cstring>
#include <fstream>
#include <sstream>
#include <string>
#include <vector>

#include "platform/testing.h"

namespace {

// Exercises the registry calls on a settings root inside a temporary folder that each test gets
// for itself, so the tests share no keys. Tests obtain handles through create, change values or
// keys, and then check either what the calls report or the text file under that root. In between,
// readAnew rewrites the file, so that later calls have to answer from the text form and not from
// what is held in memory.
class Registry : public testing::Test {
protected:
    Registry() { testing_platform::setSettingsRoot(folder_.path() + "/settings"); }

    std::string path() const { return folder_.path() + "/settings/registry.txt"; }
    std::string text() const {
        std::ostringstream text;
        text << std::ifstream(path()).rdbuf();
        return text.str();
    }
    // As another process reads it.
    void readAnew() {
        // The whole text is fetched before the stream is opened, because opening it for writing
        // empties the file. The added line break makes the content differ from what the registry
        // wrote last.
        std::string content = text();
        std::ofstream(path()) << content << "\n";
    }

    // Opens the key if it exists already, in whatever case it is spelled. A failure is recorded
    // but does not stop the test, which then goes on with a null handle.
    static HKEY create(const char* path) {
        HKEY key = nullptr;
        EXPECT_EQ(RegCreateKeyA(HKEY_CURRENT_USER, path, &key), ERROR_SUCCESS);
        return key;
    }

    testing_platform::TemporaryFolder folder_;
};

std::vector<std::string> subkeysOf(HKEY key) {
    std::vector<std::string> names;
    char name[260];
    // The count of names found so far is the next index to ask for: 0, then 1, and so on. Any
    // result but success ends the list.
    while (RegEnumKeyA(key, static_cast<uint32_t>(names.size()), name, sizeof name) == ERROR_SUCCESS)
        names.push_back(name);
    return names;
}

}   // namespace

TEST_F(Registry, CarriesEveryValueThroughItsTextForm) {
    struct Case {
        std::string name;
        uint32_t type;
        std::string data;
    };
    // The lengths are written out because a string made from a bare literal would end at its first
    // NUL. Several rows hold quotes, brackets, backslashes and line breaks, the very marks the
    // text form is built from.
    const Case cases[] = {
        {"", REG_SZ, std::string("unnamed\0", 8)},
        {"Folder", REG_SZ, std::string("C:\\new \"x\"\r\n[HKEY_USERS\\x]\0", 28)},
        {"] \"=\n[", REG_SZ, std::string("hostile name\0", 13)},
        {"Number", REG_DWORD, std::string("\x0C\0\0\x80", 4)},
        {"Path", REG_EXPAND_SZ, std::string("%TMP%\0", 6)},
        {"List", REG_MULTI_SZ, std::string("a\0b\0\0", 5)},
        {"Bytes", REG_BINARY, std::string("\0\xFF\n", 3)},
        {"Nothing", REG_BINARY, ""},
        {"Odd", 99, "abc"},
        {"Inner", REG_SZ, std::string("a\0b\0", 4)},
        {"Größe", REG_SZ, std::string("ü €\0", 7)},
        {"Half", REG_SZ, std::string("\xC3\0", 2)},   // of a character
    };
    HKEY key = create("Software\\Example\\8.0");
    for (const Case& test : cases)
        EXPECT_EQ(RegSetValueExA(key, test.name.c_str(), test.type, test.data.data(), test.data.size()), ERROR_SUCCESS);
    readAnew();

    for (uint32_t i = 0; i < std::size(cases); ++i) {
        char name[100], data[100];
        // Both sizes go in as room and come out as length, so they must be set afresh in each
        // round. The name's length leaves out its NUL, while the data's length covers every stored
        // byte.
        uint32_t nameSize = sizeof name, dataSize = sizeof data, type;
        ASSERT_EQ(RegEnumValueA(key, i, name, &nameSize, &type, data, &dataSize), ERROR_SUCCESS);
        EXPECT_EQ(std::string(name, nameSize), cases[i].name);
        EXPECT_EQ(type, cases[i].type) << name;
        EXPECT_EQ(std::string(data, dataSize), cases[i].data) << name;
    }
    EXPECT_NE(text().find("\n[HKEY_CURRENT_USER\\Software\\Example\\8.0]\n@=\"unnamed\"\n"), std::string::npos);
    // The four bytes 0C 00 00 80 are one number with its lowest byte first, hence 8000000c.
    EXPECT_NE(text().find("\n\"Number\"=dword:8000000c\n"), std::string::npos);
}

TEST_F(Registry, TellsSizesAndTypes) {
    HKEY key = create("Key");
    EXPECT_EQ(RegSetValueExA(key, "Name", REG_SZ, "text", 4), ERROR_SUCCESS);   // its NUL not counted
    char data[5] = "####";
    uint32_t type = 0, size = 0;
    EXPECT_EQ(RegQueryValueExA(key, "NAME", &type, nullptr, &size), ERROR_SUCCESS);
    EXPECT_EQ(type, REG_SZ);
    EXPECT_EQ(size, 5u);
    // Four bytes are one too few for "text" and its NUL. The call then writes nothing into the
    // buffer but sets size to 5, which is just what the repeated call needs.
    size = 4;
    EXPECT_EQ(RegQueryValueExA(key, "name", nullptr, data, &size), ERROR_MORE_DATA);
    EXPECT_EQ(size, 5u);
    EXPECT_STREQ(data, "####");
    EXPECT_EQ(RegQueryValueExA(key, "name", nullptr, data, &size), ERROR_SUCCESS);
    EXPECT_STREQ(data, "text");
    EXPECT_EQ(RegDeleteValueA(key, "nAme"), ERROR_SUCCESS);
    EXPECT_EQ(RegDeleteValueA(key, "name"), ERROR_FILE_NOT_FOUND);
    EXPECT_EQ(RegQueryValueExA(key, "name", nullptr, nullptr, nullptr), ERROR_FILE_NOT_FOUND);

    char name[3];
    uint32_t nameSize = sizeof name;
    RegSetValueExA(key, "long", REG_SZ, "x", 2);
    // The room of 3 cannot hold "long"; the size reported back is 4, without the NUL, unlike the
    // size of data.
    EXPECT_EQ(RegEnumValueA(key, 0, name, &nameSize, nullptr, nullptr, nullptr), ERROR_MORE_DATA);
    EXPECT_EQ(nameSize, 4u);
    EXPECT_EQ(RegEnumValueA(key, 1, name, &nameSize, nullptr, nullptr, nullptr), ERROR_NO_MORE_ITEMS);
}

TEST_F(Registry, ListsAndDeletesKeys) {
    // The last path names the first key again in another case, so it adds none. Keys keep the
    // order and spelling of their first creation.
    for (const char* path : {"Top\\b", "Top\\a\\Inner", "Top\\c", "top\\B"}) RegCloseKey(create(path));
    HKEY top = create("TOP"), missing;
    readAnew();
    EXPECT_EQ(subkeysOf(top), (std::vector<std::string>{"b", "a", "c"}));
    EXPECT_EQ(RegOpenKeyA(top, "d", &missing), ERROR_FILE_NOT_FOUND);
    // A key that still has subkeys is refused, so a tree has to be deleted from the inside out.
    EXPECT_EQ(RegDeleteKeyA(top, "A"), ERROR_ACCESS_DENIED);
    EXPECT_EQ(RegDeleteKeyA(top, "a\\inner"), ERROR_SUCCESS);
    EXPECT_EQ(RegDeleteKeyA(top, "a"), ERROR_SUCCESS);
    EXPECT_EQ(RegDeleteKeyA(top, "a"), ERROR_FILE_NOT_FOUND);
    EXPECT_EQ(RegDeleteKeyA(HKEY_CURRENT_USER, ""), ERROR_ACCESS_DENIED);
    EXPECT_EQ(subkeysOf(top), (std::vector<std::string>{"b", "c"}));
    EXPECT_EQ(RegCreateKeyA(top, "a\nb", &missing), ERROR_INVALID_PARAMETER);

    HKEY deleted = create("Top\\b");
    EXPECT_EQ(RegDeleteKeyA(top, "b"), ERROR_SUCCESS);
    // A handle outlives its key: writing through it fails, yet it still has to be closed, and that
    // works once.
    EXPECT_EQ(RegSetValueExA(deleted, "x", REG_SZ, "", 1), ERROR_FILE_NOT_FOUND);
    EXPECT_EQ(RegCloseKey(deleted), ERROR_SUCCESS);
    EXPECT_EQ(RegCloseKey(deleted), ERROR_INVALID_HANDLE);
}

TEST_F(Registry, KeepsWhatAPersonWroteIntoItsFile) {
    create("Key");
    std::ofstream(path()) << "; top\n[HKEY_CURRENT_USER\\Key]\n; remark\n\"a\"=\"1\"\n\"b\"=slip\n[\\]\n";
    HKEY key = create("Key");
    EXPECT_EQ(RegSetValueExA(key, "a", REG_SZ, "2", 2), ERROR_SUCCESS);
    // Lines that are no readable value stay where they stood, even the odd "[\]", while the
    // changed value moves behind them. A blank line now parts the opening remark from the key.
    EXPECT_EQ(text(), "; top\n\n[HKEY_CURRENT_USER\\Key]\n; remark\n\"b\"=slip\n[\\]\n\"a\"=\"2\"\n");
}
