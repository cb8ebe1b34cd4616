/*
 * Keeps a whole result set in memory, column by column, and serves it through IResultSet. Rows
 * come in from a stream through ResultSetObject_read(), or cell by cell from another source
 * through CopyFrom(). They go out through ResultSetObject_write(), which copies a foreign source
 * first. setType() decides which array of a column the copied values go to, and scriptTypeOf()
 * which getter may read a column. Rows and columns count from 1 at the interface and from 0 in the
 * arrays.
 */
#include "appserver/results/result_set_object.h"

#include <atomic>
#include <cmath>
#include <limits>
#include <string>
#include <vector>

#include "appserver/results/writer.h"
#include "foundation/memory/skzheap.h"
#include "platform/counted.h"
#include "velmorandine/cells.h"

using namespace TabularResults;
using platform::Counted;

namespace {

// ---- types

uint16_t scriptTypeOf(const Column& column) {
    // Several column types share one script type, so the way back through setType() may end at
    // another: a bigint is a decimal to scripts and would be copied as sql_decimal.
    const bool isUnsigned = column.flags & flag_unsigned;
    switch (column.type) {
    case sql_char:
    case sql_varchar:
    case sql_longvarchar: return type_string;
    case sql_numeric:
    case sql_decimal:
    case sql_bigint: return type_decimal;
    case sql_integer: return isUnsigned ? type_unsignedlong : type_long;
    case sql_smallint:
    case sql_tinyint: return isUnsigned ? type_unsignedinteger : type_integer;
    case sql_float:
    case sql_double: return type_double;
    case sql_real: return type_real;
    case sql_date: return type_date;
    case sql_time: return type_time;
    case sql_timestamp: return type_datetime;
    case sql_bit: return type_boolean;
    case sql_binary:
    case sql_varbinary:
    case sql_longvarbinary: return type_blob;
    // Void makes the getters answer E_FAIL, as no other getter would do better.
    default: return type_void;
    }
}

// column.size has to be set before, because it chooses between the two kinds of text: a size of
// 255 gives sql_varchar, 256 gives sql_longvarchar.
void setType(Column& column, uint16_t scriptType) {
    constexpr uint32_t first_long_text = 256;
    column.flags = scriptType == type_unsignedinteger || scriptType == type_unsignedlong ? flag_unsigned : 0;
    switch (scriptType) {
    case type_integer:
    case type_unsignedinteger: column.type = sql_smallint; break;
    case type_long:
    case type_unsignedlong: column.type = sql_integer; break;
    case type_real: column.type = sql_real; break;
    case type_double: column.type = sql_double; break;
    case type_decimal: column.type = sql_decimal; break;
    case type_string: column.type = column.size < first_long_text ? sql_varchar : sql_longvarchar; break;
    case type_boolean: column.type = sql_bit; break;
    case type_blob: column.type = sql_longvarbinary; break;
    case type_date: column.type = sql_date; break;
    case type_time: column.type = sql_time; break;
    case type_datetime: column.type = sql_timestamp; break;
    // Copying such a column fails at its first row, in copyItem(); a set without rows gets
    // through.
    default: column.type = 0; break;
    }
}

void pack(const SH_DEC& value, Octets& out) {
    uint8_t digits[40];
    uint32_t count = 0;
    shDecToBCD(digits, &count, &value);
    // Cut to the digits that were made, since the length of the octets is what tells a reader
    // where the number ends.
    out.resize(count);
    std::memcpy(out.buffer, digits, count);
}
void pack(double value, Octets& out) {
    SH_DEC decimal = {};
    ConvDoubleToDecimal(&decimal, &value);
    pack(decimal, out);
}

// ---- copying

// Sources of others may call any whole number a long, whatever its size. A column with one that doesn't fit becomes one of decimals.
void widen(Column& column, uint32_t filled, uint32_t rowCount) {
    CorvSequence<Octets> wide;
    // Has room for all the rows, though only the first `filled` are converted here. The current
    // row is stored by storeNumber() right afterwards and the later ones as they arrive.
    wide.resize(rowCount);
    const bool isUnsigned = column.flags & flag_unsigned, isShort = column.type == sql_smallint;
    for (uint32_t row = 0; row < filled; ++row) {
        const int32_t value = isShort ? column.shorts[row] : column.longs[row];
        // Unsigned numbers lie in signed arrays and are turned back first: a stored short of -1 is
        // packed as 65535, a stored long of -1 as 4294967295.
        pack(!isUnsigned ? value
             : isShort   ? static_cast<uint16_t>(value)
                         : static_cast<double>(static_cast<uint32_t>(value)),
             wide[row]);
    }
    column.shorts = {}, column.longs = {};
    column.binaries.swap(wide);
    // The new type sends this row and all later ones to the decimals in storeNumber(). copyRows()
    // still remembers the source's type, so they continue to be fetched as numbers.
    column.type = sql_decimal;
    column.flags = column.decimalSize = 0;
}

template <class Item>
bool fits(double value) {
    // Compared as doubles, before any cast, because casting a double that is out of range is
    // undefined. NaN fails both comparisons.
    return value >= std::numeric_limits<Item>::min() && value <= std::numeric_limits<Item>::max();
}

void storeNumber(Column& column, uint32_t row, uint32_t rowCount, double value) {
    const bool isUnsigned = column.flags & flag_unsigned;
    if (column.type == sql_smallint || column.type == sql_integer) {
        constexpr double whole_from_here = 4503599627370496;   // doubles have no fraction any more
        // Infinities and NaN have no whole number to be cast to, so they become 0 in a column of
        // whole numbers.
        if (!std::isfinite(value)) value = 0;
        // The fraction goes before the range is tested: 65535.9 becomes 65535 and still fits an
        // unsigned short. Larger values skip the cast, which would overflow for the largest of
        // them.
        if (std::abs(value) < whole_from_here) value = static_cast<double>(static_cast<int64_t>(value));
        const bool isShort = column.type == sql_smallint;
        // 40000 in row 3 of a signed short column turns rows 0 to 2 into decimals; then the switch
        // below finds the changed type and packs 40000 as well.
        if (!(isShort      ? isUnsigned ? fits<uint16_t>(value) : fits<int16_t>(value)
                   : isUnsigned ? fits<uint32_t>(value)
                           : fits<int32_t>(value)))
            widen(column, row, rowCount);
    }
    switch (column.type) {
    // Goes through a wider type to keep the bits of unsigned numbers: 40000 is stored as -25536,
    // and GetNumber() turns it back.
    case sql_smallint: column.shorts[row] = static_cast<int16_t>(static_cast<int32_t>(value)); break;
    case sql_integer: column.longs[row] = static_cast<int32_t>(static_cast<int64_t>(value)); break;
    case sql_real: column.floats[row] = static_cast<float>(value); break;
    case sql_double: column.doubles[row] = value; break;
    case sql_bit: column.bytes[row] = value != 0; break;
    default: pack(value, column.binaries[row]); break;
    }
}

HRESULT copyItem(IResultSet& source, Column& column, uint16_t type, uint32_t row, uint32_t at, uint32_t rowCount) {
    HRESULT result = S_OK;
    bool isNull = false;
    // The source counts rows from 1. `at` already does so for the column, while `row` is the index
    // in the arrays.
    const uint32_t from = row + 1;
    switch (type) {
    case type_string: {
        Counted<IString> text;
        result = source.GetString(from, at, text.out());
        column.texts[row] = CorvString(result_sets::textOf(text.get()));
        isNull = !text;
        break;
    }
    case type_decimal: {
        Counted<IDecimal> decimal;
        SH_DEC value = {};
        result = source.GetDecimal(from, at, decimal.out());
        if (decimal) CopyDecimalToPSH_DEC(decimal.get(), &value);
        // Packed even when there is no value, so a null row holds the digits of 0 and not an empty
        // sequence.
        pack(value, column.binaries[row]);
        isNull = !decimal;
        break;
    }
    case type_date: {
        Counted<IDate> date;
        SH_TIME value = {};
        result = source.GetDate(from, at, date.out());
        isNull = !date;
        if (date && CopyDateToPSH_TIME(date.get(), &value) >= 0) shdtToMJDDate(&value, &column.doubles[row]);
        break;
    }
    case type_time: {
        Counted<ITime> time;
        SH_TIME value = {};
        result = source.GetTime(from, at, time.out());
        isNull = !time;
        if (time && CopyTimeToPSH_TIME(time.get(), &value) >= 0) shdtToMJDTime(&value, &column.doubles[row]);
        break;
    }
    case type_datetime: {
        Counted<IDateTime> moment;
        SH_TIME value = {};
        result = source.GetDateTime(from, at, moment.out());
        isNull = !moment;
        // A datetime is kept as two doubles, the day and the fraction of it, whereas a date or a
        // time alone needs one in `doubles`.
        if (moment && CopyDateTimeToPSH_TIME(moment.get(), &value) >= 0)
            shdtToMJDTimestamp(&value, &column.timestamps[row].day, &column.timestamps[row].time);
        break;
    }
    case type_integer:
    case type_long:
    case type_real:
    case type_double:
    case type_boolean:
    case type_unsignedinteger:
    case type_unsignedlong: {
        double number = 0;
        int32_t null = 0;
        result = source.GetNumber(from, at, &number, &null);
        isNull = null != 0;
        // What a source leaves in the number of a null is not used. It might not fit and would
        // widen the column for nothing.
        if (result >= 0) storeNumber(column, row, rowCount, isNull ? 0 : number);
        break;
    }
    case type_blob: return S_OK;   // the interface can't give them
    default: return E_FAIL;
    }
    column.nulls[row] = isNull;
    return result;
}

// Sizes all the columns first and then fills them. Any failure ends the copy and leaves `out`
// partly filled.
HRESULT copyRows(IResultSet& source, ResultSet& out) {
    uint32_t columnCount = 0;
    HRESULT result = source.GetRowCount(&out.rowCount);
    if (result >= 0) result = source.GetColumnCount(&columnCount);
    if (result < 0) return result;
    out.columns.resize(columnCount);
    // The types as the source names them. They stay the same when widen() changes that of a
    // column, so the getter used on the source doesn't change between rows.
    std::vector<uint16_t> types(columnCount);
    for (uint32_t i = 0; i < columnCount; ++i) {
        Column& column = out.columns[i];
        Counted<IString> name, label;
        uint32_t reserved = 0;
        result = source.GetColumnInfo(i + 1, name.out(), label.out(), &types[i], &column.size, &reserved);
        if (result < 0) return result;
        // After GetColumnInfo(), which fills in the size that setType() looks at, and before
        // valuesOf(), which needs the type to find the array.
        setType(column, types[i]);
        // For a decimal the source's size is its number of decimals, and GetColumnInfo() of the
        // copy gives it back from here.
        column.decimalSize = types[i] == type_decimal ? column.size : 0;
        // A column without a name is called by its number, the third one "col3".
        column.name = CorvString(name ? result_sets::textOf(name.get()) : ("col" + std::to_string(i + 1)).c_str());
        column.label = CorvString(result_sets::textOf(label.get()));
        column.nulls.resize(out.rowCount);
        valuesOf(column, [&](auto& values) { values.resize(out.rowCount); });
    }
    // Rows are taken in ascending order, which widen() needs: it converts just the rows before the
    // current one.
    for (uint32_t row = 0; row < out.rowCount; ++row)
        for (uint32_t i = 0; i < columnCount; ++i)
            if (result = copyItem(source, out.columns[i], types[i], row, i + 1, out.rowCount); result < 0)
                return result;
    return S_OK;
}

// ---- the object. A script's ResultSet keeps its address in 32 bits

class ResultSetObject final : public IResultSet {
public:
    // Lets ResultSetObject_write() find out whether a source is of this class, so that its rows
    // can be used as they are.
    static constexpr GUID own_id = {0x2E6B0C14, 0x71D9, 0x4A35, {0x8F, 0x02, 0x63, 0xC4, 0x19, 0xAD, 0x5E, 0x03}};

