// Reads the settings and makes the heap usable.
//
// The texts are read with the C library's functions: those allocate nothing from this heap, which is not
// there yet.

#include "foundation/memory/heap/settings.h"

#include <cstdio>
#include <cstdlib>

#include "foundation/memory/heap/buddy.h"
#include "foundation/memory/heap/labels.h"
#include "foundation/memory/heap/report.h"
#include "foundation/memory/heap/sizes.h"
#include "foundation/memory/heap/slots.h"
#include "foundation/memory/skzheap.h"
#include "platform/lock.h"
#include "platform/memory.h"

namespace heap {

// Turns environment variables into the settings, falling back to a default where a text is missing
// or can't be used. initialise does this once under a lock: it checks what the heap is built on,
// opens the log, fills the settings, reserves the first region and only then sets initialised.
// That last store pairs with the load in ensureInitialised, so a thread that sees it also sees the
// finished settings.
constinit Settings settings{};
constinit std::atomic<bool> initialised;

namespace {

constexpr uint32_t default_first_region = platform::first_heap_size - least_records;
constexpr uint32_t default_pool_threshold = 0x40000;

constinit CRITICAL_SECTION initialising;

// Only the first letter counts, so true and T switch on, while 1 and yes don't.
bool isTrue(const char* text) {
    return text && (*text == 't' || *text == 'T');
}

int32_t number(const char* name, int32_t otherwise) {
    const char* text = secure_getenv(name);
    int value;
    return text && std::sscanf(text, "%d", &value) == 1 ? value : otherwise;
}

// 1 for a letter that is no unit.
uint64_t factorOf(char letter) {
    switch (letter) {
    case 'k':
    case 'K': return 1u << 10;
    case 'm':
    case 'M': return 1u << 20;
    case 'g':
    case 'G': return 1u << 30;
    default: return 1;
    }
}

uint32_t fitted(uint64_t bytes) {
    return static_cast<uint32_t>(std::min<uint64_t>(bytes, UINT32_MAX));
}

// Every unit letter in the value counts.
uint32_t firstRegionSize() {
    const char* text = secure_getenv("KZ_HEAP_SIZE");
    unsigned long value;
    if (!text || std::sscanf(text, "%lu", &value) != 1) return default_first_region;
    uint64_t bytes = value;
    // Clamping after each character keeps the product within 64 bits, since digits come before the
    // units. 64M goes from 64 to 67108864.
    for (; *text; ++text) bytes = fitted(bytes * factorOf(*text));
    return fitted(bytes);
}

// A number with at most one unit letter after it.
uint32_t poolThreshold() {
    const char* text = secure_getenv("KZ_POOL_THRESHOLD");
    // A sign or a leading space already leads to the default. 512k gives 524288, 512x the default,
    // and 0 lets pools cut cells from their first small request on.
    if (!text || *text < '0' || *text > '9') return default_pool_threshold;
    char* end;
    uint64_t value = std::strtoul(text, &end, 10);
    if (!*end) return fitted(value);
    return factorOf(*end) == 1 ? default_pool_threshold : fitted(value * factorOf(*end));
}

uint32_t flagsFromEnvironment() {
    struct {
        const char* name;
        uint32_t bit;
    } constexpr names[] = {{"KZ_HEAP_DEBUG", debug_blocks},
                           {"KZ_HEAP_CHECK", check_always},
                           {"KZ_HEAP_TRACE", trace_operations},
                           {"KZ_HEAP_SHOW_FULL_PATH", show_full_path}};
    uint32_t flags = 0;
    for (auto& [name, bit] : names)
        if (isTrue(secure_getenv(name))) flags |= bit;
    // This check is on unless the variable says otherwise: unset or true sets the bit, 0 leaves it
    // out.
    const char* guards = secure_getenv("KZ_HEAP_CHECK_GUARD_SUFFIX");
    return !guards || isTrue(guards) ? flags | check_guards : flags;
}

void openLog() {
    const char* name = secure_getenv("KZ_HEAP_LOGFILENAME");
    if (!name) return;
    // If the file can't be opened, the log stays where it was.
    if (FILE* file = std::fopen(name, isTrue(secure_getenv("KZ_HEAP_LOGFILE_OVERWRITE")) ? "w" : "a")) setLogFile(file);
}

void chooseSlots() {
    int32_t lastSlot = number("KZ_HEAP_MP_MAX_SLOT", -1);
    // The variable names the last slot, so 3 means four slots. Unset or negative takes the number
    // of processors; both are capped at most_slots.
    settings.slotCount = std::min(lastSlot < 0 ? platform::usableProcessorCount() : lastSlot + 1u, most_slots);
    int32_t largest = number("KZ_HEAP_MP_MAX_SIZE", -1);
    settings.lastSlotClass = first_large_class - 1;
    if (largest >= 0 && static_cast<uint32_t>(largest) < large_size)
        settings.lastSlotClass = std::min(settings.lastSlotClass, classOf(largest));
}

}   // namespace

bool initialise() {
    Locked locked(initialising);
    // A thread that waited for the lock finds the work done. The lock already orders the memory
    // here, so a relaxed load is enough.
    if (initialised.load(std::memory_order_relaxed)) return false;
    if (platform::systemPageSize() != page_size) stopProcess();   // the size classes are built on it
    if (reinterpret_cast<uintptr_t>(&settings) >> 32) {
        std::fputs("rari80.dll must lie below 4 GB, but something else of the program is at its place.\n", stderr);
        std::abort();   // at once: reports need the heap
    }
    openLog();
    settings.poolThreshold = poolThreshold();
    // Added to the word, not stored, so switches turned on before the heap's first use are kept.
    settings.flags.fetch_or(flagsFromEnvironment());
    settings.fill = number("KZ_HEAP_ALLOC_INIT", -1);
    settings.checkInterval = number("KZ_HEAP_CHECK_INTERVAL", 1);
    chooseSlots();
    reserveFirstRegion(firstRegionSize(), pagesAreDear());
    surviveForks();
    initialised.store(true, std::memory_order_release);
    return true;
}

}   // namespace heap

int32_t KzHeap_init() {
    // Gives 0 to the call that did the work and 1 when it had been done before.
    return heap::initialised || !heap::initialise();
}
