// Sessions begin and end on several threads, and each finds the window classes.

#include <atomic>
#include <thread>

#include "fixture.h"
#include "platform/near_stack.h"

namespace {

TEST(WindowLayerTest, ClassesAreThereWhileAnySessionIs) {
    WNDCLASSA values;
    EXPECT_FALSE(GetClassInfoA(nullptr, "FNWND380", &values));
    std::atomic<int32_t> missing{0};
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&] {
            onNearStack([&] {
                for (int round = 0; round < 50; ++round) {
                    const TestSession session;
                    FN_Init(session, session->heap, nullptr, round % 2);
                    const HWND window =
                        CreateWindowExA(0, "FNWND380", "", WS_POPUP, 0, 0, 10, 10, 0, 0, nullptr, nullptr);
                    missing += window == 0;
                    DestroyWindow(window);
                    FN_Uninit(session);
                }
            });
        });
    for (std::thread& each : threads) each.join();
    EXPECT_EQ(missing, 0);
    EXPECT_FALSE(GetClassInfoA(nullptr, "FNWND380", &values));
}

}   // namespace
