// Text routines that know whole characters.

#include "foundation/text/multibyte.h"

#include <gtest/gtest.h>

#include <string>

// Searches, counts and changes case in UTF-8 text, where positions are bytes but a match has to be
// a whole character.
TEST(Multibyte, FindsWholeCharacters) {
    EXPECT_EQ(shIsDBCS(), 0);
    const char* text = "üJ€\\JaJ";   // ü has 2 bytes, € has 3
    EXPECT_EQ(fjstrchr(text, 'J'), text + 2);
    EXPECT_EQ(fjstrrchr(text, 'J'), text + 9);
    EXPECT_EQ(fjstrchr(text, 0x20AC), text + 3);
    EXPECT_EQ(fjstrrchr(text, 0xFC), text);
    EXPECT_EQ(fjstrchr(text, 0xE2), nullptr) << "only a part of a character";
    EXPECT_EQ(fjstrchr(text, 0), text + 10);
    EXPECT_EQ(fjstrrchr(text, 0), text + 10);
    // The second argument is a set of characters: € at byte 3 comes before the backslash at byte
    // 6.
    EXPECT_EQ(fjstrmatch(text, "\\€"), text + 3);
    EXPECT_EQ(fjstrmatch(text, "xy"), nullptr);
    EXPECT_EQ(fjstrstr(text, "Ja"), text + 7);
    EXPECT_EQ(fjstrstr(text, "\xBC"), nullptr);
}

TEST(Multibyte, CountsCharactersAndBytes) {
    const char* text = "ü€a";
    EXPECT_EQ(fmbslen(text), 3);
    EXPECT_EQ(fmbsnbcnt(text, 2), 5);
    EXPECT_EQ(fmbsnbcnt(text, 99), 6);
    // Four bytes hold ü and two thirds of €, and just the complete character counts.
    EXPECT_EQ(fmbsnccnt(text, 4), 1);
    EXPECT_EQ(fmbsnccnt(text, 5), 2);
    EXPECT_EQ(fmbslen(nullptr) + fmbsnbcnt(nullptr, 3) + fmbsnccnt(nullptr, 3), 0);

    // 1 begins a longer character, 2 continues it and 0 stands alone, as do "a" and the final
    // zero.
    const int32_t types[] = {1, 2, 1, 2, 2, 0, 0};
    for (int32_t i = 0; i < 7; ++i) EXPECT_EQ(fmbsbtype(text, i), types[i]) << i;
    EXPECT_EQ(fmbsbtype("", 0), -1);
}

TEST(Multibyte, TurnsOnlyAToZ) {
    char text[] = "ÄJa";
    // The limit is in bytes, so 2 covers just the Ä and leaves the J.
    EXPECT_EQ(fjstrnlwr(text, 2), 2);
    EXPECT_STREQ(text, "ÄJa");
    EXPECT_EQ(fjstrnlwr(text, 99), 4);
    EXPECT_STREQ(text, "Äja");
    EXPECT_STREQ(fjstrupr(text), "ÄJA");
    fjstrlwr(const_cast<char*>("a literal Ä"));
}
