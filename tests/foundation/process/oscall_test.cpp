// Assertions, calls with arguments put together at run time, and file dialogs.

#include "foundation/process/oscall.h"

#include <sys/stat.h>

#include <csignal>
#include <cstring>
#include <vector>

#include "../file_fixture.h"
#include "foundation/files/osdialog.h"
#include "foundation/files/ospath.h"
#include "foundation/process/trace.h"
#include "toolkit/list_controls.h"
#include "toolkit/message.h"
#include "toolkit/user.h"
#include "toolkit/window.h"

using namespace files;

namespace {

using OsCall = FileTest;

// Tests calls built from an argument block, functions looked up in loaded libraries, assertions
// with their message box, and the lists that file dialogs and directory boxes give. The two
// functions here are the targets of the built calls: their results depend on every argument, so a
// misplaced or badly widened one shows. User answers are queued through the testing platform
// before the call that asks for them. The directory test sends the same rows through three
// functions, which must agree on them.
double halve(int8_t small, double number, const char* text) {
    return small + number / 2 + static_cast<double>(std::strlen(text));
}
int32_t negate(int32_t number) {
    return -number;
}

}   // namespace

TEST_F(OsCall, CallsWithABlock) {
    OS_VABUILD builder;
    uint32_t size;
    double number = 3, half = 0;
    ASSERT_EQ(os_vabuild_start(context, &builder, nullptr), 1);
    // Arguments are added in the order of the parameters. The single byte 0xFF is -1 as int8_t, so
    // the sum is -1 + 3 / 2 + 4 = 4.5, where 4 is the length of "four".
    os_vabuild_add(context, &builder, 1, "\xFF");
    os_vabuild_floating(context, &builder, sizeof number, &number);
    // The pointer itself is the argument here, while the two calls above take the address of a
    // value.
    os_vabuild_ptrarg(context, &builder, "four");
    void* block = os_vabuild_end(context, &builder, &size);
    EXPECT_EQ(os_callc(reinterpret_cast<void*>(halve), block, size, &half, sizeof half), 1);
    EXPECT_EQ(half, 4.5);

    int32_t argument = 258;
    for (uint32_t resultSize : {4, 2, 1}) {
        uint32_t result = 0, expected = 0;
        // -258 is 0xFFFFFEFE, stored lowest byte first. A result size of 2 must give 0xFEFE and 1
        // must give 0xFE, with the remaining bytes of the result still zero.
        std::memcpy(&expected, "\xFE\xFE\xFF\xFF", resultSize);
        // The builder is started again for each call, because its block was finished by the round
        // before.
        os_vabuild_start(context, &builder, nullptr);
        os_vabuild_add(context, &builder, sizeof argument, &argument);
        block = os_vabuild_end(context, &builder, &size);
        EXPECT_EQ(os_callc(reinterpret_cast<void*>(negate), block, size, &result, resultSize), 1);
        EXPECT_EQ(result, expected);
    }
}

TEST_F(OsCall, FindsFunctionsOfOtherLibraries) {
    int32_t ok, loaded;
    HMODULE module = os_openlib("Sample80.dll", &ok, &loaded);
    ASSERT_TRUE(module);
    EXPECT_EQ(ok + loaded, 2);
    auto* seven = reinterpret_cast<int32_t (*)()>(os_get_funcptr("seven", module));
    ASSERT_TRUE(seven);
    EXPECT_EQ(seven(), 7);
    EXPECT_EQ(os_get_funcptr("eight", module), nullptr);
    EXPECT_EQ(os_closelib(module), 1);
    EXPECT_EQ(os_openlib("missing.dll", &ok, &loaded), nullptr);
    // Both words held 1 from the first library, so the failed load must have cleared them.
    EXPECT_EQ(ok + loaded, 0);
}

TEST_F(OsCall, AssertsWithAChoiceAndTracesIt) {
    SH_DBG* trace = sh_dbg_init(context);
    sh_dbg_outfile(trace, in("trace").c_str());
    sh_dbg_set(trace, 5);
    sh_dbg_on(trace);
    // Without the header the file holds just the assertion lines, which are compared whole below.
    sh_dbg_header(trace, 0);
    EXPECT_EQ(osAssert("odd", "a.c", 7), 1);   // nobody is there
    testing_platform::answerBoxes({IDRETRY});
    // The retry button stands for "Debug Break" and gives 0, where an unanswered box gave 1.
    EXPECT_EQ(osAssert("odd", "a.c", 7), 0);
    EXPECT_EQ(testing_platform::takeBoxes()[0].text, "odd,\nfile a.c, line 7\n\nAbort, Debug Break, Ignore?");
    sh_dbg_term(trace);
    std::string line = "Assertion Failure: odd, file a.c, line 7\r\n";
    // The line appears twice because both assertions were traced, whatever the answer was.
    EXPECT_EQ(text("trace"), line + line);
    testing_platform::answerBoxes({IDABORT});
    // The abort happens in a child process, so the test itself goes on.
    EXPECT_EXIT(osAssert("odd", "a.c", 7), testing::KilledBySignal(SIGABRT), "");
}

