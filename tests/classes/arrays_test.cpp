/*
 * Checks the arrays of the object manager, from single items up to the initial values of declared
 * variables. An ob_dynarray grows on demand, while an ob_narray is either bounded, with its cells
 * in one row, or growing, with an ob_dynarray inside. The later tests follow such values through
 * the constant pools: variables are turned into constants, written, read back and initialised
 * again, in that order. Session, group and pool come from the fixture and are shared by the
 * helpers within a test.
 */
#include "records_fixture.h"

#include "objmgr/classes/arrays.h"
#include "objmgr/classes/variables.h"
#include "objmgr/session/session.h"
#include "objmgr/values/types.h"
#include "objmgr/values/values.h"

namespace {

class ArraysTest : public RecordsTest {
protected:
    std::string boundsText(std::vector<OB_ARRAY_DIM> bounds, bool unbounded = false) {
        return ob_get_array_bounds_text(session, static_cast<uint16_t>(bounds.size()), bounds.data(), unbounded);
    }
};

TEST_F(ArraysTest, ItemsComeIntoUseInOrderAndNeverMove) {
    // Static because the initialiser is passed as a plain function and can't capture anything. It
    // is cleared first, as it would otherwise keep items from an earlier run of the test.
    static std::vector<void*> seen;
    seen.clear();
    ob_dynarray* array = ob_dynarray_create(
        session, pool, 4, 10,
        [](obThis*, ob_dynarray* items, void* item) {
            seen.push_back(item);
            // Returning 0 stops the initialiser. The first growth, to 21 items, runs through; in
            // the big one the items seen as 22nd and 23rd go on and the 24th stops it.
            return items->used == 21 || seen.size() < 24 ? 1 : 0;
        },
        nullptr);
    // With 0 as the last argument an item is just looked up, and one not yet in use gives null.
    // With 1 the items up to it are brought into use.
    EXPECT_EQ(ob_dynarray_index(session, array, 20, 0), nullptr);
    void* item = ob_dynarray_index(session, array, 20, 1);
    EXPECT_EQ(array->used, 21u);
    // 31 is the 10 given at creation and 21 more.
    EXPECT_EQ(array->room, 31u);   // in two blocks
    ASSERT_EQ(seen.size(), 21u);
    EXPECT_EQ(seen[20], item);
    // Asking for fewer items than are in use changes nothing; it never shrinks the array.
    ob_dynarray_grow(session, array, 5, 1);
    EXPECT_EQ(array->used, 21u);
    ob_dynarray_index(session, array, 100000, 1);   // the initialiser stops; the items are there all the same
    EXPECT_EQ(seen.size(), 24u);
    EXPECT_EQ(array->used, 100001u);
    // The address is the same after growing to 100001 items, so pointers to items may be kept
    // across growth.
    EXPECT_EQ(ob_dynarray_index(session, array, 20, 0), item);
    // The index would need a count of UINT32_MAX + 1, which wraps to 0 in 32 bits. It has to be
    // refused with the array unchanged.
    EXPECT_EQ(ob_dynarray_index(session, array, UINT32_MAX, 1), nullptr);
    EXPECT_EQ(array->used, 100001u);
    ob_dynarray_clear(session, array);
    EXPECT_EQ(array->room, 0u);
    // A cleared array has no blocks left but can grow again from nothing.
    EXPECT_TRUE(ob_dynarray_index(session, array, 0, 1));
}

// The first subscript moves fastest. For {2, 3, 4} in a 2 by 3 by 4 array the place is 1 + 2 * 2 +
// 3 * 6 = 23, the last of 24.
TEST_F(ArraysTest, PlacesFollowTheFirstSubscript) {
    const OB_ARRAY_DIM bounds[] = {{1, 2}, {1, 3}, {1, 4}};
    struct {
        int32_t subscripts[3];
        uint32_t place;
    } cases[] = {{{1, 1, 1}, 0}, {{2, 1, 1}, 1}, {{1, 2, 1}, 2}, {{2, 3, 4}, 23}};
    for (auto& one : cases) EXPECT_EQ(ob_array_calc_index(session, 3, bounds, one.subscripts), one.place);
    // A lower bound of 1 is left out of the text, others are written with TO, and an unbounded
    // array gives "[]" whatever its bounds.
    EXPECT_EQ(boundsText({{1, 10}}), "[10]");
    EXPECT_EQ(boundsText({{0, 5}, {1, 3}}), "[0 TO 5, 3]");
    EXPECT_EQ(boundsText({{-2, -1}}), "[-2 TO -1]");
    EXPECT_EQ(boundsText({{1, 10}}, true), "[]");
}

TEST_F(ArraysTest, ADuplicateHasItemsOfItsOwn) {
    const OB_ARRAY_DIM bounds[] = {{1, 3}, {0, 4}};
    // The 15 items must agree with the bounds: 3 for 1 to 3, times 5 for 0 to 4. Cell 14 is thus
    // the last one, so the copy is checked up to its end.
    ob_narray* bounded =
        ob_narray_create_static(session, pool, 15, {no_group, type_long}, 8, 2, bounds, long_flags, 1, 1, nullptr);
    EXPECT_EQ(ob_narray_element_count(session, bounded), 15u);
    bounded->cells()[14].value = 7;
    ob_narray* copy = ob_narray_duplicate(session, pool, bounded);
    bounded->cells()[14].value = 8;
    EXPECT_EQ(copy->cells()[14].value, 7u);
    EXPECT_EQ(copy->bounds()[1].upper, 4);

    ob_narray* growing = ob_narray_create_dynamic(session, pool, {no_group, type_long}, 8, long_flags, 0, 1, nullptr);
    static_cast<OB_DATA_NODE*>(ob_dynarray_index(session, growing->growing(), 24, 1))->value = 5;
    copy = ob_narray_duplicate(session, pool, growing);
    // Using item 24 brought 25 into use, and the copy has as many. The next line looks up without
    // creating, so the 5 can't come from a fresh item.
    EXPECT_EQ(copy->growing()->used, 25u);
    EXPECT_EQ(static_cast<OB_DATA_NODE*>(ob_dynarray_index(session, copy->growing(), 24, 0))->value, 5u);

    // More items than memory can hold: no array, and nothing else happens.
    EXPECT_FALSE(
        ob_narray_create_static(session, pool, UINT32_MAX, {no_group, type_long}, 8, 1, bounds, 0, 0, 1, nullptr));
}

// What a variable begins with becomes a constant before the group is stored, and the variable's own again afterwards.
TEST_F(ArraysTest, InitialValuesOfArraysSurviveStoring) {
    session->current_group = group;
    struct {
        OB_ARRAY_DEF definition;
        // Placed right behind the definition, since the declaration gets just the definition's
        // address. The bounds 0 to 2 make three items.
        OB_ARRAY_DIM bounds;
    } bounded = {{0x4001, 0}, {0, 2}};
    const OB_ARRAY_DEF unbounded = {};
    int32_t status;
    const uint16_t fixed = ob_global_array_declare(session, group, "fixed", pointer_flags | cell_array, 0, type_string,
                                                   &bounded.definition, &status);
    const uint16_t growing = ob_global_array_declare(session, group, "growing", pointer_flags | cell_array, 0,
                                                     type_string, &unbounded, &status);
    ob_init_symtab_vars(session, group, &group->sharedVariables, nullptr);
    // Gives three items, each followed by a comma, with "-" for one not in use. It looks up
    // without creating, so that reading doesn't lengthen the growing array.
    const auto textsOf = [&](uint16_t index) {
        std::string all;
        ob_narray* array = ob_shared_lv(session, group, index)->array;
        for (uint32_t i = 0; i < 3; ++i) {
            auto* item = array->isBounded()
                             ? array->cells() + i
                             : static_cast<OB_DATA_NODE*>(ob_dynarray_index(session, array->growing(), i, 0));
            all += item ? item->text.get() : "-";
            all += ",";
        }
        return all;
    };
    EXPECT_EQ(textsOf(fixed), ",,,");
    for (uint16_t index : {fixed, growing}) {
        ob_narray* array = ob_shared_lv(session, group, index)->array;
        // Item 1 of the growing array is created here, and item 0 with it. The third stays unused,
        // which is why the last check expects ",ab,-," and not three texts.
        auto* item = array->isBounded()
                         ? array->cells() + 1
                         : static_cast<OB_DATA_NODE*>(ob_dynarray_index(session, array->growing(), 1, 1));
        // Frees what the item holds before its pointer is overwritten. The new text is allocated
        // on the session's heap, 3 bytes with the closing zero.
        ot_free_out_node(session, item);
        item->text = static_cast<char*>(std::memcpy(kzstg_alc(session->heap, 3, session->lvalue_pool), "ab", 3));
    }
    ASSERT_EQ(ob_convert_vars_to_const(session, group), 1);
    EXPECT_EQ(ob_shared_lv(session, group, growing)->style(), const_style);

    // Names and constants are written apart. Both must be read back before the variables are
    // initialised, because that step makes the arrays anew from the constants.
    const std::string names = stored([&] { return ob_looksym_write(session, &group->sharedVariables); });
    const std::string constants = stored([&] { return ob_const_write(session, group->constants); });
    EXPECT_EQ(from(names, [&] { return ob_looksym_read(session, &group->sharedVariables, pool); }), 0);
    group->constants = from(constants, [&] { return ob_const_read(session, 200, pool, 1); });
    ob_init_symtab_vars(session, group, &group->sharedVariables, nullptr);
    EXPECT_EQ(textsOf(fixed), ",ab,,");
    EXPECT_EQ(textsOf(growing), ",ab,-,");
    EXPECT_FALSE(ob_shared_lv(session, group, growing)->array->isBounded());
}

TEST_F(ArraysTest, ConstantsOfRoutinesAndGroupsAreToldApart) {
    ob_routine routine = {};
    routine.constants = ob_init_conpool(session, 100, pool);
    // No routine is current yet, so this goes into the group's pool. Once one is set, the same
    // call fills the routine's pool. Both constants come first in their pools, so their positions
    // differ in the position_in_group bit alone, and that bit tells ob_get_const where to look.
    const uint32_t ofGroup = ob_set_const(session, group, "group", constant_text, 1, 6);
    session->current_routine = &routine;
    const uint32_t ofRoutine = ob_set_const(session, group, "routine", constant_text, 1, 8);
    EXPECT_EQ(ofRoutine | position_in_group, ofGroup);
    EXPECT_STREQ(static_cast<char*>(ob_get_const(session, group, ofGroup)), "group");
    EXPECT_STREQ(static_cast<char*>(ob_get_const(session, group, ofRoutine)), "routine");
    EXPECT_EQ(ob_get_const(session, group, ofGroup + 1000), nullptr);
}

}   // namespace
