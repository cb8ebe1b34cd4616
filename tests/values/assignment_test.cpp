// Storing values into cells, directly and through reference packets.

#include "objmgr/values/assignment.h"

#include "fixture.h"
#include "objmgr/values/references.h"

namespace {

// Stores values into typed cells and reads them back as text. Targets mostly come from variable(),
// which gives a cell its type, flags and first value, while sources come from the makers in
// ValuesTest. A store goes either straight to the cell, through ot_set_lvalue and the
// ot_assign_lvalue functions, or through a packet that ot_build_simple_refpak makes for the cell.
// After the store, show() turns the target into a type name and a value, so one string checks both
// the conversion and the type. A target needs its first value before the store.
class AssignmentTest : public ValuesTest {
protected:
    // A variable as it is declared, with its first value.
    OB_DATA_NODE variable(uint16_t type, uint32_t qualifier = 0) {
        OB_DATA_NODE cell;
        ot_init_data_node(session, &cell, type, ot_default_node_flags(session, {no_group, type}));
        // The default flags of a decimal can carry a qualifier of their own. It is cleared first,
        // because the next line merges the wanted one in with an or, and leftover bits would mix
        // with it: a default of 4 and a wanted 2 would give 6.
        if (type == type_decimal) cell.flags &= ~cell_qualifier;
        cell.flags |= qualifier;
        // The first value comes last, when type and flags are complete, because it is made to suit
        // them.
        ot_init_var_value(session, &cell, nullptr, session->lvalue_pool);
        return cell;
    }
};

TEST_F(AssignmentTest, ValuesTakeTheVariablesType) {
    struct Case {
        OB_DATA_NODE variable, value;
        const char* result;
    };
    // The qualifier of a decimal holds the number of places one bit up, so places(2) is 4 and the
    // lowest bit stays clear.
    auto places = [](uint32_t count) { return count << 1; };
    // Until it is initialised, a blob of fixed length has its length, here 4, in the word that
    // later holds the address of its data.
    OB_DATA_NODE fixed = plain(4, long_flags | cell_fixed_length, type_blob), initialised = fixed;
    ot_init_var_value(session, &initialised, nullptr, session->lvalue_pool);
    // Long 70000 keeps its low 16 bits in an integer: 70000 - 65536 = 4464. Doubles lose their
    // fraction towards zero, so -2.9 becomes -2. A decimal is rounded to the places of the
    // variable, 1.005 to 1.01 with two, and 1e300, too large for a decimal, becomes null. The blob
    // variable keeps its four bytes and drops the rest. A variable of type_any takes the type of
    // the value, even from a null.
    for (const Case& test : std::initializer_list<Case>{
             {variable(type_long), integer(-5), "long -5"},
             {variable(type_integer), longOf(70000), "integer 4464"},
             {variable(type_integer), number(-2.9), "integer -2"},
             {variable(type_double), decimal("1.25"), "double 1.25"},
             {variable(type_decimal, places(2)), decimal("1.005"), "decimal 1.01"},
             {variable(type_decimal, places(all_places)), decimal("1.005"), "decimal 1.005"},
             {variable(type_decimal, places(1)), longOf(7), "decimal 7.0"},
             {variable(type_decimal), number(1e300), "null decimal"},
             {variable(type_string), character('x'), "string x"},
             {variable(type_string), text("new"), "string new"},
             {variable(type_character), text("xyz"), "character x"},
             {variable(type_any), number(2.5), "double 2.5"},
             {variable(type_any), text("any"), "string any"},
             {variable(type_any), null(decimal("1")), "null decimal"},
             {variable(type_string), null(text("gone")), "null string"},
             {initialised, blob("0123456789"), "blob 0123"},
         }) {
        // The list's elements are const, and the store changes both cells, so it works on copies.
        // These copy the cell alone and still point to the same data.
        OB_DATA_NODE target = test.variable, source = test.value;
        EXPECT_EQ(ot_set_lvalue(session, no_group, &target, &source, 1), 1);
        EXPECT_EQ(show(target), test.result);
        ot_free_out_node(session, &target);
    }
}

// A number would be read as an address, or one kind of data as another.
TEST_F(AssignmentTest, ValuesOfAnotherKindAreRefused) {
    struct Case {
        OB_DATA_NODE variable, value;
    };
    // Strings, dates and blobs are all held by address here, so a pointer in both cells isn't
    // enough: the kinds of data must fit too.
    for (const Case& test : std::initializer_list<Case>{
             {variable(type_string), longOf(1)},
             {variable(type_string), moment(type_date, 2024, 1, 2)},
             {variable(type_blob), text("ab")},
             {variable(type_boolean), text("true")},
             {variable(0x8001), longOf(1)},
         }) {
        OB_DATA_NODE target = test.variable, source = test.value;
        // The cases share one body, so the trace names the pair that failed. It is put together
        // before the store, while both cells still have their first types.
        SCOPED_TRACE(std::string(typeOf(source)) + " for " + typeOf(target));
        EXPECT_EQ(ot_set_lvalue(session, no_group, &target, &source, 0), 0);
        // For data held by address, the word is that address. If it is unchanged on both sides,
        // the target still has its old data and the source hasn't given its own away.
        EXPECT_EQ(target.value, test.variable.value);
        EXPECT_EQ(source.value, test.value.value);
    }
}

TEST_F(AssignmentTest, ADoubleIsCopied) {
    OB_DATA_NODE target = variable(type_double), source = number(1.5);
    // The address of the target's double. Finding it unchanged after the store shows that the
    // number was written into the existing place, not that the source's data was taken over.
    uint32_t place = target.value;
    ot_set_lvalue(session, no_group, &target, &source, 0);
    EXPECT_EQ(show(target), "double 1.5");
    EXPECT_EQ(target.value, place);
    EXPECT_EQ(source.value, 0u);   // given away
}

TEST_F(AssignmentTest, DataInAnEntryIsCopiedNotTaken) {
    EXPR_STACK_NODE entry{};
    entry.time = *moment(type_date, 2024, 2, 29).time;
    // The cell points into the entry that contains it, and stack_flags mark it so. Such an address
    // is good only as long as the entry keeps its contents.
    entry.value = plain(nearAddress(&entry.bytes), stack_flags, type_date);
    OB_DATA_NODE target = variable(type_date);
    ot_set_lvalue(session, no_group, &target, &entry.value, 0);
    // Wiping the entry before the target is read makes the difference visible: a target that had
    // merely taken the address would now show zeros for the date.
    entry = {};
    EXPECT_EQ(show(target), "date 2024-2-29 0:0:0");
}

// In a frame, the data of a double lies after its cell for good.
TEST_F(AssignmentTest, ADoubleStaysInItsFrame) {
    struct {
        OB_DATA_NODE cell;
        double data;
    } local{plain(0, pointer_flags, type_double), 1};
    // The address can be set only now, when the struct has its place in memory.
    local.cell.data = &local.data;
    // The last argument makes the value null. The double keeps its place behind the cell, and the
    // next store must find it there.
    ot_assign_lvalue_double(session, &local.cell, 0, 1);
    EXPECT_TRUE(local.cell.isNull());
    OB_DATA_NODE value = longOf(3);
    ot_set_lvalue(session, no_group, &local.cell, &value, 0);
    // Read from the frame itself and not through the cell: the long 3 was converted and written to
    // the old place, and the null mark was lifted.
    EXPECT_EQ(local.data, 3);
    EXPECT_FALSE(local.cell.isNull());
}

TEST_F(AssignmentTest, BlobOfFixedLengthKeepsItThroughNull) {
    OB_DATA_NODE target = plain(4, long_flags | cell_fixed_length, type_blob);
    ot_init_var_value(session, &target, nullptr, session->lvalue_pool);
    ot_assign_lvalue_blob(session, &target, nullptr, 1);
    EXPECT_TRUE(target.isNull());
    // Two bytes go into a blob of four, and the rest is filled with zeros. The length has outlived
    // the null in between. The expected string needs its explicit 4, as it would otherwise end at
    // the first zero.
    ot_assign_lvalue_blob(session, &target, blob("ab").blob, 0);
    EXPECT_EQ(show(target), "blob " + std::string("ab\0\0", 4));
}

TEST_F(AssignmentTest, AnAnyVariableBecomesWhatItGets) {
    OB_DATA_NODE target = variable(type_any);
    // One target goes through the whole list, so a store must also get rid of what the one before
    // left: data held by address gives way to a number in the word, and the other way round.
    for (auto [value, result] :
         std::initializer_list<std::pair<OB_DATA_NODE, const char*>>{{text("a"), "string a"},
                                                                     {decimal("1.50"), "decimal 1.50"},
                                                                     {integer(3), "integer 3"},
                                                                     {number(4), "double 4"},
                                                                     {null(text("b")), "null string"},
                                                                     {blob("c"), "blob c"}}) {
        OB_DATA_NODE source = value;
        ot_assign_lvalue_any(session, &target, &source, type_any);
        EXPECT_EQ(show(target), result);
    }
}

TEST_F(AssignmentTest, StoresThroughAPacketChangeTheVariable) {
    // The packet refers to the parameter, so the cell stays at one address for the whole check.
    // The result is read from the variable itself, to show that the store went through. The packet
    // is released before the variable it refers to is freed.
    auto check = [&](OB_DATA_NODE target, auto store, const char* result) {
        OT_REFPAK* packet = ot_build_simple_refpak(session, &target, no_group);
        store(packet);
        EXPECT_EQ(show(target), result);
        EXPECT_EQ(references::target(session, packet), &target);
        references::release(session, packet);
        ot_free_out_node(session, &target);
    };
    check(
        variable(type_integer), [&](auto packet) { ot_assign_ref_int(session, packet, -7, 0); }, "integer -7");
    check(
        variable(type_long), [&](auto packet) { ot_assign_ref_long(session, packet, 1, 1); }, "null long");
    check(
        variable(type_any), [&](auto packet) { ot_assign_ref_long(session, packet, 9, 0); }, "long 9");
    check(
        variable(type_double), [&](auto packet) { ot_assign_ref_double(session, packet, 0.5, 0); }, "double 0.5");
    // The qualifier 1 << 1 means one place, so 2.25 is rounded to 2.3.
    check(
        variable(type_decimal, 1 << 1),
        [&](auto packet) { ot_assign_ref_dec(session, packet, decimal("2.25").decimal, 0); }, "decimal 2.3");
    check(
        variable(type_string), [&](auto packet) { ot_assign_ref_string(session, packet, text("out").text, 0); },
        "string out");
    check(
        variable(type_blob), [&](auto packet) { ot_assign_ref_blob(session, packet, blob("b").blob, 0); }, "blob b");
    check(
        variable(type_any),
        [&](auto packet) {
            OB_DATA_NODE source = text("any");
            ot_assign_ref_any(session, packet, &source, type_any);
        },
        "string any");
    // Variables of another type than the value's
    check(
        variable(type_any), [&](auto packet) { ot_assign_ref_string(session, packet, text("out").text, 0); },
        "string out");
    // Three stores through one packet. The variable turns from string to long to double, so the
    // packet must follow its present type and not the one it had when the packet was built.
    check(
        variable(type_any),
        [&](auto packet) {
            ot_assign_ref_string(session, packet, text("before").text, 0);
            ot_assign_ref_long(session, packet, 3, 0);
            ot_assign_ref_double(session, packet, 0.5, 0);
        },
        "double 0.5");
    check(
        variable(type_any), [&](auto packet) { ot_assign_ref_blob(session, packet, blob("b").blob, 0); }, "blob b");
    check(
        variable(type_long), [&](auto packet) { ot_assign_ref_dec(session, packet, decimal("7").decimal, 0); },
        "long 7");
    check(
        variable(type_long), [&](auto packet) { ot_assign_ref_int(session, packet, -1, 0); }, "long -1");
    // A double doesn't fit a string variable. The store is refused and the first value, an empty
    // text, remains; the expected string ends in the space that show() puts after the type.
    check(
        variable(type_string), [&](auto packet) { ot_assign_ref_double(session, packet, 0.5, 0); }, "string ");
}

}   // namespace
