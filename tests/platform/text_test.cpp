// Code pages, order, the formatter and conversions.

#include "platform/text.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>
#include <vector>

#include "platform/testing.h"

using namespace platform;

namespace {

std::string format(const char* text, ...) {
    char out[1025];
    va_list arguments;
    va_start(arguments, text);
    int32_t length = wvsprintfA(out, text, arguments);
    va_end(arguments);
    EXPECT_EQ(length, static_cast<int32_t>(std::strlen(out)));
    return out;
}

int sign(int32_t value) {
    return (value > 0) - (value < 0);
}

}   // namespace

TEST(Text, OrdersByWord) {
    const char* ordered[] = {
        "",
        " a",
        "#1",
        "1",
        "10",
        "2",
        "a",
        "A",
        "a b",
        "ab",
        "\xE1"
        "b",
        "B",
        "coop",
        "co-op",
        "Coop",
        "coops",
        "c\xF4te",
        "zebra",
        "Zebra",
        "zebras",
    };
    for (size_t i = 0; i < std::size(ordered); ++i)
        for (size_t j = 0; j < std::size(ordered); ++j)
            EXPECT_EQ(sign(lstrcmpA(ordered[i], ordered[j])), sign(static_cast<int>(i) - static_cast<int>(j)))
                << "'" << ordered[i] << "' and '" << ordered[j] << "'";

    EXPECT_EQ(lstrcmpiA("\xC9T\xC9", "\xE9t\xE9"), 0);
    EXPECT_LT(lstrcmpiA("ete", "\xC9T\xC9"), 0);
    EXPECT_NE(lstrcmpiA("co-op", "COOP"), 0);
}

TEST(Text, MapsLettersAndLeavesLiteralsAlone) {
    char accented[] = "\xC9T\xC9 \xD7 \x8A\x9F \xDF";
    EXPECT_STREQ(CharLowerA(accented), "\xE9t\xE9 \xD7 \x9A\xFF \xDF");
    EXPECT_STREQ(CharUpperA(accented), "\xC9T\xC9 \xD7 \x8A\x9F \xDF");
    char utf8[] = "\xC3\x89T\xC3\xA9 \xC3\x97\xC3\xBF\xC3\x9F \xE2\x82\xAC";   // "ÉTé ×ÿß €", as people write it
    EXPECT_STREQ(CharUpperA(utf8), "\xC3\x89T\xC3\x89 \xC3\x97\xC3\xBF\xC3\x9F \xE2\x82\xAC");
    EXPECT_STREQ(CharLowerA(utf8), "\xC3\xA9t\xC3\xA9 \xC3\x97\xC3\xBF\xC3\x9F \xE2\x82\xAC");
    char plain[] = "\xC9T";
    EXPECT_STREQ(_strlwr(plain), "\xC9t");
    // A literal lies in memory that cannot be written.
    EXPECT_STREQ(CharLowerA(const_cast<char*>("already lower")), "already lower");
    EXPECT_STREQ(_mbslwr(const_cast<char*>("already lower")), "already lower");
}

TEST(Text, WalksByCharacterInADoubleByteCodePage) {
    // Trail bytes that read as "A" and "\", a half-width letter, a lead byte cut off by the end.
    const char* text =
        "\x83\x41"
        "A\\\x95\x5C\xB1\x83";
    EXPECT_EQ(_mbschr(text, 'A'), text + 1);
    testing_platform::setCodePage(932);
    EXPECT_EQ(maximumCharacterSize(), 2u);
    EXPECT_EQ(_mbschr(text, 'A'), text + 2);
    EXPECT_EQ(_mbsrchr(text, '\\'), text + 3);
    EXPECT_EQ(_mbschr(text, 0x955C), text + 4);
    EXPECT_EQ(_mbsstr(text, "\x5C\xB1"), nullptr);
    EXPECT_EQ(_mbschr(text, 0), text + 8);
    EXPECT_LT(_mbscmp("\xB1", "\x83\x41"), 0);   // by character, although the byte is larger
    EXPECT_EQ(wholeCharacters(text, 5), 4u);
    char word[] =
        "\x83\x41"
        "AB";
    EXPECT_STREQ(_mbslwr(word),
                 "\x83\x41"
                 "ab");
    EXPECT_STREQ(CharUpperA(word),
                 "\x83\x41"
                 "AB");
    EXPECT_NE(lstrcmpA("\x83\x41", "\x83\x61"), 0);
}

