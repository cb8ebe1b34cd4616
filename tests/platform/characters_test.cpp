// The characters of UTF-8 texts, whole, damaged and cut, and what is known of letters.

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <random>
#include <string>
#include <vector>

#include "platform/text.h"

using namespace platform;

namespace {

std::vector<uint32_t> codesOf(const std::string& text) {
    std::vector<uint32_t> codes;
    for (const char* at = text.c_str(); at < text.c_str() + text.size(); at += characterAt(at).size)
        codes.push_back(characterAt(at).code);
    return codes;
}

}   // namespace

TEST(Characters, AreReadWhateverTheBytes) {
    const struct {
        std::string text;
        std::vector<uint32_t> codes;
    } cases[] = {
        {"aü€😀", {'a', 0xFC, 0x20AC, 0x1F600}},
        {"\xFC\x80 \x9F", {0xFC, 0x20AC, ' ', 0x178}},          // old text: code page 1252
        {"\xC3", {0xC3}},                                       // cut
        {"\xE2\x82", {0xE2, 0x201A}},                           //
        {"\xC0\xAF", {0xC0, 0xAF}},                             // "/" in too many bytes
        {"\xE0\x9F\xBF", {0xE0, 0x178, 0xBF}},                  //
        {"\xED\xA0\x80", {0xED, 0xA0, 0x20AC}},                 // half of a UTF-16 pair
        {"\xF4\x90\x80\x80", {0xF4, 0x90, 0x20AC, 0x20AC}},     // after the last character
        {"\xF0\x9F\x98\xC3\xBC", {0xF0, 0x178, 0x2DC, 0xFC}},   // a lead byte where another should go on
        {"\xF4\x8F\xBF\xBF\xEE\x80\x80", {0x10FFFF, 0xE000}},
    };
    for (const auto& [text, codes] : cases) EXPECT_EQ(codesOf(text), codes) << text;
    EXPECT_EQ(characterAt("").code, 0u);
}

TEST(Characters, BeginAtTheSamePlacesFromBothSides) {
    std::mt19937 random(1);
    const std::string bytes = "a\xC3\xBC\xE2\x82\xAC\xF0\x9F\x98\x80\xED\xA0\xFF";
    for (int round = 0; round < 20'000; ++round) {
        std::string text(8, 0);
        for (char& byte : text) byte = bytes[random() % bytes.size()];
        for (uint32_t start = 0; start < text.size();) {
            const uint32_t size = characterAt(text.c_str() + start).size;
            for (uint32_t place = start; place < start + size; ++place) {
                ASSERT_EQ(characterStart(text.c_str(), place), start) << text;
                if (place > start) {
                    ASSERT_EQ(wholeCharacters(text.c_str(), place), start) << text;
                }
            }
            start += size;
        }
    }
    EXPECT_EQ(wholeCharacters("a€😀", 8), 8u);
    EXPECT_EQ(wholeCharacters("a\xFC", 2), 2u) << "which begins no character";
}

TEST(Characters, AreWrittenAsTheyAreRead) {
    for (uint32_t code = 1; code <= 0x10FFFF; code += code < 0x3000 ? 1 : 97) {
        char out[5] = {};
        const char* end = putCharacter(out, code);
        const bool isHalf = code >= 0xD800 && code < 0xE000;
        ASSERT_EQ(characterAt(out).code, isHalf ? 0xFFFD : code);
        ASSERT_EQ(out + characterAt(out).size, end);
    }
}

TEST(Characters, HaveTwoCases) {
    const std::u32string lower = U"azäßøÿžąłőαωяёіőəẽấὰᾳ", upper = U"AZÄßØŸŽĄŁŐΑΩЯЁІŐƏẼẤᾺᾼ";
    for (size_t i = 0; i < lower.size(); ++i) {
        EXPECT_EQ(upperCode(lower[i]), static_cast<uint32_t>(upper[i]));
        EXPECT_EQ(lowerCode(upper[i]), static_cast<uint32_t>(lower[i]));
    }
    for (uint32_t code : {0xD7u, 0x20ACu, 0x3042u, 0x1F600u, 0x10FFFFu})
        EXPECT_EQ(lowerCode(code) + upperCode(code), 2 * code);
}

TEST(Characters, HaveAPlaceInTheOrderOfWords) {
    const std::u32string ordered = U" #€、0129aáàâäæbcçdeénñoözαβωабгґеёийяא中😀";
    for (size_t i = 1; i < ordered.size(); ++i) {
        const Weight before = weightOf(ordered[i - 1]), after = weightOf(ordered[i]);
        EXPECT_TRUE(before.letter < after.letter || (before.letter == after.letter && before.accent < after.accent))
            << i;
    }
    EXPECT_EQ(weightOf(U'É').letter, weightOf('e').letter);
    EXPECT_EQ(weightOf(U'É').accent, weightOf(U'é').accent);
    for (uint32_t code : {0u, 0x27u, 0x2Du, 0x301u}) EXPECT_EQ(weightOf(code).letter, 0u);
}
