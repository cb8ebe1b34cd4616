#include "objmgr/library/checksum.h"

#include <bit>
#include <cstring>

using namespace library;

namespace {

constexpr uint64_t prime_1 = 0x9E3779B185EBCA87, prime_2 = 0xC2B2AE3D27D4EB4F, prime_3 = 0x165667B19E3779F9,
                   prime_4 = 0x85EBCA77C2B2AE63, prime_5 = 0x27D4EB2F165667C5;

template <class Word>
uint64_t take(const uint8_t*& at) {
    Word word;
    std::memcpy(&word, at, sizeof word);
    at += sizeof word;
    return word;
}

uint64_t mixed(uint64_t lane, uint64_t word) {
    return std::rotl(lane + word * prime_2, 31) * prime_1;
}

}   // namespace

uint64_t library::checksumOf(const void* data, uint64_t size) {
    const auto *at = static_cast<const uint8_t*>(data), *end = at + size;
    uint64_t sum = prime_5;
    if (size >= 32) {
        uint64_t lanes[] = {prime_1 + prime_2, prime_2, 0, -prime_1};
        while (end - at >= 32)
            for (uint64_t& lane : lanes) lane = mixed(lane, take<uint64_t>(at));
        sum = std::rotl(lanes[0], 1) + std::rotl(lanes[1], 7) + std::rotl(lanes[2], 12) + std::rotl(lanes[3], 18);
        for (uint64_t lane : lanes) sum = (sum ^ mixed(0, lane)) * prime_1 + prime_4;
    }
    sum += size;
    while (end - at >= 8) sum = std::rotl(sum ^ mixed(0, take<uint64_t>(at)), 27) * prime_1 + prime_4;
    if (end - at >= 4) sum = std::rotl(sum ^ take<uint32_t>(at) * prime_1, 23) * prime_2 + prime_3;
    while (at < end) sum = std::rotl(sum ^ take<uint8_t>(at) * prime_5, 11) * prime_1;
    sum = (sum ^ sum >> 33) * prime_2;
    sum = (sum ^ sum >> 29) * prime_3;
    return sum ^ sum >> 32;
}
