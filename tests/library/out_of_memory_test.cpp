// Functions that open libraries by their names, when memory has run out: each fails, and the entry is as it was.

#include "../platform/no_memory.h"
#include "fixture.h"

namespace {

TEST_F(LibraryTest, RunningOutOfMemoryIsAFailureThatChangesNothing) {
#ifdef KZ_SANITIZE
    GTEST_SKIP() << "the sanitizers need memory of their own";
#endif
    const std::string source = create("a library with a name that is not short.kzl"),
                      target = create("another one.kzl");
    LMI_LIBRARY* library = open(source, lmi_read_write);
    ASSERT_EQ(writeEntry(library, "entry", "content"), "written");
    LMI_CloseLibrary(library);
    const char *from = source.c_str(), *to = target.c_str();
    char name[] = "entry", other[300] = "";
    const struct {
        const char* name;
        std::function<int32_t()> call;
    } functions[] = {
        {"LMI_CopyEntry", [&] { return LMI_CopyEntry(context, name, nullptr, from, to); }},
        {"LMI_CopyEntrySequential", [&] { return LMI_CopyEntrySequential(context, name, nullptr, from, to); }},
        {"LMI_MoveEntry", [&] { return LMI_MoveEntry(context, name, nullptr, from, to); }},
        {"LMI_CheckOutEntry", [&] { return LMI_CheckOutEntry(context, name, from, to, "someone"); }},
        {"LMI_CheckOutWithMode", [&] { return LMI_CheckOutWithMode(context, from, name, "someone", 'd'); }},
        {"LMI_CheckInEntry", [&] { return LMI_CheckInEntry(context, name, from, other, "someone", 0); }},
        {"LMI_CheckClearRegEntry", [&] { return LMI_CheckClearRegEntry(context, from, name); }},
        {"LMI_CheckRegisterEntry", [&] { return LMI_CheckRegisterEntry(context, from, name); }},
    };
    int32_t results[std::size(functions)] = {};
    {
        const NoMemory here;
        for (size_t i = 0; i < std::size(functions); ++i) try {
                results[i] = functions[i].call();
            } catch (...) {
                results[i] = 100;
            }
    }
    for (size_t i = 0; i < std::size(functions); ++i) EXPECT_LT(results[i], 0) << functions[i].name;
    library = open(source, lmi_read);
    EXPECT_EQ(readEntry(library, "entry"), "content");
    LMI_CloseLibrary(library);
}

}   // namespace
