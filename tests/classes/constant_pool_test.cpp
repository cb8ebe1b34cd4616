/*
 * Builds constant pools by hand and checks where each constant lands, when equal texts share a
 * place, and what survives writing and reading. The tests add through add or addText and work with
 * the positions these return, which are byte offsets into the pool's data. For the stored form,
 * stored collects what ob_const_write puts out, and from feeds bytes, whole or changed, to one of
 * three readers. The stored bytes are a head of eight bytes, the data and then the map, so
 * position p lies at byte 8 + p.
 */
#include "records_fixture.h"

#include "foundation/marshalling/byte_order.h"

namespace {

class ConstantPoolTest : public RecordsTest {
protected:
    OB_CONPOOL* constants = ob_init_conpool(session, 100, pool);

    // Passes the bytes as they are, without a terminating NUL, and the number of elements apart
    // from the length: two longs are count 2 and eight bytes.
    uint32_t add(uint16_t type, uint16_t count, const std::string& bytes) {
        return ob_add_const_data(session, constants, bytes.data(), type, count, static_cast<uint32_t>(bytes.size()));
    }
    OB_CONPOOL* readBack(const std::string& bytes) {
        return from(bytes, [&] { return ob_const_read(session, 100, pool, 1); });
    }
};

TEST_F(ConstantPoolTest, EachConstantStartsWhereItsTypeWantsIt) {
    EXPECT_EQ(constants->dataUsed, 8u);   // seven blanks, so that nothing has the position 0
    EXPECT_STREQ(constants->textAt(0), "       ");
    EXPECT_EQ(addText(constants, "four"), 8u);
    // The positions follow from rounding up the end of the constant before: "four" with its NUL
    // ends at 13, so the decimal goes to 16 and ends at 32; the text ends at 33, so the double
    // goes to 40; the time needs only a multiple of 4 and goes from 50 to 52.
    struct {
        uint16_t type;
        uint32_t length, position;
    } cases[] = {{constant_decimal, 16, 16}, {constant_text, 1, 32}, {constant_double, 8, 40}, {constant_short, 2, 48},
                 {constant_time, 12, 52},    {constant_text, 1, 64}, {constant_pcode, 6, 66}};
    for (const auto& one : cases) {
        std::string bytes(one.length, '\0');
        if (one.type == constant_text) bytes = "x";   // no text: no NUL
        EXPECT_EQ(add(one.type, 1, bytes), one.position) << one.type;
    }
}

TEST_F(ConstantPoolTest, EqualTextsAreKeptOnceWhileThePoolIsBuilt) {
    std::vector<uint32_t> positions;
    for (int i = 0; i < 5000; ++i) positions.push_back(addText(constants, "name " + std::to_string(i)));
    const uint32_t used = constants->dataUsed;
    for (int i = 0; i < 5000; ++i) EXPECT_EQ(addText(constants, "name " + std::to_string(i)), positions[i]);
    EXPECT_EQ(constants->dataUsed, used);
    for (uint32_t position : positions) EXPECT_NE(position, no_position);

    // Bytes are no text, although they begin like one; and what is added may lie in the pool itself.
    EXPECT_NE(add(constant_text, 1, std::string("name 1\0more", 12)), positions[1]);
    // The source points into the pool that is being extended, so the seven bytes, "name 7" and its
    // NUL, must still be readable if the data moves to make room.
    const uint32_t copy =
        ob_add_const_data(session, constants, constants->textAt(positions[7]), constant_class_id, 1, 7);
    EXPECT_STREQ(constants->textAt(copy), "name 7");
}

TEST_F(ConstantPoolTest, ReadsBackWhatItStoredInEachForm) {
    addText(constants, "abc");
    const uint32_t number = add(constant_long, 2, "12345678");
    const std::string bytes = stored([&] { return ob_const_write(session, constants); });
    OB_CONPOOL* read = readBack(bytes);
    ASSERT_TRUE(read);
    EXPECT_EQ(rest, 0u);
    EXPECT_EQ(std::string(read->textAt(0), read->dataUsed), std::string(constants->textAt(0), constants->dataUsed));
    ASSERT_EQ(read->mapUsed, sizeof(OB_CONPOOL_MAP));
    EXPECT_EQ(read->map->position, number);
    EXPECT_EQ(read->map->type, constant_long);
    EXPECT_EQ(read->map->count, 2);
    const uint32_t again = addText(read, "abc");   // without an index it is stored a second time
    EXPECT_EQ(again, 20u);
    EXPECT_STREQ(read->textAt(again), "abc");

    // The same map entry in the order type, position, count, in place of the last eight bytes,
    // where the position comes first.
    std::string middle = bytes.substr(0, bytes.size() - 8);
    append(middle, uint16_t{constant_long});
    append(middle, number);
    append(middle, uint16_t{2});
    read = from(middle, [&] { return ob_const_read_chg(session, 100, pool); });
    ASSERT_TRUE(read);
    EXPECT_EQ(read->map->position, number);
    EXPECT_EQ(read->map->type, constant_long);

    const std::string oldest = bytes.substr(0, 4) + bytes.substr(8, constants->dataUsed);
    read = from(oldest, [&] { return ob_old_const_read(session, 100, pool); });
    ASSERT_TRUE(read);
    EXPECT_EQ(read->dataUsed, constants->dataUsed);
    EXPECT_EQ(read->mapUsed, 0u);
}

TEST_F(ConstantPoolTest, TurnsTypedConstantsForTheOtherByteOrder) {
    addText(constants, "abc");
    const uint32_t number = add(constant_long, 1, "1234");
    std::string array;   // two dimensions
    append(array, OB_ARRAY_DEF{0x8002, 5});
    append(array, OB_ARRAY_DIM{1, 2});
    append(array, OB_ARRAY_DIM{3, 4});
    const uint32_t definition = add(constant_array_definition, 1, array);
    const OB_DATA_NODE cell = {{0x01020304}, long_flags, type_long};
    const uint32_t value = add(constant_cell, 1, std::string(reinterpret_cast<const char*>(&cell), sizeof cell));

    shSetFlipDataNative(0);
    const std::string bytes = stored([&] { return ob_const_write(session, constants); });
    OB_CONPOOL* read = readBack(bytes);
    // The switch is not tied to the session, so it is set back before the checks, where a failed
    // ASSERT could leave the test early.
    shSetFlipDataNative(1);
    EXPECT_EQ(bytes.substr(8 + 8, 4), std::string("abc\0", 4));
    EXPECT_EQ(bytes.substr(8 + number, 4), "4321");
    EXPECT_EQ(bytes.substr(8 + definition, 8), std::string("\x80\x02\x00\x05\x00\x00\x00\x01", 8));
    EXPECT_EQ(bytes.substr(8 + value, 8), std::string("\x01\x02\x03\x04\x1D\x00\x00\x02", 8));
    ASSERT_TRUE(read);
    // Taken after the writing, so equality also shows that the pool in memory kept its own byte
    // order.
    const std::string before(constants->textAt(0), constants->dataUsed);
    EXPECT_EQ(std::string(read->textAt(0), read->dataUsed), before);
}

TEST_F(ConstantPoolTest, RefusesLengthsThatAreNotThere) {
    addText(constants, "abc");
    add(constant_long, 1, "1234");
    const std::string bytes = stored([&] { return ob_const_write(session, constants); });
    for (size_t length = 0; length < bytes.size(); ++length) EXPECT_FALSE(readBack(bytes.substr(0, length))) << length;
    std::string damaged = bytes;
    // The highest byte of the position in the last map entry: 12 becomes 0x0100000C, far beyond
    // the 16 bytes of data.
    damaged[bytes.size() - 5] = 1;   // the constant would lie after the data
    EXPECT_FALSE(readBack(damaged));
}

}   // namespace
