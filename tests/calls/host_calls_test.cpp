// What hosts, engines and debuggers do with the routines of a class: ask about them, call them, and work out expressions.

#include <fstream>
#include <thread>

#include "../compiler/fixture.h"
#include "../loop/bodies.h"
#include "engine/calls/call_stack.h"
#include "engine/calls/calls.h"
#include "engine/opcodes/opcodes.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/instances/collector.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/values/references.h"
#include "sessions/request_queue.h"

namespace {

// Exercises the interfaces through which C++ code reaches script routines: descriptions of
// routines, calls by row or name, posted calls, fired events, plain C values and expressions given
// as code. The fixture compiles n_host, finds its class and holds one object of it; rowOf turns a
// name into the row that many of these calls take. A call gives a status, and its result is then
// read with rtReturnValGet. The last test needs a thread of its own and so builds its own
// application.
class HostCalls : public testing::Test {
protected:
    HostCalls() {
        EXPECT_EQ(application_.messages, "");
        type.handle = ob_search_class_in_liblist(session, "n_host", &type.group);
        rt_create_obinst(session, "n_host", &created_);
        object = created_;
        ob_insert_instance_ref(session, object, &object);
    }
    ~HostCalls() override { ob_clear_instance_ref(session, &object); }

    // Walks the rows of the table from 0 to count - 1 and compares names exactly, so callers pass
    // them in lower case. Gives ob_vtable_id::none for an unknown name, which RefuseWhatDoesNotFit
    // relies on.
    ob_vtable_id rowOf(const char* name) {
        uint16_t count = 0, functions = 0, events = 0;
        EXPECT_EQ(rtRoutineCount(session, type, nullptr, class_function, 0, &count, &functions, &events), 1);
        for (uint16_t row = 0; row < count; ++row) {
            RT_ROUTINE_INFO info;
            if (!rtRoutineInfo(session, type, nullptr, class_function, 0, ob_vtable_id{row}, &info)) continue;
            const bool isFound = !std::strcmp(info.name, name);
            rt_free_call_info_values(session, &info);
            if (isFound) return ob_vtable_id{row};
        }
        return ob_vtable_id::none;
    }

