// The start-up and shut-down chains, the thread slots, and arithmetic faults.

#include "foundation/process/tasks.h"

#include <gtest/gtest.h>

#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <string>
#include <thread>
#include <vector>

#include "foundation/process/attach.h"
#include "platform/testing.h"
#include "platform/thread.h"

using namespace process;

namespace {

// Tests the steps run when the library is attached and detached, the slots that keep a session and
// four values per thread, and the report on a division by zero. The steps add their letters to
// this shared string, so its content shows which ran and in what order. Tests enter through
// DllMain as a host would, some of them repeatedly in one process. The string is not deleted, so
// it still exists for steps that run during exit.
std::string& ran = *new std::string;   // the steps run once more when the process ends
// Letter of the step that is to fail; zero matches none.
char failing;

template <char step>
int32_t attach(HMODULE) {
    ran += step;
    return step != failing;
}

template <char step>
void detach() {
    ran += step;
}

void start() {
    EXPECT_EQ(DllMain(libraryModule(), DLL_PROCESS_ATTACH, nullptr), 1);
}

// An address with no object behind it: the tests only hand it over and compare it.
obThis* const session = reinterpret_cast<obThis*>(0x1000);

}   // namespace

TEST(Attach, RunsStepsInOrderAndStopsWhereTheyFail) {
    EXPECT_TRUE(libraryModule());
    AttachStep settings(AttachOrder::settings, attach<'s'>);
    AttachStep transport(AttachOrder::transport, attach<'t'>, detach<'T'>);
    AttachStep controls(AttachOrder::controls, attach<'c'>, detach<'C'>);
    AttachStep ole(AttachOrder::ole, attach<'o'>, detach<'O'>);
    AttachStep window(AttachOrder::window, attach<'w'>, detach<'W'>);
    // The steps are declared in another order than they run. When 'c' fails, 't' is skipped but
    // 's' still runs, hence "wocs"; attaching reports success even so.
    const struct {
        char fails;
        const char* steps;
    } cases[] = {{0, "wocts"}, {'w', "w"}, {'o', "wo"}, {'c', "wocs"}, {'t', "wocts"}, {'s', "wocts"}};
    for (auto& row : cases) {
        failing = row.fails;
        ran.clear();
        start();
        EXPECT_EQ(ran, row.steps);
    }
    ran.clear();
    DllMain(libraryModule(), DLL_PROCESS_DETACH, nullptr);
    // Detaching goes backwards, and settings has no step for it.
    EXPECT_EQ(ran, "TCOW");
}

TEST(ThreadSlots, BelongToTheirThread) {
    int32_t value;
    EXPECT_EQ(rt_is_running_exe(), 0);
    for (int32_t index = 0; index < 4; ++index) EXPECT_EQ(rt_set_current_task_info(index, &value), 1);
    for (int32_t index : {-1, 4}) {
        EXPECT_EQ(rt_set_current_task_info(index, &value), 0);
        EXPECT_EQ(rt_get_current_task_info(index), nullptr);
    }
    rt_add_task(session);
    EXPECT_EQ(rt_get_current_task_info(3), &value);
    std::thread([] { EXPECT_EQ(rt_get_current_this(), nullptr); }).join();
    // Moving the session to the thread empties its values, while adding it above kept them.
    rt_move_thread(session);
    EXPECT_EQ(rt_get_current_task_info(0), nullptr);
    EXPECT_EQ(rt_get_current_this(), session);

    for (int32_t mode : {2, 5}) {
        // Static, so that the lambda below can read it without a capture and still convert to a
        // function pointer.
        static int32_t current;
        current = mode;
        process::readSessionMode = [](obThis* asked) { return asked == session ? current : -1; };
        EXPECT_EQ(rt_is_running_exe(), mode == 2);
    }
    EXPECT_EQ(rt_clear_thread(), 1);
    EXPECT_EQ(rt_get_current_this(), nullptr);
}

TEST(ThreadSlots, AreAskedForAgainWhenTheHostHadNoneLeft) {
    // Gives back the library's own slots, so that it has to ask again once the loop has used up
    // the supply.
    DllMain(libraryModule(), DLL_PROCESS_DETACH, nullptr);
    std::vector<uint32_t> taken;
    for (uint32_t slot; (slot = TlsAlloc()) != TLS_OUT_OF_INDEXES;) taken.push_back(slot);
    // Exactly one slot is left: enough for the session, but not for the values, whose setter then
    // answers 0.
    TlsFree(taken.back());
    taken.pop_back();
    start();
    auto boxes = testing_platform::takeBoxes();
    ASSERT_EQ(boxes.size(), 1u);
    EXPECT_EQ(boxes[0].caption, "Load Failure");
    rt_add_task(session);
    EXPECT_EQ(rt_get_current_this(), session);
    EXPECT_EQ(rt_set_current_task_info(3, session), 0);

    for (uint32_t slot : taken) TlsFree(slot);
    // A second attach asks for what was missing and keeps the session already stored.
    start();
    EXPECT_TRUE(testing_platform::takeBoxes().empty());
    EXPECT_EQ(rt_get_current_this(), session);
    EXPECT_EQ(rt_set_current_task_info(3, session), 1);
}

TEST(Faults, EndTheProcessWithAReport) {
#ifndef KZ_SANITIZE   // the sanitizers report such faults themselves
    // Volatile keeps the compiler from working out the division beforehand.
    volatile int32_t seven = 7, zero = 0;
    EXPECT_EXIT(seven = seven / zero, testing::KilledBySignal(SIGFPE), "division by zero .* in .*test_foundation");
    signal(SIGFPE, [](int) { std::_Exit(3); });
    // A handler that the host has installed must survive the attach, so the child ends with its
    // code 3.
    start();
    EXPECT_EXIT(seven = seven / zero, testing::ExitedWithCode(3), "");
#endif
}
