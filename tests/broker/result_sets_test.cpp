// Result sets on a stream: every kind of column, and messages that promise more than they hold.

#include <gtest/gtest.h>

#include "../session_fixture.h"
#include "appserver/client_library/memory_stream.h"
#include "appserver/component/current_call.h"
#include "appserver/results/tabular_results.h"
#include "class_fields.h"

using namespace TabularResults;

namespace {

// Row 0 keeps its default values, row 1 is null and row 2 gets a value worth comparing. The type
// has to be set first, since valuesOf chooses by it which sequence is resized.
void setUp(Column& column, int32_t type) {
    column.type = type;
    column.flags = flag_unsigned;
    column.size = 9;
    column.name = CorvString("price");
    valuesOf(column, [](auto& values) { values.resize(3); });
    // Row 2 has no entry of its own here, and a row beyond the end must count as not null.
    column.nulls.resize(2);   // shorter than there are rows
    column.nulls[0] = 0, column.nulls[1] = 1;
    // Only the sequence that belongs to the type has rows now. The lengths therefore tell which
    // one to fill, without a second list of types.
    if (column.bytes.length) column.bytes[2] = 1;
    if (column.shorts.length) column.shorts[2] = -5;
    if (column.longs.length) column.longs[2] = INT32_MIN;
    if (column.floats.length) column.floats[2] = 0.25f;
    if (column.doubles.length) column.doubles[2] = 15020.5;
    if (column.texts.length) column.texts[2] = CorvString("Łódź");
    if (column.binaries.length)
        column.binaries[2].resize(2), column.binaries[2][0] = 0xC1, column.binaries[2][1] = 0xA5;
    if (column.timestamps.length) column.timestamps[2] = {15020, 0.5};
}

bool isSame(const CorvString& a, const CorvString& b) {
    return std::string(a.get()) == b.get();
}
bool isSame(const Timestamp& a, const Timestamp& b) {
    return a.day == b.day && a.time == b.time;
}
// Items with an operator == are compared by it, and the others by the overload that fits. For
// binaries that is this function again, as each item is itself a sequence.
template <class Item>
bool isSame(const CorvSequence<Item>& a, const CorvSequence<Item>& b) {
    // The lengths are compared first, so that b is not read beyond its end.
    bool same = a.length == b.length;
    for (uint32_t i = 0; same && i < a.length; ++i)
        if constexpr (requires { a[i] == b[i]; })
            same = a[i] == b[i];
        else
            same = isSame(a[i], b[i]);
    return same;
}
bool haveSameValues(const Column& a, const Column& b) {
    return isSame(a.bytes, b.bytes) && isSame(a.shorts, b.shorts) && isSame(a.longs, b.longs) &&
           isSame(a.floats, b.floats) && isSame(a.doubles, b.doubles) && isSame(a.texts, b.texts) &&
           isSame(a.binaries, b.binaries) && isSame(a.timestamps, b.timestamps) && isSame(a.nulls, b.nulls);
}

// A column keeps its type when it is written and read, but a copy of it gets a simpler one of the
// same storage, such as sql_double for sql_float or sql_bigint for sql_numeric.
constexpr struct {
    int32_t type, asCopied;
    // The count takes 4 bytes. Three shorts make 4 + 3 * 2 = 10, and texts make 4 + 4 + 4 + (4 +
    // 7) = 23, as each has its length in front and "Łódź" has 7 bytes in UTF-8. The unknown type
    // 77 writes no values and no count either.
    uint32_t bytes;   // of the values of three rows, with their count
} types[] = {
    {sql_bit, sql_bit, 7},
    {sql_tinyint, sql_tinyint, 7},
    {sql_smallint, sql_smallint, 10},
    {sql_integer, sql_integer, 16},
    {sql_real, sql_real, 16},
    {sql_float, sql_double, 28},
    {sql_double, sql_double, 28},
    {sql_date, sql_date, 28},
    {sql_time, sql_time, 28},
    {sql_timestamp, sql_timestamp, 52},
    {sql_char, sql_char, 23},
    {sql_varchar, sql_char, 23},
    {sql_longvarchar, sql_char, 23},
    {sql_binary, sql_binary, 18},
    {sql_varbinary, sql_binary, 18},
    {sql_longvarbinary, sql_binary, 18},
    {sql_numeric, sql_bigint, 18},
    {sql_decimal, sql_bigint, 18},
    {sql_bigint, sql_bigint, 18},
    {77, 77, 0},
};

}   // namespace

