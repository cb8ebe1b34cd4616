// The loop and its frames, with code that needs no object.

#include "engine/loop/debug_stops.h"
#include "script.h"

namespace {

TEST(Loop, CountsInALoopOverItsOwnVariables) {
    Script script;
    const int i = script.variable(type_long), sum = script.variable(type_long);
    // clang-format off
    const std::vector<Words> code = {   // for i = 1 to 100; sum += i
        SM_PUSH_LOCAL_VAR_LV, i, L(1), SM_ASSIGN_LONG, 0,
        at("loop"),
        SM_PUSH_LOCAL_VAR, i, L(100), SM_LE_LONG, SM_JUMPFALSE, to("end"),
        SM_PUSH_LOCAL_VAR_LV, sum, SM_PUSH_LOCAL_VAR, i, SM_ADDASSIGN_LONG, 0, 0,
        SM_PUSH_LOCAL_VAR_LV, i, SM_INCR_LONG, 0, 0,
        SM_JUMP, to("loop"),
        at("end"),
        SM_PUSH_LOCAL_VAR, sum};
    // clang-format on
    EXPECT_EQ(script.run(code), "long 5050");
}

// A double or decimal lies after its cell, and is copied when it is pushed.
TEST(Frames, KeepNumbersBesideTheirCells) {
    Script s;
    const double start = 1.5;
    const int a = s.variable(type_double, s.addConstant(&start, sizeof start), cell_produced | styleFlags(const_style));
    const int b = s.variable(type_decimal, 0, pointer_flags | all_places << 1);
    EXPECT_EQ(s.run({SM_PUSH_LOCAL_VAR_DOUBLE, a, SM_PUSH_LOCAL_VAR_LV, a, s.D(4), SM_ASSIGN_DOUBLE, 0,
                     SM_PUSH_LOCAL_VAR_DOUBLE, a, SM_ADD_DOUBLE}),
              "double 5.5");
    EXPECT_EQ(s.run({SM_PUSH_LOCAL_VAR_DOUBLE, a}), "double 1.5");   // each call begins anew
    EXPECT_EQ(s.run({SM_PUSH_LOCAL_VAR_LV, b, s.M("2.25"), SM_ADDASSIGN_DEC, 0, 0, SM_PUSH_LOCAL_VAR_LV, b, SM_INCR_DEC,
                     0, 0, SM_PUSH_LOCAL_VAR_DEC, b}),
              "dec 3.25");
}

TEST(Frames, TakeArgumentsOver) {
    Script s;
    const int number = s.variable(type_long), real = s.variable(type_double, 0, pointer_flags),
              byReference = s.variable(type_long, 0, long_flags | cell_by_reference);
    double half = 0.5;
    OB_DATA_NODE outside{{40}, long_flags, type_long};
    OT_REFPAK packet{};
    packet.group = no_group;
    packet.type = type_long;
    packet.flags = long_flags;
    packet.cell = &outside;
    OB_DATA_NODE reference{{0}, long_flags | cell_by_reference, type_long};
    reference.reference = &packet;
    OB_DATA_NODE inStack{{0}, stack_flags, type_double};
    inStack.number = &half;   // as if it lay in an entry: not freed
    inStack.setNull(false);
    const std::vector<OB_DATA_NODE> arguments = {{{2}, long_flags, type_long}, inStack, reference};
    EXPECT_EQ(s.run({SM_PUSH_LOCAL_ARGREF_LV, byReference, SM_PUSH_LOCAL_VAR, number, SM_ADDASSIGN_LONG, 1, 0,
                     SM_PUSH_LOCAL_VAR_DOUBLE, real},
                    arguments),
              "double 0.5");
    EXPECT_EQ(outside.longValue, 42);
    EXPECT_EQ(s.run({SM_PUSH_LOCAL_ARGREF, byReference}, arguments), "long 42");
}

TEST(Loop, TellsLinesOfWhatRuns) {
    Script s;
    s.lines({{10, 0}, {20, 6}, {30, 12}});
    frames::RoutineCode* code = s.assemble({L(1), L(2), L(3)});
    ASSERT_TRUE(frames::open(s.session, code, nullptr, nullptr, 0));
    s.session->pcode_cell = s.routine.pcode;
    programCounter(s.session) = 12;   // after the second instruction
    EXPECT_EQ(rt_get_current_line(s.session), 20);
    EXPECT_EQ(rt_get_next_line(s.session), 30);
    int32_t index = 0;
    EXPECT_EQ(rt_set_pcode_to_line(s.session, 25, &index), 0);
    EXPECT_EQ(index, 2);
    EXPECT_EQ(rt_set_pcode_to_line(s.session, 30, &index), 1);
    EXPECT_EQ(debuggerOf(s.session).pendingPosition, 12);

    // A second frame lies after the first, and the first is as it was when the second has ended.
    const EXPR_STACK_NODE* top = s.session->expr_top;
    ASSERT_TRUE(frames::open(s.session, code, nullptr, nullptr, 0));
    frames::Level level;
    ASSERT_TRUE(frames::level(s.session, 1, &level));
    EXPECT_EQ(level.line, 20);
    EXPECT_FALSE(frames::level(s.session, 2, &level));
    frames::close(s.session);
    EXPECT_EQ(s.session->expr_top, top);
    frames::close(s.session);
}

}   // namespace
