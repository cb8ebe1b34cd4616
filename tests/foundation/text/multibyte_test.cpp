// Text routines that honour lead bytes, over a text whose trail bytes look like letters and backslashes.

#include "foundation/text/multibyte.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/testing.h"

namespace {

class DoubleByte : public testing::Test {
protected:
    DoubleByte() { testing_platform::setCodePage(932); }
    char text[8] = "\x83\x4A\x83\x5CJa";
};

}   // namespace

TEST(Multibyte, IsOffInASingleByteCodePage) {
    testing_platform::setCodePage(1252);
    EXPECT_EQ(shIsDBCS(), 0);
    const char* text = "\x83J\x83J";
    EXPECT_EQ(fjstrchr(text, 'J'), text + 1);
    EXPECT_EQ(fjstrrchr(text, 'J'), text + 3);
    EXPECT_EQ(fjstrchr(text, 0), text + 4);
    EXPECT_EQ(fmbslen(text), 4);
}

TEST_F(DoubleByte, FindsWholeCharacters) {
    EXPECT_EQ(shIsDBCS(), 1);
    EXPECT_EQ(fjstrchr(text, 'J'), text + 4);
    EXPECT_EQ(fjstrchr(text, 0x835C), text + 2);
    EXPECT_EQ(fjstrchr(text, '\\'), nullptr);
    EXPECT_EQ(fjstrrchr(text, 0x834A), text);
    EXPECT_EQ(fjstrrchr(text, 0), text + 6);
    EXPECT_EQ(fjstrmatch(text, "\\J"), text + 4);
    EXPECT_EQ(fjstrmatch(text, "x\x83\x5C"), text + 2);
    EXPECT_EQ(fjstrstr(text, "Ja"), text + 4);
    EXPECT_EQ(fjstrstr(text, "J\x83"), nullptr) << "that J is a trail byte";
}

TEST_F(DoubleByte, CountsCharactersAndBytes) {
    EXPECT_EQ(fmbslen(text), 4);
    EXPECT_EQ(fmbsnbcnt(text, 2), 4);
    EXPECT_EQ(fmbsnbcnt(text, 99), 6);
    EXPECT_EQ(fmbsnccnt(text, 3), 1);
    EXPECT_EQ(fmbsnccnt(text, 5), 3);
    EXPECT_EQ(fmbslen(nullptr) + fmbsnbcnt(nullptr, 3) + fmbsnccnt(nullptr, 3), 0);

    const int32_t types[] = {1, 2, 1, 2, 0, 0, 0};
    for (int32_t i = 0; i < 7; ++i) EXPECT_EQ(fmbsbtype(text, i), types[i]) << i;
    EXPECT_EQ(fmbsbtype("", 0), -1);
    EXPECT_EQ(fmbsbtype("\x83 ", 1), -1);
}

TEST_F(DoubleByte, TurnsOnlySingleLetters) {
    EXPECT_EQ(fjstrnlwr(text, 4), 4);
    EXPECT_STREQ(text, "\x83\x4A\x83\x5CJa");
    EXPECT_EQ(fjstrnlwr(text, 3), 3);
    EXPECT_EQ(fjstrnlwr(text, 99), 6);
    EXPECT_STREQ(text, "\x83\x4A\x83\x5Cja");
    EXPECT_STREQ(fjstrupr(text), "\x83\x4A\x83\x5CJA");
    fjstrlwr(const_cast<char*>("a literal \x83\x4A"));
}
