// Sessions by themselves: how they begin, their modes, their lists of libraries and loaders.

#include "../session_fixture.h"

#include <cstring>

#include "objmgr/session/session_memory.h"

namespace {

using Names = std::vector<std::string>;

// Checks a session's starting state, its mode across runs, the loaders chosen by library lists,
// its memory for blobs and strings, and the search for entries. This helper turns the session's
// list into strings that can be compared; it copies the names before it gives the array back to
// the session's memory, and a count of zero yields an empty vector.
Names listOf(obThis* session) {
    int32_t count = 0;
    char** names = ob_get_liblist(session, &count);
    Names out(names, names + count);
    ob_free_memory(session, names);
    return out;
}

using SessionTest = ForBothKinds;
INSTANTIATE_TEST_SUITE_P(All, SessionTest, both_kinds, nameOfKind);

TEST(SessionBeginTest, IsIdle) {
    TestSession session;
    EXPECT_EQ(rt_get_current_this(), session);
    EXPECT_EQ(ob_get_mode(session), mode_idle);
    EXPECT_EQ(session->thread_id, -1);
    EXPECT_EQ(session->gc_interval, 500);
    EXPECT_EQ(listOf(session), Names{});
    EXPECT_EQ(ob_group_data_srch(session, 3), nullptr);
}

// A run changes the mode of a development session, and a debugged one goes on in its mode.
TEST(SessionModeTest, FollowsTheRuns) {
    TestSession session;
    const auto run = [&](int32_t running) {
        ob_set_runtime(session, running);
        return ob_get_mode(session);
    };
    EXPECT_EQ(run(1), mode_running);
    EXPECT_EQ(run(0), mode_idle);
    ob_set_mode(session, mode_debugging);
    EXPECT_EQ(run(1), mode_debugging);
    // The end of a debugged run leaves the session idle and sets debug_resume, whereas a deployed
    // session below keeps its mode through both calls.
    EXPECT_EQ(run(0), mode_idle);
    EXPECT_EQ(session->debug_resume, 1);
    ob_set_mode(session, mode_deployed);
    session->debug_resume = 0;
    EXPECT_EQ(run(1), mode_deployed);
    EXPECT_EQ(run(0), mode_deployed);
}

TEST_P(SessionTest, SessionsWithTheSameListShareALoader) {
    TestLibraries libraries;
    const std::string a = libraries.add("a.kzl"), b = libraries.add("b.kzl");
    TestSession one({a, b}), same({a, b}), reversed({b, a});
    EXPECT_EQ(listOf(one), (Names{a, b}));
    EXPECT_EQ(one->loader, same->loader);
    // The order of the names is part of what a loader is shared by: the same two libraries
    // reversed get another one.
    EXPECT_NE(one->loader, reversed->loader);
    one.setLibraries({b});
    EXPECT_EQ(listOf(one), Names{b});
    // A new list moves only this session to another loader; the other session keeps the old one.
    EXPECT_NE(one->loader, same->loader);
    const char* added[] = {a.c_str()};
    EXPECT_EQ(ob_add_liblist(one, added, 1), 1);
    EXPECT_EQ(listOf(one), (Names{b, a}));
}

TEST_P(SessionTest, ValuesAreTheSessionsOwn) {
    TestSession session;
    // A blob is a four-byte length, low byte first, followed by its bytes: here 5 and then abcde.
    const char bytes[] = {5, 0, 0, 0, 'a', 'b', 'c', 'd', 'e'};
    OB_BLOB* blob = ob_dup_blob(session, reinterpret_cast<const OB_BLOB*>(bytes));
    // The block may move, so the result replaces the old pointer; the first five bytes must
    // survive the growth.
    blob = ob_realloc_blob(session, blob, 100000);
    EXPECT_EQ(blob->length, 100000u);
    EXPECT_EQ(std::memcmp(blob->bytes(), "abcde", 5), 0);
    ob_free_value(session, blob);
    // With the four bytes of the length field the size would be 0x100000002, which in 32 bits
    // wraps to 2.
    EXPECT_EQ(ob_alloc_blob(session, 0xFFFFFFFE), nullptr);   // no room for its length
    char* text = ob_dup_string(session, "text");
    EXPECT_STREQ(text, "text");
    ob_free_value(session, text);
}

// With a cache and without one, the first library of the list that has the entry gives it.
TEST(SessionSearchTest, FindsEntriesAlongItsList) {
    TestLibraries libraries;
    const std::string a = libraries.add("a.kzl"), b = libraries.add("b.kzl");
    TestSession session({a, b}, mode_deployed);
    EXPECT_EQ(rt_is_running_exe(), 1);
    // The entry goes into the second library only, so a search has to pass over the first to find
    // it.
    LMI_LIBRARY* target = LMI_OpenLibrary(session->heap, b.c_str(), lmi_read_write, 0);
    char name[] = "note.txt", unknown[] = "none.txt", text[5] = "";
    LMI_OpenEntry(target, name, lmi_write, nullptr);
    // Five bytes are the four letters and the closing zero, which lets the text be compared as a
    // string after reading.
    LMI_WriteEntry(target, "text", 5);
    LMI_CloseEntry(target);
    LMI_CloseLibrary(target);
    for (bool isCached : {false, true}) {
        if (isCached) {
            // The first round searches without a cache; from here on the runtime session is open,
            // until the stop after the loop.
            EXPECT_EQ(LMI_StartRuntimeSession(session, session->heap), 0);
        }
        LMI_LIBRARY* found = LMI_SearchForRuntimeLibrary(session, session->heap, name, lmi_read, nullptr);
        ASSERT_NE(found, nullptr);
        EXPECT_EQ(LMI_ReadEntry(found, text, 5), 5);
        EXPECT_STREQ(text, "text");
        LMI_CloseLibrary(found);
        EXPECT_EQ(LMI_SearchForRuntimeLibrary(session, session->heap, unknown, lmi_read, nullptr), nullptr);
    }
    EXPECT_EQ(LMI_StopRuntimeSession(session, session->heap), 0);
}

}   // namespace
