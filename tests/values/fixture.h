// A session, cells with values of all types, and what they hold as text.

#pragma once

#include <gtest/gtest.h>

#include <string>

#include "foundation/dates/datetime.h"
#include "objmgr/values/conversion.h"
#include "objmgr/values/types.h"
#include "objmgr/values/value_data.h"
#include "objmgr/values/values.h"

#include "../session_fixture.h"

// Makes cells for tests and turns them back into text. Small values go into the word of the cell
// through plain(), larger ones are allocated in the session and reach the cell as an address
// through owned(). Tests hand such cells to the functions they check and compare the outcome with
// show(), which names the type and then the value. Cells are plain structs without a destructor,
// so copies share their data and freeing is an explicit call.
class ValuesTest : public testing::Test {
protected:
    // Cells as operators produce them.
    static OB_DATA_NODE plain(uint32_t word, uint16_t flags, uint16_t type) { return {{word}, flags, type}; }
    static OB_DATA_NODE integer(int16_t value) {
        // The detour through uint16_t keeps the upper half of the word zero: -1 becomes
        // 0x0000FFFF, where a direct conversion would give 0xFFFFFFFF.
        return plain(static_cast<uint16_t>(value), short_flags, type_integer);
    }
    static OB_DATA_NODE uint(uint16_t value) { return plain(value, short_flags, type_unsignedinteger); }
    static OB_DATA_NODE longOf(int32_t value) { return plain(static_cast<uint32_t>(value), long_flags, type_long); }
    static OB_DATA_NODE ulong(uint32_t value) { return plain(value, long_flags, type_unsignedlong); }
    // The word takes the bits of the float, not its number converted to an integer.
    static OB_DATA_NODE real(float value) { return plain(__builtin_bit_cast(uint32_t, value), float_flags, type_real); }
    static OB_DATA_NODE boolean(bool value) { return plain(value, short_flags, type_boolean); }
    static OB_DATA_NODE character(char value) {
        return plain(static_cast<uint8_t>(value), short_flags, type_character);
    }
    OB_DATA_NODE number(double value) { return owned(values::newData(session, value), type_double); }
    OB_DATA_NODE decimal(std::string digits) {
        SH_DEC value;
        EXPECT_TRUE(ConvAsciiToDecimal(&value, digits.data())) << digits;
        return owned(values::newData(session, value), type_decimal);
    }
    OB_DATA_NODE text(const char* value) { return owned(values::newText(session, value), type_string); }
    // Takes a std::string so that zeros can be part of the data. A literal with a zero in it needs
    // an explicit length, as in std::string("a\0b", 3).
    OB_DATA_NODE blob(std::string bytes) {
        OB_BLOB* blob = values::newBlob(session, static_cast<uint32_t>(bytes.size()));
        std::memcpy(blob->bytes(), bytes.data(), bytes.size());
        return owned(blob, type_blob);
    }
    // Months count from 1 here. Times without a date pass 0 for year, month and day.
    OB_DATA_NODE moment(uint16_t type, int year, int month, int day, int hour = 0, int minute = 0) {
        SH_TIME time{};
        return owned(values::newData(session, *shdtBuildTime(&time, year, month, day, hour, minute, 0, 0)), type);
    }
    static OB_DATA_NODE null(OB_DATA_NODE cell) {
        // Sets just the mark: the data stays behind it, and the type still shows.
        cell.setNull(true);
        return cell;
    }

    const char* typeOf(const OB_DATA_NODE& cell) { return types::nameOfValue(session, cell); }
    // What a cell holds, to be compared and read in a failure: "long 5", "null string".
    std::string show(OB_DATA_NODE cell) {
        // Null is asked first, because a null cell may have no data to read. The type is still
        // named, as a null keeps one.
        if (cell.isNull()) return std::string("null ") + ot_get_class_name(session, nullptr, cell.type);
        std::string type = std::string(ot_get_class_name(session, nullptr, cell.type)) + " ";
        char digits[64];
        switch (cell.type) {
        case type_real:
        case type_double:
            // Ten digits keep short numbers short, 2.5 for instance, yet show how a float differs
            // from the decimal it came from: -7.9 reads -7.900000095.
            std::snprintf(digits, sizeof digits, "%.10g", ot_get_double_value(session, &cell));
            return type + digits;
        case type_decimal: return type + ConvDecimalToAscii(digits, cell.decimal);
        case type_string: return type + cell.text.get();
        case type_character: return type + static_cast<char>(cell.character);
        // Goes by the length, so zeros inside a blob appear in the result.
        case type_blob: return type + std::string(reinterpret_cast<char*>(cell.blob->bytes()), cell.blob->length);
        case type_unsignedlong: return type + std::to_string(cell.value);
        case type_long: return type + std::to_string(cell.longValue);
        case type_unsignedinteger: return type + std::to_string(cell.unsignedInteger);
        case type_date:
        case type_time:
        case type_datetime:
            // The year is stored from 1900 and the month from 0, so 124 and 1 print as 2024-2.
            std::snprintf(digits, sizeof digits, "%d-%d-%d %d:%d:%d", cell.time->year + 1900, cell.time->month + 1,
                          cell.time->day, cell.time->hour, cell.time->minute, cell.time->second);
            return type + digits;
        // Integers and booleans end up here and are read as 16 bits.
        default: return type + std::to_string(cell.integer);
        }
    }

private:
    OB_DATA_NODE owned(void* data, uint16_t type) { return plain(nearAddress(data), pointer_flags, type); }

    TestSession session_;

protected:
    // Members are initialised in the order of declaration, so this must stay below session_, from
    // which it is taken.
    obThis* session = session_;
};
