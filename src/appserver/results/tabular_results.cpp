#include "appserver/results/tabular_results.h"

#include <algorithm>

namespace TabularResults {

namespace {

int32_t firstAlike(int32_t type) {
    switch (type) {
    case sql_varchar:
    case sql_longvarchar: return sql_char;
    case sql_float: return sql_double;
    case sql_varbinary:
    case sql_longvarbinary: return sql_binary;
    case sql_numeric:
    case sql_decimal: return sql_bigint;
    default: return type;
    }
}

}   // namespace

Column::Column(const Column& other)
    : flags(other.flags),
      size(other.size),
      decimalSize(other.decimalSize),
      name(other.name),
      label(other.label),
      type(firstAlike(other.type)),
      nulls(other.nulls) {
    Column& copied = *this;
    valuesOf(other, [&copied](const auto& source) {
        valuesOf(copied, [&source](auto& target) {
            if constexpr (std::is_same_v<std::decay_t<decltype(target)>, std::decay_t<decltype(source)>>)
                target = source;
        });
    });
}

}   // namespace TabularResults

using namespace TabularResults;

namespace {

// How an item of each kind of values travels.
void write(CorvStream* stream, uint8_t value) {
    stream->writeBoolean(value);
}
void write(CorvStream* stream, int16_t value) {
    stream->writeShort(value);
}
void write(CorvStream* stream, int32_t value) {
    stream->writeLong(value);
}
void write(CorvStream* stream, float value) {
    stream->writeFloat(value);
}
void write(CorvStream* stream, double value) {
    stream->writeDouble(value);
}
void write(CorvStream* stream, const CorvString& value) {
    stream->writeString(value.get());
}
void write(CorvStream* stream, const Octets& value) {
    stream->writeOctets(value.buffer, value.length);
}
void write(CorvStream* stream, const Timestamp& value) {
    stream->writeDouble(value.day);
    stream->writeDouble(value.time);
}

void read(CorvStream* stream, uint8_t& out) {
    stream->readBoolean(&out);
}
void read(CorvStream* stream, int16_t& out) {
    stream->readShort(&out);
}
void read(CorvStream* stream, int32_t& out) {
    stream->readLong(&out);
}
void read(CorvStream* stream, float& out) {
    stream->readFloat(&out);
}
void read(CorvStream* stream, double& out) {
    stream->readDouble(&out);
}
void read(CorvStream* stream, CorvString& out) {
    stream->readString(out.out());
}
void read(CorvStream* stream, Octets& out) {
    uint8_t* bytes = nullptr;
    uint32_t count = 0;
    if (stream->readOctets(&bytes, &count)) out.adopt(bytes, count);
}
void read(CorvStream* stream, Timestamp& out) {
    stream->readDouble(&out.day);
    stream->readDouble(&out.time);
}

template <class Item>
void writeItems(CorvStream* stream, const CorvSequence<Item>& items) {
    stream->writeUnsignedLong(items.length);
    for (const Item& each : items) {
        if (!stream->isOk()) return;
        write(stream, each);
    }
}

// What a message announces may never come: room is made for what has.
template <class Item, class Read>
void readItems(CorvStream* stream, CorvSequence<Item>& items, Read readItem) {
    constexpr uint32_t first_room = 1024;
    uint32_t count = 0;
    if (!stream->readUnsignedLong(&count)) return;
    uint32_t room = count < first_room ? count : first_room;
    items.resize(0);
    for (uint32_t i = 0; i < count; ++i) {
        if (i == items.length) {
            items.resize(room);
            room = room > count / 2 ? count : 2 * room;
        }
        readItem(items[i]);
        if (!stream->isOk()) {
            items.length = i;
            return;
        }
    }
    items.length = count;
}

}   // namespace

void TabularResults_writeColumn(CorvStream* stream, const Column& column) {
    stream->writeUnsignedLong(column.flags);
    stream->writeUnsignedLong(column.size);
    stream->writeUnsignedLong(column.decimalSize);
    stream->writeString(column.name.get());
    stream->writeString(column.label.get());
    stream->writeLong(column.type);
    if (column.type == sql_tinyint)
        stream->writeOctets(column.bytes.buffer, column.bytes.length);
    else
        valuesOf(column, [stream](const auto& values) { writeItems(stream, values); });
    writeItems(stream, column.nulls);
}

void TabularResults_readColumn(CorvStream* stream, Column& out) {
    stream->readUnsignedLong(&out.flags);
    stream->readUnsignedLong(&out.size);
    stream->readUnsignedLong(&out.decimalSize);
    stream->readString(out.name.out());
    stream->readString(out.label.out());
    if (!stream->readLong(&out.type)) return;
    const auto readOne = [stream](auto& item) { read(stream, item); };
    if (out.type == sql_tinyint)
        read(stream, out.bytes);
    else
        valuesOf(out, [&](auto& values) { readItems(stream, values, readOne); });
    readItems(stream, out.nulls, readOne);
}

void TabularResults_writeResultSet(CorvStream* stream, const ResultSet& rows) {
    stream->writeUnsignedLong(rows.rowCount);
    stream->writeUnsignedLong(rows.columns.length);
    for (const Column& each : rows.columns) {
        if (!stream->isOk()) return;
        TabularResults_writeColumn(stream, each);
    }
}

void TabularResults_readResultSet(CorvStream* stream, ResultSet& out) {
    stream->readUnsignedLong(&out.rowCount);
    readItems(stream, out.columns, [stream](Column& column) { TabularResults_readColumn(stream, column); });
    // Who takes the rows makes room for all of them.
    uint32_t found = 0;
    for (const Column& each : out.columns) {
        found = std::max(found, each.nulls.length);
        valuesOf(each, [&](const auto& values) { found = std::max(found, values.length); });
    }
    if (stream->isOk() && out.rowCount > found) stream->status = corv_marshal;
}

void TabularResults_writeResultSets(CorvStream* stream, const ResultSets& sets) {
    stream->writeUnsignedLong(sets.length);
    for (const ResultSet& each : sets) {
        if (!stream->isOk()) return;
        TabularResults_writeResultSet(stream, each);
    }
}
