// Printing a constant pool: its typed constants one by one, and all of its bytes.

#include <algorithm>
#include <array>
#include <cstdio>
#include <cstring>
#include <string>

#include "development/dump.h"
#include "engine/calls/script_calls.h"
#include "foundation/dates/datetime.h"
#include "foundation/decimals/decimal.h"
#include "foundation/process/trace.h"
#include "objmgr/classes/array_records.h"

namespace {

// Prints a pool twice over: first run by run from its map, then as raw bytes, eight to a line.
// dumpConstants takes each map entry, which gives the kind, number and position of a run of
// constants; dumpItems steps through that run, and describe words a single constant, taking names
// from a second pool through textIn. The positions of constants are checked against dataUsed
// before anything is read there.
struct Kind {
    const char* name;
    uint32_t size;   // from one item to the next; 0 for kinds without lines
};
// The type in a map entry is the index here, so the order has to follow the numbers of the
// constant_ values; a row inserted in between would shift the names and sizes after it.
constexpr Kind kinds[] = {
    {"string", 1},
    {"short", 2},
    {"long", 4},
    {"float", 4},
    {"double", 8},
    {"decimal", 16},
    {"time", 12},
    {"function argument", 12},
    {"array definition", 8},
    {"DB statement", 56},
    {"DB out variable", 2},
    {"pcode", 6},
    {"field named id", 8},
    {"routine named id", 8},
    {"OBINFO", 0},
    {"OBDATA", 0},
    {"function template argument", 8},
    {"function template", 16},
    {"class named id", 8},
    {"array data", 40},
    {"DB variables", 4},
    {"indirect DB statement", 8},
};

// Copies the record out, so its position need not be aligned. There is no range check here:
// dumpItems makes it before it calls describe.
template <class Record>
Record recordAt(const OB_CONPOOL* constants, uint32_t position) {
    Record record;
    std::memcpy(&record, constants->data + position, sizeof record);
    return record;
}

std::string nameIn(const OB_CONPOOL* names, uint32_t position) {
    return position == no_position ? "" : std::string(", name: ") + textIn(names, position);
}

// What stands after "offset: %d".
std::string describe(const OB_CONPOOL* constants, const OB_CONPOOL* names, uint16_t type, uint32_t at) {
    // One buffer serves each call of format, but the result is a string of its own, so several
    // calls can stand in one expression.
    char text[300] = "";
    const auto format = [&](const char* pattern, auto... values) {
        std::snprintf(text, sizeof text, pattern, values...);
        return std::string(text);
    };
    const std::string size = format(", size: %u", kinds[type].size);
    switch (type) {
    case constant_short: return format(" value: %d", recordAt<int16_t>(constants, at));
    case constant_long: return format(" value: %d", recordAt<int32_t>(constants, at));
    case constant_real: return format(" value: %f", static_cast<double>(recordAt<float>(constants, at)));
    case constant_double: return format(" value: %f", recordAt<double>(constants, at));
    case constant_decimal: {
        auto value = recordAt<SH_DEC>(constants, at);
        char digits[64] = "";
        return size + ", value: " + ConvDecimalToAscii(digits, &value);
    }
    case constant_time: {
        const auto time = recordAt<SH_TIME>(constants, at);
        return size + format(", time: %d-%d-%d-%d-%d-%d", time.year + 1900, time.month, time.day, time.hour,
                             time.minute, time.second);
    }
    case constant_argument: {
        const auto argument = recordAt<OB_PROTO_ARG>(constants, at);
        return size + nameIn(names, argument.name) + (argument.bounds == no_position ? "" : ", is an array");
    }
    case constant_array_definition: {
        const uint32_t dimensions = recordAt<OB_ARRAY_DEF>(constants, at).dimensions();
        // The size follows from the number of dimensions: 2 of them give 2 * 8 + 4 = 20.
        return format(", size: %u, no. of dimensions: %u", dimensions * 8 + 4, dimensions);
    }
    case constant_field_id: {
        const auto field = recordAt<OB_FIELD_ID>(constants, at);
        return size + (field.name == no_position ? format(", id: %d", field.index) : nameIn(names, field.name));
    }
    case constant_routine_id: return size + nameIn(names, recordAt<OB_CALL_ID>(constants, at).name);
    case constant_template_argument: {
        const auto words = recordAt<std::array<uint32_t, 2>>(constants, at);
        // A name is shown only if the second word is 0. Cutting the comma off ", name: T" gives ",
        // argument name: T".
        const std::string name = words[1] ? "" : nameIn(names, words[0]);
        return size + (name.empty() ? "" : ", argument" + name.substr(1));
    }
    case constant_class_id: return size + nameIn(names, recordAt<uint32_t>(constants, at));
    case constant_array: {
        const auto array = recordAt<std::array<uint16_t, 16>>(constants, at);
        ob_narray header;
        std::memcpy(static_cast<void*>(&header), array.data(), sizeof header);
        // Items, then 8 bytes for each dimension, then 32 more: 10 items of 4 bytes in one
        // dimension give 40 + 8 + 32 = 80.
        return format(", size: %u", header.count * header.itemSize + 8u * header.dimensions + 32);
    }
    default: return size;
    }
}

void dumpItems(const OB_CONPOOL* constants, const OB_CONPOOL* names, const OB_CONPOOL_MAP& items, int32_t traceSwitch) {
    uint32_t at = items.position;
    for (uint16_t i = 0; i < items.count && kinds[items.type].size; ++i) {
        if (items.type == constant_text) {
            const char* text = textIn(constants, at);
            TRACE(traceSwitch, "offset: %d value: %s\n", at, text);
            // Texts have no fixed step: the next one begins after the terminating zero. Where
            // textIn finds no text, the step is 1.
            at += static_cast<uint32_t>(std::strlen(text)) + 1;
            continue;
        }
        // Summed in 64 bits, so a position near the top of the range can't wrap and pass. Of kinds
        // longer than 32 bytes only the first 32 must be present, as describe reads no more of
        // them.
        if (uint64_t{at} + std::min(kinds[items.type].size, 32u) > constants->dataUsed) return;
        TRACE(traceSwitch, "offset: %d%s\n", at, describe(constants, names, items.type, at).c_str());
        at += kinds[items.type].size;
    }
}

// Digits of eight bytes, a tab, and their characters.
std::string hexLine(const uint8_t* bytes, uint32_t count) {
    // Three columns for each of eight bytes fill 0 to 23, with the tab in the last; characters
    // follow in every second column. A shorter last line keeps the same layout.
    std::string line(24 + 2 * count, ' ');
    line[23] = '\t';
    for (uint32_t i = 0; i < count; ++i) {
        char digits[3];
        std::snprintf(digits, sizeof digits, "%02x", bytes[i]);
        line.replace(i * 3, 2, digits);
        // strchr also finds the terminating zero of its list, so a zero byte becomes a dot too;
        // otherwise it would end the line when printed as %s.
        line[24 + 2 * i] = std::strchr("\t\n\r", bytes[i]) ? '.' : static_cast<char>(bytes[i]);
    }
    return line;
}

}   // namespace

