// Result sets as they travel between components and their clients: columns, each with the values of all its rows.
//
// The object behind the interface `IResultSet` is made over these (result_set_object.h); here are the records and their order on a stream.

#pragma once

#include "appserver/client_library/sequence.h"

namespace TabularResults {

enum SqlType : int32_t {
    sql_bit = -7,
    sql_tinyint = -6,
    sql_bigint = -5,
    sql_longvarbinary = -4,
    sql_varbinary = -3,
    sql_binary = -2,
    sql_longvarchar = -1,
    sql_char = 1,
    sql_numeric = 2,
    sql_decimal = 3,
    sql_integer = 4,
    sql_smallint = 5,
    sql_float = 6,
    sql_real = 7,
    sql_double = 8,
    sql_varchar = 12,
    sql_date = 91,
    sql_time = 92,
    sql_timestamp = 93,
};
inline constexpr uint32_t flag_unsigned = 0x80;

struct Timestamp {
    double day = 0, time = 0;   // a Modified Julian Day, and the part of the day
};
using Octets = CorvSequence<uint8_t>;

struct Column {
    uint32_t flags = 0;
    uint32_t size = 0;
    uint32_t decimalSize = 0;   // the same, for decimal columns only
    CorvString name, label;
    int32_t type = 0;   // a SqlType

    // The values are in that one which `valuesOf` tells for the type.
    CorvSequence<uint8_t> bytes;
    CorvSequence<int16_t> shorts;
    CorvSequence<int32_t> longs;
    CorvSequence<float> floats;
    CorvSequence<double> doubles;   // also dates and times
    CorvSequence<CorvString> texts;
    CorvSequence<Octets> binaries;   // also packed decimals
    CorvSequence<Timestamp> timestamps;

    CorvSequence<uint8_t> nulls;   // may be shorter than there are rows: the others aren't null
    bool isNull(uint32_t row /* from 0 */) const { return row < nulls.length && nulls[row] != 0; }

    Column() = default;
    Column(const Column& other);   // with the first type of those that are kept alike: 1 for every text
    Column(Column&&) = default;
    Column& operator=(Column&&) = default;
    Column& operator=(const Column& other) { return *this = Column(other); }
};

// Calls `work` with the sequence that holds the values of a column of that type. False for an unknown type, which has none.
template <class AnyColumn, class Work>
bool valuesOf(AnyColumn& column, Work work) {
    switch (column.type) {
    case sql_bit:
    case sql_tinyint: return work(column.bytes), true;
    case sql_smallint: return work(column.shorts), true;
    case sql_integer: return work(column.longs), true;
    case sql_real: return work(column.floats), true;
    case sql_float:
    case sql_double:
    case sql_date:
    case sql_time: return work(column.doubles), true;
    case sql_char:
    case sql_varchar:
    case sql_longvarchar: return work(column.texts), true;
    case sql_binary:
    case sql_varbinary:
    case sql_longvarbinary:
    case sql_numeric:
    case sql_decimal:
    case sql_bigint: return work(column.binaries), true;
    case sql_timestamp: return work(column.timestamps), true;
    default: return false;
    }
}

struct ResultSet {
    uint32_t rowCount = 0;
    CorvSequence<Column> columns;
};
using ResultSets = CorvSequence<ResultSet>;

}   // namespace TabularResults

// Each stops when the stream has a status. Reading throws NO_MEMORY.
void TabularResults_writeColumn(CorvStream* stream, const TabularResults::Column& column);
void TabularResults_readColumn(CorvStream* stream, TabularResults::Column& out);
void TabularResults_writeResultSet(CorvStream* stream, const TabularResults::ResultSet& rows);
void TabularResults_readResultSet(CorvStream* stream, TabularResults::ResultSet& out);
void TabularResults_writeResultSets(CorvStream* stream, const TabularResults::ResultSets& sets);
