// Exported functions when memory has run out: no exception leaves them, each answers with its own word for a failure.
// A new function that builds texts or lists joins with a row.

#include <gtest/gtest.h>

#include <iterator>
#include <string>

#include "../platform/no_memory.h"
#include "foundation/files/osdialog.h"
#include "foundation/files/ospath.h"
#include "foundation/files/relative_path.h"
#include "foundation/files/settings.h"

namespace {

const std::string directory = "C:\\" + std::string(300, 'd') + "\\a";   // too long to be kept inside a string object
char text[1000];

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
    {"OS_NetworkPutProfStr", [] { return int64_t(OS_NetworkPutProfStr("section", "key", "value")); }, 0},
};

TEST(OutOfMemory, NoExceptionLeavesAnExportedFunction) {
#ifdef KZ_SANITIZE
    GTEST_SKIP() << "the sanitizers need memory of their own";
#endif
    int64_t results[std::size(functions)] = {};
    {
        const NoMemory here;
        for (size_t i = 0; i < std::size(functions); ++i) try {
                results[i] = functions[i].call();
            } catch (...) {
                results[i] = -100;
            }
    }
    for (size_t i = 0; i < std::size(functions); ++i) EXPECT_EQ(results[i], functions[i].failure) << functions[i].name;
}

}   // namespace
