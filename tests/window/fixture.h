// Runs small applications with windows, and does in them what a person would.
//
//   Application application({{"test.sra", …}, {"main.srw", …}});
//   application.run({[&] { click(application.window("name")); }, …});
//
// Each step gets its turn while the application waits for messages, also in the loops of response windows. When all are done and
// windows are still open, the test fails and closes them.

#pragma once

#include <functional>
#include <string>
#include <vector>

#include "../compiler/fixture.h"
#include "objmgr/session/session_parts.h"
#include "platform/testing_screen.h"
#include "platform/window.h"
#include "sessions/runtime_data.h"
#include "window/active_objects.h"
#include "window/runtime.h"

using namespace testing_platform;

class Application {
public:
    using Steps = std::vector<std::function<void()>>;

    explicit Application(const Compiled::Sources& sources) : compiled_(sources) { EXPECT_EQ(compiled_.messages, ""); }

    // The exit code. `steps` are done one after the other.
    int32_t run(Steps steps) {
        obThis* session = compiled_.session();
        ob_end_run(session);
        FN_Init(session, session->heap, 0, 0);
        steps_ = std::move(steps);
        next_ = 0;
        current_ = this;
        const uint32_t timer = SetTimer(0, 0, 10, &takeStep);
        int32_t exitCode = 0, succeeded = 0;
        FN_RunApplicationChecked(session, compiled_.library().c_str(), "test", "", &exitCode, &succeeded);
        KillTimer(0, timer);
        EXPECT_EQ(next_, steps_.size()) << "the application ended too early";
        EXPECT_EQ(FN_ActObjCountWindows(session), 0);
        FN_Uninit(session);
        return exitCode;
    }

    obThis* session() { return compiled_.session(); }

    // The open object of a class with this name; null for none.
    FN_CTLDATA* control(const std::string& name) {
        for (FN_CTLDATA* each : partOf<ActiveObjects>(session()).all) {
            const char* own = nullptr;
            if (each->instance) each->instance->getClassName(&own);
            if (own && name == own) return each;
        }
        return nullptr;
    }
    HWND window(const std::string& name) {
        const FN_CTLDATA* found = control(name);
        EXPECT_TRUE(found) << name;
        return found ? found->window : 0;
    }
    // What a function of this open object returns, which is a text.
    std::string call(const std::string& name, const std::string& function) {
        uint16_t groupId = no_group;
        const ob_class_hndl type = ob_search_class_in_liblist(session(), name.c_str(), &groupId);
        if (const int32_t status = rtRoutineExecByName(session(), function.c_str(), {groupId, type},
                                                       control(name)->instance, class_of_instance, 0, nullptr, 0, 0, 1))
            return "status " + std::to_string(status);
        OB_DATA_NODE* const result = rtReturnValGet(session());
        if (!result || result->isNull()) return "null";
        const std::string text = static_cast<const char*>(ot_get_valptr(session(), result));
        rtReturnValFree(session());
        return text;
    }
    std::string text(const std::string& name) { return textOf(window(name)); }

    static std::string textOf(HWND window) {
        char text[400] = "";
        GetWindowTextA(window, text, sizeof text);
        return text;
    }

private:
    static void takeStep(HWND, uint32_t, uint32_t, uint32_t) {
        Application& self = *current_;
        if (self.next_ < self.steps_.size()) return self.steps_[self.next_++]();
        if (++self.idle_ < 100) return;
        for (HWND window : FN_WndList(self.session(), 0)) {
            ADD_FAILURE() << "still open: " << textOf(window);
            DestroyWindow(window);
        }
    }

    Compiled compiled_;
    Steps steps_;
    size_t next_ = 0;
    int32_t idle_ = 0;
    static inline Application* current_ = nullptr;
};

inline void clickOn(HWND window) {   // in its middle
    RECT place;
    GetWindowRect(window, &place);
    click({(place.left + place.right) / 2, (place.top + place.bottom) / 2});
}
