// The heap through its exported functions: sizes, ownership, pools, threads, and what it does about misuse.

#include "foundation/memory/skzheap.h"

#include <dlfcn.h>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <cstring>
#include <latch>
#include <new>
#include <random>
#include <thread>
#include <vector>

#include "foundation/memory/heap/pool.h"
#include "foundation/memory/heap/separate.h"
#include "platform/thread.h"

namespace {

uint32_t maximumOf(void* block) {
    uint32_t current, minimum, maximum;
    KzHeap_sizeEx(block, &current, &minimum, &maximum);
    return maximum;
}

// Where the address sanitizer watches, it stops the process first.
std::string fatal(const std::string& message) {
    return heap::separate_blocks ? "AddressSanitizer|" + message : message;
}

}   // namespace

TEST(Heap, GivesEachRequestTheSmallestClassThatHoldsItWithItsHeader) {
    struct {
        uint32_t request, size, maximum;
    } cases[] = {{0, 8, 8},
                 {8, 8, 8},
                 {9, 12, 12},
                 {10, 12, 12},
                 {13, 16, 16},
                 {17, 24, 24},
                 {25, 32, 32},
                 {4097, 6144, 6144},
                 {6144, 6144, 6144},
                 {6145, 6145, 8120},
                 {8120, 8120, 8120},
                 {8121, 8121, 12216},
                 {12217, 12217, 20408},
                 {1 << 20, 1 << 20, 1544120}};
    for (auto& [request, size, maximum] : cases) {
        SCOPED_TRACE(request);
        void* block = KzHeap_malloc(request);
        EXPECT_EQ(KzHeap_size(block), size);
        EXPECT_EQ(maximumOf(block), maximum);
        std::memset(block, 1, size);
        KzHeap_free(block);
    }
}

TEST(Heap, DebugBlocksKnowTheirExactSize) {
    KzHeap_debugOn();
    void* block = KzHeap_malloc(10);
    KzHeap_debugOff();
    EXPECT_EQ(KzHeap_size(block), 10u);
    EXPECT_EQ(KzHeap_realloc(block, 12), block);
    EXPECT_EQ(KzHeap_size(block), 12u);
    KzHeap_check(block);
    KzHeap_free(block);
}

TEST(Heap, RefusesWhatItCannotHold) {
    KzHeap_log(nullptr, [](const char*) {});
    EXPECT_EQ(KzHeap_malloc(0xFFFFFFFF), nullptr);
    EXPECT_EQ(KzHeap_malloc(2106281984 - 71), nullptr);
    EXPECT_EQ(KzHeap_calloc(0x10001, 0x10000), nullptr);
    volatile size_t tooMuch = 0x7FFFFFFF;
    EXPECT_THROW(operator delete(operator new(tooMuch)), std::bad_alloc);
    EXPECT_EQ(operator new(tooMuch, std::nothrow), nullptr);
    KzHeap_log(nullptr, nullptr);
}

TEST(Heap, ReallocatesInPlaceWithinAClassAndElseMoves) {
    auto* block = static_cast<char*>(KzHeap_realloc(nullptr, 100));
    std::memset(block, 'x', 100);
    EXPECT_EQ(KzHeap_realloc(block, 128), block);
    void* child = KzHeap__alloc(8, "child", "alloc", "free", "here", 1, block);
    auto* moved = static_cast<char*>(KzHeap_realloc(block, 200000));
    EXPECT_NE(moved, block);
    EXPECT_EQ(std::string(moved, 100), std::string(100, 'x'));
    EXPECT_EQ(KzHeap_parent(child), moved);
    EXPECT_EQ(KzHeap_realloc(moved, 150000), moved);
    std::memset(moved, 'y', 150000);
    KzHeap_free(moved);
}

TEST(Heap, ServesAlignedNew) {
    struct alignas(64) Line {
        char bytes[100];
    };
    std::vector<Line*> lines;
    for (int i = 0; i < 100; ++i) lines.push_back(new Line[3]);
    for (Line* line : lines) {
        EXPECT_EQ(reinterpret_cast<uintptr_t>(line) % 64, 0u);
        std::memset(line, 1, 3 * sizeof(Line));
        delete[] line;
    }
}

TEST(Heap, ChildrenBelongToTheTopmostAncestorAndGoWithIt) {
    void *grandparent = KzHeap_malloc(10), *parent = KzHeap_malloc(10), *child = KzHeap_malloc(10);
    KzHeap_adopt(child, parent);
    KzHeap_adopt(parent, grandparent);
    EXPECT_EQ(KzHeap_parent(child), grandparent);
    void* late = KzHeap_alloc(10, nullptr, child);
    EXPECT_EQ(KzHeap_parent(late), grandparent);

    KzHeap_freeIfParent(late);   // it has a parent, so it stays
    KzHeap_free(parent);         // one child of three: the others stay
    EXPECT_EQ(KzHeap_parent(child), grandparent);
    EXPECT_EQ(KzHeap_parent(late), grandparent);
    KzHeap_free(grandparent);
    EXPECT_DEATH(KzHeap_free(child), fatal("free: block was previously freed"));
}

