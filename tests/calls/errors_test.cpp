// What a run-time error says, and where it is shown.

#include "objmgr/errors.h"
#include "../values/sample_object.h"
#include "class_fixture.h"
#include "engine/calls/call_stack.h"
#include "engine/calls/routine_execution.h"
#include "objmgr/upper_layers.h"
#include "platform/module.h"
#include "platform/testing.h"

// Checks how an error number becomes a text with a place, and how that text reaches a message box,
// a server's log or a host's hook. The tests work on the session, group and entry of the shared
// fixture and put session fields, such as exception or component_server, into the needed state by
// hand. rt_hit_level_0 then has to report the exception that is still pending and let go of it.
KZ_API void KZROI_TxnServerFigureOutWhich();

namespace {

class Errors : public ClassOfCalls {
protected:
    // Takes over the error structure: the text is copied first, since the structure is freed
    // before the return.
    std::string textOf(RT_ERROR_STRUCT* error) {
        std::string text = std::to_string(error->number) + " " + error->text;
        rt_free_error_struct(session, error);
        return text;
    }
};

TEST_F(Errors, SayWhereTheyHappened) {
    EXPECT_EQ(textOf(_rt_build_error_struct(session, error_division_by_zero)), "1 Divide by zero");
    ob_vtable_id row = script("total", type_void, {}, {SM_RETURN, 0, 0});
    const ob_proto& prototype = entry.protoRecords[static_cast<uint16_t>(row)];
    {
        // Opens a call of total without running it, so that there is a current routine to name.
        // The call closes with this block, which brings active_calls back to 0.
        OpenRoutine open(session, &group, &entry, prototype.module_id, nullptr, 0, call_function);
        ASSERT_TRUE(open);
        EXPECT_EQ(textOf(_rt_build_error_struct(session, error_class_unknown, "w_x")),
                  "22 Unknown object type: w_x at line 0 in function total of object sheet.");
        // What is too long is cut.
        EXPECT_EQ(textOf(_rt_build_error_struct(session, error_class_unknown, std::string(5000, 'x').c_str())).size(),
                  999 + strlen("22 "));
        // With this flag the place is left out though a routine is open, and the number keeps its
        // base of 20500: 20502 instead of 2.
        session->script_flags = populating_error;
        EXPECT_EQ(textOf(_rt_build_error_struct(session, error_null_object)), "20502 Null object reference");
    }
    EXPECT_EQ(session->active_calls, 0);
}

TEST_F(Errors, AreShownUnderTheirNumber) {
    rt_show_error_message(session, "Divide by zero", 1, 0);
    auto boxes = testing_platform::takeBoxes();
    ASSERT_EQ(boxes.size(), 1u);
    EXPECT_EQ(boxes[0].caption, "Velmorandine Application Execution Error (R0001)");
    EXPECT_EQ(boxes[0].text, "Application terminated.\n\nError: Divide by zero");
}

// In the process of an application server nobody sees a box. Its module is found there when it has been loaded.
TEST_F(Errors, GoToTheLogOfAnApplicationServer) {
    const HMODULE server = LoadLibraryA(PROGRAMS "/in_place/libcvdispatch.dll");
    ASSERT_TRUE(server);
    KZROI_TxnServerFigureOutWhich();
    EXPECT_EQ(KZROI_TxnServerWhich(), 1);
    session->component_server = 1;
    session->exception = new Sample(session, {});
    ob_insert_instance_ref(session, session->exception, &session->exception);
    rt_hit_level_0(session);
    EXPECT_TRUE(testing_platform::takeBoxes().empty());
    auto* log = reinterpret_cast<const char* (*)()>(GetProcAddress(server, "logOfServer"));
    EXPECT_STREQ(log(), "1 Velmorandine Application Execution Error (R0096) Exception Thrown has not been handled\n");
}

// Nobody catches it, and there is no application whose event could.
TEST_F(Errors, ThatNobodyCatchesEndTheRun) {
    auto* thrown = new Sample(session, {text("lost")});
    // Captures thrown by reference, so the second use throws the object assigned later.
    auto throwIt = [&] {
        session->exception = thrown;
        ob_insert_instance_ref(session, thrown, &session->exception);
    };
    throwIt();
    rt_hit_level_0(session);
    auto boxes = testing_platform::takeBoxes();
    ASSERT_EQ(boxes.size(), 1u);
    EXPECT_EQ(boxes[0].text, "Application terminated.\n\nError: Exception Thrown has not been handled");
    EXPECT_EQ(session->halt, 1);
    EXPECT_EQ(session->exception.get(), nullptr);
    // The session held the last reference, so clearing it destroyed the object.
    EXPECT_EQ(Sample::alive, 0);

    // A host that wants to tell its user itself.
    session->halt = 0;
    // The hook gets the same error 96 and sets show to 0, which keeps the box away.
    session->error_hook = [](RT_ERROR_STRUCT* error, int32_t* show, int32_t* action) {
        EXPECT_EQ(error->number, 96);
        *show = 0;
        *action = 1;
        return 1;
    };
    thrown = new Sample(session, {});
    throwIt();
    rt_hit_level_0(session);
    EXPECT_TRUE(testing_platform::takeBoxes().empty());
}

}   // namespace
