#include "platform/near_stack.h"

#include <gtest/gtest.h>

#include <cstdlib>

// As when a script calls the function of the C library.
TEST(NearStack, ProgramsMayEndOnIt) {
    EXPECT_EXIT(onNearStack([] { std::exit(3); }), testing::ExitedWithCode(3), "");
}
