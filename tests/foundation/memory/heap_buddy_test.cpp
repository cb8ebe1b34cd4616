// The buddy system by itself, and the settings that shape the heap.

#include "foundation/memory/heap/buddy.h"

#include <gtest/gtest.h>

#include <array>
#include <cstdlib>
#include <random>

#include "foundation/memory/heap/separate.h"
#include "foundation/memory/heap/sizes.h"
#include "foundation/memory/skzheap.h"

using namespace heap;

namespace {

using FreeBlocks = std::array<uint32_t, class_count>;

FreeBlocks freeBlocks() {
    FreeBlocks counts;
    for (uint32_t index = 0; index < class_count; ++index) counts[index] = freeBuddyBlocks(index);
    return counts;
}

// Runs in a process of its own, which reads these settings as it starts.
void expectWith(const char* name, const char* value, bool (*holds)()) {
    SCOPED_TRACE(std::string(name) + "=" + value);
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    setenv(name, value, 1);
    EXPECT_EXIT(std::_Exit(holds() ? 0 : 1), testing::ExitedWithCode(0), "");
    unsetenv(name);
}

}   // namespace

TEST(BuddySystem, BlocksNeverOverlapAndMergeBackInTheEnd) {
    constexpr uint32_t region_class = 37;   // enough for all, so that no other region is reserved
    static std::array<BuddyBlock*, 200> blocks;
    std::mt19937 random(1);
    freeBuddyBlock(takeBuddyBlock(region_class));
    FreeBlocks before = freeBlocks();
    uint32_t reserved = buddyFigures().reserved, committed = buddyFigures().committed;

    for (int i = 0; i < 100000; ++i) {
        BuddyBlock*& block = blocks[random() % blocks.size()];
        if (block) {
            auto* words = reinterpret_cast<uint32_t*>(block->address.get());
            ASSERT_EQ(words[0], block->size);
            ASSERT_EQ(words[block->committed / 4 - 1], block->size);
            freeBuddyBlock(block);
            block = nullptr;
        } else {
            uint32_t classIndex = first_large_class + random() % 8;
            block = takeBuddyBlock(classIndex, i % 10 ? 0 : classIndex + i % 3);
            ASSERT_GE(block->size, class_sizes[classIndex]);
            ASSERT_TRUE(commit(block, page_size * (1 + random() % (block->size / page_size))));
            auto* words = reinterpret_cast<uint32_t*>(block->address.get());
            words[0] = words[block->committed / 4 - 1] = block->size;
        }
    }
    for (BuddyBlock* block : blocks)
        if (block) freeBuddyBlock(block);

    EXPECT_EQ(buddyFigures().reserved, reserved);
    EXPECT_EQ(buddyFigures().committed, committed);
    EXPECT_EQ(freeBlocks(), before);
}

TEST(BuddySystem, FreeingABlockTwiceIsFatal) {
    BuddyBlock* block = takeBuddyBlock(30);
    freeBuddyBlock(block);
    EXPECT_DEATH(freeBuddyBlock(block), "freeBuddyBlock\\(0x[0-9a-f]+\\) - block was not in use");
}

TEST(HeapSettings, AreReadAsTheProcessStarts) {
    expectWith("KZ_HEAP_SIZE", "10m", [] { return KzHeap_totalSizeVM() >= 10 << 20; });
    expectWith("KZ_HEAP_SIZE", "ten", [] { return KzHeap_totalSizeVM() < 10 << 20; });
    expectWith("KZ_HEAP_DEBUG", "True", [] { return KzHeap_size(KzHeap_malloc(10)) == 10; });
    expectWith("KZ_HEAP_DEBUG", "yes", [] { return KzHeap_size(KzHeap_malloc(10)) == 12; });
    expectWith("KZ_HEAP_CHECK_GUARD_SUFFIX", "no", [] { return !(KzHeap_debugOn() & 32); });
    expectWith("KZ_HEAP_ALLOC_INIT", "120", [] {
        KzHeap_debugOn();
        return *static_cast<char*>(KzHeap_malloc(10)) == 'x';
    });
    auto poolServesCells = [] {
        MemoryPool* pool = KzHeap_allocPool(nullptr);
        for (int i = 0; i < 4; ++i) KzHeap_allocFromPool(1000, nullptr, pool);
        return KzHeap_poolSize(pool) > 4 * 1024;
    };
    if (separate_blocks) return;   // no pool has cells then
    expectWith("KZ_POOL_THRESHOLD", "2k", poolServesCells);
    expectWith("KZ_POOL_THRESHOLD", "0", poolServesCells);
}
