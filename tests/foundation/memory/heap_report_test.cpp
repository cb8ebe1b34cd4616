// What the heap writes: reports of damaged blocks, traces, the memory dump.

#include <gtest/gtest.h>

#include <cstring>
#include <map>
#include <string>
#include <vector>

#include "foundation/memory/heap/separate.h"
#include "foundation/memory/skzheap.h"

namespace {

// Lines are kept outside the heap, so that listening does not change what is written.
class Listening {
public:
    Listening() {
        length = 0;
        KzHeap_log(nullptr,
                   [](const char* line) { length += snprintf(text + length, sizeof text - length, "%s\n", line); });
    }
    ~Listening() { KzHeap_log(nullptr, nullptr); }

    static std::vector<std::string> lines() {
        std::vector<std::string> result;
        for (char* line = strtok(text, "\n"); line; line = strtok(nullptr, "\n")) result.push_back(line);
        return result;
    }

private:
    static inline char text[1 << 20];
    static inline size_t length;
};

struct Usage {
    uint32_t freeBlocks, usedBlocks, blocks, freeBytes, usedBytes, bytes;
};

// The rows of the summary, by what stands after the figures.
std::map<std::string, Usage> summary() {
    std::map<std::string, Usage> rows;
    Listening listening;
    KzHeap_dump(2);
    for (std::string& line : listening.lines()) {
        Usage row;
        int end = 0;
        if (sscanf(line.c_str(), "%u %u %u %u %u %u %n", &row.freeBlocks, &row.usedBlocks, &row.blocks, &row.freeBytes,
                   &row.usedBytes, &row.bytes, &end) == 6)
            rows[line.substr(end)] = row;
        EXPECT_EQ(line.find("discrepancy"), std::string::npos) << line;
    }
    return rows;
}

char* debugBlock(uint32_t size) {
    static constexpr KzHeapAllocInfo info{"Order", "newOrder", "endOrder", "C:\\source\\orders.cpp", 42};
    KzHeap_debugOn();
    auto* block = static_cast<char*>(KzHeap_alloc(size, &info, nullptr));
    KzHeap_debugOff();
    return static_cast<char*>(std::memset(block, 'A', size));
}

}   // namespace

TEST(HeapReport, FindsDamagedBlocks) {
    constexpr int guard = 250, serial = -64, capacity = -23, flags = -5;
    struct {
        int place;
        const char* message;
    } cases[] = {
        {guard, "check: invalid guard suffix \\(address: "},
        {serial, "check: invalid guard prefix \\(address: "},
        {capacity, "check: current size exceeds maximum size \\(bad large header\\)"},
        {flags, "check: debug block is missing child header \\(bad block prefix\\)"},
    };
    char* block = debugBlock(250);
    for (auto& [place, message] : cases) {
        char kept[4];
        std::memcpy(kept, block + place, 4);
        std::memset(block + place, place == flags ? 0x40 : 0, 1);
        EXPECT_DEATH(KzHeap_check(block), message);
        std::memcpy(block + place, kept, 4);
    }
    KzHeap_check(block);
    KzHeap_free(block);
}

TEST(HeapReport, ShowsTheDamagedBlockAndWhereItCameFrom) {
    char* block = debugBlock(250);
    block[251] = 0;
    EXPECT_DEATH(KzHeap_free(block),
                 "KZ Heap Manager Error:\n\n.*"
                 "Block Header \\(Debug\\)\n(.*\n){6}"
                 ".*User Buffer\n\n"
                 "(0x[0-9a-f]+: +(41){20} A{20}\n){10}"
                 "                  \\.\\.\\. \\[50 bytes omitted\\]\n(.*\n)*"
                 ".*Guard Suffix\n(.*\n)*"
                 "0x[0-9a-f]+  parent Order \\(size 250, file orders.cpp, line 42\\)\n(.*\n)*"
                 " file: orders.cpp\n line: 42");
    block[251] = block[255];
    KzHeap_free(block);
}

TEST(HeapReport, ComesToItsEndWhateverTheHeaderSays) {
    if (heap::separate_blocks) GTEST_SKIP() << "the sanitizer stops at the first byte outside the block";
    char* block = debugBlock(10);
    EXPECT_DEATH((std::memset(block - 64, 'A', 64), KzHeap_check(block)),
                 "missing child header(.*\n)*.*child \\? \\(size 1094795585, file \\?, line 1094795585\\)\n(.*\n)*"
                 "Please check usage of heap blocks allocated at:");
    EXPECT_DEATH((std::memset(block - 8, 'A', 8), KzHeap_check(block)),
                 "missing child header(.*\n)*.*child Order \\(size 10, file orders.cpp, line 42\\)");
    KzHeap_free(block);
}

