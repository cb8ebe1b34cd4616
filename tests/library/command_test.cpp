// `kz lib`, started as people do: what it prints and how it ends.

#include <cstdio>

#include "fixture.h"

namespace {

class Command : public LibraryTest {
protected:
    // The lines that `kz lib ...` writes in the folder, with its exit status in front.
    std::string kz(const std::string& arguments) const {
        // The braces let 2>&1 catch the errors too, even if the arguments redirect the output or
        // pipe it on. The shell reads the arguments as they are, so tests quote names with spaces
        // themselves. After a pipe, the status is that of its last command.
        const std::string line = "cd '" + folder.path() + "' && { " PROGRAMS "/kz lib " + arguments + "; } 2>&1";
        std::string text;
        FILE* output = popen(line.c_str(), "r");
        // An int, since a char couldn't tell the byte 0xFF from EOF.
        for (int byte; (byte = std::fgetc(output)) != EOF;) text += static_cast<char>(byte);
        // pclose returns a wait status with the exit status in its second byte: 512 >> 8 is 2.
        return std::to_string(pclose(output) >> 8) + " " + text;
    }
};

TEST_F(Command, TakesFilesInAndGivesThemOut) {
    std::ofstream(in("Main.srw")) << "script\n";
    std::ofstream(in("logo.bmp"), std::ios::binary) << contentOf(100000, 1);
    EXPECT_EQ(kz("create app 'An application'"), "0 ");
    EXPECT_EQ(kz("import app.kzl Main.srw logo.bmp"), "0 ");
    // Imported as Main.srw and read as MAIN.srw: case makes no difference in names.
    EXPECT_EQ(kz("read app.kzl MAIN.srw"), "0 script\n");
    EXPECT_EQ(kz("copy app.kzl main.srw app.kzl w_main.srw"), "0 ");
    EXPECT_EQ(kz("delete app.kzl main.srw"), "0 ");
    EXPECT_EQ(kz("check app.kzl"), "0 All entries of 'app.kzl' can be read.\n");
    const std::string list = kz("list app.kzl");
    // 17 characters for the comment's line and 11 for the size of the first entry make 28. What
    // follows the size is left out of the comparison.
    EXPECT_EQ(list.substr(0, 28), "0 An application\n    100000 ") << list;
    EXPECT_NE(list.find("  w_main.srw\n"), std::string::npos) << list;
    EXPECT_EQ(kz("export app.kzl out bmp"), "0 ");
    std::ifstream file(in("out/logo.bmp"), std::ios::binary);
    const std::string back{std::istreambuf_iterator<char>(file), {}};
    // Compared as a bool, so that a failure doesn't print 100000 bytes twice.
    EXPECT_TRUE(back == contentOf(100000, 1));
}

TEST_F(Command, KnowsNamesAsTheSystemDoes) {
    std::ofstream(in("größe.win")) << "a";
    // A file whose name looks like an option must be imported like any other.
    std::ofstream(in("-h")) << "b";
    kz("create app.kzl 'Für alle'");
    EXPECT_EQ(kz("import app.kzl größe.win -h"), "0 ");
    LMI_LIBRARY* library = open(in("app.kzl"), lmi_read_write);
    EXPECT_EQ(readEntry(library, "größe.win"), "a");
    // Each entry holds its own name, which later tells which one went into which file.
    for (const char* name : {"a/b.x", "a_b.x"}) writeEntry(library, name, name);
    LMI_CloseLibrary(library);
    EXPECT_EQ(kz("read app.kzl größe.WIN"), "0 a");
    // The ü takes two bytes, so these twelve are exactly the first line.
    EXPECT_EQ(kz("list app.kzl gr").substr(0, 12), "0 Für alle\n");
    EXPECT_EQ(kz("export app.kzl out"), "0 ");
    EXPECT_EQ(bytesOf(in("out/größe.win")) + bytesOf(in("out/-h")), "ab");
    // A slash can't be part of a file name and becomes an underscore. That makes a/b.x collide
    // with a_b.x, so it goes to a_b_2.x and neither overwrites the other.
    EXPECT_EQ(bytesOf(in("out/a_b.x")) + bytesOf(in("out/a_b_2.x")), "a_b.xa/b.x");
}

TEST_F(Command, ImportsAllFilesOrNone) {
    std::ofstream(in("a")) << "a";
    std::ofstream(in("huge"));
    // Just above 2^31 = 2,147,483,648 bytes. Only the length is set; no content is written.
    std::filesystem::resize_file(in("huge"), 2'200'000'000);
    kz("create app.kzl");
    EXPECT_EQ(kz("import app.kzl a none"), "1 kz: 'none' cannot be read: No such file or directory.\n");
    EXPECT_EQ(kz("import app.kzl a huge"), "1 kz: 'huge' is too large: a library holds at most 2 GB.\n");
    // The good file a stood first in both calls, yet it isn't in the library either.
    EXPECT_EQ(kz("list app.kzl"), "0 ");
}

TEST_F(Command, ExportsNothingOutsideTheFolderOrOverAFile) {
    kz("create app.kzl");
    for (const char* name : {"../up", "/tmp/kz-absolute", "..", "c:\\x", "plain"})
        kz("write app.kzl '" + std::string(name) + "' </dev/null");
    std::filesystem::create_directory(in("out"));
    // A link whose target doesn't exist: opening it for writing in the usual way would create the
    // file "linked" outside the folder.
    std::filesystem::create_symlink("../linked", in("out/plain"));
    EXPECT_EQ(kz("export app.kzl out"), "1 kz: 'out/plain' cannot be written: File exists.\n");
    // app.kzl and out are the two. A third would be something that escaped, such as "up" or
    // "linked".
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path()), {}), 2);
    // The link and the four other entries: one entry that can't be written doesn't keep the others
    // from being exported.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(in("out")), {}), 5);
}

