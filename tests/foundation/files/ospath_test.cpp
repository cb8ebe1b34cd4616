// Parts of paths, long names, path records, and paths relative to a directory.

#include "foundation/files/ospath.h"

#include <sys/stat.h>

#include <cstring>

#include "../file_fixture.h"
#include "foundation/files/relative_path.h"
#include "platform/path.h"

using namespace platform;

namespace {

using OsPath = FileTest;

std::string taken(char* heapText) {
    std::string text = heapText;
    KzHeap_free(heapText);
    return text;
}

}   // namespace

TEST_F(OsPath, TakesPathsApartAndPutsThemTogether) {
    const struct {
        const char *path, *directory, *name, *together;
    } cases[] = {
        {"C:\\a.txt", "C:\\", "a.txt", "C:\\a.txt"},
        {"C:\\x\\a.txt", "C:\\x", "a.txt", "C:\\x\\a.txt"},
        {"\\a.txt", "\\", "a.txt", "\\a.txt"},
        {"a.txt", "", "a.txt", "a.txt"},
        {"C:a.txt", "C:", "a.txt", "C:\\a.txt"},
        {"\\\\server\\share\\a", "\\\\server\\share", "a", "\\\\server\\share\\a"},
        {"/data/x/a:b", "/data/x", "a:b", "/data/x\\a:b"},
        {"C:\\x\\", "C:\\x", "", "C:\\x\\"},
    };
    for (auto& row : cases) {
        char directory[100], name[100], path[100];
        EXPECT_EQ(osFileGetDirectory(row.path, directory, 100), static_cast<int32_t>(std::strlen(row.directory)));
        EXPECT_EQ(osFileGetFileName(row.path, name, 100), static_cast<int32_t>(std::strlen(row.name)));
        EXPECT_STREQ(directory, row.directory);
        EXPECT_STREQ(name, row.name);
        osFileMakePath(directory, name, path, 100);
        EXPECT_STREQ(path, row.together);
    }
    char small[5] = "####";
    EXPECT_EQ(osFileGetDirectory("C:\\x\\a", small, 4), -1);
    EXPECT_EQ(osFileMakePath("C:", "ab", small, -1), -1);
    EXPECT_STREQ(small, "####");
    EXPECT_EQ(osFileGetDirectory("C:\\x\\a", small, 5), 4);
}

TEST_F(OsPath, LooksUpLongNames) {
    std::string path = in("Folder/Long Name.txt");
    mkdir(in("Folder").c_str(), 0700);
    write("Folder/Long Name.txt");
    const struct {
        std::string path, expected;
    } cases[] = {
        {in("folder/long name.TXT"), path},
        {in("FOLDER/../folder/*.txt"), in("Folder/../Folder/*.txt")},
        {in("FOLDER/none.txt"), in("Folder/none.txt")},
        {"C:" + in("folder"), "C:" + in("Folder")},
    };
    for (auto& row : cases) {
        std::string buffer(row.path.size() + 1, '#');
        EXPECT_EQ(osFileGetLongName(row.path.c_str(), buffer.data(), buffer.size()), row.path.size());
        EXPECT_EQ(buffer.c_str(), row.expected);
        EXPECT_EQ(osFileGetLongName(row.path.c_str(), buffer.data(), row.path.size()), -1);
    }
}

TEST_F(OsPath, KnowsProgramsByTheirEnd) {
    const struct {
        const char* path;
        int32_t application, either;
    } cases[] = {{"a.exe", 1, 1}, {"a.b.dll", 0, 1}, {"a.ocx", 0, 1},
                 {"a.EXE", 0, 0}, {"exe", 0, 0},     {"a.exe.txt", 0, 0}};
    for (auto& row : cases) {
        EXPECT_EQ(osIsApplication(row.path), row.application) << row.path;
        EXPECT_EQ(osIsApplicationOrLibrary(row.path), row.either) << row.path;
    }
}