TEST(HeapReport, ChecksAllBlocksEveryNthTime) {
    char* block = debugBlock(8);
    std::swap(block[8], block[9]);
    KzHeap_setCheckInterval(3);
    EXPECT_DEATH((KzHeap_checkAll(), KzHeap_checkAll(), std::fputs("twice\n", stderr), KzHeap_checkAll()),
                 "^twice\n(.*\n)*.*invalid guard suffix");
    std::swap(block[8], block[9]);
    KzHeap_free(block);
}

TEST(HeapReport, SwitchesAnswerTheFlagsWordOrTheFlag) {
    uint32_t others = KzHeap_checkOn() & ~2u;
    EXPECT_EQ(KzHeap_checkOff(), 2u);
    EXPECT_EQ(KzHeap_checkOff(), 2u);
    EXPECT_EQ(KzHeap_showFullPath(1), others | 16);
    EXPECT_EQ(KzHeap_showFullPath(0), 16u);
    EXPECT_EQ(KzHeap_traceOff(), 4u);
    EXPECT_EQ(KzHeap_debugOff(), 1u);
}

TEST(HeapReport, TracesOperationsUnderTheirOwnNames) {
    std::vector<std::string> lines;
    KzHeap_free(debugBlock(10));   // the first of their sizes need memory, which is traced too
    KzHeap_free(KzHeap_malloc(10));
    {
        Listening listening;
        KzHeap_traceOn();
        KzHeap_free(debugBlock(10));
        KzHeap_free(KzHeap_malloc(10));
        KzHeap_debugOn();
        KzHeap_free(KzHeap_alloc(11, nullptr, nullptr));
        KzHeap_debugOff();
        KzHeap_traceOff();
        lines = listening.lines();
    }
    std::vector<std::string> found;
    for (std::string& line : lines)
        if (line.find("(size 1") != std::string::npos) found.push_back(line.substr(line.find("  ") + 2));
    EXPECT_EQ(found, (std::vector<std::string>{"newOrder Order (size 10, file orders.cpp, line 42)",
                                               "endOrder Order (size 10, file orders.cpp, line 42)", "alloc (size 12)",
                                               "free (size 12)", "alloc void* (size 11, file skzheap, line 0)",
                                               "free void* (size 11, file skzheap, line 0)"}));
}

TEST(HeapReport, TheSummaryCountsEachClass) {
    const std::string small = "19 | 4097..6144", large = "23 | 20409..32696";
    auto before = summary();
    void* blocks[] = {KzHeap_malloc(5000), KzHeap_malloc(6000), debugBlock(5000), KzHeap_malloc(30000)};
    auto during = summary();
    EXPECT_EQ(during[small].usedBlocks, before[small].usedBlocks + 3);
    EXPECT_EQ(during[small].usedBytes, before[small].usedBytes + 3 * 6144 + 16 + 16 + 72);
    EXPECT_EQ(during[large].usedBlocks, before[large].usedBlocks + 1);
    EXPECT_EQ(during[large].usedBytes, before[large].usedBytes + 32768);
    for (void* block : blocks) KzHeap_free(block);
    auto after = summary();
    EXPECT_EQ(after[small].usedBlocks, before[small].usedBlocks);
    EXPECT_EQ(after[large].usedBlocks, before[large].usedBlocks);
    EXPECT_EQ(after[small].freeBlocks, before[small].freeBlocks + (heap::separate_blocks ? 0 : 3));
}

TEST(HeapReport, TheDumpListsDebugBlocksWithTheirBytes) {
    char* block = debugBlock(3);
    Listening listening;
    KzHeap_dump(1);
    std::vector<std::string> lines = listening.lines();
    EXPECT_EQ(lines[1], "KZ Heap Manager - Memory Dump:");
    EXPECT_NE(lines[3].find("  parent Order (size 3, file orders.cpp, line 42)"), std::string::npos);
    EXPECT_EQ(lines[4].substr(11), "       414141" + std::string(35, ' ') + "AAA" + std::string(17, ' '));
    KzHeap_free(block);
}
