// Where machine code lies (engine/machine/code_memory.h).

#include "engine/machine/code_memory.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/near.h"

#if defined(__x86_64__)

namespace {

uint32_t returning(uint8_t number, size_t size = 6) {
    std::vector<uint8_t> code{0xB8, number, 0, 0, 0, 0xC3};   // mov eax, number; ret
    code.resize(size);
    return machine::keepCode(code);
}

int call(uint32_t code) {
    return nearPointer<int()>(code)();
}

}   // namespace

TEST(CodeMemory, GoesOnElsewhereWhenTheFirstPlaceIsFull) {
    constexpr uint32_t size = 10000;
    std::vector<uint32_t> codes;
    for (uint8_t i = 0; i < 100; ++i) codes.push_back(returning(i, size));
    for (uint8_t i = 0; i < 100; ++i) EXPECT_EQ(call(codes[i]), i);
    for (uint32_t code : codes) machine::dropCode(code, size);
    EXPECT_EQ(call(returning(7, size)), 7);
}

TEST(CodeMemory, AForkedProcessAndItsParentWriteCodeOfTheirOwn) {
    const uint32_t before = returning(1);
    ASSERT_NE(before, 0u);
    int parentHasWritten[2];
    ASSERT_EQ(pipe(parentHasWritten), 0);
    const pid_t child = fork();
    if (child == 0) {
        const uint32_t own = returning(2);
        char byte;
        [[maybe_unused]] const ssize_t length = read(parentHasWritten[0], &byte, 1);
        _exit(call(before) * 10 + call(own));
    }
    const uint32_t own = returning(3);
    ASSERT_EQ(write(parentHasWritten[1], "", 1), 1);
    int status;
    ASSERT_EQ(waitpid(child, &status, 0), child);
    EXPECT_TRUE(WIFEXITED(status));
    EXPECT_EQ(WEXITSTATUS(status), 12);
    EXPECT_EQ(call(own), 3);
}

#endif
