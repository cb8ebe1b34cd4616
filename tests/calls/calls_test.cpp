// Calling routines of a class by their row, whatever their kind.

#include "class_fixture.h"
#include "engine/calls/call_stack.h"
#include "engine/loop/interpreter.h"
#include "objmgr/errors.h"
#include "objmgr/values/references.h"

namespace {

// ---- built-in functions, as the system has them

int32_t add(obThis* session, int32_t count) {
    int32_t null, sum = 0;
    while (count--) sum += ot_get_longarg(session, &null);
    OB_DATA_NODE result{{static_cast<uint32_t>(sum)}, long_flags, type_long};
    ot_set_return_val(session, &result);
    return 1;
}
int32_t half(obThis* session, int32_t) {
    int32_t null;
    double value;
    ot_get_doublearg(session, &value, &null);
    value /= 2;
    ot_set_return_double(session, &value, null);
    return 1;
}
int32_t fail(obThis*, int32_t) {
    return 0;
}

class Calls : public ClassOfCalls {
protected:
    uint32_t usedBytes() {
        STG_STATISTICS statistics;
        return kzstg_stat(session->heap, &statistics);
    }
};

constexpr uint16_t return_long[] = {SM_PUSH_LOCAL_VAR, 0, SM_RETURN, 1, 0};

TEST_F(Calls, RunBuiltInFunctions) {
    EXPECT_EQ(call(function("add", type_long, {{type_long}, {type_long}}, add), {longOf(40), longOf(2)}), "long 42");
    EXPECT_EQ(call(function("half", type_double, {{type_double}}, half), {number(5)}), "double 2.5");
    EXPECT_EQ(call(function("fail", type_long, {}, fail)), "80004005");
    ob_vtable_id many = function("many", type_long, {{type_long}, {type_any, pass_variable_list}}, add);
    EXPECT_EQ(call(many, {longOf(1)}), "long 1");
    EXPECT_EQ(call(many, {longOf(1), integer(2), longOf(3), longOf(4), longOf(5), longOf(6), longOf(7), longOf(8),
                          longOf(9), longOf(10)}),
              "long 55");
}

// An event that isn't there or has no script is a success without a value.
TEST_F(Calls, AskForABody) {
    EXPECT_EQ(call(function("declared", type_long, {}, nullptr)), "80040C41");
    EXPECT_EQ(call(function("+declared", type_long, {}, nullptr)), "00040C51");
    EXPECT_EQ(call(ob_vtable_id{99}), "80040C4A");
    EXPECT_EQ(call(function("one", type_long, {{type_long}}, add), {longOf(1), longOf(2)}), "80004005");
}

TEST_F(Calls, RunScripts) {
    ob_vtable_id same = script("same", type_long, {{type_long}}, {std::begin(return_long), std::end(return_long)});
    EXPECT_EQ(call(same, {longOf(7)}), "long 7");
    EXPECT_EQ(session->active_calls, 0);
    EXPECT_EQ(session->current_group, nullptr);
    EXPECT_EQ(session->return_cell, nullptr);
}

// Arguments that are passed by value belong to the call, whoever drops them.
TEST_F(Calls, UseTheirArgumentsUp) {
    ob_vtable_id native =
        function("native", type_long, {{type_string}, {type_blob}}, [](obThis*, int32_t) { return 1; });
    ob_vtable_id event = script("+event", type_void, {{type_string}}, {SM_RETURN, 0, 0});
    ob_vtable_id missing = function("+missing", type_void, {{type_string}}, nullptr);
    auto all = [&] {
        call(native, {text("a text of some length"), blob("bytes")});
        call(event, {text("a text")});
        call(event, {text("a text"), text("one too many")});
        call(missing, {text("a text")});
    };
    all();
    uint32_t before = usedBytes();
    for (int i = 0; i < 20; ++i) all();
    EXPECT_EQ(usedBytes(), before);
}

// A caller writes there when the call that it has made is over.
TEST_F(Calls, KeepThePlacesOfResultsHoweverDeepTheyGo) {
    double value = 1.5;
    std::vector<EXPR_STACK_NODE*> places;
    for (int i = 0; i < 100; ++i) {
        places.push_back(ob_set_curr_rtinst_and_return(session, nullptr));
        if (i == 0) ot_set_return_double(session, &value, 0);
    }
    for (; !places.empty(); places.pop_back()) {
        ASSERT_EQ(session->return_cell, places.back()) << places.size();
        ob_unset_curr_rtinst_and_return(session);
    }
    EXPECT_EQ(*session->last_return_cell->value.number, 1.5);
}

// ---- by name

int32_t setTen(obThis* session, int32_t) {
    uint16_t* group;
    ot_assign_ref_long(session, ot_get_next_lvalue_arg(session, &group)->reference, 10, 0);
    return 1;
}

TEST_F(Calls, ByNameConvertArguments) {
    function("add", type_long, {{type_long}, {type_long}}, add);
    script("same", type_long, {{type_long}}, {std::begin(return_long), std::end(return_long)});
    OB_DATA_NODE variable = longOf(30);
    EXPECT_EQ(callByName("ADD", {integer(2), uint(3)}), "long 5");
    EXPECT_EQ(callByName("same", {integer(-2)}), "long -2");
    EXPECT_EQ(callByName("add", {reference(&variable), longOf(1)}), "long 31");   // a copy of the variable's value
    EXPECT_EQ(show(variable), "long 30");
}

TEST_F(Calls, ByNameRefuseWhatDoesNotFit) {
    function("add", type_long, {{type_long}, {type_long}}, add);
    function("setten", type_void, {{type_long, pass_reference}}, setTen);
    OB_DATA_NODE variable = longOf(1), small = integer(1);
    struct {
        const char* name;
        std::vector<OB_DATA_NODE> arguments;
        int32_t selector;
        const char* answer;
    } const cases[] = {
        {"no such", {}, functions_only, "80040C41"},
        {"no such", {}, events_only, "00040C51"},
        {"add", {longOf(1)}, functions_only, "80040C43"},
        {"setten", {longOf(1)}, functions_only, "80040C47"},   // a value where a variable is wanted
        {"setten", {reference(&small)}, functions_only, "80040C47"},
        {"setten", {reference(&variable)}, functions_only, "null any"},
    };
    for (const auto& c : cases) EXPECT_EQ(callByName(c.name, c.arguments, c.selector), c.answer) << c.name;
    EXPECT_EQ(show(variable), "long 10");
}

}   // namespace