TEST(ResultSets, ComeBackAsTheyWereWritten) {
    ResultSet rows;
    rows.rowCount = 3;
    rows.columns.resize(std::size(types));
    uint32_t expected = 8;   // both counts
    for (uint32_t i = 0; i < std::size(types); ++i) {
        setUp(rows.columns[i], types[i].type);
        // For sql_bit this is 12 + 9 + 4 + 4 + 7 + 6 = 42. The label is empty and so only its
        // length is written, and the nulls are a count and two bytes.
        expected += 3 * 4 + 4 + 5 + 4 + 4 + types[i].bytes + 4 + 2;   // numbers, name, label, type, values, nulls
    }
    MemoryStream stream;
    TabularResults_writeResultSet(&stream, rows);
    EXPECT_EQ(stream.written.size(), expected);
    // After this the stream gives back what was written to it, as though it were the reply.
    stream.invoke(&stream);

    ResultSet back;
    TabularResults_readResultSet(&stream, back);
    ASSERT_TRUE(stream.isOk());
    EXPECT_EQ(back.rowCount, 3u);
    ASSERT_EQ(back.columns.length, std::size(types));
    for (uint32_t i = 0; i < std::size(types); ++i) {
        // The & belongs to column alone, so copy is a real copy, made by the constructor that
        // changes the type.
        const Column &column = back.columns[i], copy = column;
        EXPECT_EQ(column.type, types[i].type);
        EXPECT_EQ(copy.type, types[i].asCopied);
        EXPECT_EQ(column.size, 9u);
        EXPECT_STREQ(column.name.get(), "price");
        EXPECT_TRUE(haveSameValues(column, rows.columns[i])) << column.type;
        EXPECT_TRUE(haveSameValues(copy, column)) << column.type;
        EXPECT_TRUE(column.isNull(1));
        EXPECT_FALSE(column.isNull(2));
    }
}

TEST(ResultSets, ThatPromiseMoreThanTheyHoldTakeNoMemory) {
    // With the first number the column claims 16 GB of doubles but holds one. With the second the
    // column is true to its count, and only the four thousand million rows are a lie. Both must
    // end as a damaged message.
    for (const uint32_t values : {2'000'000'000u, 1u}) {
        MemoryStream stream;
        stream.writeUnsignedLong(4'000'000'000);   // rows
        stream.writeUnsignedLong(1);
        // From here on the order is that of writeResultSet: three numbers, name, label, type,
        // values and nulls.
        for (int i = 0; i < 3; ++i) stream.writeUnsignedLong(0);
        stream.writeString("x");
        stream.writeString("");
        stream.writeLong(sql_double);
        stream.writeUnsignedLong(values);
        stream.writeDouble(1);
        // Only the second message is complete, so that nothing but its number of rows can be the
        // reason for the error.
        if (values == 1) stream.writeUnsignedLong(0);   // nulls
        stream.invoke(&stream);
        ResultSet rows;
        TabularResults_readResultSet(&stream, rows);
        EXPECT_EQ(stream.status, corv_marshal) << values;
    }
}

TEST(ResultSets, AreAnnouncedOnceWhileAMethodReturnsThem) {
    TestSession session;
    ComponentCall& call = partOf<ComponentCall>(session);
    // Without a result in the call there is no stream to announce anything on.
    EXPECT_EQ(obCorvResultsetNotify(session), E_FAIL);   // no method runs
    MemoryStream stream;
    ComponentResult result = {&stream, no_group, system_classes::ResultSets::class_code};
    call.result = &result;
    EXPECT_EQ(obCorvResultsetNotify(session), S_OK);
    // The second call succeeds as well but must not send another notice, which the count of 1
    // shows.
    EXPECT_EQ(obCorvResultsetNotify(session), S_OK);
    EXPECT_EQ(stream.resultSetNotices, 1);

    // With the flag reset, the type of the result is the only thing that can hold the notice back.
    // A method that returns a number still gets S_OK, but nothing is sent.
    call.resultSetNotified = 0;
    result.type = type_long;
    EXPECT_EQ(obCorvResultsetNotify(session), S_OK);
    EXPECT_EQ(stream.resultSetNotices, 1);
    // The session outlives the local result, so the pointer to it is taken out before the result
    // goes.
    call.result = nullptr;
}
