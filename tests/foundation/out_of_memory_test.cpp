// Exported functions when memory has run out: each answers with its own word for a failure. That no exception leaves any
// of them is seen in the built modules (tests/exceptions/).

#include <gtest/gtest.h>

#include <iterator>
#include <string>

#include "../platform/no_memory.h"
#include "foundation/files/osdialog.h"
#include "foundation/files/ospath.h"
#include "foundation/files/relative_path.h"
#include "foundation/files/settings.h"
#include "foundation/files/urldict.h"
#include "foundation/formats/display_format.h"
#include "foundation/formats/locale_settings.h"
#include "foundation/objects/counted.h"
#include "foundation/save_as/save_as.h"
#include "foundation/text/regexpr.h"
#include "platform/testing.h"

namespace {

// Calls a table of exported functions while memory is refused and compares each answer with the
// failure value in its row. The arguments that themselves need memory are built beforehand and
// reached through a global pointer, since the table holds plain function pointers that can capture
// nothing. Answers are gathered in a fixed array and checked only after memory is back, because
// the test framework allocates too.
const std::string directory = "C:\\" + std::string(300, 'd') + "\\a";   // too long to be kept inside a string object
// A directory and a file name, each ended by a null character; the one that c_str() adds closes
// the list with a second null.
const std::string selection = directory + '\0' + "a file with a long name" + '\0';
// Output buffer shared by the calls, which is possible because they run one after another and only
// their return values are checked.
char text[1000];

// What the functions are called with, made while there is memory.
struct Arguments {
    // Runs after the members below are initialised. The order inside matters as well: the
    // dictionary is taken from the URL made just before it.
    Arguments() {
        CreateString(("service://" + directory).c_str(), url.out());
        StringDictionaryFromURL(url.get(), dictionary.out());
        osSaveSqlColumn(table, "column", 0, 3);
        shregExprCmpl(program, "a*b", sizeof program);
    }
    // The table was begun in the context, so it is ended first.
    ~Arguments() {
        osSaveSqlEnd(table);
        kzstg_end(context);
    }

