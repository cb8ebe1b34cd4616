// Scripts that run in an application server are debugged through a module, which hears of everything.

#include "debug/remote_debugger.h"

#include "../compiler/fixture.h"

namespace {

// `Run` sets the debugger up, chooses two components, then none, releases it, and joins what the
// calls gave back. `answer` goes by reference into both calls of `choose`, so the end of the text
// also tells whether the call with the empty array left it alone.
constexpr const char* source = R"(global type n_remote from NonVisualObject
end type
external prototypes
   function integer setup (string server, uint port, string a, string b, string c) native "rari80.dll" alias for "rt_corvanedebugsetup"
   function integer choose (string components[], ref string answer) native "rari80.dll" alias for "rt_setselectedcomponents"
   function integer release () native "rari80.dll" alias for "rt_corvanedebugrelease"
   subroutine fail () native "kzscr80.dll" alias for "outOfPaper"
end prototypes
public function string Fails ()
   try
      fail()
   catch (RuntimeError problem)
      return problem.GetText()
   end try
   return "nothing"
end function
public function string Run ()
   string chosen[] = {"bank::teller", "alone"}, none[], answer
   integer first, second
   first = setup("server", 9000, "a", "b", "c")
   second = choose(chosen, answer)
   choose(none, answer)
   release()
   return String(first) + String(second) + answer
end function
)";

// The text is copied before `FreeLibrary`, as the pointer may lead into the module, which can go
// with its last reference. Notes that were taken are gone, so a second call gives what was
// recorded since the first.
std::string notes() {
    const HMODULE module = LoadLibraryA("kzscr80.dll");
    auto* take = reinterpret_cast<const char* (*)()>(GetProcAddress(module, "takeNotes"));
    const std::string taken = take ? take() : "no module";
    FreeLibrary(module);
    return taken;
}

class RemoteDebugger : public testing::Test {
protected:
    RemoteDebugger() : application_(Compiled::Sources{{"n_remote.sru", source}}), session(application_.session()) {
        EXPECT_EQ(application_.messages, "");
        // Drops what an earlier test may have left in the module.
        notes();
    }

    // Must stand before `session`, whose initializer uses it: members are initialized in the order
    // of their declaration.
    Compiled application_;
    obThis* session;
};

TEST_F(RemoteDebugger, IsSetUpByScripts) {
    // Keeps the module loaded between the script's run and `notes()`. If it were unloaded in
    // between, its notes would be lost.
    const HMODULE kept = LoadLibraryA("kzscr80.dll");
    // 7 comes from `setup`, 2 from `choose`, and the rest is the answer.
    EXPECT_EQ(application_.call("n_remote", "Run"), "72chosen");
    // `bank::teller` arrives as two names, split at the colons; `alone` has no second one, which
    // arrives as null.
    EXPECT_EQ(notes(), "begin server 9000 a b c\ncomponent bank teller\ncomponent alone null\nno components\nend\n");
    // In a secured session the call ends with a status instead of the function's text, and the
    // module hears nothing.
    session->secured = 1;
    EXPECT_EQ(application_.call("n_remote", "Run"), "status 2");
    EXPECT_EQ(notes(), "");
    session->secured = 0;
    FreeLibrary(kept);
}

TEST_F(RemoteDebugger, WhatItsFunctionsThrowIsAnErrorOfTheScript) {
    // The first 12 characters are the text of what was thrown; what follows them is not compared.
    EXPECT_EQ(application_.call("n_remote", "Fails").substr(0, 12), "out of paper");
}

TEST_F(RemoteDebugger, HearsOfBreakpointsAndWatchedVariables) {
    const RT_DEBUG_CALLBACKS callbacks = {[](RT_DEBUG_LOCATION*, void*) { return int32_t{answer_go_on}; }, nullptr};
    rt_start_debug(session, &callbacks, nullptr);
    rt_set_remote_debug(session, 1);
    const ob_group_class_id type = ob_global_reference(session, "n_remote", nullptr);
    const char* name = "";
    uint16_t row = 0;
    // Looks for the row of `Run` by its name in lower case. The row is counted up until the name
    // is found or there are no more rows.
    while (ob_get_proto_name_info(session, type, static_cast<ob_vtable_id>(row), &name, nullptr) && strcmp(name, "run"))
        ++row;
    EXPECT_EQ(rt_breakpoint(session, 1, type, static_cast<ob_vtable_id>(row), 20, 0, nullptr, 5), 1);
    // Refused with 0, yet the notes below have "breakpoint 21": the module is told of this one
    // too.
    EXPECT_EQ(rt_breakpoint(session, 1, type, static_cast<ob_vtable_id>(row), 21, 99, nullptr, 0), 0);
    EXPECT_EQ(rt_breakpoint(session, 0, type, static_cast<ob_vtable_id>(row), 20, 0, nullptr, 0), 1);
    OB_VAR_INFO variable = {};
    variable.name = "count";
    variable.value = {{5}, long_flags, type_long};
    // The notes give the last two arguments in reverse order, "8 3", and 8 is also the number
    // under which the deletion is reported.
    rt_delete_watchpoint(session, rt_create_watchpoint(session, &variable, watch_everywhere, 3, 8));
    EXPECT_EQ(notes(), "breakpoint 20\nbreakpoint 21\nno breakpoint 20\nwatch count 8 3\nno watch 8\n");

    RT_DEBUG_LOCATION location = {type, static_cast<ob_vtable_id>(row), 11, nullptr, 0, 0, nullptr, 5, session},
                      back = {};
    const char *className, *entry;
    uint32_t line;
    int32_t serial;
    // There and back again: the location becomes names and numbers, and these become a location.
    // `row` is overwritten on the way.
    rt_translateBreakToString(session, &location, &className, &entry, &row, &line, &serial);
    EXPECT_EQ(rt_translateStringToBreak(session, className, entry, static_cast<ob_vtable_id>(row), line, serial, &back),
              0);
    // Compares all bytes, so a field that the way back forgets shows up if it is not zero in
    // `location`.
    EXPECT_EQ(memcmp(&location, &back, sizeof back), 0);
    EXPECT_EQ(rt_translateStringToBreak(session, "nobody", entry, {}, 1, 1, &back), E_FAIL);
    rt_set_remote_debug(session, 0);
    rt_stop_debug(session);
}

}   // namespace
