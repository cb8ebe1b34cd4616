// The system events, and events of scripts that are bound to them.

#include "objmgr/classes/system_events.h"
#include "../compiler/fixture.h"
#include "objmgr/classes/events.h"
#include "objmgr/values/types.h"

namespace {

TEST(SystemEvents, AreFoundByNameInAnyCase) {
    EXPECT_EQ(FN_SysEvtSrch("KZM_Open"), 433);
    EXPECT_EQ(FN_SysEvtSrch("kzm_opened"), -1);
    EXPECT_EQ(FN_SysEvtSrch(nullptr), -1);
    EXPECT_EQ(FN_SysEvtName(649), nullptr);
    for (uint32_t row = 0; row < FN_SysEvtCount(); ++row) {
        const int32_t token = FN_SysEvtSrch(FN_SysEvtNameSorted(row));
        EXPECT_STREQ(FN_SysEvtName(static_cast<uint16_t>(token)), FN_SysEvtNameSorted(row));
    }
}

TEST(SystemEvents, BringTheirArguments) {
    struct {
        const char* event;
        const char* arguments;
    } const cases[] = {
        {"kzm_activate", ""},
        {"kzm_custom75", " 10 wparam 2 lparam"},
        {"kzm_lbgettext", " 10 index 6& buffer"},
        {"kzm_rsndragdrop", " 16484 source 2 row 16517 rso"},
        {"kzm_ctlcolor", " 2 hdc 2 hwndchild 1 type"},
    };
    for (const auto& [event, arguments] : cases) {
        const int32_t token = FN_SysEvtSrch(event);
        int32_t count = 0, type = 0, byReference = 0;
        const char* name = nullptr;
        std::string found;
        EXPECT_EQ(FN_LookupEventDecl(token, &count, &type, &byReference, &name, -1), 1);
        EXPECT_EQ(type, type_long);
        for (int32_t i = 0; i < count; ++i) {
            FN_LookupEventDecl(token, &count, &type, &byReference, &name, i);
            found += " " + std::to_string(type) + (byReference ? "& " : " ") + name;
        }
        EXPECT_EQ(found, arguments) << event;
    }
}

// Declaring one without arguments of its own takes those of the system event, also objects.
TEST(SystemEvents, AreDeclaredByClasses) {
    Compiled application(Compiled::Sources{{"n_test.sru", "global type n_test from NonVisualObject\nend type\n"}});
    ASSERT_EQ(application.messages, "");
    uint16_t group = no_group;
    const ob_class_hndl type = ob_search_class_in_liblist(application.session(), "n_test", &group);
    const ob_vtable_id row = ob_new_event(application.session(), {group, type}, "dropped", "kzm_rsndragdrop", nullptr,
                                          0, nullptr, nullptr, nullptr, nullptr, 0);
    ASSERT_NE(row, ob_vtable_id::none);
    RT_ROUTINE_INFO info;
    ASSERT_EQ(rtRoutineInfo(application.session(), {group, type}, nullptr, class_function, 0, row, &info), 1);
    ASSERT_EQ(info.argumentCount, 3u);
    EXPECT_STREQ(
        ot_get_class_name(application.session(), groupOf(application.session(), group), info.arguments[0].type),
        "draggableobject");
    rt_free_call_info_values(application.session(), &info);
}

}   // namespace
