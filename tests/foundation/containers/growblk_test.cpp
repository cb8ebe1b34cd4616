// Growable blocks, sorts and searches, and turning bytes around.

#include "foundation/containers/growblk.h"
#include "foundation/containers/sorting.h"
#include "foundation/marshalling/byte_order.h"
#include "foundation/process/sequence.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <numeric>
#include <string>
#include <thread>
#include <vector>

#include "foundation/dates/datetime.h"
#include "foundation/decimals/decimal.h"

namespace {

// Every test gets a context of its own, begun before its body and ended after it.
class GrowableBlock : public testing::Test {
protected:
    ~GrowableBlock() override { kzstg_end(context); }
    STG_CONTEXT* context = kzstg_begin(0);
};

// The pointers are plain numbers here and point to nothing. Comparing instead of subtracting
// avoids a difference that does not fit into 32 bits.
int32_t compareNumbers(void* a, void* b) {
    auto x = reinterpret_cast<intptr_t>(a), y = reinterpret_cast<intptr_t>(b);
    return x < y ? -1 : x > y;
}

// The key comes first and the element second. Subtracting is enough for the small numbers in these
// tables but would overflow for distant ones.
int32_t compareInts(const void* key, const void* element) {
    return *static_cast<const int*>(key) - *static_cast<const int*>(element);
}

// Each letter becomes the value of a pointer that must not be followed. Comparing two such vectors
// compares their letters.
std::vector<void*> pointersTo(const std::string& letters) {
    std::vector<void*> items;
    for (char letter : letters) items.push_back(reinterpret_cast<void*>(static_cast<uintptr_t>(letter)));
    return items;
}

}   // namespace

TEST_F(GrowableBlock, GrowsByWholeSteps) {
    SH_GRWBLK* block = sh_new_grwblk(context, 10, sizeof(int), nullptr);
    std::vector<int> numbers(25);
    std::iota(numbers.begin(), numbers.end(), 100);
    for (uint32_t i = 0; i < 5; ++i) EXPECT_EQ(sh_add_to_grwblk(context, block, &numbers[i], nullptr), i);
    EXPECT_EQ(block->capacity, 10u);
    // Appending returns the new count, 5 + 25 = 30, while adding returned the index. The capacity
    // is 40: the 10 there were, and 25 rounded up to three whole steps.
    EXPECT_EQ(sh_append_to_grwblk(context, block, numbers.data(), 25, nullptr), 30u);
    EXPECT_EQ(block->capacity, 40u);

    // Index 40 lies beyond the 30 items and just beyond the capacity. Setting it adds one step and
    // makes the count 41; what lies in the gap is not checked.
    EXPECT_EQ(sh_set_grwblk_item(context, block, 40, &numbers[7], nullptr), 40u);
    EXPECT_EQ(block->capacity, 50u);
    uint32_t count = 0;
    int* items = static_cast<int*>(sh_grwblk_close(context, block, &count));
    ASSERT_EQ(count, 41u);
    // Closing hands over the array. Item 4 is numbers[4], item 29 is numbers[24] from the appended
    // run, and item 40 is numbers[7].
    EXPECT_EQ(items[4], 104);
    EXPECT_EQ(items[29], 124);
    EXPECT_EQ(items[40], 107);
}

TEST_F(GrowableBlock, StaysAsItWasWhenItCannotGrow) {
    SH_GRWBLK block;
    // 0x10000 times 0x10000 is 2^32, which would wrap to 0 in 32 bits and look like a tiny
    // request.
    sh_grwblk_init(&block, 0x10000, 0x10000);   // a step of 4 GB
    char item[0x10000] = "x";
    // Failure is no_index where an index is returned, and 0 where a count is.
    EXPECT_EQ(sh_add_to_grwblk(context, &block, item, nullptr), no_index);
    EXPECT_EQ(sh_append_to_grwblk(context, &block, item, 1, nullptr), 0u);
    EXPECT_EQ(block.items, nullptr);

    sh_grwblk_init(&block, 0, 4);   // a step of 0 still grows
    EXPECT_EQ(sh_add_to_grwblk(context, &block, item, nullptr), 0u);
    EXPECT_EQ(sh_append_to_grwblk(context, &block, item, 3, nullptr), 4u);
    // In 32 bits 4 + 0xFFFFFFFF wraps to 3, which would seem to fit into what is there.
    EXPECT_EQ(sh_append_to_grwblk(context, &block, item, 0xFFFFFFFF, nullptr), 0u);
    EXPECT_EQ(sh_set_grwblk_item(context, &block, 0xFFFFFFFF, item, nullptr), no_index);
    // Here the index itself is fine, but 0x40000000 items of four bytes are 2^32 bytes.
    EXPECT_EQ(sh_set_grwblk_item(context, &block, 0x40000000, item, nullptr), no_index);
    // After all these refusals the four items are still there, the first one being "x" and its
    // zeros.
    EXPECT_EQ(block.count, 4u);
    EXPECT_STREQ(static_cast<char*>(block.items), "x");
}

