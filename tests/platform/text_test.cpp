// Order, the formatter and conversions.

#include "platform/text.h"

#include <gtest/gtest.h>

#include <cstring>
#include <random>
#include <string>
#include <vector>

#include "platform/code_page.h"

using namespace platform;

namespace {

// Checks how texts are compared, mapped to another case, formatted and converted between
// encodings. The format helper passes its arguments to wvsprintfA with room for 1024 characters
// and a NUL, and confirms that the returned length matches the text. Comparisons go through sign,
// since only the direction of a result matters and not its size. Many inputs are broken or old
// text on purpose, because the functions must take bytes that are not valid UTF-8.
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
        "",   " a", "#1",   "1",     "10",   "2",     "a",    "A",     "a b",   "ab",
        "áb", "B",  "coop", "co-op", "Coop", "coops", "côte", "zebra", "Zebra", "zebras",
    };
    // The list is in the expected order, so the difference of two positions gives the expected
    // sign: "10" at 4 and "2" at 5 give -1. Every pair is tried both ways round, and each text
    // against itself.
    for (size_t i = 0; i < std::size(ordered); ++i)
        for (size_t j = 0; j < std::size(ordered); ++j)
            EXPECT_EQ(sign(lstrcmpA(ordered[i], ordered[j])), sign(static_cast<int>(i) - static_cast<int>(j)))
                << "'" << ordered[i] << "' and '" << ordered[j] << "'";

    EXPECT_EQ(lstrcmpiA("ÉTÉ", "été"), 0);
    // Ignoring case does not mean ignoring accents.
    EXPECT_LT(lstrcmpiA("ete", "ÉTÉ"), 0);
    EXPECT_NE(lstrcmpA("\xFC", "ü"), 0);   // one character, but not one text
    EXPECT_NE(lstrcmpiA("co-op", "COOP"), 0);
}

// Any three texts must have one order, or sorting and searching go wrong.
TEST(Text, HasOneOrderForAllTexts) {
    // The lone bytes C3 and A9 form "é" when they happen to meet, and CC 81 is an accent that
    // joins the letter before it.
    const std::string pieces[] = {"a", "A", "e", "é",        "É", "\xC3", "\xA9", "\xE9",
                                  "-", "'", "ß", "\xCC\x81", " ", "1",    "я",    "中"};
    // The fixed seed gives the same texts in every run, so a failure can be repeated.
    std::mt19937 random(3);
    const auto text = [&] {
        std::string made;
        for (size_t length = random() % 4; length > 0; --length) made += pieces[random() % std::size(pieces)];
        return made;
    };
    for (int round = 0; round < 100'000; ++round) {
        const std::string a = text(), b = text(), c = text();
        for (auto* order : {lstrcmpA, lstrcmpiA}) {
            const int ab = sign(order(a.c_str(), b.c_str())), bc = sign(order(b.c_str(), c.c_str()));
            ASSERT_EQ(ab, -sign(order(b.c_str(), a.c_str()))) << a << " | " << b;
            // If a lies before b and b after c, nothing follows for a and c. Otherwise their order
            // must be that of the first pair, or of the second if the first two are equal: 0 and
            // -1 demand -1.
            if (ab * bc < 0) continue;
            ASSERT_EQ(sign(order(a.c_str(), c.c_str())), ab ? ab : bc) << a << " | " << b << " | " << c;
        }
        // Only the comparison that heeds case must tell all different texts apart.
        ASSERT_EQ(lstrcmpA(a.c_str(), b.c_str()) == 0, a == b) << a << " | " << b;
    }
}

TEST(Text, MapsLettersAndLeavesLiteralsAlone) {
    char text[] = "ÉTé ×ÿß € Łódź Ωя";
    // The text is changed in place, so the next call starts from this result. The letter "ß" has
    // no capital here and stays.
    EXPECT_STREQ(CharUpperA(text), "ÉTÉ ×Ÿß € ŁÓDŹ ΩЯ");
    EXPECT_STREQ(CharLowerA(text), "été ×ÿß € łódź ωя");
    char halves[] = "\xC3 \xA9 ẞ";   // another size in lower case
    EXPECT_STREQ(CharLowerA(halves), "\xC3 \xA9 ẞ");
    char plain[] = "ÉT";
    // This one maps plain ASCII letters only, so the accented capital stays.
    EXPECT_STREQ(_strlwr(plain), "Ét");
    // A literal lies in memory that cannot be written.
    EXPECT_STREQ(CharLowerA(const_cast<char*>("already lower ä")), "already lower ä");
}

TEST(Text, Formats) {
    struct Case {
        std::string made, expected;
    };
    // Some rows show limits. 0x12345 cut to 16 bits is 0x2345, or 9029. A width of 2000 is reduced
    // to 1024 before padding, so the digit survives behind 1023 spaces; cutting the finished text
    // would have lost it.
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
    // The pointer is taken from the arguments but not written through, so %d still finds its 3.
    EXPECT_EQ(format("%n%d", &target, 3), "3");
    EXPECT_EQ(target, 7);
}

TEST(Text, ConvertsToAndFromWideText) {
    const char* text = "5 € für 😀";
    const std::u16string expected = u"5 € für 😀";
    char16_t wide[20];
    char narrow[20];
    // Without a target the call only measures. The last character needs a surrogate pair, so the
    // text has 10 units.
    EXPECT_EQ(widenText(nullptr, text, 0), expected.size());
    EXPECT_EQ(widenText(wide, text, 20), expected.size());
    EXPECT_EQ(wide, expected);
    EXPECT_EQ(narrowText(narrow, wide, 20), std::strlen(text));
    EXPECT_STREQ(narrow, text);
    // One of the 10 places goes to the NUL. Eight units fill the next ones, and the single place
    // left cannot hold a pair.
    EXPECT_EQ(widenText(wide, text, 10), 8u);   // without a half of the pair
    // The euro sign takes three bytes, which with "a" and the NUL would make 5, so it is left out
    // whole.
    EXPECT_EQ(narrowText(narrow, u"a€", 4), 1u);
    EXPECT_STREQ(narrow, "a");
    narrowText(narrow, u"\xD83D!", 20);
    EXPECT_STREQ(narrow, "\uFFFD!");
    widenText(wide, "\xFC\x80", 20);   // old text
    EXPECT_EQ(wide, std::u16string(u"ü€"));
}

TEST(Text, GoesIntoOldCodePagesAndBack) {
    // The "e" is written as \x65 because a plain e after \xDF would be read as another hex digit.
    // Characters that the page lacks become question marks.
    EXPECT_EQ(inCodePage("Größe €ł", CodePage::western), "Gr\xF6\xDF\x65 \x80?");
    EXPECT_EQ(inCodePage("Größe €", CodePage::old_western), "Gr\x94\xE1\x65 ?");
    std::string all;
    for (int byte = 1; byte < 256; ++byte) all += static_cast<char>(byte);
    for (CodePage page : {CodePage::western, CodePage::old_western})
        EXPECT_EQ(inCodePage(fromCodePage(all, page), page), all);
    EXPECT_TRUE(isUtf8("für") && !isUtf8("f\xFCr"));
    EXPECT_EQ(inUtf8("f\xFCr"), "für");
}
