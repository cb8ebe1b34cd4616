// The services of the platform when memory has run out: each says so, and none throws.

#include "platform/without_memory.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <span>
#include <utility>

#include "platform/message.h"
#include "platform/thread.h"
#include "platform/wait.h"

#ifndef KZ_SANITIZE   // the sanitizers need more room than the limit leaves

namespace {

// Takes all memory that the process may have, until the end of the block.
class NoMemory {
public:
    NoMemory() {
        getrlimit(RLIMIT_AS, &usual_);
        rlimit small{256u << 20, usual_.rlim_max};
        setrlimit(RLIMIT_AS, &small);
        for (size_t size = 1 << 20; size >= sizeof(Block); size = size * 3 / 4)
            while (void* block = ::operator new(size, std::nothrow)) blocks_ = new (block) Block{blocks_};
    }
    ~NoMemory() {
        setrlimit(RLIMIT_AS, &usual_);
        while (blocks_) ::operator delete(std::exchange(blocks_, blocks_->next));
    }

private:
    struct Block {
        Block* next;
    };
    Block* blocks_ = nullptr;
    rlimit usual_;
};

TEST(WithoutMemory, EveryServiceFailsAndSaysWhy) {
    static MSG message;
    static const char name[] = "a name that is too long to be kept inside a string object";
    static HWND window;
    struct Case {
        const char* service;
        uint32_t (*use)();
    };
    constexpr Case withoutQueue[] = {
        {"PeekMessage", [] { return uint32_t(PeekMessageA(&message, 0, 0, 0, 0)); }},
        {"GetMessage", [] { return uint32_t(GetMessageA(&message, 0, 0, 0)); }},
        {"PostMessage to itself", [] { return uint32_t(PostMessageA(0, WM_USER, 0, 0)); }},
        {"SetTimer", [] { return SetTimer(0, 0, 10, nullptr); }},
        {"MsgWait", [] { return MsgWaitForMultipleObjects(0, nullptr, 0, 0) + 1; }},   // -1 is its failure
        {"CreateWindow", [] { return CreateWindowA("C", "", 0, nullptr); }},
        {"CreateEvent", [] { return uint32_t(CreateEventA(0, 0)); }},
        {"CreateSemaphore", [] { return uint32_t(CreateSemaphoreA(0, 1)); }},
        {"CreateMutex", [] { return uint32_t(CreateMutexA(1)); }},
        {"beginThread", [] { return uint32_t(beginThread([](void*) { return 0u; }, nullptr)); }},
        {"RegisterClass", [] {
             WNDCLASSA windowClass{name, DefWindowProcA, 0};
             return uint32_t(RegisterClassA(&windowClass));
         }},
        {"RegisterWindowMessage", [] { return RegisterWindowMessageA(name); }},
    };
    constexpr Case withQueue[] = {
        {"CreateWindow", [] { return CreateWindowA("C", name, window, nullptr); }},
        {"SetProp", [] { return uint32_t(SetPropA(window, name, 1)); }},
        {"SetTimer", [] { return SetTimer(0, 0, 10, nullptr); }},
        {"PostMessage", [] {   // there may be room for some
             for (int i = 0; i < 1000; ++i)
                 if (!PostMessageA(window, WM_USER, 0, 0)) return 0u;
             return 1u;
         }},
    };
    auto expectFailures = [](std::span<const Case> cases) {
        uint32_t results[20], errors[20];   // looked at when there is memory for it again
        {
            NoMemory here;
            for (size_t i = 0; i < cases.size(); ++i) {
                SetLastError(0);
                results[i] = cases[i].use();
                errors[i] = GetLastError();
            }
        }
        for (size_t i = 0; i < cases.size(); ++i) {
            EXPECT_EQ(results[i], 0u) << cases[i].service;
            EXPECT_EQ(errors[i], ERROR_NOT_ENOUGH_MEMORY) << cases[i].service;
        }
    };
    WNDCLASSA windowClass{"C", DefWindowProcA, 0};
    RegisterClassA(&windowClass);
    expectFailures(withoutQueue);
    window = CreateWindowA("C", "", 0, nullptr);
    expectFailures(withQueue);
    EXPECT_EQ(DestroyWindow(window), 1);
    EXPECT_EQ(UnregisterClassA("C"), 1);   // no window is left in the count
}

}  // namespace

#endif
