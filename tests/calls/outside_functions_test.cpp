// Functions of C libraries, called with cells.

#include <cstdlib>
#include <cstring>

#include "../values/sample_object.h"
#include "class_fixture.h"
#include "engine/calls/outside_functions.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/values/array_values.h"

namespace {

// Calls functions of C libraries through declared prototypes and compares the result, shown as its
// type and value, or the status 80004005 when the call fails. outside declares a function with its
// library, result type and parameters, and call passes it cells; a parameter marked pass_reference
// lets the function write into the variable behind it. Besides the system libraries the tests use
// a library of their own, with functions that change their arguments, return odd values or fail.
class OutsideFunctions : public ClassOfCalls {
protected:
    const char* c = "libc.so.6";
    const char* own = "outside80.dll";   // tests/modules/outside
};

TEST_F(OutsideFunctions, OfTheCLibrary) {
    const char* m = "libm.so.6";
    EXPECT_EQ(call(outside(c, "strlen", type_long, {{type_string}}), {text("Kestrel")}), "long 7");
    EXPECT_EQ(call(outside(c, "labs", type_long, {{type_long}}), {longOf(-70000)}), "long 70000");
    EXPECT_EQ(call(outside(c, "toupper", type_character, {{type_character}}), {character('q')}), "character Q");
    // isalpha may return any nonzero number for a letter; the boolean cell must hold 1.
    EXPECT_EQ(call(outside(c, "isalpha", type_boolean, {{type_character}}), {character('q')}), "boolean 1");
    EXPECT_EQ(call(outside(m, "cos", type_double, {{type_double}}), {number(0)}), "double 1");
    // sqrt works on doubles, so the decimal is converted on the way in and back; 6.25 gives 2.5
    // with 18 places.
    EXPECT_EQ(call(outside(m, "sqrt", type_decimal, {{type_decimal}}), {decimal("6.25")}),
              "decimal 2.500000000000000000");
    setenv("VELMORANDINE_TEST_WORD", "plain", 1);
    ob_vtable_id getenv = outside(c, "getenv", type_string, {{type_string}});
    EXPECT_EQ(call(getenv, {text("VELMORANDINE_TEST_WORD")}), "string plain");
    // getenv returns a null pointer for an unknown name, which becomes an empty string here.
    EXPECT_EQ(call(getenv, {text("VELMORANDINE_NO_SUCH_WORD")}), "string ");

    // A variable list: what stands in it goes by its own type.
    OB_DATA_NODE buffer = text("                                ");
    ob_vtable_id format = outside(c, "sprintf", type_integer,
                                  {{type_string, pass_reference}, {type_string}, {type_any, pass_variable_list}});
    // The parts -5, 2.50 and end with two blanks between them make 2 + 4 + 3 + 2 = 11 characters.
    EXPECT_EQ(call(format, {reference(&buffer), text("%d %.2f %s"), longOf(-5), real(2.5f), text("end")}),
              "integer 11");
    EXPECT_EQ(show(buffer), "string -5 2.50 end");
}

TEST_F(OutsideFunctions, WriteToVariables) {
    OB_DATA_NODE whole = longOf(-21), floating = number(1.25), word = text("Kestrel"), small = integer(0),
                 flag = boolean(false);
    ob_vtable_id twice = outside(own, "changeAll", type_void,
                                 {{type_long, pass_reference},
                                  {type_double, pass_reference},
                                  {type_string, pass_reference},
                                  {type_integer, pass_reference},
                                  {type_boolean, pass_reference}});
    EXPECT_EQ(
        call(twice, {reference(&whole), reference(&floating), reference(&word), reference(&small), reference(&flag)}),
        "null any");
    EXPECT_EQ(show(whole) + ", " + show(floating) + ", " + show(word) + ", " + show(small) + ", " + show(flag),
              "long -42, double 2.5, string Jes, integer -1, boolean 1");
}

// They may change an item of an enumeration, but no other object than a structure.
TEST_F(OutsideFunctions, GetTheAddressOfWhatIsNoStructure) {
    OB_DATA_NODE item{{1}, short_flags | cell_enum, some_class}, none{{0}, pointer_flags | cell_null, some_class};
    // memset writes one byte of value 2, which turns the item number 1 into 2. For the null object
    // the same write must not reach the cell, which stays 0.
    ob_vtable_id fill = outside(c, "memset", type_void, {{some_class, pass_reference}, {type_long}, {type_long}});
    EXPECT_EQ(call(fill, {reference(&item), longOf(2), longOf(1)}), "null any");
    EXPECT_EQ(item.value, 2u);
    EXPECT_EQ(call(fill, {reference(&none), longOf(2), longOf(1)}), "null any");
    EXPECT_EQ(none.value, 0u);
    // By value neither an enumeration item nor an any is accepted as a parameter.
    EXPECT_EQ(call(outside(c, "labs", type_long, {{some_class}}), {item}), "80004005");
    EXPECT_EQ(call(outside(c, "labs", type_long, {{type_any}}), {longOf(1)}), "80004005");
}

TEST_F(OutsideFunctions, ReturnWhatACellCanHold) {
    EXPECT_EQ(call(outside(own, "halfOf", type_real, {{type_real}}), {real(3)}), "real 1.5");
    EXPECT_EQ(call(outside(own, "minusOne", type_long, {})), "long -1");
}

TEST_F(OutsideFunctions, GetArraysWithoutGaps) {
    const OB_ARRAY_DIM bounds{1, 3};
    OB_DATA_NODE array{{0}, array_flags, type_integer};
    array.array = ot_array_create_bounded(session, 3, {no_group, type_integer}, 0, 1, &bounds);
    // Fills in 5, 6 and 7, with the index counted from 0 though the bounds start at 1. Their sum
    // is 18.
    for (uint32_t i = 0; i < 3; ++i) *ot_array_index(session, array.array, i) = integer(static_cast<int16_t>(i + 5));
    ob_vtable_id sum = outside(own, "sumOf", type_long, {{type_integer, pass_reference}, {type_long}});
    EXPECT_EQ(call(sum, {reference(&array), longOf(3)}), "long 18");
    // The function also wrote the sum into the middle item, and the change must get back into the
    // array.
    EXPECT_EQ(show(*ot_array_index(session, array.array, 1)), "integer 18");
}

TEST_F(OutsideFunctions, GetStructuresWithoutGaps) {
    auto* record = new Sample(session, {character('a'), longOf(35), text("Kestrel")});
    OB_DATA_NODE cell{{0}, pointer_flags | cell_autoinstantiate, some_class};
    cell.instance = record;
    ob_insert_local_inst_ref_dbg(session, record, &cell.instance, "", 0);
    ob_vtable_id change = outside(own, "changeRecord", type_long, {{some_class, pass_reference}});
    EXPECT_EQ(call(change, {reference(&cell)}), "long 7");
    // The library sees the fields packed as a C structure; its changes, a to b and 35 to 42, have
    // to return to the object.
    EXPECT_EQ(show(record->fields[0]) + ", " + show(record->fields[1]) + ", " + show(record->fields[2]),
              "character b, long 42, string Kestrel");
    ob_clear_instance_ref(session, &cell.instance);
}

// The error is raised anew each time: the library may be there at the next call.
TEST_F(OutsideFunctions, FailWithoutTheirLibrary) {
    EXPECT_EQ(call(outside("nosuchlibrary.so", "strlen", type_long, {{type_string}}), {text("a")}), "80004005");
    EXPECT_EQ(call(outside(c, "nosuchfunction", type_long, {})), "80004005");
    EXPECT_EQ(call(outside(own, "farAddress", type_long, {})), "80004005");   // no cell can hold it
    session->secured = secured_plugin;
    EXPECT_EQ(call(outside(c, "labs", type_long, {{type_long}}), {longOf(-1)}), "80004005");
}

// As they are for a script under `kz`, which has a C++ run time of its own: tests/apps/run_and_end.sh.
TEST_F(OutsideFunctions, LetNoExceptionOut) {
    // With 1 and 2 an exception starts inside the library and must come out as a failed call. With
    // 3 the function returns normally, which also shows that it can still be called.
    const ob_vtable_id failing = outside(own, "failing", type_long, {{type_long}});
    for (int32_t how : {1, 2}) {
        EXPECT_EQ(call(failing, {longOf(how)}), "80004005");
    }
    EXPECT_EQ(call(failing, {longOf(3)}), "long 3");
}

}   // namespace
