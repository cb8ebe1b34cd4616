// Turning the bytes of stored fields around. A field may lie at any address.

#include "foundation/marshalling/byte_order.h"

#include <algorithm>
#include <atomic>

#include "foundation/dates/datetime.h"
#include "foundation/decimals/decimal.h"

namespace {

std::atomic<int32_t> stored_data_is_native{1};

template <uint32_t size>
uint8_t* flip(void* value) {
    auto* bytes = static_cast<uint8_t*>(value);
    std::reverse(bytes, bytes + size);
    return bytes + size;
}

}   // namespace

void* shFlipShort(void* value) {
    return flip<2>(value);
}

void* shFlipLong(void* value) {
    return flip<4>(value);
}

void* shFlipDouble(void* value) {
    return flip<8>(value);
}

void* shFlipTimeT(void* value, void*) {
    return flip<4>(value);
}

void* shFlipSHDEC(void* value) {
    void* word = value;
    for (int words = 7; words; --words) word = flip<2>(word);
    return static_cast<uint8_t*>(value) + sizeof(SH_DEC);
}

void* shFlipSHTime(void* value, void*) {
    flip<2>(flip<4>(value));   // the microseconds and the year; the rest are single bytes
    return static_cast<uint8_t*>(value) + sizeof(SH_TIME);
}

void shFlipDataLoop(void* record, void* (*flip)(void* value, void* argument), uint32_t count, void* argument) {
    if (!record) return;
    for (; count; --count) record = flip(record, argument);
}

// Takes the place of `shFlipDataLoop` where the data is in native order already.
void shFlipDataLoopNative(void*, void* (*)(void* value, void* argument), uint32_t, void*) {}

void shSetFlipDataNative(int32_t native) {
    stored_data_is_native = native;
}

int32_t shGetFlipDataNative() {
    return stored_data_is_native;
}
