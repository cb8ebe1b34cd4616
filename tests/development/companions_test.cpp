// Companions have addresses of their own below 4 GB, since value cells hold addresses in them.

#include <gtest/gtest.h>
#include <unistd.h>

#include "platform/module.h"
#include "platform/near.h"

namespace {

// The heap of the C library begins somewhere below them and may take all that is free.
TEST(Companions, HaveTheirPlaceHoweverTheHeapGrows) {
    constexpr intptr_t step = 1 << 20;
    const void* const refused = reinterpret_cast<void*>(-1);
    while (sbrk(step) != refused) {
    }
    void* entry = GetProcAddress(LoadLibraryA("rodod80.dll"), "cm_get_error");
    ASSERT_NE(entry, nullptr);
    EXPECT_EQ(reinterpret_cast<uintptr_t>(entry) >> 32, 0u);
}

}   // namespace
