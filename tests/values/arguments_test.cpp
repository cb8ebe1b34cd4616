// Arguments and results of built-in functions.

#include "objmgr/values/arguments.h"

#include "fixture.h"

namespace {

class ArgumentsTest : public ValuesTest {
protected:
    ArgumentsTest() { session->return_cell = &result_; }

    void call(std::initializer_list<OB_DATA_NODE> arguments) {
        std::ranges::copy(arguments, arguments_);
        ot_set_arglist(session, arguments_, nullptr);
    }
    // The call ends, and its caller takes what it gave.
    std::string result() {
        session->last_return_cell = &result_;
        uint16_t group;
        return show(*ot_take_return_cell(session, &group));
    }

    OB_DATA_NODE arguments_[8];
    EXPR_STACK_NODE result_{};
};

TEST_F(ArgumentsTest, AreReadInOrderAndConverted) {
    call({number(7.9), decimal("2.5"), character('x'), null(longOf(3)), longOf(70000), text("kept"), null(longOf(3))});
    int32_t null = 9;
    EXPECT_EQ(ot_get_intarg(session, &null), 7);
    EXPECT_EQ(null, 0);
    EXPECT_EQ(arguments_[0].value, 0u);   // its data is gone
    double value;
    EXPECT_EQ(*ot_get_doublearg(session, &value, &null), 2.5);
    EXPECT_STREQ(static_cast<char*>(ot_get_valptr_arg(session, &null)), "x");
    ot_get_longarg(session, &null);
    EXPECT_EQ(null, 1);
    EXPECT_EQ(ot_get_intarg(session, &null), 4464);
    EXPECT_EQ(show(*ot_get_next_evaled_arg(session)), "string kept");
    EXPECT_EQ(*ot_get_doublearg(session, &value, &null), 0);
}

TEST_F(ArgumentsTest, ReadOnlyOneKeepsItsData) {
    OB_DATA_NODE variable = number(1.5), argument = variable;
    argument.flags |= cell_readonly;
    call({argument});
    int32_t null;
    EXPECT_EQ(ot_get_longarg(session, &null), 1);
    EXPECT_EQ(show(variable), "double 1.5");
}

TEST_F(ArgumentsTest, WithoutAnyAllAreNull) {
    ot_set_arglist(session, nullptr, nullptr);
    int32_t null = 0;
    EXPECT_EQ(ot_get_longarg(session, &null), 0);
    EXPECT_EQ(null, 1);
    EXPECT_EQ(ot_get_next_evaled_arg(session), nullptr);
}

TEST_F(ArgumentsTest, ResultsReachTheCaller) {
    OB_DATA_NODE value = decimal("1.25");
    ot_no_return_val(session);
    ot_set_return_val(session, &value);
    EXPECT_EQ(value.value, 0u);
    EXPECT_EQ(result(), "decimal 1.25");
    EXPECT_TRUE(result().starts_with("void"));   // taken

    double number = 0.5, taken;
    ot_set_return_double(session, &number, 0);
    uint16_t group;
    ot_take_return_double(session, &taken, &group);
    EXPECT_EQ(taken, 0.5);

    value = text("given");
    ot_set_return_val(session, &value);
    EXPECT_EQ(result(), "string given");
    rtReturnValFree(session);
    ot_set_null_return_val(session, type_long);
    EXPECT_EQ(result(), "null long");
}

}   // namespace
