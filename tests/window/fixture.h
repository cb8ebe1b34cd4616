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
#include "objmgr/instances/instance_fields.h"
#include "objmgr/session/session_parts.h"
#include "sessions/runtime_data.h"
#include "toolkit/messages/dispatching.h"
#include "toolkit/testing_screen.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/runtime.h"

using namespace testing_platform;

class Application {
public:
    using Steps = std::vector<std::function<void()>>;

    explicit Application(const Compiled::Sources& sources) : compiled_(sources) { EXPECT_EQ(compiled_.messages, ""); }

    // The exit code. `steps` are done one after the other.
    int32_t run(Steps steps) {
        int32_t exitCode = 0, succeeded = 0;
        run(std::move(steps), [&] {
            FN_RunApplicationChecked(session(), compiled_.library().c_str(), "test", "", &exitCode, &succeeded);
        });
        return exitCode;
    }
    // Opens this window in place of firing the application's open event. What `FN_RunWindow` answers.
    int32_t runWindow(const std::string& name, Steps steps) {
        int32_t result = 0;
        run(std::move(steps), [&] {
            uint16_t group = no_group;
            const ob_class_hndl type = ob_search_class_in_liblist(session(), name.c_str(), &group);
            result = FN_RunWindow(session(), nullptr, compiled_.library().c_str(), "test", 0, {group, type}, 0);
        });
        return result;
    }

    obThis* session() { return compiled_.session(); }
    std::string show(OB_DATA_NODE& value) { return compiled_.show(value); }
    const std::string& library() const { return compiled_.library(); }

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
    std::string title(const std::string& name) {   // of the object
        constexpr uint32_t title_field = 9;
        const auto* text = static_cast<const char*>(ob_get_ptr_field(session(), control(name)->instance, title_field));
        return text ? text : "";
    }

    static std::string textOf(HWND window) {
        char text[400] = "";
        GetWindowTextA(window, text, sizeof text);
        return text;
    }

    void again() { --next_; }   // says a step for which it is too early

private:
    void run(Steps steps, const std::function<void()>& application) {
        const LiveCounts before = liveCounts();
        obThis* session = compiled_.session();
        ob_end_run(session);
        ob_end_run(session);
        FN_Init(session, session->heap, 0, 0);
        steps_ = std::move(steps);
        next_ = 0;
        current_ = this;
        isWithinStep_ = false;
        testing_platform::rest();
        const uint32_t timer = SetTimer(0, 0, tick, &takeStep);
        application();
        KillTimer(0, timer);
        EXPECT_EQ(next_, steps_.size()) << "the application ended too early";
        EXPECT_EQ(FN_ActObjCountWindows(session), 0);
        FN_Uninit(session);
        EXPECT_EQ(liveCounts(), before);
    }

    // A step may open a response window, whose loop takes the next one. It may also serve messages itself, and there the next one has to wait.
    // However slow the machine is, a loop that waits hears of each tick, and such a step only of some.
#ifdef __SANITIZE_THREAD__
    static constexpr int32_t ticks_of_a_loop = 200;   // where each instruction is watched
#else
    static constexpr int32_t ticks_of_a_loop = 40;
#endif
    static constexpr uint32_t tick = 10;   // milliseconds

    static void takeStep(HWND, uint32_t, uint32_t, uint32_t) {
        Application& self = *current_;
        if (self.isWithinStep_ && ++self.ticks_ < ticks_of_a_loop) return;
        if (self.next_ < self.steps_.size()) {
            self.isWithinStep_ = true;
            self.ticks_ = 0;
            const platform::Unprompted person(false);
            self.steps_[self.next_++]();
            self.isWithinStep_ = false;
            self.idle_ = 0;
            return;
        }
        if (++self.idle_ < (self.isWithinStep_ ? 4000 : 100)) return;
        for (HWND window : FN_WndList(self.session(), 0)) {
            ADD_FAILURE() << "still open: " << textOf(window);
            DestroyWindow(window);
        }
    }

    Compiled compiled_;
    Steps steps_;
    size_t next_ = 0;
    int32_t idle_ = 0, ticks_ = 0;
    bool isWithinStep_ = false;
    static inline Application* current_ = nullptr;
};

inline POINT middleOf(HWND window) {   // on the screen
    RECT place;
    GetWindowRect(window, &place);
    return {(place.left + place.right) / 2, (place.top + place.bottom) / 2};
}

inline void clickOn(HWND window) {
    rest();
    click(middleOf(window));
}
