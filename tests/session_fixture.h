// Sessions and libraries for tests of everything that works for a script.
//
//   TestLibraries libraries;
//   std::string main = libraries.add("main.kzl");
//   TestSession session({main});
//   ob_group_declare(session, main.c_str(), "w_main", kind_window);

#pragma once

#include <gtest/gtest.h>

#include <cstdio>
#include <string>
#include <vector>

#include "foundation/process/tasks.h"
#include "foundation/process/trace.h"
#include "objmgr/groups/group_loader.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/library_list.h"
#include "objmgr/library/lmi.h"
#include "platform/testing.h"
#include "sessions/lifetime.h"

// Empty libraries in a folder that goes at the end.
class TestLibraries {
public:
    std::string add(const std::string& name) {
        std::string path = folder_.path() + "/" + name;
        STG_CONTEXT* heap = kzstg_begin(0);
        EXPECT_EQ(LMI_CreateLibrary(heap, path.c_str(), ""), 0) << path;
        kzstg_end(heap);
        return path;
    }
    const std::string& folder() const { return folder_.path(); }

private:
    testing_platform::TemporaryFolder folder_;
};

// A session with memory of its own. It becomes the current one of the thread, and gives that place back.
class TestSession {
public:
    static inline int32_t usual_mode = mode_idle;

    explicit TestSession(const std::vector<std::string>& libraries = {}, int32_t mode = usual_mode)
        : before_(rt_get_current_this()), heap_(kzstg_begin(0)), trace_(sh_dbg_init(heap_)) {
        session_ = ob_mgr_init(trace_, heap_);
        EXPECT_NE(session_, nullptr);
        if (mode == mode_deployed) {   // as an executable's
            session_->design_time = 0;
            session_->runtime_flags |= runtime_deployed;
        }
        ob_set_mode(session_, mode);
        if (!libraries.empty()) setLibraries(libraries);
    }
    ~TestSession() {
        ob_mgr_terminate(session_);
        sh_dbg_term(trace_);
        kzstg_end(heap_);
        rt_add_task(before_);
    }
    TestSession& operator=(TestSession&&) = delete;

    void setLibraries(const std::vector<std::string>& libraries) {
        std::vector<const char*> names;
        for (const std::string& library : libraries) names.push_back(library.c_str());
        ob_set_liblist(session_, names.data(), static_cast<int32_t>(names.size()));
    }

    operator obThis*() const { return session_; }
    obThis* operator->() const { return session_; }

private:
    obThis* before_;
    STG_CONTEXT* heap_;
    SH_DBG* trace_;
    obThis* session_;
};

// Tests that hold for development sessions (`mode_idle`) and deployed ones alike. A session without a mode of its own has
// the parameter's.
//
//   class GroupsTest : public ForBothKinds {};
//   INSTANTIATE_TEST_SUITE_P(All, GroupsTest, both_kinds, nameOfKind);
//   TEST_P(GroupsTest, ...)
class ForBothKinds : public testing::TestWithParam<int32_t> {
protected:
    ForBothKinds() { TestSession::usual_mode = GetParam(); }
    ~ForBothKinds() override { TestSession::usual_mode = mode_idle; }
};
inline const auto both_kinds = testing::Values(int32_t{mode_idle}, int32_t{mode_deployed});
inline std::string nameOfKind(const testing::TestParamInfo<int32_t>& info) {
    return info.param == mode_deployed ? "Deployed" : "Development";
}