TEST_F(Command, SaysWhatIsWrong) {
    kz("create app.kzl");
    std::ofstream(in("text.kzl")) << "no library";
    // More than a pipe usually holds, so that the command is still writing when `head` has left.
    std::ofstream(in("long")) << std::string(200000, 'x');
    kz("write app.kzl long long");
    kz("create kept.kzl");
    std::filesystem::permissions(in("kept.kzl"), std::filesystem::perms::owner_read);
    std::filesystem::copy(in("app.kzl"), in("half.kzl"));
    // Cut after its beginning, so it still opens as a library and fails only when entries are
    // wanted. text.kzl already fails at opening, with another message.
    std::filesystem::resize_file(in("half.kzl"), 2000);
    // Status 1 is for work that failed and 2 for a command line that makes no sense. /dev/full
    // refuses all that is written to it, as a full disk does.
    const struct {
        const char *arguments, *answer;
    } cases[] = {
        {"list none.kzl", "1 kz: There is no library 'none.kzl'.\n"},
        {"list half.kzl", "1 kz: The entries cannot be listed: the library is damaged.\n"},
        {"list text.kzl", "1 kz: 'text.kzl' is no library, or is damaged.\n"},
        {"create app.kzl", "1 kz: Library 'app.kzl' cannot be made: it exists already.\n"},
        {"create app.txt", "1 kz: Library 'app.txt' cannot be made: the name must end in .kzl, .kzd or .tmp.\n"},
        {"read app.kzl x", "1 kz: Entry 'x' cannot be read: there is no such entry.\n"},
        {"copy app.kzl long kept.kzl",
         "1 kz: 'kept.kzl' cannot be written: it is protected, or someone else is writing to it.\n"},
        {"write app.kzl x none", "1 kz: 'none' cannot be read: No such file or directory.\n"},
        {"read app.kzl", "2 kz: Usage: kz lib read LIBRARY ENTRY. `kz lib --help` tells more.\n"},
        {"list app.kzl >/dev/full", "1 kz: The output cannot be written: No space left on device.\n"},
        {"read app.kzl long >/dev/full", "1 kz: The output cannot be written: No space left on device.\n"},
        {"read app.kzl long | head -c 1", "0 x"},   // who has seen enough is told nothing
        {"sing", "2 kz: There is no command 'sing'. `kz lib --help` tells more.\n"},
    };
    for (const auto& one : cases) EXPECT_EQ(kz(one.arguments), one.answer) << one.arguments;
}

}   // namespace
