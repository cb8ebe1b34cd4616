// Which values of a call are null, for operations whose names end in "__N".
//
// After the values come their number and a boolean for each: the result's, those of the arguments, and then those of all items and
// fields in the order in which they were written. The last are left out for a peer that sent none.

#pragma once

#include <string_view>

#include "appserver/marshaller/values.h"

namespace corvane {

inline bool carriesNulls(std::string_view operation) {
    return operation.size() > 2 && operation.ends_with("__N");
}

struct NullFlags {
    std::vector<uint8_t> values;   // of the result, then of each argument
    bool nestedFollow = true;

    void write(CorvStream* stream, const std::vector<uint8_t>& nested) const {
        const size_t more = nestedFollow ? nested.size() : 0;
        stream->writeUnsignedLong(static_cast<uint32_t>(values.size() + more));
        for (uint8_t flag : values) stream->writeBoolean(flag);
        for (size_t i = 0; i < more; ++i) stream->writeBoolean(nested[i]);
    }
    // The parcels are what was read, in that order. Items and fields are marked at once. False for a count that doesn't fit.
    bool read(CorvStream* stream, const std::vector<Parcel*>& read) {
        uint32_t nested = 0, count = 0;
        const auto expected = static_cast<uint32_t>(values.size());
        for (Parcel* one : read) forEachNested(*one, [&](OB_DATA_NODE*, Parcel*) { ++nested; });
        if (!stream->readUnsignedLong(&count)) return false;
        if (count > expected && count != expected + nested) return false;
        nestedFollow = count > expected;
        for (uint32_t i = 0; i < std::min(count, expected); ++i)
            if (!stream->readBoolean(&values[i])) return false;
        if (!nestedFollow) return true;
        std::vector<uint8_t> flags(nested);
        for (uint8_t& flag : flags)
            if (!stream->readBoolean(&flag)) return false;
        size_t next = 0;   // marking one ends those within, which come before it
        std::vector<std::pair<OB_DATA_NODE*, Parcel*>> places;
        for (Parcel* one : read)
            forEachNested(*one, [&](OB_DATA_NODE* number, Parcel* item) {
                if (flags[next++]) places.emplace_back(number, item);
            });
        for (const auto& [number, item] : places)
            if (number)
                number->setNull(true);
            else
                setNull(*item);
        return true;
    }
};

}   // namespace corvane
