// Texts and binary resources by number.

#include "platform/resources.h"

#include <gtest/gtest.h>

#include <string>

using namespace platform;

namespace {

// Checks that texts and binary resources are found by their numbers, and that unknown numbers
// yield null or empty results.
constexpr std::byte picture_bytes[] = {std::byte{1}, std::byte{2}};
const BinaryResource picture(2, 700, picture_bytes);

}   // namespace

TEST(Resources, TextsAreFoundByNumber) {
    EXPECT_STREQ(findString(1), "Cannot open icon file '%s'.");
    EXPECT_STREQ(findString(20501), "Divide by zero");
    EXPECT_EQ(findString(0), nullptr);
    EXPECT_EQ(findString(UINT32_MAX), nullptr);

    char buffer[7] = "??????";
    EXPECT_EQ(LoadStringA(300, buffer, 7), 6);
    EXPECT_STREQ(buffer, "Sunday");
    // Room for 4 means three letters and the NUL, and the result counts the letters only.
    EXPECT_EQ(LoadStringA(300, buffer, 4), 3);
    EXPECT_STREQ(buffer, "Sun");
    EXPECT_EQ(LoadStringA(0, buffer, 7), 0);
    EXPECT_STREQ(buffer, "");
}

TEST(Resources, BinaryOnesAreFoundByTypeAndNumber) {
    // The same address comes back, so the bytes are not copied.
    EXPECT_EQ(findResource(2, 700).data(), picture_bytes);
    EXPECT_EQ(findResource(2, 700).size(), 2u);
    EXPECT_TRUE(findResource(3, 700).empty());
}
