// What has to be compiled, in which order; and who descends from whom.

#include "../compiler/fixture.h"
#include "objmgr/groups/object_names.h"
#include "objmgr/session/session_memory.h"

namespace {

const Compiled::Sources sources = {
    {"c_third.sru", "global type c_third from b_second\nend type\n"},
    {"b_second.sru", "global type b_second from a_first\nend type\n"},
    {"a_first.sru", "global type a_first from NonVisualObject\nend type\n"},
    {"other.sru", "global type other from NonVisualObject\nend type\n"},
};

// The compiled classes in a library where each stands before its ancestor.
class ListsTest : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_EQ(application.messages, "");
        for (std::string entry : {"c_third.udo", "b_second.udo", "a_first.udo", "other.udo"})
            ASSERT_EQ(
                LMI_CopyEntry(session->heap, entry.data(), nullptr, application.library().c_str(), library.c_str()), 0);
        session.setLibraries({library});
    }

    Compiled application{sources};
    TestLibraries libraries;
    std::string library = libraries.add("turned.kzl");
    TestSession session{{application.library()}};
};

std::string compileList(obThis* session, int32_t rebuild, int32_t* found) {
    int32_t count = -1;
    OB_COMPILE_ITEM* items = ob_build_ordered_compile_list(session, rebuild, &count, found);
    std::string all;
    for (int32_t i = 0; i < count; ++i) all += std::string(items[i].entry) + " ";
    ob_free_ordered_compile_list(session, items, count);
    EXPECT_EQ(session->mode, mode_idle);
    return all;
}

TEST_F(ListsTest, EntriesComeBehindThoseThatTheyBuildOn) {
    int32_t found = -1;
    EXPECT_EQ(compileList(session, 1, &found), "a_first.sru b_second.sru c_third.sru other.sru ");
    EXPECT_EQ(found, compile_old_versions);
    EXPECT_EQ(compileList(session, 0, &found), "");
    EXPECT_EQ(found, 0);
    // An entry of an old version takes its descendants with it.
    ASSERT_EQ(ob_open_lib_for_write(session, library.c_str()), 0);
    ASSERT_EQ(ob_open_entry_for_write(session, "b_second.udo", nullptr), 0);
    ob_write(session, "\1\0\0\0\0\0\0\0", 8);
    ob_close_entry(session);
    ob_close_lib(session);
    EXPECT_EQ(compileList(session, 0, &found), "b_second.sru c_third.sru ");
    EXPECT_EQ(found, compile_old_versions);
}

TEST_F(ListsTest, HierarchyNamesAncestorsByIndex) {
    int32_t count = 0;
    OB_HIERARCHY_ITEM* items = ob_build_hierarchy_list(session, &count, kind_user_object);
    std::string all;
    for (int32_t i = 0; i < count; ++i) {
        EXPECT_TRUE(items[i].ancestor == 0xFFFF || items[i].ancestor < static_cast<uint32_t>(i));
        all += items[i].name +
               std::string(items[i].ancestor == 0xFFFF ? "" : "<" + std::string(items[items[i].ancestor].name)) + " ";
    }
    EXPECT_EQ(all, "a_first b_second<a_first c_third<b_second other ");
    ob_free_hierarchy_list(session, items, count);
    EXPECT_EQ(ob_build_hierarchy_list(session, &count, kind_window), nullptr);
    EXPECT_EQ(count, 0);
}

}   // namespace