    // Throws when memory runs out, so `new` never gives null here; CopyFrom() doesn't cover this,
    // as the object must exist by then.
    static void* operator new(size_t size) {
        if (void* block = KzHeap_malloc(static_cast<uint32_t>(size))) return block;
        throw CORBA::SystemException(corv_no_memory);
    }
    // Has to match operator new, because Release() and destroy() both end in `delete this`.
    static void operator delete(void* block) { KzHeap_free(block); }

    HRESULT QueryInterface(const GUID& id, void** out) override {
        const bool isKnown = id == IID_IUnknown || id == IResultSet::id || id == own_id;
        *out = isKnown ? this : nullptr;
        // A successful query hands over a reference that the caller has to release.
        if (isKnown) AddRef();
        return isKnown ? S_OK : E_NOINTERFACE;
    }
    uint32_t AddRef() override { return ++references_; }
    uint32_t Release() override {
        // The count is kept in a local variable, as the member is gone once the object has deleted
        // itself.
        const uint32_t left = --references_;
        if (!left) delete this;
        return left;
    }

    HRESULT GetRowCount(uint32_t* out) override { return *out = rows.rowCount, S_OK; }
    HRESULT GetColumnCount(uint32_t* out) override { return *out = rows.columns.length, S_OK; }
    HRESULT GetColumnInfo(uint32_t column, IString** name, IString** label, uint16_t* type, uint32_t* size,
                          uint32_t* reserved) override {
        // Column 0 wraps to the highest unsigned number, so one comparison refuses both 0 and a
        // column past the end.
        if (column - 1 >= rows.columns.length) return E_INVALIDARG;
        const Column& found = rows.columns[column - 1];
        const uint16_t scriptType = scriptTypeOf(found);
        // Each output may be null when the caller doesn't want it.
        if (type) *type = scriptType;
        if (size) *size = scriptType == type_decimal ? found.decimalSize : found.size;
        if (reserved) *reserved = 0;
        const HRESULT result = name ? CreateString(found.name.get(), name) : S_OK;
        return result >= 0 && label ? CreateString(found.label.get(), label) : result;
    }