const char* dumps::textIn(const OB_CONPOOL* constants, uint32_t position) {
    position &= position_bits;
    // The terminator must lie within the used bytes, or a damaged text would be read past the end
    // of the data.
    return constants && position < constants->dataUsed &&
                   std::memchr(constants->data + position, 0, constants->dataUsed - position)
               ? constants->textAt(position)
               : "";
}

void dumps::dumpConstants(const OB_CONPOOL* constants, const OB_CONPOOL* names, const char* title,
                          int32_t traceSwitch) {
    if (!constants || !sh_dbg_query(sh_dbg_this(), traceSwitch)) return;
    TRACE(traceSwitch, "****** %s ******\n", title);
    for (uint32_t i = 0; i < constants->mapUsed / sizeof(OB_CONPOOL_MAP); ++i) {
        const OB_CONPOOL_MAP& items = constants->map[i];
        // A type beyond the table gets its heading only, since the size of its items is unknown.
        const bool isKnown = items.type < std::size(kinds);
        TRACE(traceSwitch, "-- %s, %d items --\n", isKnown ? kinds[items.type].name : "<unknown>", items.count);
        if (isKnown) dumpItems(constants, names, items, traceSwitch);
    }
    for (uint32_t at = 0; at < constants->dataUsed; at += 8)
        TRACE(traceSwitch, "%s\n", hexLine(constants->data + at, std::min(8u, constants->dataUsed - at)).c_str());
}
