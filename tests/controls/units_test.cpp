#include "controls/units.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/profile.h"

namespace {

TEST(Units, GoFromWhatPeopleTypeAndBack) {
    const struct {
        const char* text;
        int32_t unit, isAcross, result;
        const char* expected;
    } cases[] = {
        {"1", unit_inches, 1, 8, "439"},
        {"1", unit_inches, 0, 8, "384"},
        {"2.54", unit_centimetres, 0, 8, "384"},
        {"439", unit_display, 1, 1, "1.000"},
        {"-384", unit_display, 0, 1, "-1.000"},
        {"4", unit_display, 0, 1, "0.010"},
        {"0000000000000000000000000000001", unit_inches, 1, 8, "0"},
        {"1", 3, 1, 999, ""},
    };
    for (const auto& [text, unit, isAcross, result, expected] : cases) {
        char output[20] = "?";
        EXPECT_EQ(shKZUnitConvert(text, output, sizeof output, unit, isAcross, 0), result) << text;
        EXPECT_STREQ(output, expected) << text;
    }
    char output[] = "old";
    EXPECT_EQ(shKZUnitConvert("1", output, 4, unit_inches, 1, 0), 999);
    EXPECT_STREQ(output, "old");
}

}   // namespace
