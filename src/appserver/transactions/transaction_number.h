// The number by which a transaction is known, to clients and in the server: it travels with the calls of a thread (`CorvCallContext`).
//
// Whoever begins a transaction makes its number, so that nothing has to come back. Nobody can guess it.

#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

#include "appserver/client_library/serving.h"

struct TransactionNumber {
    // Random, but for the last two bytes: for how many seconds its beginner gives it. 0 is as the server likes.
    std::array<uint8_t, sizeof CorvCallContext::transaction> bytes = {};

    explicit operator bool() const { return *this != TransactionNumber{}; }
    auto operator<=>(const TransactionNumber&) const = default;

    uint32_t seconds() const { return static_cast<uint32_t>(bytes[14] << 8 | bytes[15]); }
    void setSeconds(uint32_t seconds) {
        const uint32_t most = std::min(seconds, uint32_t{UINT16_MAX});
        bytes[14] = static_cast<uint8_t>(most >> 8);
        bytes[15] = static_cast<uint8_t>(most);
    }

    CorvCallContext context() const {
        CorvCallContext made;
        std::ranges::copy(bytes, made.transaction);
        return made;
    }
    static TransactionNumber of(const CorvCallContext& context) { return {std::to_array(context.transaction)}; }
};