    Compiled application_{{{"n_host.sru", R"(global type n_host from NonVisualObject
   event long Asked (long n)
   event string Quiet (long n)
   event long Changed (ref long n)
   event boolean Met (n_host other)
end type
private function long Fill (ref string text, readonly long list[3], decimal d, ref double half)
   text = "full"
   half = 0.5
   return 7
end function
public function double Half (double d, string text, date day)
   return d / 2 + Len(text) + Day(day)
end function
public function long Share (long n)
   return 12 / n
end function
public function boolean IsNothing (n_host other, string text)
   return IsNull(other)
end function
event long Asked (long n)
   return n + 1
end event
event long Changed (ref long n)
   n = 5
   return n
end event
event boolean Met (n_host other)
   return IsNull(other)
end event
)"},
                           {"n_other.sru", "global type n_other from NonVisualObject\nend type\n"}}};
    obThis* session = application_.session();
    ob_group_class_id type{};
    Near<ob_obinst> object;

private:
    ob_obinst* created_ = nullptr;
};

TEST_F(HostCalls, LearnWhatARoutineTakes) {
    RT_ROUTINE_INFO info;
    ASSERT_EQ(rtRoutineInfo(session, {}, object, class_of_instance, 0, rowOf("fill"), &info), 1);
    EXPECT_EQ(info.returnType, type_long);
    EXPECT_EQ(info.access, uint32_t{access_private});
    EXPECT_EQ(info.isEvent + info.hasVariableList, 0u);
    EXPECT_EQ(info.library, nullptr);
    ASSERT_EQ(info.argumentCount, 4u);
    EXPECT_STREQ(info.argumentNames[1], "list");
    EXPECT_EQ(info.arguments[0].flags, cell_by_reference);
    EXPECT_EQ(info.arguments[1].flags, cell_readonly | cell_array);
    EXPECT_EQ(info.bounds[1]->upper, 3);
    EXPECT_EQ(info.bounds[2], nullptr);

    // With nulls and new variables it can be called at once.
    ASSERT_EQ(rtInitializeInfoForCall(session, &info), 1);
    EXPECT_EQ(rtRoutineExec(session, {}, object, class_of_instance, 0, info.arguments, 4, rowOf("fill"), 0, 1),
              call_done);
    EXPECT_EQ(rtReturnValGet(session)->longValue, 7);
    // Fill has written through the references that rtInitializeInfoForCall made, so its values are
    // read from their cells.
    EXPECT_STREQ(info.arguments[0].reference->cell->text, "full");
    EXPECT_EQ(*info.arguments[3].reference->cell->number, 0.5);
    // Undoes rtInitializeInfoForCall, and so goes before the call that frees the info itself.
    rtCleanupInfoAfterCall(session, &info);
    rt_free_call_info_values(session, &info);

    EXPECT_EQ(rtRoutineInfo(session, type, nullptr, class_function, 0, ob_vtable_id{9999}, &info), 0);
    ASSERT_EQ(rtRoutineInfo(session, type, nullptr, class_function, 0, rowOf("asked"), &info), 1);
    EXPECT_EQ(info.isEvent, 1u);
    rt_free_call_info_values(session, &info);
}

// A host that handles errors itself has only the status to see them by.
TEST_F(HostCalls, TellWhetherItsScriptHasFailed) {
    // 12 / 4 works, 12 / 0 fails and 12 / 3 works again, so a failed script must not spoil the
    // next call.
    for (const uint32_t number : {4u, 0u, 3u}) {
        const OB_DATA_NODE cell{{number}, long_flags, type_long};
        EXPECT_EQ(rtRoutineExec(session, {}, object, class_of_instance, 1, &cell, 1, rowOf("share"), 0, 1),
                  number ? call_done : call_failed);
    }
}

// The next call finds nothing left of that.
TEST_F(HostCalls, RefuseWhatDoesNotFit) {
    const OB_DATA_NODE two{{2}, long_flags, type_long};
    // Makes a fresh string for each use. The test frees none of them, so the call has to do that
    // even when it refuses the arguments.
    auto text = [&] { return OB_DATA_NODE{{nearAddress(ob_dup_string(session, "text"))}, pointer_flags, type_string}; };
    uint32_t blocks = 0;
    constexpr int rounds = 10;
    for (int round = 0; round < rounds; ++round) {
        if (round == 2) blocks = blocksInUse(session);
        OB_DATA_NODE given = text();
        EXPECT_EQ(rtRoutineExec(session, {}, object, class_of_instance, 1, &given, 1, rowOf("share"), 0, 1),
                  call_bad_arguments);
        // share exists but takes a long; nowhere is no routine. By name both give the same status.
        for (const char* name : {"share", "nowhere"}) {
            given = text();
            EXPECT_EQ(rtRoutineExecByName(session, name, type, object, class_of_instance, 1, &given, 1, 0, 1),
                      call_bad_arguments);
        }
        // rowOf gives none for this name, and a call by row then reports that nothing ran, not
        // that arguments were wrong.
        EXPECT_EQ(rtRoutineExec(session, {}, object, class_of_instance, 1, nullptr, 0, rowOf("nowhere"), 0, 1),
                  call_nothing_ran);
        EXPECT_EQ(rtRoutineExec(session, {}, object, class_of_instance, 1, &two, 1, rowOf("share"), 0, 1), call_done);

        OB_DATA_NODE arguments[] = {{{0}, pointer_flags | cell_null, type.handle}, text()};
        EXPECT_EQ(rtRoutineExecByName(session, "isnothing", type, object, class_of_instance, 1, arguments, 2, 0, 1),
                  call_done);
        EXPECT_EQ(application_.show(*rtReturnValGet(session)), "true");
    }
    // Rounds 2 to 9 follow the first count, and the limit is blocks + 8, so a leak of one block
    // per round already fails.
    EXPECT_LT(blocksInUse(session), blocks + rounds - 2);   // some things come to be once
}

// They hold objects and data of the session.
TEST_F(HostCalls, MayStillWaitWhenTheSessionEnds) {
    // Comes from the session's work pool and not from this function's stack, as the request is
    // still waiting after the function has returned.
    auto* argument = static_cast<OB_DATA_NODE*>(kzstg_alc(session->heap, sizeof(OB_DATA_NODE), session->work_pool));
    *argument = {{nearAddress(ob_dup_string(session, "a text that nobody reads"))}, pointer_flags, type_string};
    // Nothing here runs the queue, so ending the session has to deal with the request, its object
    // and its text.
    ob_add_request(session, create_posted_call_info(session, type, object, class_of_instance, 1, "quiet", argument,
                                                    rowOf("quiet"), 1, 1, 0));
}

// Whoever fires an event may know less of it, or more, than the class has declared.
TEST_F(HostCalls, FireEvents) {
    const OB_DATA_NODE five{{5}, long_flags, type_long};
    struct Case {
        const char* event;
        int32_t count, convert, status;
        const char* result;
    };
    // Without conversion a surplus argument is dropped and a missing one counts as 0: asked gives
    // 5 + 1 = 6 for two cells and 0 + 1 = 1 for none. With conversion two cells are refused.
    // changed takes a reference, so a plain long does not fit either way.
    const Case cases[] = {
        {"asked", 1, 0, call_done, "6"},           {"asked", 2, 0, call_done, "6"},
        {"asked", 0, 0, call_done, "1"},           {"asked", 0, 1, call_done, "1"},
        {"asked", 2, 1, call_bad_arguments, ""},   {"quiet", 0, 0, call_nothing_ran, "null"},
        {"changed", 0, 0, call_bad_arguments, ""},   // there is nothing that it could change
        {"changed", 1, 0, call_bad_arguments, ""}, {"changed", 1, 1, call_bad_arguments, ""},
    };
    const OB_DATA_NODE cells[] = {five, five};
    for (const Case& c : cases) {
        EXPECT_EQ(
            rtRoutineExec(session, {}, object, class_of_instance, 0, cells, c.count, rowOf(c.event), 1, c.convert),
            c.status)
            << c.event << c.count << c.convert;
        if (c.status == call_bad_arguments) continue;
        EXPECT_EQ(application_.show(*rtReturnValGet(session)), c.result) << c.event << c.count << c.convert;
    }
}

// The first class of each file has the same number.
TEST_F(HostCalls, FireEventsWithObjects) {
    for (const char* name : {"n_host", "n_other"}) {
        ob_obinst* created = nullptr;
        ASSERT_TRUE(rt_create_obinst(session, name, &created));
        const HeldObject other(session, created);
        // Typed as n_host for both objects. The handle does not tell the files apart, so the group
        // must: an n_other object reaches the script as null.
        const OB_DATA_NODE cell{{nearAddress(created)}, pointer_flags, type.handle};
        EXPECT_EQ(rtRoutineExec(session, {}, object, class_of_instance, 0, &cell, 1, rowOf("met"), 1, 0), call_done);
        EXPECT_EQ(application_.show(*rtReturnValGet(session)), std::string(name) == "n_host" ? "false" : "true");
    }
}

// A trace is read to learn what has run.
TEST_F(HostCalls, TraceOnlyWhatRuns) {
    const testing_platform::TemporaryFolder folder;
    const std::string file = folder.path() + "/trace";
    sh_dbg_outfile(session->trace_ctx, file.c_str());
    sh_dbg_header(session->trace_ctx, 0);
    sh_dbg_set(session->trace_ctx, 30);
    sh_dbg_on(session->trace_ctx);
    // quiet has no body and asked has one, so only asked may leave lines in the trace. Names are
    // in upper case there.
    for (const char* event : {"quiet", "asked"})
        rtRoutineExec(session, {}, object, class_of_instance, 0, nullptr, 0, rowOf(event), 1, 0);
    sh_dbg_off(session->trace_ctx);
    std::ifstream in(file);
    const std::string text(std::istreambuf_iterator<char>(in), {});
    EXPECT_EQ(text.find("QUIET"), std::string::npos) << text;
    EXPECT_NE(text.find("Executing event +ASKED for class N_HOST"), std::string::npos) << text;
    EXPECT_NE(text.find("End event +ASKED for class N_HOST"), std::string::npos) << text;
}

TEST_F(HostCalls, OfEnginesHandOverPlainValues) {
    const uint16_t types[] = {type_double, type_string, type_date};
    const RT_SCRIPT_FUNCTION function{type, rowOf("half"), 3, types};
    double number = 5;
    char text[] = "abc";
    SH_TIME day{};
    shdtParse(&day, "2026-12-23", 2);
    // Arguments are addresses of plain values; the string is given by its first character, not by
    // a pointer to a pointer.
    void* arguments[] = {&number, text, &day};
    OB_DATA_NODE* result = ot_func_call(session, &function, arguments);
    ASSERT_TRUE(result);
    // 5 / 2 + 3 letters + day 23 = 28.5.
    EXPECT_EQ(*result->number, 28.5);
    // A null address stands for a null argument, which makes the whole sum null; the cell's value
    // must then be 0 as well.
    arguments[0] = nullptr;
    result = ot_func_call(session, &function, arguments);
    ASSERT_TRUE(result);
    EXPECT_TRUE(result->isNull());
    EXPECT_EQ(result->value, 0u);
}

TEST_F(HostCalls, OfDebuggersWorkExpressionsOut) {
    // Wraps the words in a code block, evaluates them in the context of n_host and gives the
    // result as text, or "none" when there is no result. Whatever the outcome, the expression
    // stack must be where it was and no call may remain active.
    auto value = [&](std::vector<uint16_t> words) -> std::string {
        ob_pcode_blk code{};
        code.code = words.data();
        code.codeLength = static_cast<uint32_t>(words.size() * sizeof(uint16_t));
        code.maximumStack = 4;
        OB_GROUP* group = groupOf(session, type.group);
        ob_class_entry* entry = ob_get_class_entry(session, &group, type.handle);
        OB_DATA_NODE cell;
        const EXPR_STACK_NODE* top = session->expr_top;
        const bool isDone = ot_eval_expr(session, entry, entry->definition, &code, &cell) != nullptr;
        EXPECT_EQ(session->expr_top, top);
        EXPECT_EQ(session->active_calls, 0);
        return isDone ? application_.show(cell) : "none";
    };
    // A long constant takes two words, the low one first, so 5, 0 is 5.
    EXPECT_EQ(value({SM_PUSH_CONST_LONG, 5, 0, SM_PUSH_CONST_LONG, 6, 0, SM_MULT_LONG}), "30");
    EXPECT_EQ(value({SM_PUSH_CONST_LONG, 5, 0, SM_CNV_LONG_TO_DOUBLE, 1}), "5");
    // The 5 is pushed, yet code that ends in SM_NOOP gives no value.
    EXPECT_EQ(value({SM_PUSH_CONST_LONG, 5, 0, SM_NOOP}), "none");
}

// The threads of a host have stacks beyond 4 GB, where no cell can name a variable.
TEST(HostThreads, CallWithVariablesOfTheirOwn) {
    std::thread([] {
        Compiled application(Compiled::Sources{{"n_far.sru", R"(global type n_far from NonVisualObject
   string Name
end type
public function long Change (ref string text, ref string same, ref long n, ref n_far other)
   text += "!"
   n = Len(same)
   other = create n_far
   other.Name = text
   return n / 0
end function
)"}});
        ASSERT_EQ(application.messages, "");
        obThis* session = application.session();
        ob_group_class_id type;
        type.handle = ob_search_class_in_liblist(session, "n_far", &type.group);
        ob_obinst* object;
        ASSERT_EQ(rt_create_obinst(session, "n_far", &object), 1);

        OB_DATA_NODE variables[] = {{{nearAddress(ob_dup_string(session, "text"))}, pointer_flags, type_string},
                                    {{0}, long_flags, type_long},
                                    {{0}, pointer_flags, type.handle}};
        ASSERT_GT(reinterpret_cast<uintptr_t>(variables), UINT32_MAX);
        OB_DATA_NODE arguments[4];
        // The handle in variables[2] means a class only together with a group, so the group of
        // n_far is current while the references are made.
        ob_push_current_group(session, groupOf(session, type.group));
        for (int i = 0; i < 4; ++i) {
            // Arguments 0 and 1 both name variables[0], 2 names variables[1] and 3 names
            // variables[2], so text and same are one variable in the script.
            const RT_REFERENCE_TARGET target{nullptr, &variables[i ? i - 1 : 0]};
            EXPECT_EQ(rtReferenceArgCreate(session, &arguments[i], &target), 1);
        }
        ob_pop_current_group(session, 0);
        // Both calls end in n / 0, after the variables were changed. The text grows to "text!" and
        // then "text!!", and Len(same) gives 5 and then 6, as same sees what was added to text.
        for (int call = 0; call < 2; ++call)
            EXPECT_EQ(rtRoutineExecByName(session, "change", type, object, class_of_instance, 1, arguments, 4, 0, 1),
                      call_failed);
        EXPECT_STREQ(variables[0].text, "text!!");
        EXPECT_EQ(variables[1].longValue, 6);
        ASSERT_TRUE(variables[2].instance);
        // The new object is held by a variable on this far stack, and a collection must not take
        // it.
        ob_run_garbage_collection(session, 1);
        EXPECT_STREQ(static_cast<const char*>(ob_get_ptr_field(session, variables[2].instance, 1)), "text!!");
        // The references go first, then what the variables themselves hold, while the session
        // still exists.
        for (OB_DATA_NODE& argument : arguments) rtReferenceArgFree(session, &argument);
        ob_clear_instance_ref(session, &variables[2].instance);
        ot_free_out_node(session, &variables[0]);
    }).join();
}

}   // namespace