TEST(Text, Formats) {
    struct Case {
        std::string made, expected;
    };
    const Case cases[] = {
        {format("%d%% of %s", 50, "all"), "50% of all"},
        {format("[%5d|%-5d|%05d|%.3d]", -42, -42, -42, -42), "[  -42|-42  |-0042|-042]"},
        {format("%ld %i %u", INT32_MIN, -1, -1), "-2147483648 -1 4294967295"},
        {format("%hd %hX", 0x12345, 0x12345), "9029 2345"},
        {format("%x %#X %08.8lX", 0xabc, 0xabc, 0xabc), "abc 0XABC 00000ABC"},
        {format("%p", reinterpret_cast<void*>(0xbeef)), "0000BEEF"},
        {format("[%6s|%-6s|%.2s]", "abc", "abc", "abc"), "[   abc|abc   |ab]"},
        {format("[%c%3c]", 'a', 'b'), "[a  b]"},
        {format("%s", nullptr), "(null)"},
        // Takes its arguments and shows nothing, so what follows stays in step.
        {format("%f%s", 1.5, "after"), "after"},
        {format("%2000d", 1), std::string(1023, ' ') + "1"},
        {format("%s", std::string(2000, 'x').c_str()), std::string(1024, 'x')},
        {format("trailing %"), "trailing "},
    };
    for (const Case& test : cases) EXPECT_EQ(test.made, test.expected);

    int32_t target = 7;
    EXPECT_EQ(format("%n%d", &target, 3), "3");
    EXPECT_EQ(target, 7);
}

TEST(Text, ConvertsToAndFromWideText) {
    struct Case {
        uint32_t page;
        const char* narrow;
        const char16_t* wide;
    };
    const Case cases[] = {
        {1252, "5 \x80 f\xFCr \x8A", u"5 \u20AC f\u00FCr \u0160"},
        {932,
         "\x83\x41"
         "A\\\xB1",
         u"\u30A2A\\\uFF71"},
    };
    for (const Case& test : cases) {
        testing_platform::setCodePage(test.page);
        char16_t wide[20];
        char narrow[20];
        int32_t length = static_cast<int32_t>(wideLength(test.wide));
        EXPECT_EQ(widenText(nullptr, test.narrow, 0), length);
        EXPECT_EQ(widenText(wide, test.narrow, 20), length);
        EXPECT_EQ(std::u16string(wide), test.wide);
        EXPECT_EQ(narrowText(narrow, test.wide, 20), static_cast<int32_t>(std::strlen(test.narrow)));
        EXPECT_STREQ(narrow, test.narrow);
        EXPECT_EQ(widenText(wide, test.narrow, 3), 2);
        EXPECT_EQ(std::u16string(wide), std::u16string(test.wide, 2));
        EXPECT_EQ(narrowText(narrow, u"\u0E01", 20), -1);
    }
    char narrow[2];
    EXPECT_EQ(narrowText(narrow, u"\u30A2", 2), 0);   // no room for half a character
}

TEST(Text, AutomationStringsKnowTheirLength) {
    BSTR string = SysAllocStringLen(u"a\0b", 3);
    EXPECT_EQ(SysStringLen(string), 3u);
    EXPECT_EQ(std::u16string(string, 4), std::u16string(u"a\0b\0", 4));
    SysFreeString(string);
    EXPECT_EQ(SysAllocString(nullptr), nullptr);
    EXPECT_EQ(SysStringLen(nullptr), 0u);
    SysFreeString(nullptr);
}
