// A debugger at a running script: where it stops, what its answers do, and that it may come and go while scripts run.

#include <fstream>
#include <functional>

#include "debug/watchpoints.h"
#include "engine/calls/calls.h"
#include "engine/loop/debug_stops.h"
#include "engine/loop/interpreter.h"
#include "fixture.h"
#include "foundation/containers/list.h"
#include "objmgr/classes/function_tables.h"
#include "objmgr/values/references.h"
#include "objmgr/values/script_variables.h"
#include "objmgr/values/value_data.h"

namespace {

constexpr const char* source = R"(global type n_debug from NonVisualObject
   long Count
end type
external prototypes
   subroutine debuggerComes () library "rari80.dll"
end prototypes
public function long Inner (long n)
   n = n * 2
   return n + 1
end function
public function long Outer (long n)
   long a
   a = Inner(n)
   Count += 1
   return a
end function
public function long Run ()
   long i, all
   for i = 1 to 6
      all += Outer(i)
   end for
   return all
end function
public function long Late ()
   long all
   all = Outer(1)
   debuggerComes()
   all += Outer(2)
   return all
end function
public function long Six ()
   long n = 3
   return n * 2
end function
public function string Loose (long n)
   any a = n
   a = a + 1
   return String(a)
end function
public function string Text ()
   return Loose(5)
end function
)";

std::function<void()> arrive;   // what the function of this program does that the scripts call

class Debugger : public testing::Test {
protected:
    Debugger() : application_(Compiled::Sources{{"n_debug.sru", source}}), session(application_.session()) {
        EXPECT_EQ(application_.messages, "");
        type_.handle = ob_search_class_in_liblist(session, "n_debug", &type_.group);
        arrive = [this] { come(); };
    }

public:
    void attach() {
        if (debuggerOf(session).breakpoints) detach();
        debuggerOf(session).breakpoints = shlist_new(session->heap, session->work_pool);
        debuggerOf(session).watchpoints = shlist_new(session->heap, session->work_pool);
        debuggerOf(session).tell = [](RT_DEBUG_LOCATION* location, void* self) {
            return static_cast<Debugger*>(self)->stop(*location);
        };
        debuggerOf(session).argument = this;
        debuggerOf(session).tellOfWatch = [](RT_WATCHPOINT* watch, void* self) {
            auto& debugger = *static_cast<Debugger*>(self);
            debugger.stops += "gone ";
            rt_delete_watchpoint(debugger.session, watch);
        };
        debuggerOf(session).step = step_none;
    }
    void come() {
        attach();
        for (const Breakpoint& breakpoint : comes) add(breakpoint);
    }
    void detach() {
        for (RT_DEBUG_LOCATION* one : itemsOf<RT_DEBUG_LOCATION>(debuggerOf(session).breakpoints))
            rt_free_debug_location(session, one);
        shlist_delete(std::exchange(debuggerOf(session).breakpoints, nullptr));
        while (auto* watch = static_cast<RT_WATCHPOINT*>(shlist_get_first(debuggerOf(session).watchpoints)))
            rt_delete_watchpoint(session, watch);
        shlist_delete(std::exchange(debuggerOf(session).watchpoints, nullptr));
        debuggerOf(session).tell = nullptr;
    }
    std::string call(const char* name) { return application_.call("n_debug", name); }

protected:
    struct Breakpoint {
        const char* routine;
        uint32_t line;
        const char* condition = "";
        uint32_t hitTarget = 0;
    };
    void add(const Breakpoint& breakpoint) {
        shlist_insert(debuggerOf(session).breakpoints,
                      rt_create_debug_location(session, type_, breakpoint.line, rowOf(breakpoint.routine),
                                               breakpoint.hitTarget, breakpoint.condition, nullptr, 0));
    }
    ob_vtable_id rowOf(const char* name) {
        calls::RoutineMatch match;
        const OB_DATA_NODE argument{{0}, long_flags, type_long};
        calls::findRoutine(session, groupOf(session, type_.group), type_.handle, name, functions_only, &argument,
                           nullptr, 1, &match);
        return match.row;
    }

    // Notes where the script has stopped. What is done there: a number is an answer, a letter something else first.
    int32_t stop(const RT_DEBUG_LOCATION& location) {
        stops += location.line ? nameOf(location.row) + std::to_string(location.line) : "end";
        stops += location.owner ? "! " : " ";
        const char next = answers.empty() ? '1' : answers[0];
        if (!answers.empty()) answers.erase(0, 1);
        int32_t row;
        switch (next) {
        case 'd': detach(); break;
        case 'j': {
            OB_DATA_NODE value;
            EXPECT_TRUE(rt_set_pcode_to_line(session, 15, &row));
            EXPECT_EQ(rt_get_current_line(session), 15);
            EXPECT_TRUE(ob_cm_evaluate_expression(session, "n + 1", &value));   // shown to the person meanwhile
            break;
        }
        case 't': {
            OB_DATA_NODE text{{nearAddress(values::newText(session, "text"))}, pointer_flags, type_string};
            EXPECT_EQ(ot_set_local_var(session, 1, &text), 1);
            break;
        }
        case 'l': debuggerOf(session).runToLine = 15; return answer_to_line;
        case 'w': watchResult(); break;
        case 'c': EXPECT_EQ(ob_dbg_pop_call_stack_ntimes(session, 1), 1); break;   // looks at the caller
        default: return next - '0';
        }
        return answer_go_on;
    }
    // The variable `a` of the function outer.
    void watchResult() {
        auto* watch = static_cast<RT_WATCHPOINT*>(kzstg_alc(session->heap, sizeof(RT_WATCHPOINT), session->work_pool));
        *watch = {{}, ot_get_local_var(session, type_.group, 1), 0, {}, session->active_calls, 1, 0, nullptr};
        watchpoints::takeSnapshot(session, watch);
        shlist_insert(debuggerOf(session).watchpoints, watch);
    }
    std::string nameOf(ob_vtable_id row) {
        OB_GROUP* group = groupOf(session, type_.group);
        ob_class_hndl type = type_.handle;
        const ob_proto_entry* found = ob_get_prototype(session, &group, &type, row);
        return found ? std::string(1, *group->types->classTexts->textAt(found->proto->name)) : "?";
    }