TEST(Sorting, SortsEveryLengthAndSurvivesAWildComparison) {
    uint32_t random = 7;
    for (uint32_t length = 0; length < 200; ++length) {
        std::vector<void*> items(length);
        // The top eight bits give values up to 255, so the longer lists are likely to hold equal
        // items.
        for (void*& item : items) item = reinterpret_cast<void*>((random = random * 1103515245 + 12345) >> 24);
        std::vector<void*> expected = items;
        std::sort(expected.begin(), expected.end());
        sh_heapsort(items.data(), length, compareNumbers);
        ASSERT_EQ(items, expected);
        // This comparison answers at random and contradicts itself. The order that results is
        // worthless, but the sort must stay within the array and only exchange items; sorting once
        // more shows that all are still there.
        sh_heapsort_param(&random, items.data(), length, [](void* state, void*, void*) {
            auto* number = static_cast<uint32_t*>(state);
            return static_cast<int32_t>(*number = *number * 1103515245 + 12345);
        });
        std::sort(items.begin(), items.end());
        ASSERT_EQ(items, expected) << "nothing lost, nothing doubled";
    }
}

TEST(Sorting, ChainsItemsToThoseThatMayFollow) {
    // An item may follow one of the same letter, whatever its case.
    auto test = [](void*, void* a, void* b) {
        // Zero means "may follow". Clearing bit 32 drops the case: a and A differ by just that bit
        // and give 0, while a and b give 3.
        return static_cast<int32_t>((reinterpret_cast<uintptr_t>(a) ^ reinterpret_cast<uintptr_t>(b)) & ~uintptr_t{32});
    };
    struct {
        std::string before, after;
    } cases[] = {{"abA", "abA"}, {"abAB", "aAbB"}, {"abcABC", "aAbBcC"}, {"aabb", "aabb"}, {"abaca", "aaabc"}};
    for (auto& [before, after] : cases) {
        std::vector<void*> items = pointersTo(before);
        // In abAB the A is drawn up behind the a, and B then follows b: aAbB.
        sh_simplesort_param(nullptr, items.data(), items.size(), test);
        EXPECT_EQ(items, pointersTo(after)) << before;
    }
}

TEST(Searching, TellsWhereAMissingKeyWouldStand) {
    const int numbers[] = {10, 20, 30, 40};
    struct {
        int key;
        // The index is that of the last element not above the key: 25 gives 1, where 20 stands,
        // and 5 gives -1, being below them all.
        int32_t index, found;
    } cases[] = {{5, -1, 0}, {10, 0, 1}, {25, 1, 0}, {40, 3, 1}, {99, 3, 0}};
    for (auto& [key, index, found] : cases) {
        // Starts with a value that is neither answer, so a search that forgets to set it is
        // noticed.
        int32_t wasFound = -1;
        EXPECT_EQ(sh_bin_search(&key, numbers, sizeof(int), 4, compareInts, &wasFound), index) << key;
        EXPECT_EQ(wasFound, found) << key;
        EXPECT_EQ(sh_binary_search(&key, numbers, sizeof(int), 4, compareInts), found ? index : -1) << key;
    }
    // With no elements neither the table nor the comparison may be touched; both are null.
    EXPECT_EQ(sh_binary_search(numbers, nullptr, sizeof(int), 0, nullptr), -1);

    // The table is in order only when case is ignored, as N comes before a in ASCII. What is
    // returned is the number of the entry, or -1.
    const SH_STRING_ENTRY table[] = {{"and", 7}, {"Not", 8}, {"or", 9}};
    EXPECT_EQ(shBinSrchi("NOT", table, 3), 8);
    EXPECT_EQ(shBinSrch("or", table, 3), 9);
    EXPECT_EQ(shBinSrch("OR", table, 3), -1);
}

TEST(SequenceNumber, IsGivenOnce) {
    std::vector<uint32_t> numbers(4000);
    std::vector<std::thread> threads;
    for (int part = 0; part < 4; ++part)
        threads.emplace_back([&, part] {
            // Each thread fills its own quarter of the vector, so the writes need no lock.
            for (int i = 0; i < 1000; ++i) numbers[part * 1000 + i] = sh_get_next_sequence_number();
        });
    for (auto& thread : threads) thread.join();
    std::sort(numbers.begin(), numbers.end());
    // Expects exactly 1 to 4000, so nothing else in this process may have drawn a number before.
    for (uint32_t i = 0; i < numbers.size(); ++i) ASSERT_EQ(numbers[i], i + 1);
}

TEST(ByteOrder, TurnsFieldsAndStepsOverThem) {
    struct {
        const char* what;
        void* (*flip)(void*);
        uint32_t size;
        // Only fields of several bytes turn. In the time, four bytes are reversed, two are swapped
        // and the single ones stay; in the decimal, seven pairs are swapped and the last two bytes
        // stay.
        const char* result;   // of "abcdefghijklmnop"
    } cases[] = {
        {"short", shFlipShort, 2, "bacdefghijklmnop"},
        {"long", shFlipLong, 4, "dcbaefghijklmnop"},
        {"double", shFlipDouble, 8, "hgfedcbaijklmnop"},
        {"decimal", shFlipSHDEC, sizeof(SH_DEC), "badcfehgjilknmop"},
        {"time", [](void* value) { return shFlipSHTime(value, nullptr); }, sizeof(SH_TIME), "dcbafeghijklmnop"},
    };
    for (auto& row : cases) {
        // The blank in front moves the value off the start of the array, so the functions cannot
        // count on its alignment.
        char field[] = " abcdefghijklmnop";
        EXPECT_EQ(row.flip(field + 1), field + 1 + row.size) << row.what;
        EXPECT_STREQ(field + 1, row.result) << row.what;
    }
    char row[] = "abcdefgh";
    shFlipDataLoop(row, shFlipTimeT, 2, nullptr);
    EXPECT_STREQ(row, "dcbahgfe");
    // A null row must be passed over, even with a count of 2.
    shFlipDataLoop(nullptr, shFlipTimeT, 2, nullptr);
}
