// Cells from their first value to their end, and what is read from them.

#include "fixture.h"

namespace {

// Takes cells through their life: ot_init_data_node sets type and flags, ot_init_var_value gives
// the first value, and ot_free_out_node ends it. Further tests copy data between cells, read
// numbers from cells of another type, and convert cells in place through ot_conversion_matrix. The
// last ones need no cells: they look up types by word, find the common type for arithmetic, and
// compare a declared type with an actual one.
TEST_F(ValuesTest, InitialValuesFollowTheType) {
    struct Case {
        uint16_t type, flags;
        const char* value;
    };
    // The dates are stored as year 0, month 0 and day 1, since show() adds 1900 to the year and 1
    // to the month.
    for (auto [type, flags, value] : std::initializer_list<Case>{
             {type_double, pointer_flags, "double 0"},
             {type_decimal, pointer_flags, "decimal 0.00"},
             {type_string, pointer_flags, "string "},
             {type_blob, pointer_flags, "blob "},
             {type_date, pointer_flags, "date 1900-1-1 0:0:0"},
             {type_datetime, pointer_flags, "datetime 1900-1-1 0:0:0"},
             {type_long, long_flags, "long 0"},
         }) {
        OB_DATA_NODE cell;
        ot_init_data_node(session, &cell, type, flags);
        // Success is 0 here, while the stores and converters in these tests answer 1.
        EXPECT_EQ(ot_init_var_value(session, &cell, nullptr, session->lvalue_pool), 0);
        EXPECT_EQ(show(cell), value);
        ot_free_out_node(session, &cell);
        // Freeing also clears the word, so a cell that was freed has no stale address left.
        EXPECT_EQ(cell.value, 0u);
    }
}

TEST_F(ValuesTest, ANullVariableStaysNullWithItsInitialValue) {
    OB_DATA_NODE cell = plain(0, pointer_flags | cell_null, type_string);
    ot_init_var_value(session, &cell, nullptr, session->lvalue_pool);
    EXPECT_TRUE(cell.isNull());
    // The null mark doesn't mean a zero address: there is an empty text behind it, so reading the
    // cell without a look at the mark still finds a string.
    EXPECT_STREQ(cell.text, "");
}

TEST_F(ValuesTest, BlobOfFixedLengthBeginsWithZeros) {
    // The 10 is the length. Initialising replaces it with the address of ten zero bytes, which is
    // why the style is ptr_style afterwards, while the mark for the fixed length stays.
    OB_DATA_NODE cell = plain(10, long_flags | cell_fixed_length, type_blob);
    ot_init_var_value(session, &cell, nullptr, session->lvalue_pool);
    EXPECT_EQ(show(cell), "blob " + std::string(10, '\0'));
    EXPECT_EQ(cell.style(), ptr_style);
    EXPECT_TRUE(cell.flags & cell_fixed_length);
}

TEST_F(ValuesTest, VariableWithDataKeepsIt) {
    OB_DATA_NODE cell = text("kept");
    // The word is already set, so no empty text takes the place of the data.
    ot_init_var_value(session, &cell, nullptr, session->lvalue_pool);
    EXPECT_EQ(show(cell), "string kept");
}

TEST_F(ValuesTest, FreeingLeavesDataThatNoCellOwns) {
    EXPR_STACK_NODE entry{};
    entry.number = 7;
    // These flags are the same as for a cell that owns its double. That the data lies inside the
    // entry can be told from the address alone.
    entry.value = plain(nearAddress(&entry.bytes), pointer_flags, type_double);
    ot_free_val_ptr(session, &entry.value);   // the heap would end the process for an address that isn't its own
    EXPECT_EQ(entry.value.value, 0u);

    // Freeing passes over a cell that is null: even its address stays as it was.
    OB_DATA_NODE cell = null(text("hidden"));
    uint32_t address = cell.value;
    ot_free_out_node(session, &cell);
    EXPECT_EQ(cell.value, address);
}

TEST_F(ValuesTest, CopiedDataIsIndependent) {
    // Copying the cell copies the address, so both share one text until ot_copy_value gives the
    // second its own.
    OB_DATA_NODE first = text("one"), second = first;
    ot_copy_value(session, no_group, &second, 1, 0, 1);
    first.text.get()[0] = 'O';
    EXPECT_EQ(show(second), "string one");
    // The target comes first in rtDataCopy, so first turns from a string into a blob. The zero in
    // the middle shows that bytes are copied by length and not up to a terminator.
    second = blob(std::string("a\0b", 3));
    rtDataCopy(session, &first, &second, 1);
    EXPECT_NE(first.value, second.value);
    EXPECT_EQ(show(first), "blob " + std::string("a\0b", 3));
}

TEST_F(ValuesTest, NumbersAreReadAcrossTypes) {
    OB_DATA_NODE minus = number(-2.7), big = longOf(70000), most = ulong(4294967295u), price = decimal("19.95"),
                 nothing = null(number(5));
    // The result is wider than type_integer: 70000 comes back whole and not as 4464.
    EXPECT_EQ(ot_get_int_value(session, &big), 70000);
    EXPECT_EQ(ot_get_long_value(session, &minus), -2);
    EXPECT_EQ(ot_get_long_value(session, &nothing), 0);
    EXPECT_EQ(ot_get_double_value(session, &most), 4294967295.0);
    EXPECT_EQ(ot_get_double_value(session, &price), 19.95);
    // A decimal is returned by pointer, so null can be told from zero here. The long read from the
    // same cell is just 0.
    EXPECT_EQ(ot_get_dec_value(session, &nothing), nullptr);
}

TEST_F(ValuesTest, ArgumentsAreConverted) {
    struct Case {
        OB_DATA_NODE value;
        uint16_t type;
        const char* result;
    };
    // The same 16 bits of 65535 are -1 as an integer but stay 65535 when widened to a long,
    // because the source is unsigned. The integer -1 is widened with its sign, which gives
    // 4294967295. A double too large for a long becomes 0, and a null takes the new type and stays
    // null.
    for (auto& [value, type, result] : std::initializer_list<Case>{
             {uint(65535), type_integer, "integer -1"},
             {uint(65535), type_long, "long 65535"},
             {integer(-1), type_unsignedlong, "unsignedlong 4294967295"},
             {number(3.99), type_unsignedlong, "unsignedlong 3"},
             {number(1e300), type_long, "long 0"},
             {decimal("-7.9"), type_real, "real -7.900000095"},
             {longOf(-42), type_decimal, "decimal -42"},
             {null(decimal("3")), type_long, "null long"},
             {text("yes"), type_character, "character y"},
             {character('y'), type_string, "string y"},
         }) {
        OB_DATA_NODE cell = value;
        // The first index is the type the cell has, the second the type it is to get. An empty
        // entry means that there is no conversion, so callers must test it before the call.
        OT_CONVERTER convert = ot_conversion_matrix[value.type][type];
        ASSERT_TRUE(convert) << result;
        EXPECT_EQ(convert(session, &cell), 1);
        EXPECT_EQ(show(cell), result);
    }
    EXPECT_FALSE(ot_conversion_matrix[type_string][type_long]);
    EXPECT_FALSE(ot_conversion_matrix[type_boolean][type_integer]);
    EXPECT_TRUE(ot_conversion_matrix[type_blob][type_blob] && ot_conversion_matrix[type_objhandle][type_objhandle]);
}

TEST_F(ValuesTest, TypesAreFoundByTheirWords) {
    EXPECT_EQ(ot_type_srch("Integer"), type_integer);
    EXPECT_EQ(ot_type_srch("INT"), type_integer);
    EXPECT_EQ(ot_type_srch("vartype"), type_any);
    for (const char* unknown : {"float", "void", "cursor", "dbproc", "basictype", "", "zoo"})
        EXPECT_EQ(ot_type_srch(unknown), -1) << unknown;
    // The word for the cursor type is found only with the byte 1 in front. The escape must stay
    // octal: written as \x1, it would swallow the C as another hexadecimal digit.
    EXPECT_EQ(ot_type_srch("\1Cursor"), type_cursor);
}

TEST_F(ValuesTest, ArithmeticHasACommonType) {
    // Two integers meet in a long, so that 30000 + 30000 gives 60000 and doesn't wrap at 16 bits.
    EXPECT_EQ(ot_math_type_convert(type_integer, type_integer), type_long);
    EXPECT_EQ(ot_math_type_convert(type_unsignedinteger, type_integer), type_unsignedlong);
    EXPECT_EQ(ot_math_type_convert(type_real, type_decimal), type_real);
    EXPECT_EQ(ot_math_type_convert(type_decimal, type_unsignedlong), type_decimal);
    // A common type doesn't promise that the operation exists: ot_add_any refuses a string with a
    // long, and the matrix has no converter between them.
    EXPECT_EQ(ot_math_type_convert(type_string, type_long), type_long);
    EXPECT_EQ(ot_math_type_convert(type_string, type_any), type_string);
    EXPECT_EQ(ot_math_type_convert(type_any, type_double), type_double);
}

TEST_F(ValuesTest, TypesAreCheckedBeforeBinding) {
    struct Case {
        uint16_t declared;
        int declaredIsArray;
        uint16_t actual;
        int actualIsArray, result;
    };
    // A string and an array of characters fit in both directions. A declared type_any accepts an
    // array, and a declared array accepts a type_any, whose content is known only at run time.
    // Numbers of different types fit, but a date and a datetime don't.
    for (auto [declared, declaredIsArray, actual, actualIsArray, result] : std::initializer_list<Case>{
             {type_character, 1, type_string, 0, types_fit},
             {type_string, 0, type_character, 1, types_fit},
             {type_long, 0, type_string, 0, types_differ},
             {type_long, 0, type_decimal, 0, types_fit},
             {type_long, 0, type_long, 1, one_is_array},
             {type_any, 0, type_long, 1, types_fit},
             {type_long, 1, type_any, 0, types_fit},
             {type_string, 1, type_date, 1, item_types_differ},
             {type_date, 0, type_datetime, 0, types_differ},
             {type_none, 0, type_long, 0, no_type},
         }) {
        // Starts as 9, so that the 0 expected below must have been written by the call.
        int32_t relation = 9;
        EXPECT_EQ(
            ot_check_types(session, nullptr, declared, declaredIsArray, nullptr, actual, actualIsArray, &relation),
            result)
            << declared << " " << actual;
        EXPECT_EQ(relation, 0);
    }
}

}   // namespace
