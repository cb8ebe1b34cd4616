// Storage contexts: memory by lifetime.

#include "foundation/memory/storage.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>
#include <vector>

namespace {

// Checks storage contexts through their pools, blocks and byte counts. Each test gets a fresh
// context, whose root pool heads the ring of pools and serves requests that name no pool. Some
// tests go past the context and call the heap below it, so both interfaces act on the same memory.
// Blocks a test leaves behind are still allocated when the destructor ends the context.
class Storage : public testing::Test {
protected:
    ~Storage() override { kzstg_end(context); }

    STG_CONTEXT* context = kzstg_begin(0);
};

}   // namespace

TEST_F(Storage, RemembersThePageSizeInSixteenBits) {
    EXPECT_EQ(context->pageSize, 16384u);
    STG_CONTEXT* other = kzstg_begin(0x12345);
    // Only the low sixteen bits are kept, so 0x12345 becomes 0x2345.
    EXPECT_EQ(other->pageSize, 0x2345u);
    EXPECT_EQ(kzstg_end(other), 1);
    EXPECT_EQ(kzstg_heap_set_page_size(context->rootHeap, 65536), 8192u);
    // The setter answers with the size it replaces, here the 65536 of the call before.
    EXPECT_EQ(kzstg_heap_set_page_size(context->rootHeap, 1), 65536u);
}

TEST_F(Storage, NamesItsPools) {
    STG_POOL* pool = kzstg_new_pool(context);
    EXPECT_STREQ(context->ringHead->name, "@SP@<default>");
    EXPECT_STREQ(pool->name, "@SP@<none>");
    kzstg_set_pool_name(context, pool, std::string(100, 'n').c_str());
    // The prefix of 4 characters and 59 of the name make 63; the rest of a longer name is cut.
    EXPECT_EQ(pool->name, "@SP@" + std::string(59, 'n'));
    kzstg_set_pool_name(context, nullptr, "root");
    EXPECT_STREQ(context->ringHead->name, "@SP@root");
}

TEST_F(Storage, AllocatesFreesAndResizes) {
    EXPECT_EQ(kzstg_alc(context, 0, nullptr), nullptr);
    EXPECT_EQ(kzstg_fee(context, nullptr), 0);

    auto* text = static_cast<char*>(kzstg_realc(context, nullptr, 17, nullptr));
    std::strcpy(text, "sixteen letters!");
    EXPECT_EQ(kzstg_realc(context, text, 24, nullptr), text);
    // The last size shrinks the block to 20 bytes, still enough for the 17 of the text with its
    // terminator.
    for (uint32_t size : {100u, 5000u, 9000u, 300000u, 20u}) {
        text = static_cast<char*>(kzstg_realc(context, text, size, nullptr));
        ASSERT_STREQ(text, "sixteen letters!");
        EXPECT_GE(kzstg_sz(context, text), size);
        EXPECT_EQ(KzHeap_parent(text), context->rootHeap->heapPool);
    }
    EXPECT_EQ(kzstg_realc(context, text, 0, nullptr), nullptr);
}

TEST_F(Storage, ZeroFillsWhatAReallocationAdds) {
    auto* block = static_cast<unsigned char*>(MemAllocPtr(context->rootHeap, 9000, mem_zero_fill));
    std::memset(block, 1, 9000);
    // A refused growth leaves the block valid and unchanged, which the loop below relies on.
    EXPECT_EQ(MemReAllocPtr(block, 90000, mem_in_place_only), nullptr);
    for (uint32_t size : {9500u, 90000u}) {
        block = static_cast<unsigned char*>(MemReAllocPtr(block, size, mem_zero_fill));
        for (uint32_t i = 0; i < size; ++i) ASSERT_EQ(block[i], i < 9000) << i;
    }
}

TEST_F(Storage, APoolGoesWithAllItsBlocksAndTheRootStays) {
    STG_STATISTICS statistics;
    uint32_t before = kzstg_stat(context, &statistics);
    EXPECT_EQ(kzstg_free_pool(context, nullptr), 0u);
    EXPECT_NE(kzstg_free_pool(context, context->ringHead), 0u);

    STG_POOL *first = kzstg_new_pool(context), *second = kzstg_new_pool(context);
    EXPECT_EQ(context->ringHead->next, second);
    // Odd turns go to the first pool, even ones to the second. The requests add up to 742,500
    // bytes, less than the 750,000 compared below, so the count must include more than the
    // requested bytes.
    for (int i = 0; i < 5000; ++i) std::memset(kzstg_alc(context, 1 + i % 300, i % 2 ? first : second), 1, 1 + i % 300);
    EXPECT_GT(kzstg_stat(context, &statistics), 5000u * 150);
    EXPECT_EQ(statistics.totalBytes, statistics.heapBytes);
    EXPECT_EQ(kzstg_free_pool(context, second), 1u);
    EXPECT_EQ(context->ringHead->next, first);
    EXPECT_EQ(kzstg_free_pool(context, first), 1u);
    EXPECT_EQ(kzstg_stat(context, &statistics), before);
}

TEST_F(Storage, UsesFreeMemoryForOtherSizes) {
    STG_STATISTICS statistics;
    constexpr uint32_t live = 8 << 20;
    for (uint32_t size = 20; size < 6000; size = size * 3 / 2) {
        std::vector<void*> blocks;
        for (uint32_t bytes = 0; bytes < live; bytes += size) blocks.push_back(kzstg_alc(context, size, nullptr));
        std::vector<void*> kept;
        // One block in a thousand stays, so the freed memory around it must serve again while a
        // neighbour is in use.
        for (size_t i = 0; i < blocks.size(); ++i)
            if (i % 1000)
                kzstg_fee(context, blocks[i]);
            else
                std::memset(blocks[i], 7, size), kept.push_back(blocks[i]);
        for (void* block : kept) {
            ASSERT_EQ(static_cast<char*>(block)[size - 1], 7);
            kzstg_fee(context, block);
        }
        // Each size asks for about 8 MiB anew; without reuse between sizes the total would soon
        // pass 16 MiB.
        ASSERT_LT(kzstg_stat(context, &statistics), 2 * live) << size;
    }
}

TEST_F(Storage, StatisticsWithoutAContextAreZero) {
    // Ones beforehand show that the zeros are really written.
    STG_STATISTICS statistics{1, 1, 1, 1, 1, 1};
    EXPECT_EQ(kzstg_stat(nullptr, &statistics), 0u);
    EXPECT_EQ(statistics.usedBlocks + statistics.totalBytes + statistics.freeBytes, 0u);
}