TEST(Heap, PoolsCountTheirBlocksAndServeCellsOnceTheyAreLarge) {
    int owner;
    MemoryPool* pool = KzHeap_allocPool(&owner);
    EXPECT_EQ(KzHeap_userData(pool), &owner);
    void* block = KzHeap_allocFromPool(100, nullptr, pool);
    EXPECT_EQ(KzHeap_poolSize(pool), 128u);
    EXPECT_EQ(KzHeap_parent(block), pool);
    KzHeap_free(block);
    EXPECT_EQ(KzHeap_poolSize(pool), 0u);

    std::mt19937 random(1);
    std::vector<std::pair<char*, uint32_t>> blocks;
    for (int i = 0; i < 20000; ++i) {
        uint32_t size = random() % 400;
        auto* cell = static_cast<char*>(KzHeap_allocFromPool(size, nullptr, pool));
        std::memset(cell, i, size);
        blocks.emplace_back(cell, size);
        if (i % 3) continue;
        std::swap(blocks[random() % blocks.size()], blocks.back());
        KzHeap_free(blocks.back().first);
        blocks.pop_back();
    }
    for (auto [cell, size] : blocks) {
        ASSERT_GE(KzHeap_size(cell), size);
        ASSERT_EQ(KzHeap_parent(cell), pool);
        for (uint32_t i = 1; i < size; ++i) ASSERT_EQ(cell[i], cell[0]);
    }
    void* cell = blocks.back().first;
    EXPECT_DEATH((KzHeap_free(cell), KzHeap_free(cell)), fatal("free: block was previously freed"));
    KzHeap_freePool(pool);
}

TEST(Heap, MisuseIsReportedAndStopsTheProcess) {
    static void *block, *child, *parent;
    struct {
        void (*misuse)();
        const char* message;
    } cases[] = {
        {[] { KzHeap_adopt(child, block); }, "adopt: child block was already adopted"},
        {[] { KzHeap_adopt(nullptr, block); }, "adopt: child is NULL"},
        {[] { KzHeap_adopt(block, nullptr); }, "adopt: parent is NULL"},
        {[] { KzHeap_resize(nullptr, 0, 0, 0, 0); }, "resize: block is NULL"},
        {[] { KzHeap_resize(block, 0, 5, 9, 12); }, "resize: new size is less than minimum size"},
        {[] { KzHeap_resize(block, 0, 13, 9, 12); }, "resize: new size is greater than maximum size"},
        {[] { KzHeap_allocFromPool(1, nullptr, nullptr); }, "allocFromPool: pool is NULL"},
        {[] { KzHeap_poolSize(nullptr); }, "poolSize: pool is NULL"},
        {[] { KzHeap_freePool(nullptr); }, "freePool: pool is NULL"},
    };
    block = KzHeap_malloc(10), child = KzHeap_malloc(10), parent = KzHeap_malloc(10);
    KzHeap_adopt(child, parent);
    for (auto& [misuse, message] : cases) EXPECT_DEATH(misuse(), message);
    EXPECT_DEATH((KzHeap_free(block), KzHeap_free(block)), fatal("free: block was previously freed"));
    KzHeap_free(parent);
    KzHeap_free(block);
}

#ifdef KZ_SANITIZE
TEST(Heap, LetsTheSanitizerSeeTheFirstByteTooMany) {
    volatile uint32_t size = 10;
    auto* block = static_cast<volatile char*>(KzHeap_malloc(size));
    EXPECT_DEATH(block[size] = 1, "AddressSanitizer");
    EXPECT_EQ(KzHeap_size(const_cast<char*>(block)), 12u);   // told the size, one may use it
    block[size] = 1;
    KzHeap_free(const_cast<char*>(block));
}

TEST(Heap, StopsWhenTwoThreadsAreInsideAPool) {
    MemoryPool* pool = KzHeap_allocPool(nullptr);
    pool->threadInside = UINT32_MAX;   // no thread has this id
    EXPECT_DEATH(KzHeap_allocFromPool(8, nullptr, pool), "pool is used by two threads at once \\(4294967295 and ");
    pool->threadInside = 0;
    KzHeap_freePool(pool);
}
#endif