TEST_F(OsCall, ListsWhatDialogsChose) {
    // The lengths 12 and 9 are given because a plain literal would end at its first null. Several
    // names follow their directory, separated by nulls; a root such as "C:\" already ends in a
    // backslash and gets no second one.
    const struct {
        std::string chosen;
        std::vector<std::string> files;
    } cases[] = {
        {"C:\\d\\a.txt", {"C:\\d\\a.txt"}},
        {std::string("C:\\d\0a.txt\0b", 12), {"C:\\d\\a.txt", "C:\\d\\b"}},
        {std::string("C:\\\0a.txt", 9), {"C:\\a.txt"}},
    };
    for (auto& row : cases) {
        // Filled with a visible character, so that a missing terminator would show up in the list.
        std::string buffer(100, '#');
        OPENFILENAMEA dialog{};
        dialog.file = buffer.data();
        dialog.fileSize = buffer.size();
        dialog.flags = OFN_ALLOWMULTISELECT;
        testing_platform::answerFileDialog(row.chosen);
        ASSERT_EQ(osFileGetOpenFileName(&dialog), 1);
        EXPECT_TRUE(dialog.flags & OFN_EXPLORER);
        std::vector<std::string> files;
        for (const char* file : itemsOf<char>(osMakeFileList(context, nullptr, buffer.data()))) files.push_back(file);
        EXPECT_EQ(files, row.files);
    }
}

TEST_F(OsCall, ListsDirectories) {
    testing_platform::setDrive('D', folder.path());
    std::string all = folder.path() + "/*.txt";
    write("a.txt");
    write("b.doc");
    write(".hidden.txt");
    // A directory whose name matches *.txt: it must not be listed among the files.
    mkdir(in("sub.txt").c_str(), 0700);
    using Lines = std::vector<std::string>;
    // Flag 2 adds hidden files, and list_only_these leaves out the ordinary ones. A directory that
    // offers nothing but "[..]" is listed, yet the query for existence answers no.
    const struct {
        std::string specification;
        uint32_t flags;
        Lines lines;
        bool exists;
    } cases[] = {
        {all, 0, {"a.txt"}, true},
        {folder.path(), 0, {"a.txt", "b.doc"}, true},
        {all, 2, {".hidden.txt", "a.txt"}, true},
        {all, 2 | list_only_these, {".hidden.txt"}, true},
        {all, list_directories | list_only_these, {"[..]", "[sub.txt]"}, true},
        {in("sub.txt"), list_directories, {"[..]"}, false},
        {in("none"), list_directories, {}, false},
        {all, list_drives, {"[-c-]", "[-d-]"}, true},
    };
    const HWND window = CreateWindowExA(0, "static", "", WS_POPUP, 0, 0, 90, 90, 0, 0, nullptr, nullptr);
    const HWND list = CreateWindowExA(0, "listbox", "", WS_CHILD, 0, 0, 90, 90, window, 5, nullptr, nullptr),
               shown = CreateWindowExA(0, "static", "", WS_CHILD, 0, 0, 90, 90, window, 6, nullptr, nullptr);
    const auto linesIn = [&](const std::string& specification, uint32_t flags) {
        char text[path_size] = "";
        // copy() writes no terminator; the zeroed array and the byte held back provide it.
        specification.copy(text, sizeof text - 1);
        Lines lines;
        if (!osDlgDirList(window, text, 5, 6, flags)) return lines;
        // The call replaces the specification by its pattern, which is "*.*" when only a directory
        // was given.
        EXPECT_STREQ(text, specification == all ? "*.txt" : "*.*");
        char line[path_size];
        GetWindowTextA(shown, line, sizeof line);
        // The folder was mounted as drive D, so the path shown must start with that drive and not
        // with the real location.
        EXPECT_EQ(std::string(line).substr(0, 2), "D:");
        for (intptr_t index = 0; index < SendMessageA(list, LB_GETCOUNT, 0, 0); ++index) {
            SendMessageA(list, LB_GETTEXT, static_cast<uintptr_t>(index), reinterpret_cast<intptr_t>(line));
            lines.push_back(line);
        }
        return lines;
    };
    for (auto& row : cases) {
        EXPECT_EQ(linesIn(row.specification, row.flags), row.lines) << row.specification << row.flags;
        DirectorySpecification specification(row.specification.c_str());
        EXPECT_EQ(directoryLines(specification, row.flags), row.lines) << row.specification << row.flags;
        EXPECT_EQ(osDlgDirListExists(0, row.specification.c_str(), row.flags), row.exists);
    }
}