    HRESULT GetString(uint32_t row, uint32_t column, IString** out) override {
        return give(row, column, type_string, out, &Column::texts,
                    [&](const CorvString& text) { return CreateString(text.get(), out); });
    }
    HRESULT GetDateTime(uint32_t row, uint32_t column, IDateTime** out) override {
        return give(row, column, type_datetime, out, &Column::timestamps, [&](const Timestamp& moment) {
            SH_TIME value = {};
            // Checked before the conversion, since these doubles may have come from a stream and
            // could be anything.
            if (!isDay(moment.day) || !isFraction(moment.time)) return E_FAIL;
            return CreateDateTimeFromPSH_TIME(shMJDTimestampTodt(&value, moment.day, moment.time), out);
        });
    }
    HRESULT GetDate(uint32_t row, uint32_t column, IDate** out) override {
        return give(row, column, type_date, out, &Column::doubles, [&](double day) {
            SH_TIME value = {};
            return isDay(day) ? CreateDateFromPSH_TIME(shMJDDateTodt(&value, day), out) : E_FAIL;
        });
    }
    HRESULT GetTime(uint32_t row, uint32_t column, ITime** out) override {
        return give(row, column, type_time, out, &Column::doubles, [&](double fraction) {
            SH_TIME value = {};
            return isFraction(fraction) ? CreateTimeFromPSH_TIME(shMJDTimeTodt(&value, fraction), out) : E_FAIL;
        });
    }
    HRESULT GetDecimal(uint32_t row, uint32_t column, IDecimal** out) override {
        return give(row, column, type_decimal, out, &Column::binaries, [&](const Octets& digits) {
            SH_DEC value = {};
            // Octets that are no packed decimal give an error instead of a wrong number.
            return shBCDToDec(digits.buffer, digits.length, &value) ? CreateDecimalFromPSH_DEC(&value, out) : E_FAIL;
        });
    }
    // Doesn't go through give(), because one getter serves several arrays and a null is told by a
    // flag, there being no object to leave out.
    HRESULT GetNumber(uint32_t row, uint32_t column, double* out, int32_t* isNull) override {
        *out = 0;
        if (isNull) *isNull = 0;
        if (row - 1 >= rows.rowCount || column - 1 >= rows.columns.length) return E_INVALIDARG;
        const Column& found = rows.columns[column - 1];
        const bool isUnsigned = found.flags & flag_unsigned;
        const uint32_t at = row - 1;
        const auto number = [&](const auto& values, auto convert) {
            // Asked before the length of the array, so a null is reported even where the column
            // has fewer values than rows.
            if (found.isNull(at)) {
                if (isNull) *isNull = 1;
                return S_OK;
            }
            if (at >= values.length) return E_FAIL;
            *out = convert(values[at]);
            return S_OK;
        };
        const auto asIs = [](auto value) { return static_cast<double>(value); };
        switch (found.type) {
        case sql_integer:
            return number(found.longs, [&](int32_t value) {
                // An unsigned column keeps 3000000000 as -1294967296, and the cast restores it.
                return isUnsigned ? static_cast<double>(static_cast<uint32_t>(value)) : value;
            });
        case sql_smallint:
            return number(found.shorts, [&](int16_t value) {
                return static_cast<double>(isUnsigned ? static_cast<uint16_t>(value) : value);
            });
        case sql_bit:
        case sql_tinyint: return number(found.bytes, asIs);
        case sql_real: return number(found.floats, asIs);
        case sql_float:
        case sql_double: return number(found.doubles, asIs);
        // E_INVALIDARG means that another getter has the value, E_FAIL that none does, as for
        // blobs.
        default: return isServed(scriptTypeOf(found)) ? E_INVALIDARG : E_FAIL;
        }
    }

