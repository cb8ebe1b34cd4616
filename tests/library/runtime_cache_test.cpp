// The libraries that a running session keeps open.

#include "objmgr/library/runtime_cache.h"
#include "objmgr/session/session_parts.h"

#include "fixture.h"

using namespace library;

namespace {

class RuntimeCacheTest : public LibraryTest {
protected:
    std::string createWith(const std::string& file, const std::string& entry) {
        const std::string path = create(file);
        LMI_LIBRARY* library = open(path, lmi_read_write);
        writeEntry(library, entry, file);
        LMI_CloseLibrary(library);
        return path;
    }

    std::string search(RuntimeCache& cache, std::string entry) {
        LMI_LIBRARY* library = cache.search(entry.data(), lmi_read, nullptr);
        if (!library) return "nowhere";
        char text[100];
        const int32_t length = LMI_ReadEntry(library, text, sizeof text);
        LMI_CloseLibrary(library);
        return std::string(text, static_cast<size_t>(length));
    }
};

TEST_F(RuntimeCacheTest, FindsEntriesAlongTheList) {
    const std::string a = createWith("a.kzd", "one"), b = createWith("b.kzd", "two"), c = createWith("c.kzd", "one");
    RuntimeCache cache(context);
    cache.setList({in("missing.kzd"), a, b});
    EXPECT_EQ(search(cache, "ONE") + search(cache, "two") + search(cache, "three"), "a.kzdb.kzdnowhere");
    LMI_LIBRARY* library = open(a, lmi_read_write);
    writeEntry(library, "three", "late");
    LMI_CloseLibrary(library);
    EXPECT_EQ(search(cache, "three"), "nowhere");   // as remembered
    cache.setList({c, a});
    EXPECT_EQ(search(cache, "one") + search(cache, "three") + search(cache, "two"), "c.kzdlatenowhere");
}

TEST_F(RuntimeCacheTest, KeepsHandlesAndOpensFilesAgain) {
    const std::string a = createWith("a.kzd", "one");
    obThis* session = session_parts::makeSession();
    EXPECT_EQ(LMI_StopRuntimeWorkUnit(session, context), lmi_file_error);
    EXPECT_EQ(LMI_StartRuntimeSession(session, context), 0);
    EXPECT_EQ(LMI_StartRuntimeSession(session, context), lmi_file_error);
    LMI_LIBRARY* library = LMI_OpenRuntimeLibrary(session, context, a.c_str());
    EXPECT_EQ(readEntry(library, "one"), "a.kzd");
    LMI_CloseLibrary(library);
    EXPECT_EQ(LMI_OpenRuntimeLibrary(session, context, a.c_str()), library);

    EXPECT_EQ(LMI_StopRuntimeWorkUnit(session, context), 0);
    EXPECT_EQ(LMI_DeleteLibrary(context, a.c_str()), 0);   // nobody has it open
    EXPECT_EQ(LMI_OpenRuntimeLibrary(session, context, a.c_str()), nullptr);
    createWith("a.kzd", "another");
    EXPECT_EQ(LMI_OpenRuntimeLibrary(session, context, a.c_str()), library);
    EXPECT_EQ(readEntry(library, "another") + readEntry(library, "one"), "a.kzderror -12");

    LMI_RemoveLibraryHashEntry(session, a.c_str());
    EXPECT_EQ(LMI_DeleteLibrary(context, a.c_str()), 0);
    EXPECT_EQ(LMI_StopRuntimeSession(session, context), 0);
    EXPECT_EQ(LMI_StopRuntimeSession(session, context), lmi_file_error);

    createWith("a.kzd", "one");
    EXPECT_EQ(LMI_StartRuntimeSession(session, context), 0);
    EXPECT_NE(LMI_OpenRuntimeLibrary(session, context, a.c_str()), nullptr);
    session_parts::endSession(session);   // in the middle of its run
    session_parts::freeSession(session);
    EXPECT_EQ(LMI_DeleteLibrary(context, a.c_str()), 0);
}

}   // namespace
