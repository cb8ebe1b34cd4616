// Tables of cases for the opcodes: a few instructions, and what they leave on the stack.

#include "script.h"

namespace {

TEST(Opcodes, WorkOutNumbersOfEachType) {
    // D(), M() and S() store their constants in this script while the table is being built, so
    // check() has to be given the same script.
    Script s;
    // Whole numbers wrap around at the width of their type: 32767 + 1 is -32768 as an int, and
    // 4294967295 * 2 keeps the low 32 bits, 4294967294. The smallest long divided by -1 gives
    // itself, a case that is undefined for a plain C++ division. One null operand makes the result
    // null, with its type kept.
    check({{{I(32767), I(1), SM_ADD_INT}, "int -32768"},
           {{U(1), U(2), SM_SUB_UINT}, "uint 65535"},
           {{L(INT32_MIN), L(1), SM_SUB_LONG}, "long 2147483647"},
           {{UL(4294967295), UL(2), SM_MULT_ULONG}, "ulong 4294967294"},
           {{L(7), L(2), SM_DIV_LONG}, "long 3"},
           {{L(INT32_MIN), L(-1), SM_DIV_LONG}, "long -2147483648"},
           {{I(5), null(type_integer), SM_ADD_INT}, "null int"},
           {{s.M("1.05"), s.M("2.10"), SM_ADD_DEC}, "dec 3.15"},
           {{s.M("10"), s.M("4"), SM_DIV_DEC}, "dec 2.500000000000000000"},
           {{s.M("1.5"), SM_NEGATE_DEC}, "dec -1.5"},
           {{F(1.5f), F(2), SM_MULT_FLOAT}, "real 3"},
           {{s.D(1e308), s.D(1e308), SM_ADD_DOUBLE}, "double inf"},
           {{s.D(1), s.D(4), SM_DIV_DOUBLE}, "double 0.25"},
           {{I(2), I(-1), SM_POWER_INT}, "int 1"},   // 0.5 is rounded away from zero
           {{I(-2), I(3), SM_POWER_INT}, "int -8"},
           {{L(2), L(31), SM_POWER_LONG}, "long -2147483648"},
           {{s.D(-8), s.D(3), SM_POWER_DOUBLE}, "double -512"},
           {{I(-32768), SM_NEGATE_INT}, "int -32768"},
           {{F(2.5f), SM_NEGATE_FLOAT}, "real -2.5"}},
          s);
}

TEST(Opcodes, CompareAndSpreadNull) {
    Script s;
    // A comparison with a null gives a null boolean. SM_OR takes a single null as false, so false
    // or null is false, and only two nulls give null. SM_AND differs: false and null is null. The
    // string comparisons are followed by two more words, which are 0 here.
    check({{{U(65535), U(1), SM_GT_UINT}, "bool 1"},
           {{I(-1), I(1), SM_GT_INT}, "bool 0"},
           {{s.S("abc"), s.S("ABC"), SM_EQ_STRING, 0, 0}, "bool 0"},
           {{s.S("a"), s.S("b"), SM_LT_STRING, 0, 0}, "bool 1"},
           {{s.S("a"), null(type_string), SM_EQ_STRING, 0, 0}, "null bool"},
           {{s.M("1.10"), s.M("1.1"), SM_EQ_DEC}, "bool 1"},
           {{s.M("-3"), s.M("2"), SM_GE_DEC}, "bool 0"},
           {{B(false), null(type_boolean), SM_OR}, "bool 0"},
           {{B(true), null(type_boolean), SM_OR}, "bool 1"},
           {{null(type_boolean), null(type_boolean), SM_OR}, "null bool"},
           {{B(false), null(type_boolean), SM_AND}, "null bool"},
           {{B(false), SM_NOT}, "bool 1"}},
          s);
}

TEST(Opcodes, CompareTimesByWhatTheirTypeHas) {
    Script s;
    // All times have the same date, and all are pushed as type time. Which parts count is
    // therefore decided by the comparison's opcode alone: SM_EQ_DATE finds 1:00 and 2:00 equal,
    // while SM_LT_DATETIME tells 1 microsecond from 2.
    auto time = [&s](int32_t hour, int32_t microseconds) {
        SH_TIME value{};
        shdtBuildTime(&value, 2001, 2, 3, hour, 0, 0, microseconds);
        return wide(SM_PUSH_CONST_TIME, s.addConstant(&value, sizeof value));
    };
    check({{{time(1, 1), time(1, 2), SM_EQ_TIME, 0, 0}, "bool 1"},   // without microseconds
           {{time(1, 1), time(1, 2), SM_LT_DATETIME, 0, 0}, "bool 1"},
           {{time(1, 0), time(2, 0), SM_EQ_DATE, 0, 0}, "bool 1"},
           {{time(3, 0), time(2, 0), SM_GT_DATETIME, 0, 0}, "bool 1"}},
          s);
}

TEST(Opcodes, ConvertNumbersInPlace) {
    Script s;
    // The word after the opcode says which entry is converted, counted from the top with 1 as the
    // topmost. In the case of 1 / 4 both operands are on the stack before 1 and 2 convert them. A
    // long loses its high bits (70000 - 65536 = 4464), a double loses its fraction towards zero,
    // and 1e300, which no long can hold, becomes 0.
    check({{{L(70000), SM_CNV_LONG_TO_INT, 1}, "int 4464"},
           {{s.D(-2.7), SM_CNV_DOUBLE_TO_INT, 1}, "int -2"},
           {{s.D(1e300), SM_CNV_DOUBLE_TO_LONG, 1}, "long 0"},
           {{I(-1), SM_CNV_INT_TO_UINT, 1}, "uint 65535"},
           {{I(-1), SM_CNV_INT_TO_ULONG, 1}, "ulong 4294967295"},
           {{U(65535), SM_CNV_UINT_TO_LONG, 1}, "long 65535"},
           {{L(3), SM_CNV_LONG_TO_DEC, 1, s.M("0.5"), SM_ADD_DEC}, "dec 3.5"},
           {{L(1), L(4), SM_CNV_LONG_TO_DOUBLE, 1, SM_CNV_LONG_TO_DOUBLE, 2, SM_DIV_DOUBLE}, "double 0.25"},
           {{s.M("2.9"), SM_CNV_DEC_TO_DOUBLE, 1}, "double 2.9"},
           {{null(type_decimal), SM_CNV_DEC_TO_DOUBLE, 1}, "null double"},
           {{s.S("xyz"), SM_CNV_STRING_TO_CHAR, 1, 0}, "char x"}},
          s);
}

// Every number has a handler, and its row agrees with what the code reader needs.
TEST(Opcodes, HaveATableWithoutGaps) {
    for (uint32_t number = 0; number < opcode_count; ++number) {
        // Ends the test at the first gap, before the name of a number without a handler is looked
        // up.
        ASSERT_TRUE(rt_get_opcode_handler(number)) << number;
        EXPECT_EQ(std::string(rt_pcode_name_index(number)).substr(0, 3), "SM_");
    }
    // The first number past the table has to give null and not whatever lies behind the last row.
    EXPECT_FALSE(rt_get_opcode_handler(opcode_count));
    const uint16_t select[] = {SM_DBSELECT, 0, 0, 2, 3};
    // The effect is the change in the number of entries, so it is negative where the stack gets
    // lower. The operand words have to follow the opcode in the array, just as they do in code.
    EXPECT_EQ(ob_get_pcode_stack_effect(nullptr, select), -6);
    const uint16_t drop[] = {SM_POP_N_TIMES, 4};
    EXPECT_EQ(ob_get_pcode_stack_effect(nullptr, drop), -3);
}

}   // namespace
