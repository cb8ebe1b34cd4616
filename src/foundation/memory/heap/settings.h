// The heap's settings: read from the environment once, at the first use of the heap.
//
// That may be before any constructor has run, so nothing here has one.

#pragma once

#include <atomic>
#include <cstdint>

namespace heap {

// Bits of the flags word.
inline constexpr uint32_t debug_blocks = 1;   // blocks get a debug part
inline constexpr uint32_t check_always = 2;   // operations check all debug blocks first
inline constexpr uint32_t trace_operations = 4;
inline constexpr uint32_t show_full_path = 16;
inline constexpr uint32_t check_guards = 32;

struct Settings {
    std::atomic<uint32_t> flags;
    std::atomic<int32_t> checkInterval{1};
    uint32_t poolThreshold;   // from this total on a pool serves small requests from its own chunks
    int32_t fill;             // new debug blocks are filled with its low byte, unless it is negative
    uint32_t lastSlotClass;   // classes above it use slot 0 for all threads
    uint32_t slotCount;
};
extern constinit Settings settings;

extern constinit std::atomic<bool> initialised;
bool initialise();   // false when that had been done

inline void ensureInitialised() {
    if (!initialised.load(std::memory_order_acquire)) initialise();
}

inline bool flag(uint32_t bits) {
    return settings.flags.load(std::memory_order_relaxed) & bits;
}

// No block is to be labelled, checked or traced, so allocating and freeing may take their fast paths.
inline bool isPlain() {
    return !flag(debug_blocks | check_always | trace_operations);
}

}   // namespace heap
