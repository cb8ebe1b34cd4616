// Functions as scripts declare them: they take addresses, write through them, and return what fits into a cell or not.

#include <cstdint>
#include <cstring>
#include <stdexcept>

#define EXPORTED extern "C" __attribute__((visibility("default")))

EXPORTED void changeAll(long* whole, double* floating, char* text, int16_t* small, bool* flag) {
    *whole *= 2;
    *floating *= 2;
    text[0] = 'J';
    text[3] = 0;
    *small = static_cast<int16_t>(*small - 1);
    *flag = !*flag;
}

EXPORTED int32_t sumOf(int16_t* items, int32_t count) {
    int32_t sum = 0;
    for (int32_t i = 0; i < count; ++i) sum += items[i];
    items[1] = static_cast<int16_t>(sum);
    return sum;
}

EXPORTED float halfOf(float value) {
    return value / 2;
}

EXPORTED int64_t minusOne() {
    return -1;
}

EXPORTED void* farAddress() {
    static int place;
    return &place;   // libraries of the machine lie high
}

EXPORTED int32_t failing(int32_t how) {
    if (how == 1) throw std::runtime_error("nobody there knows this");
    if (how == 2) throw how;
    return how;
}

// A character, a long and a text, without gaps.
EXPORTED int32_t changeRecord(uint8_t* record) {
    int32_t number;
    std::memcpy(&number, record + 1, sizeof number);
    uint32_t address;
    std::memcpy(&address, record + 5, sizeof address);
    int32_t length = static_cast<int32_t>(std::strlen(reinterpret_cast<char*>(static_cast<uintptr_t>(address))));
    number += length;
    std::memcpy(record + 1, &number, sizeof number);
    *record = static_cast<uint8_t>(*record + 1);
    return length;
}

// The first text of an array or a structure.
EXPORTED void changeFirst(const uint32_t* addresses) {
    *reinterpret_cast<char*>(static_cast<uintptr_t>(addresses[0])) = '!';
}
