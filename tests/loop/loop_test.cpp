// The loop and its frames, with code that needs no object.

#include "script.h"

namespace {

TEST(Loop, CountsInALoopOverItsOwnVariables) {
    Script script;
    const int i = script.variable(type_long), sum = script.variable(type_long);
    // for i = 1 to 100; sum += i
    EXPECT_EQ(script.run({SM_PUSH_LOCAL_VAR_LV,
                          i,
                          L(1),
                          SM_ASSIGN_LONG,
                          0,
                          at("loop"),
                          SM_PUSH_LOCAL_VAR,
                          i,
                          L(100),
                          SM_LE_LONG,
                          SM_JUMPFALSE,
                          to("end"),
                          SM_PUSH_LOCAL_VAR_LV,
                          sum,
                          SM_PUSH_LOCAL_VAR,
                          i,
                          SM_ADDASSIGN_LONG,
                          0,
                          0,
                          SM_PUSH_LOCAL_VAR_LV,
                          i,
                          SM_INCR_LONG,
                          0,
                          0,
                          SM_JUMP,
                          to("loop"),
                          at("end"),
                          SM_PUSH_LOCAL_VAR,
                          sum}),
              "long 5050");
}

}   // namespace