    // Members are initialised in the order of declaration: the folder and the context must stay
    // above the path and the table that use them.
    testing_platform::TemporaryFolder folder;
    STG_CONTEXT* context = kzstg_begin(0);
    OS_PATH* path = osPathCreate(context, nullptr, ("C:\\" + std::string(100, 'p') + ".a").c_str());
    OS_SAVE* table = osSaveSqlBegin(context, nullptr, (folder.path() + "/table.sql").c_str(), 1, 1, 0);
    objects::Counted<IString> url;
    objects::Counted<IStringDictionary> dictionary;
    uint8_t program[50];
} * arguments;

// Pointers are reduced to whether they are null, so that every answer fits one number. Functions
// that read a setting fail by giving the caller's default: 5 for the numbers, and 7, the length of
// "default", for the strings.
constexpr struct {
    const char* name;
    int64_t (*call)();
    int64_t failure;
} functions[] = {
    {"KZ_GetPath", [] { return int64_t(KZ_GetPath(directory.c_str()) != nullptr); }, 0},
    {"KZ_GetRelativeName", [] { return int64_t(KZ_GetRelativeName(directory.c_str(), "C:\\a") != nullptr); }, 0},
    {"KZ_GetAbsoluteName", [] { return int64_t(KZ_GetAbsoluteName(directory.c_str(), "C:\\a") != nullptr); }, 0},
    {"KZ_BuildRelativeDirectory", [] { return int64_t(KZ_BuildRelativeDirectory("a", directory.c_str())); }, 0},
    {"osFileMakePath", [] { return int64_t(osFileMakePath(directory.c_str(), "a", text, sizeof text)); }, -1},
    {"osFileGetLongName", [] { return int64_t(osFileGetLongName(directory.c_str(), text, sizeof text)); }, -1},
    {"osDlgDirListExists", [] { return int64_t(osDlgDirListExists(0, directory.c_str(), 0)); }, 0},
    {"UtilIniFile", [] { return int64_t(*UtilIniFile(text, sizeof text, 0)); }, 0},
    {"OS_UtilPutInitPath", [] { return int64_t(OS_UtilPutInitPath(directory.c_str())); }, 0},
    {"OS_UtilGetProfInt", [] { return int64_t(OS_UtilGetProfInt("section", "key", 5)); }, 5},
    {"OS_UtilGetProfStr", [] { return int64_t(OS_UtilGetProfStr("section", "key", "default", text, sizeof text)); }, 7},
    {"OS_UtilPutProfStr", [] { return int64_t(OS_UtilPutProfStr("section", "key", directory.c_str())); }, 0},
    {"OS_NetworkGetProfInt", [] { return int64_t(OS_NetworkGetProfInt("section", "key", 5)); }, 5},
    {"OS_UtilGetInitPath", [] { return int64_t(*OS_UtilGetInitPath(text, sizeof text, "a")); }, 0},
    {"OS_NetworkSharedProfileAccessible", [] { return int64_t(OS_NetworkSharedProfileAccessible()); }, 0},
    {"OS_NetworkGetProfStr",
     [] { return int64_t(OS_NetworkGetProfStr("section", "key", "default", text, sizeof text)); }, 7},
    {"OS_NetworkPutProfStr", [] { return int64_t(OS_NetworkPutProfStr("section", "key", "value")); }, 0},
    {"osMakeFileList",
     [] { return int64_t(osMakeFileList(arguments->context, nullptr, selection.c_str()) != nullptr); }, 0},
    {"osPathCreate", [] { return int64_t(osPathCreate(arguments->context, nullptr, directory.c_str()) != nullptr); },
     0},
    {"osPathAddExtension", [] { return int64_t(osPathAddExtension(arguments->path, "b")); }, 0},
    {"osPathRemExtension", [] { return int64_t(osPathRemExtension(arguments->path)); }, 1},   // needs no memory
    {"StringDictionaryFromURL",
     [] {
         // Local to the call, so anything that was handed out would be released before the next
         // row.
         objects::Counted<IStringDictionary> parts;
         return int64_t(StringDictionaryFromURL(arguments->url.get(), parts.out()));
     },
     E_OUTOFMEMORY},
    {"URLFromStringDictionary",
     [] {
         objects::Counted<IString> url;
         return int64_t(URLFromStringDictionary(arguments->dictionary.get(), url.out()));
     },
     E_OUTOFMEMORY},
    {"osSaveSqlItem",
     [] {
         const SH_TIME moment = {
             .microseconds = 250'000, .year = 104, .month = 1, .day = 29, .hour = 8, .minute = 0, .second = 0};
         // The item goes into the single column that the constructor of the arguments declared.
         return int64_t(osSaveSqlItem(arguments->table, &moment));
     },
     0},
    {"kzshr_intl", [] { return int64_t(kzshr_intl()); }, 0},
    {"shregExprMatch", [] { return int64_t(shregExprMatch("aab", arguments->program)); }, 0},
};

TEST(OutOfMemory, NoExceptionLeavesAnExportedFunction) {
#ifdef KZ_SANITIZE
    // The skip returns from the test, so nothing below runs in such a build.
    GTEST_SKIP() << "the sanitizers need memory of their own";
#endif
    // Must come before memory is refused and outlive that block, since both building and releasing
    // it use the ordinary functions.
    Arguments made;
    arguments = &made;
    int64_t results[std::size(functions)] = {};
    {
        // Memory is refused for the lifetime of this object, that is, up to the closing brace.
        const NoMemory here;
        // The try block is inside the loop, so an exception spoils one row and the others still
        // run.
        for (size_t i = 0; i < std::size(functions); ++i) try {
                results[i] = functions[i].call();
            } catch (...) {
                // No row expects -100, so an exception is reported as a mismatch under the
                // function's name.
                results[i] = -100;
            }
    }
    for (size_t i = 0; i < std::size(functions); ++i) EXPECT_EQ(results[i], functions[i].failure) << functions[i].name;
}

}   // namespace