    HRESULT CopyFrom(IResultSet* source) override {
        // The old rows go first, so after a failed copy they are lost and the new ones may be
        // incomplete.
        rows = {};
        // Callers of the interface only understand results, so the exceptions named here are
        // turned into some.
        try {
            return withinMemory([&] { return copyRows(*source, rows); });
        } catch (const CORBA::SystemException&) {
            return E_OUTOFMEMORY;
        } catch (int) {   // without the client library
            return E_FAIL;
        }
    }
    // Ends the object whatever its reference count is. With 0 only the destructor runs and the
    // memory stays with the caller.
    void destroy(int32_t withMemory) override {
        if (withMemory)
            delete this;
        else
            this->~ResultSetObject();
    }

    ResultSet rows;

private:
    static bool isServed(uint16_t type) { return type != type_void && type != type_blob; }
    static bool isDay(double value) {   // of the years 1 to 9999
        return value >= -678575 && value < 2973484;
    }
    // 1 is left out, as it would already be midnight of the next day.
    static bool isFraction(double value) { return value >= 0 && value < 1; }

    // The shared path of the getters that return objects. A null value succeeds and leaves `*out`
    // null, so callers tell a null from a failure by the result. `make` runs only for a value that
    // exists and has the type asked for.
    template <class Object, class Item, class Make>
    HRESULT give(uint32_t row, uint32_t column, uint16_t type, Object** out, CorvSequence<Item> Column::*values,
                 Make make) {
        *out = nullptr;
        if (row - 1 >= rows.rowCount || column - 1 >= rows.columns.length) return E_INVALIDARG;
        const Column& found = rows.columns[column - 1];
        const uint16_t own = scriptTypeOf(found);
        if (own != type) return isServed(own) ? E_INVALIDARG : E_FAIL;
        if (found.isNull(row - 1)) return S_OK;
        // A damaged message may promise more rows than a column has.
        return row - 1 < (found.*values).length ? make((found.*values)[row - 1]) : E_FAIL;
    }

