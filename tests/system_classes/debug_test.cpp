// What a debugger hears of watched variables; and addresses that go to the browser.

#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <fstream>

#include "../session_fixture.h"
#include "debug/watchpoints.h"
#include "engine/loop/debug_stops.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instances.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/upper_layers.h"

namespace {

std::vector<int32_t> told;

class Watchpoints : public testing::Test {
protected:
    Watchpoints() {
        debuggerOf(session_).watchpoints = shlist_new(session_->heap, nullptr);
        debuggerOf(session_).tellOfWatch = [](RT_WATCHPOINT* watch, void*) { told.push_back(watch->id); };
        told.clear();
    }
    ~Watchpoints() override {
        while (auto* watch = static_cast<RT_WATCHPOINT*>(shlist_get_first(debuggerOf(session_).watchpoints)))
            rt_delete_watchpoint(session_, watch);
        shlist_delete(debuggerOf(session_).watchpoints);
        debuggerOf(session_).watchpoints = nullptr;
    }
    RT_WATCHPOINT* watch(OB_DATA_NODE* cell, int32_t id, int32_t level = 0) {
        auto* made = newRecord<RT_WATCHPOINT>(session_->heap);
        made->cell = cell;
        made->id = id;
        made->level = level;
        watchpoints::takeSnapshot(session_, made);
        shlist_insert(debuggerOf(session_).watchpoints, made);
        return made;
    }
    OB_DATA_NODE text(const char* value) {
        return {{nearAddress(ob_dup_string(session_, value))}, pointer_flags, type_string};
    }

    TestSession session_;
};

TEST_F(Watchpoints, TellOfValuesThatDiffer) {
    OB_DATA_NODE name = text("a"), number = {{5}, short_flags, type_integer};
    watch(&name, 1);
    RT_WATCHPOINT* second = watch(&number, 2);
    EXPECT_EQ(rt_check_watchpoints(session_), nullptr);
    name = text("a");         // the same text elsewhere
    number.value = 0x10005;   // a short number has 16 bits
    EXPECT_EQ(rt_check_watchpoints(session_), nullptr);
    number.integer = 6;
    EXPECT_EQ(rt_check_watchpoints(session_), second);
    EXPECT_EQ(rt_check_watchpoints(session_), nullptr);   // once
    name.text[0] = 'b';                                   // in place
    EXPECT_EQ(rt_check_watchpoints(session_), rt_find_watchpoint_for_watchid(session_, 1));
}

TEST_F(Watchpoints, EndWithTheRoutineOrTheObject) {
    OB_DATA_NODE local = {{5}, long_flags, type_long};
    watch(&local, 1, 3);
    watch(&local, 2);
    session_->active_calls = 4;
    rt_watchpoints_leave_scope(session_);
    EXPECT_EQ(told, std::vector<int32_t>{});
    session_->active_calls = 3;
    rt_watchpoints_leave_scope(session_);
    EXPECT_EQ(told, std::vector<int32_t>{1});
    session_->active_calls = 0;

    watch(&local, 3)->isField = 1;   // whose object is gone
    EXPECT_EQ(rt_check_watchpoints(session_), nullptr);
    EXPECT_EQ(told, (std::vector<int32_t>{1, 3}));
    EXPECT_EQ(rt_find_watchpoint_for_watchid(session_, 3), nullptr);
}

TEST(Browser, GetsTheAddressAsOneArgument) {
    testing_platform::TemporaryFolder folder;
    const std::string command = folder.path() + "/xdg-open", note = folder.path() + "/note";
    std::ofstream(command) << "#!/bin/sh\nprintf '%s|%s' \"$#\" \"$1\" > " << note << ".new\nmv " << note << ".new "
                           << note << "\n";
    chmod(command.c_str(), 0755);
    const std::string path = getenv("PATH");
    setenv("PATH", (folder.path() + ":" + path).c_str(), 1);
    EXPECT_EQ(shRunDefltBrowser("http://a.example/?q=1;touch x&b='"), 0);
    std::string opened;
    for (int i = 0; i < 500 && opened.empty(); ++i) {
        std::getline(std::ifstream(note), opened);
        if (opened.empty()) usleep(10000);
    }
    EXPECT_EQ(opened, "1|http://a.example/?q=1;touch x&b='");
    {   // scripts of a secured session get to the web alone
        TestSession session;
        const std::string file = "file://" + command;
        EXPECT_EQ(upper_layers::followLink(session, file.c_str()), 0);
        static_cast<obThis*>(session)->secured = secured_plugin;
        for (const char* address : {file.c_str(), command.c_str(), ""})
            EXPECT_EQ(upper_layers::followLink(session, address), -1) << address;
        EXPECT_EQ(upper_layers::followLink(session, "HTTPS://a.example/"), 0);
    }
    setenv("PATH", folder.path().c_str(), 1);
    unlink(command.c_str());
    EXPECT_EQ(shRunDefltBrowser("http://a.example/"), -1);
    setenv("PATH", path.c_str(), 1);
}

}   // namespace
