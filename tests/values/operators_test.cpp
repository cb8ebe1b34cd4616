// Operators on values whose types are known only when the code runs, comparisons, and texts that grow.

#include "objmgr/values/operators.h"

#include <cfloat>

#include "fixture.h"

namespace {

// Runs the operators that find out the types of their operands when called. They answer 1 when a
// result was stored and 0 when the operation was refused. The apply() functions use one cell as
// operand and result, while other tests keep the result apart to see what happens to the operands.
// Comparisons go through the same calls and give a boolean cell. The last test leaves the
// operators and lets a text grow through texts::append.
class OperatorsTest : public ValuesTest {
protected:
    using Binary = int32_t(obThis*, OB_DATA_NODE*, OB_DATA_NODE*, OB_DATA_NODE*);
    using Unary = int32_t(obThis*, OB_DATA_NODE*, OB_DATA_NODE*);

    // As opcodes call them: the result takes the place of the left operand.
    std::string apply(Binary* operation, OB_DATA_NODE left, OB_DATA_NODE right) {
        // Result and left operand are the same cell, so an operator must have read the operand
        // before it writes the result. The parameters are copies, which leaves the caller's cells
        // as they are.
        EXPECT_EQ(operation(session, &left, &left, &right), 1);
        return show(left);
    }
    std::string apply(Unary* operation, OB_DATA_NODE operand) {
        EXPECT_EQ(operation(session, &operand, &operand), 1);
        return show(operand);
    }
};

TEST_F(OperatorsTest, ArithmeticIsDoneInTheCommonType) {
    struct Case {
        Binary* operation;
        OB_DATA_NODE left, right;
        const char* result;
    };
    // The types are joined first, and the result has the common type, even when it is null. Longs
    // wrap at 32 bits: 65536 * 65537 is 2^32 + 65536, which leaves 65536. In the common unsigned
    // long, 1 - 2 is 4294967295, and so is -1, which makes it the maximum against 3. Integers
    // divide as doubles, so 7 / 2 is 3.5. The remainder takes the sign of the left operand: 7 mod
    // -3 is 1, -7 mod 3 is -1. True or null is null.
    for (const Case& test : std::initializer_list<Case>{
             {ot_add_any, integer(30000), integer(30000), "long 60000"},
             {ot_add_any, longOf(2147483647), longOf(1), "long -2147483648"},
             {ot_add_any, null(longOf(3)), integer(5), "null long"},
             {ot_add_any, null(decimal("3")), integer(5), "null decimal"},
             {ot_add_any, decimal("0.10"), decimal("0.20"), "decimal 0.30"},
             {ot_add_any, number(1e308), number(1e308), "double inf"},
             {ot_add_any, text("ab"), text("cd"), "string abcd"},
             {ot_add_any, text("ab"), null(text("cd")), "null string"},
             {ot_add_any, blob("a"), blob("bc"), "blob abc"},
             {ot_sub_any, uint(1), integer(2), "unsignedlong 4294967295"},
             {ot_mul_any, longOf(65536), longOf(65537), "long 65536"},
             {ot_mul_any, real(1.5), decimal("2"), "real 3"},
             {ot_mul_any, real(2e38f), real(-2), "real -inf"},
             {ot_div_any, real(1e38f), real(1e-9f), "real inf"},
             {ot_div_any, integer(7), integer(2), "double 3.5"},
             {ot_div_any, decimal("1.00"), longOf(8), "decimal 0.125000000000000000"},
             {ot_div_any, longOf(7), null(longOf(0)), "null double"},
             {ot_pow_any, integer(2), integer(10), "long 1024"},
             {ot_pow_any, number(-8), number(3), "double -512"},
             {ot_mod_any, longOf(7), longOf(-3), "long 1"},
             {ot_mod_any, longOf(-7), longOf(3), "long -1"},
             {ot_mod_any, longOf(-2147483647 - 1), longOf(-1), "long 0"},
             {ot_mod_any, number(7.5), integer(2), "double 1.5"},
             {ot_mod_any, decimal("7.5"), decimal("0"), "null decimal"},
             {ot_min_any, longOf(-1), longOf(3), "long -1"},
             {ot_max_any, longOf(-1), ulong(3), "unsignedlong 4294967295"},
             {ot_max_any, integer(1), number(DBL_MAX), "double 1.797693135e+308"},
             {ot_and_any, boolean(true), boolean(false), "boolean 0"},
             {ot_or_any, boolean(true), null(boolean(false)), "null boolean"},
         })
        EXPECT_EQ(apply(test.operation, test.left, test.right), test.result);

    // Negation stays in the type of its operand, unlike addition. 32768 doesn't fit into 16 bits,
    // so the lowest integer comes back unchanged.
    EXPECT_EQ(apply(ot_neg_any, integer(-32768)), "integer -32768");
    EXPECT_EQ(apply(ot_neg_any, decimal("1.5")), "decimal -1.5");
    EXPECT_EQ(apply(ot_abs_any, real(-1.5)), "real 1.5");
    EXPECT_EQ(apply(ot_ceiling_any, number(1.2)), "double 2");
    EXPECT_EQ(apply(ot_not_any, boolean(false)), "boolean 1");
}

// In a session that is halted, raising an error answers 0.
TEST_F(OperatorsTest, WhatCantBeDoneLeavesTheResultAsItWas) {
    session->halt = 1;
    struct Case {
        Binary* operation;
        OB_DATA_NODE left, right;
    };
    OB_DATA_NODE array = plain(0, array_flags | cell_null, type_long), endless = blob("");
    // Only the length is changed; the memory behind it is still that of an empty blob. The
    // operator must therefore refuse by the lengths, before it copies a byte.
    endless.blob->length = UINT32_MAX - 8;
    for (const Case& test : std::initializer_list<Case>{
             {ot_add_any, text("a"), longOf(1)},
             {ot_add_any, longOf(1), array},
             {ot_add_any, endless, blob("and more")},
             {ot_mul_any, real(2e38f), real(2)},
             {ot_sub_any, number(DBL_MAX), number(1)},
             {ot_div_any, integer(7), integer(0)},
             {ot_div_any, decimal("7"), decimal("0.00")},
             {ot_pow_any, number(-8), number(1.0 / 3)},
             {ot_min_any, text("a"), longOf(1)},
             {ot_and_any, boolean(true), longOf(1)},
             {ot_and_any, array, boolean(true)},
             {ot_or_any, longOf(1), boolean(true)},
             {ot_eq_any, text("a"), longOf(1)},
             {ot_lt_any, boolean(true), boolean(false)},
             {ot_lt_any, array, array},
         }) {
        // The result is a cell of its own with a known value, so that a refused operation can be
        // seen to have left it alone.
        OB_DATA_NODE left = test.left, right = test.right, result = longOf(-1);
        SCOPED_TRACE(std::string(typeOf(left)) + " and " + typeOf(right));
        EXPECT_EQ(test.operation(session, &result, &left, &right), 0);
        EXPECT_EQ(show(result), "long -1");
    }
    // The remainder of longs by zero is the exception: the call answers 0 but does store a result,
    // a null of the common type in place of the integer 3.
    OB_DATA_NODE result = integer(3), left = longOf(7), right = longOf(0);
    EXPECT_EQ(ot_mod_any(session, &result, &left, &right), 0);
    EXPECT_EQ(show(result), "null long");
}

TEST_F(OperatorsTest, TextsAreUsedUpAndNumbersAreNot) {
    // The result starts without a value, so the first operator has to fill the whole cell and
    // mustn't free what it seems to contain.
    OB_DATA_NODE result, half = number(0.5), small = integer(30000), word = text("ab"), other = text("c");
    // One cell serves as both operands. That works because numbers are left as they are.
    ot_add_any(session, &result, &half, &half);
    EXPECT_EQ(show(result), "double 1");
    // The integer is compared as a double, yet half still reads 0.5 afterwards.
    ot_lt_any(session, &result, &half, &small);
    EXPECT_EQ(show(half) + " " + show(result), "double 0.5 boolean 1");
    ot_add_any(session, &result, &small, &small);
    EXPECT_EQ(show(result), "long 60000");
    // Both texts are used up: their cells are null afterwards, so a caller that needs an operand
    // again must copy it first.
    ot_add_any(session, &result, &word, &other);
    EXPECT_EQ(show(result) + " " + show(word) + " " + show(other), "string abc null string null string");
}

TEST_F(OperatorsTest, ValuesAreCompared) {
    struct Case {
        OB_DATA_NODE left, right;
        int order;   // of the two
    };
    const OB_DATA_NODE noon = moment(type_datetime, 2024, 1, 1, 12), clock = moment(type_time, 0, 0, 0, 12);
    // Gives both a microsecond more than the value they are compared with. A datetime counts it
    // and is greater; a time is compared in whole seconds and stays equal.
    noon.time->microseconds = clock.time->microseconds = 1;
    // Signs survive the step to a common type: 65535 unsigned is greater than 1, while the integer
    // -1 is less. Decimals are equal by value, whatever their places, and a character equals a
    // string of that one character.
    for (const Case& test : std::initializer_list<Case>{
             {integer(-1), longOf(1), -1},
             {uint(65535), integer(1), 1},
             {decimal("1.50"), decimal("1.5"), 0},
             {number(0.5), longOf(1), -1},
             {text("abc"), text("abd"), -1},
             {text("x"), character('x'), 0},
             {moment(type_datetime, 2024, 1, 1, 10, 1), moment(type_datetime, 2024, 1, 1, 10, 0), 1},
             {moment(type_date, 2023, 12, 31), moment(type_date, 2024, 1, 1), -1},
             {noon, moment(type_datetime, 2024, 1, 1, 12), 1},
             {clock, moment(type_time, 0, 0, 0, 12), 0},   // whole seconds
         }) {
        auto is = [&](Binary* operation) {   // the operators free what they compare
            OB_DATA_NODE left = test.left, right = test.right;
            // Assigning the cell alone would share the data, and the first of the six operators
            // would free it for the rest. Each call therefore gets data of its own.
            rtDataCopy(session, &left, &test.left, 1);
            rtDataCopy(session, &right, &test.right, 1);
            return apply(operation, left, right) == "boolean 1";
        };
        // The sign of order decides all six answers: with -1, the operators ne, lt and le must be
        // true, and eq, gt and ge false.
        EXPECT_EQ(is(ot_eq_any), test.order == 0) << show(test.left);
        EXPECT_EQ(is(ot_ne_any), test.order != 0) << show(test.left);
        EXPECT_EQ(is(ot_lt_any), test.order < 0) << show(test.left);
        EXPECT_EQ(is(ot_gt_any), test.order > 0) << show(test.left);
        EXPECT_EQ(is(ot_le_any), test.order <= 0) << show(test.left);
        EXPECT_EQ(is(ot_ge_any), test.order >= 0) << show(test.left);
    }
    // A comparison with null is neither true nor false, even between equal texts.
    EXPECT_EQ(apply(ot_eq_any, null(text("a")), text("a")), "null boolean");
    // The blobs differ only after the zero, so they must be compared over their full length.
    EXPECT_EQ(apply(ot_ne_any, blob(std::string("a\0b", 3)), blob(std::string("a\0c", 3))), "boolean 1");
}

TEST_F(OperatorsTest, IncrementsChangeTheCell) {
    // An increment keeps the type of the cell, so 32767 wraps to -32768, where ot_add_any would
    // give a long. A null is passed over without regard to its type: the string stays null and the
    // call still answers 1.
    for (auto [value, result] :
         std::initializer_list<std::pair<OB_DATA_NODE, const char*>>{{integer(32767), "integer -32768"},
                                                                     {real(0.5), "real 1.5"},
                                                                     {number(1.5), "double 2.5"},
                                                                     {decimal("0.99"), "decimal 1.99"},
                                                                     {null(text("x")), "null string"}}) {
        OB_DATA_NODE cell = value;
        EXPECT_EQ(ot_incr_any(session, &cell), 1);
        EXPECT_EQ(show(cell), result);
    }
}

TEST_F(OperatorsTest, TextsGrowInPlace) {
    // The temporary cell ends here, but its text doesn't, as cells free nothing by themselves.
    // From now on the pointer alone leads to it.
    char* grown = text("").text;
    std::string expected;
    // The numbers from 0 to 19999 add up to 88890 characters in small pieces, so the text has to
    // outgrow its room again and again.
    for (int i = 0; i < 20000; ++i) {
        std::string piece = std::to_string(i);
        // The text may have moved, so the returned address must replace the old one.
        grown = texts::append(session, grown, piece.data(), static_cast<uint32_t>(piece.size()));
        expected += piece;
    }
    ASSERT_EQ(grown, expected);
    EXPECT_EQ(texts::length(grown), expected.size());

    // The piece lies inside the text that is growing. If the text moves, the address of the piece
    // is no longer good, and append must still copy the right characters. The length is taken
    // before the call, so the text doubles exactly, to 177780 characters.
    grown = texts::append(session, grown, grown, texts::length(grown));   // to itself
    EXPECT_EQ(grown, expected + expected);
}

}   // namespace
