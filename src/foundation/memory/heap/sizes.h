// Size classes: every block has one of 47 sizes.
//
// Up to two pages these are the powers of two and their one-and-a-half multiples: 8, 12, 16, 24, 32, 48, ...
// From there each is the sum of the two before it, because a block of the buddy system splits into blocks
// of the two classes below its own.
//
// Small classes keep their headers outside the class size; large ones, from two pages on, inside it.

#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>

namespace heap {

inline constexpr uint32_t page_size = 4096;
inline constexpr uint32_t large_size = 2 * page_size;   // from here on a block comes from the buddy system
inline constexpr uint32_t overhead = 72;                // the largest header and the guard after the user's bytes
inline constexpr uint32_t class_count = 47;
inline constexpr uint32_t first_large_class = 20;   // also the number of small classes
inline constexpr uint32_t last_leaf_class = 21;     // blocks up to this one are never split

inline constexpr std::array<uint32_t, class_count> class_sizes = [] {
    std::array<uint32_t, class_count> sizes{8, 12, 16};
    uint32_t index = 3;
    for (; sizes[index - 1] < large_size; ++index) sizes[index] = 2 * sizes[index - 2];
    sizes[index++] = large_size + page_size;
    for (; index < class_count; ++index) sizes[index] = sizes[index - 1] + sizes[index - 2];
    return sizes;
}();

inline constexpr uint32_t maximum_size = class_sizes.back();
static_assert(class_sizes[first_large_class] == large_size && maximum_size == 2106281984);

// Every block begins at a multiple of 8, as pointers and numbers of 64 bits want it.
constexpr uint32_t roundUpToAlignment(uint32_t bytes) {
    return (bytes + 7) & ~7u;
}

constexpr uint32_t roundUpToPages(uint32_t bytes) {
    return (bytes + page_size - 1) & ~(page_size - 1);
}

// The class of up to `large_size` bytes, headers not counted: the two highest bits of `bytes - 1` tell it.
constexpr uint32_t smallClassOf(uint32_t bytes) {
    uint32_t last = std::max(bytes, 8u) - 1;
    uint32_t highest = std::bit_width(last) - 1;
    return 2 * highest + (last >> (highest - 1) & 1) - 5;
}

// The class that serves a request. What is large, or nearly so, needs room for the header inside its block.
constexpr uint32_t classOf(uint32_t request) {
    if (request + overhead < large_size) return smallClassOf(request);
    auto first = class_sizes.begin() + first_large_class;
    return static_cast<uint32_t>(std::lower_bound(first, class_sizes.end(), request + overhead) - class_sizes.begin());
}
static_assert(classOf(6144) == 19 && classOf(6145) == 20 && classOf(8120) == 20 && classOf(8121) == 21);

// The most that a block of the class gives its user.
constexpr uint32_t capacityOf(uint32_t classIndex) {
    return class_sizes[classIndex] - (classIndex < first_large_class ? 0 : overhead);
}

// The least for which the class is chosen.
constexpr uint32_t leastOf(uint32_t classIndex) {
    return classIndex == 0 ? 0 : capacityOf(classIndex - 1) + 1;
}

}   // namespace heap