    Compiled application_;
    std::vector<Breakpoint> comes;
    obThis* session;
    ob_group_class_id type_{};
    std::string stops, answers;
};

// Where it stops: the first letter of the routine, and the line.
TEST_F(Debugger, StopsAndGoesOnAsItIsTold) {
    struct Case {
        const char* what;
        std::vector<Breakpoint> breakpoints;
        std::string answers, stops;
    };
    const Case cases[] = {
        {"a breakpoint", {{"outer", 14}}, "", "o14 o14 o14 o14 o14 o14 48"},
        {"each third time", {{"outer", 14, "", 3}}, "", "o14 o14 48"},
        {"each third time, on a line that calls", {{"outer", 13, "", 3}}, "", "o13 o13 48"},
        {"under a condition", {{"outer", 14, "n > 4"}}, "", "o14 o14 48"},
        {"each second time that it holds", {{"outer", 14, "n > 1", 2}}, "", "o14 o14 48"},
        {"under one that can't be worked out", {{"outer", 14, "missing", 5}}, "", "o14 o14 o14 o14 o14 o14 48"},
        {"under one that fails", {{"outer", 14, "1 / (n - 3) > 0.4"}}, "", "o14 o14 o14 48"},
        {"under one that is no condition", {{"outer", 14, "n", 5}}, "", "o14 o14 o14 o14 o14 o14 48"},
        {"into", {{"outer", 13, "n = 6"}}, "3333333333333", "o13 i8 i9 o13 o14 o15 r20 r19 r22 48"},
        {"over", {{"outer", 13, "n = 6"}}, "4444444444444", "o13 o14 o15 r20 r19 r22 48"},
        {"over a call with a breakpoint",
         {{"outer", 13, "n = 6"}, {"inner", 9, "n = 12"}},
         "4444444444444",
         "o13 i9 o13 o14 o15 r20 r19 r22 48"},
        {"out", {{"inner", 8, "n = 6"}}, "54444444444", "i8 o13 o14 o15 r20 r19 r22 48"},
        {"no further", {{"inner", 9, "n = 6"}}, "2", "i9 status 2"},
        {"to a line", {{"outer", 13, "n = 6"}}, "l", "o13 o15 48"},
        {"at another line", {{"outer", 13, "n = 6"}}, "j", "o13 35"},
        {"while it looks at the caller", {{"inner", 8}}, "cccccc", "i8 i8 i8 i8 i8 i8 48"},
        {"with an eye on a variable", {{"outer", 13, "n = 6"}}, "w", "o13 o14! gone 48"},
        {"alone", {{"outer", 13}}, "1d", "o13 o13 48"},
        {"behind the last line", {{"outer", 16, "n = 6"}}, "", "o16 48"},
    };
    for (const Case& c : cases) {
        attach();
        for (const Breakpoint& breakpoint : c.breakpoints) add(breakpoint);
        stops.clear();
        answers = c.answers;
        const std::string result = call("Run");
        EXPECT_EQ(stops + result, c.stops) << c.what;
    }
}

TEST_F(Debugger, GivesAnAnyVariableAnotherType) {
    attach();
    add({"loose", 38});
    answers = "t";
    EXPECT_EQ(call("Text"), "text");
    EXPECT_EQ(stops, "l38 ");
}

TEST_F(Debugger, ComesWhileAScriptRuns) {
    comes = {{"outer", 14}};
    EXPECT_EQ(call("Late"), "8");
    EXPECT_EQ(stops, "o14 ");
}

// To a trace, lines tell less than instructions. The loop asks for each routine whether one wants to know.
TEST_F(Debugger, IsNotNeededForTraces) {
    const testing_platform::TemporaryFolder folder;
    auto traced = [&](int32_t channel) {
        const std::string file = folder.path() + "/" + std::to_string(channel);
        SH_DBG* trace = session->trace_ctx;
        sh_dbg_outfile(trace, file.c_str());
        sh_dbg_header(trace, 0);
        sh_dbg_set(trace, channel);
        sh_dbg_on(trace);
        EXPECT_EQ(call("Six"), "6");
        sh_dbg_off(trace);
        sh_dbg_del(trace, channel);
        std::ifstream in(file);
        std::string text;
        for (std::string line; std::getline(in, line);)
            if (line.starts_with("Executing")) text += line.substr(0, line.find('\r')) + "\n";
        return text;
    };
    EXPECT_EQ(traced(31), "Executing instruction at line 32\nExecuting instruction at line 33\n");
    EXPECT_NE(traced(34).find("Executing pcode #24 (SM_MULT_LONG) at line 33\n"
                              "Executing pcode #26 (SM_RETURN 1\t0)\tat line\t33\n"),
              std::string::npos);
}

}   // namespace

KZ_API void debuggerComes() {
    arrive();
}
