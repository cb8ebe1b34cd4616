// Numbers as they travel: the most significant byte first, at any address.

#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>

namespace marshalling {

template <class Number>
uint8_t* putNumber(uint8_t* out, Number value) {   // returns where the next one goes
    std::memcpy(out, &value, sizeof value);
    std::reverse(out, out + sizeof value);
    return out + sizeof value;
}

template <class Number>
const uint8_t* getNumber(const uint8_t* bytes, Number* out) {   // returns where the next one is
    uint8_t reversed[sizeof *out];
    std::reverse_copy(bytes, bytes + sizeof *out, reversed);
    std::memcpy(out, reversed, sizeof *out);
    return bytes + sizeof *out;
}

}   // namespace marshalling