    // Starts at 0: the first Counted that takes the object brings it to 1.
    std::atomic<uint32_t> references_{0};
};

}   // namespace

HRESULT ResultSetObject_read(IResultSet** out, CorvStream* stream) {
    *out = nullptr;
    // Owns the object while it is being read, so a failed read frees it on return.
    const Counted<ResultSetObject> made(new ResultSetObject);
    TabularResults_readResultSet(stream, made->rows);
    // The read function reports through the status of the stream, so this is where a broken
    // message is noticed.
    if (!stream->isOk()) return E_FAIL;
    *out = Counted<IResultSet>(made.get()).detach();
    return S_OK;
}

HRESULT ResultSetObject_write(IResultSet* source, CorvStream* stream, TDS::Writer* writer) {
    void* own = nullptr;
    Counted<ResultSetObject> rows;
    // The query has already added a reference, which `rows` takes over as it is. Nothing is copied
    // in this case.
    if (source->QueryInterface(ResultSetObject::own_id, &own) >= 0) {
        *rows.out() = static_cast<ResultSetObject*>(own);
    } else {
        rows = Counted<ResultSetObject>(new ResultSetObject);
        // A source that can't be copied fails here, before anything of it has been written.
        if (const HRESULT result = rows->CopyFrom(source); result < 0) return result;
    }
    // With a writer the rows go there and `stream` is not touched; it is used only when no writer
    // is given.
    if (writer)
        writer->write__ResultSet(rows->rows);
    else
        TabularResults_writeResultSet(stream, rows->rows);
    return S_OK;
}