TEST_F(OsPath, KeepsRecords) {
    OS_PATH* path = osPathCreate(context, nullptr, write("there.txt").c_str());
    EXPECT_EQ(path->fullPath, systemPath(in("there.txt")));
    EXPECT_STREQ(path->extension, "txt");
    EXPECT_EQ(osPathAddExtension(path, "html"), 0);
    EXPECT_EQ(osPathAddExtension(path, "c"), 1);
    EXPECT_STREQ(path->fileName, "there.c");
    EXPECT_EQ(osPathRemExtension(path), 1);
    EXPECT_EQ(osPathRemExtension(path), 1);
    EXPECT_EQ(path->fullPath, systemPath(in("there")));
    EXPECT_EQ(osPathSetAttrs(path, "12345678", 8), 1);
    EXPECT_EQ(osPathSetAttrs(path, static_cast<char*>(osPathGetAttrs(path)) + 4, 4), 1);
    EXPECT_EQ(std::memcmp(osPathGetAttrs(path), "5678", 4), 0);
    EXPECT_GE(osPathGetAttrSize(path), 4u);
    osPathDestroy(path);

    path = osPathCreate(context, nullptr, "C:\\none\\page.html");
    EXPECT_STREQ(path->extension, "");
    osPathAddExtension(path, "bak");
    EXPECT_STREQ(path->fullPath, "C:\\none\\page.html.bak");
    for (const std::string& unusable : {std::string(), std::string(260, 'x')}) {
        path = osPathCreate(context, nullptr, unusable.c_str());
        EXPECT_EQ(path->separator, '\\');
        EXPECT_EQ(osPathAddExtension(path, "c") + osPathRemExtension(path), 0);
    }
    path = osPathCreate(context, nullptr, ("C:\\" + std::string(254, 'x')).c_str());
    EXPECT_EQ(osPathAddExtension(path, "txt"), 0);

    std::string letters = "C:\\";
    for (int i = 0; i < 200; ++i) letters += "ж";
    path = osPathCreate(context, nullptr, (letters + ".док").c_str());
    EXPECT_STREQ(path->extension, "док");
    EXPECT_EQ(osPathAddExtension(path, "доки"), 0);
    EXPECT_EQ(osPathAddExtension(path, "txt"), 1);
    EXPECT_EQ(path->fullPath, letters + ".txt");
}

TEST_F(OsPath, RelatesPathsToADirectory) {
    const struct {
        const char *path, *base, *relative, *absolute;
    } cases[] = {
        {"c:\\app\\lib\\a.kzl", "c:\\app\\src", "..\\lib\\a.kzl", "c:\\app\\lib\\a.kzl"},
        {"C:\\App\\Src\\A.kzl", "c:\\app\\src\\", "A.kzl", "C:\\App\\Src\\A.kzl"},
        {"d:\\x\\a.kzl", "c:\\app", "d:\\x\\a.kzl", "d:\\x\\a.kzl"},
        {"c:\\apple\\a.kzl", "c:\\app", "..\\apple\\a.kzl", "c:\\apple\\a.kzl"},
        {"..\\lib\\a.kzl", "c:\\app\\src", "..\\lib\\a.kzl", "c:\\app\\lib\\a.kzl"},
        {"..\\..\\..\\a.kzl", "c:\\app", "..\\..\\..\\a.kzl", "c:\\a.kzl"},
        {"..a.kzl", "c:\\app", "..a.kzl", "c:\\app\\..a.kzl"},
        {"\\x.kzl", "c:\\app", "\\x.kzl", "c:\\x.kzl"},
        {"\\\\s\\other\\a", "\\\\s\\share\\b", "\\\\s\\other\\a", "\\\\s\\other\\a"},
        {"/app/lib/a.kzl", "/app/src", "..\\lib\\a.kzl", "/app/lib/a.kzl"},
        {"a", "", "a", "a"},
        {"c:\\app\\a;d:\\b;..\\c", "c:\\app", "a;d:\\b;..\\c", "c:\\app\\a;d:\\b;c:\\c"},
    };
    for (auto& row : cases) {
        EXPECT_EQ(taken(KZ_GetRelativeName(row.path, row.base)), row.relative) << row.path;
        EXPECT_EQ(taken(KZ_GetAbsoluteName(row.path, row.base)), row.absolute) << row.path;
    }
    EXPECT_EQ(taken(KZ_GetPath("c:\\app\\a.kzl")), "c:\\app\\");
    EXPECT_EQ(taken(KZ_GetPath("a.kzl")), "");
}

TEST_F(OsPath, BuildsDirectoriesBelowAnother) {
    write("file");
    mkdir(in("base").c_str(), 0700);
    EXPECT_EQ(KZ_BuildRelativeDirectory("one\\two\\", in("base").c_str()), 1);
    write("base/one/two/x", "there");
    EXPECT_EQ(text("base/one/two/x"), "there");
    EXPECT_EQ(KZ_BuildRelativeDirectory("one\\two", in("base").c_str()), 1);
    EXPECT_EQ(KZ_BuildRelativeDirectory("..\\", in("base").c_str()), 1);
    EXPECT_EQ(KZ_BuildRelativeDirectory("file\\x", folder.path().c_str()), 0);
}