namespace {

constexpr uint32_t live_bytes = 8 << 20;

// Four threads at once, of which one after the other allocates as much as may live and frees it again, except for
// every n-th block.
std::vector<void*> fillInTurns(uint32_t size, uint32_t keepEvery) {
    std::vector<void*> kept;
    std::atomic<int> turn = 0;
    std::vector<std::thread> threads;
    for (int self = 0; self < 4; ++self) {
        threads.emplace_back([&, self] {
            while (turn != self) std::this_thread::yield();
            std::vector<void*> blocks(live_bytes / size);
            for (void*& block : blocks) block = KzHeap_malloc(size);
            for (uint32_t i = 0; i < blocks.size(); ++i)
                i % keepEvery ? KzHeap_free(blocks[i]) : kept.push_back(blocks[i]);
            ++turn;
            while (turn != 4) std::this_thread::yield();   // an ended thread's blocks would go to the next one
        });
    }
    for (auto& thread : threads) thread.join();
    return kept;
}

}   // namespace

TEST(Heap, UsesMemoryAgainForOtherSizes) {
    if (heap::separate_blocks) return;
    for (uint32_t size : {32, 64, 256, 1024, 4096, 40000})
        for (void* block : fillInTurns(size, UINT32_MAX)) KzHeap_free(block);
    EXPECT_LT(KzHeap_totalSizeVM(), 4 * live_bytes);
}

TEST(Heap, UsesScatteredFreeBlocksAgainOnOtherThreads) {
    if (heap::separate_blocks) return;
    for (void* block : fillInTurns(32, 100)) KzHeap_free(block);
    EXPECT_LT(KzHeap_totalSizeVM(), 4 * live_bytes);
}

TEST(Heap, AChildOfForkAllocatesWhateverOtherThreadsWereDoing) {
#ifdef KZ_SANITIZE
    GTEST_SKIP() << "the sanitizers' own allocator may stay locked in a child";
#endif
    std::atomic<bool> stop = false;
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i) {
        threads.emplace_back([&] {
            while (!stop) KzHeap_free(KzHeap_malloc(10000));
        });
    }
    for (int i = 0; i < 100 && !HasFailure(); ++i) {
        pid_t child = fork();
        if (child == 0) {
            alarm(10);
            for (uint32_t size = 1; size < 100000; size *= 3) KzHeap_free(KzHeap_malloc(size));
            _exit(0);
        }
        int status = -1;
        waitpid(child, &status, 0);
        EXPECT_EQ(status, 0);
    }
    stop = true;
    for (auto& thread : threads) thread.join();
}

// Every thread allocates, and frees what it or its neighbour allocated, with all checks on.
TEST(Heap, StaysWholeUnderEightThreadsWithAllChecksOn) {
    constexpr int thread_count = 8, block_count = 500, rounds = 4;
    std::vector<std::atomic<char*>> shared(thread_count * block_count);
    auto work = [&](int self) {
        std::mt19937 random(self);
        MemoryPool* pool = KzHeap_allocPool(nullptr);
        for (int i = 0; i < rounds * block_count; ++i) {
            uint32_t size = 4 + random() % (i % 50 ? 300 : 30000);
            auto* block = static_cast<char*>(KzHeap_malloc(size));
            std::memcpy(block, &size, 4);
            std::memset(block + 4, self, size - 4);
            char* old = shared[random() % shared.size()].exchange(block);
            std::memset(KzHeap_allocFromPool(size, nullptr, pool), self, size);
            if (!old) continue;
            std::memcpy(&size, old, 4);
            for (uint32_t n = 5; n < size; ++n) ASSERT_EQ(old[n], old[4]);
            KzHeap_free(old);
        }
        KzHeap_freePool(pool);
    };
    KzHeap_setCheckInterval(100);
    KzHeap_checkOn();
    for (bool debug : {true, false}) {
        debug ? KzHeap_debugOn() : KzHeap_debugOff();
        std::vector<std::thread> threads;
        for (int i = 0; i < thread_count; ++i) threads.emplace_back(work, i);
        for (auto& thread : threads) thread.join();
    }
    for (auto& block : shared) KzHeap_free(block);
    KzHeap_checkOff();
}

// What a module allocates while it is loaded comes under the loader's lock, which a thread's first allocation takes
// as well.
static std::latch moduleLoads{1};
extern "C" __attribute__((visibility("default"))) void sampleModuleLoads() {
    moduleLoads.count_down();
    std::this_thread::sleep_for(std::chrono::milliseconds(50));   // the other thread is on its way
    KzHeap_free(KzHeap_malloc(8));
}

TEST(Heap, ServesAModuleThatIsLoadedWhileAThreadBegins) {
    void* module = nullptr;
    std::latch known{1};
    std::thread beginning([&] {
        GetCurrentThreadId();   // which takes the loader's lock for itself
        known.count_down();
        moduleLoads.wait();
        KzHeap_free(KzHeap_malloc(8));
    });
    std::thread loading([&] {
        known.wait();
        module = dlopen(PROGRAMS "/Sample80.dll", RTLD_NOW);
        if (!module) moduleLoads.count_down();   // nothing else will
    });
    loading.join();
    beginning.join();
    EXPECT_TRUE(module) << dlerror();
}
