// Regular expressions: what compiles, and how often it matches.

#include "foundation/text/regexpr.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "platform/testing.h"

namespace {

// Every buffer is a heap block of exactly its size, so that the sanitizer sees a step too far.
int32_t compile(const std::string& pattern, std::vector<uint8_t>& program) {
    // The program grows by one byte until the compiler no longer finds it too small, so it ends
    // with the least size that is accepted. Success and every other error end the loop.
    for (program.resize(1);; program.resize(program.size() + 1)) {
        int32_t error = shregExprCmpl(program.data(), std::string(pattern).c_str(), program.size());
        if (error != regexpr_too_large) return error;
    }
}

int32_t matches(const std::string& pattern, const std::string& subject) {
    std::vector<uint8_t> program;
    int32_t error = compile(pattern, program);
    EXPECT_EQ(error, 0) << pattern;
    return error ? -error : shregExprMatch(subject.c_str(), program.data());
}

}   // namespace

TEST(RegularExpression, CountsMatches) {
    // Matches are counted one behind the other without overlapping, so "ab" is found 3 times in
    // "ababab". A repetition takes as much as it can and gives back what the rest needs: in "a*ab"
    // the star has to leave one "a" of "aaaab". In "[+-\-]" the escaped sign is the end of a
    // range, which covers "+", "," and "-" but not ".".
    struct {
        const char *pattern, *subject;
        int32_t count;
    } cases[] = {
        {"a*", "bbb", 1},        {"ab", "ababab", 3},
        {"ab", "aab", 1},        {"^a", "aaa", 1},
        {"a$", "aaa", 1},        {"^a*$", "aaab", 0},
        {"$", "aaa", 0},         {"a", "", 0},
        {"", "abc", 1},          {"[a-c]+", "xxabcyy", 1},
        {"[a-c]+", "abxbc", 2},  {"[^a-c]", "abcd", 1},
        {"[a-]", "-b-", 2},      {"[-a]", "-b-", 2},
        {"[\\]]x", "]x", 1},     {"[+-\\-]", "+,-.", 3},
        {"[\n]", "\n\t", 1},     {"[^\nx]", "\n\tx", 1},
        {"a.c", "abcaxcac", 2},  {"a\\.c", "abca.c", 1},
        {"a\\", "a\\a", 1},      {"colou?r", "color colour colouur", 2},
        {"a+b", "aaab b ab", 2}, {"a*ab", "aaaab", 1},
        {"a?a?aa", "aaaa", 1},   {"a?[ab]?b", "abab", 2},
        {"x*", "xxay", 2},   // after "xx" an empty match at "a" ends the count
        {"ä", "Ää", 1},
    };
    for (auto& [pattern, subject, count] : cases)
        EXPECT_EQ(matches(pattern, subject), count) << pattern << " " << subject;
}

TEST(RegularExpression, RefusesWhatMeansNothing) {
    // A class that the pattern's end cuts off is open, even right after a backslash. A repetition
    // needs something that can be repeated, which neither an anchor nor another repetition is. The
    // long class names one letter 300 times, so its written length counts and not its different
    // members.
    struct {
        std::string pattern;
        int32_t error;
    } cases[] = {
        {"[]", regexpr_empty_class},
        {"[^]", regexpr_empty_class},
        {"[abc", regexpr_open_class},
        {"[a\\", regexpr_open_class},
        {"[a-\\", regexpr_open_class},
        {"[", regexpr_open_class},
        {"*a", regexpr_nothing_to_repeat},
        {"a**", regexpr_nothing_to_repeat},
        {"^+", regexpr_nothing_to_repeat},
        {"$?", regexpr_nothing_to_repeat},
        {"[" + std::string(300, 'a') + "]", regexpr_class_too_long},
    };
    std::vector<uint8_t> program;
    for (auto& [pattern, error] : cases) EXPECT_EQ(compile(pattern, program), error) << pattern;
}

TEST(RegularExpression, TakesLongSubjectsAndHardPatterns) {
    // There is no "b" to find, so trying every length from every start would take about
    // 20,000,000,000 steps for the first pattern alone, and far more for the second.
    std::string many(200000, 'a');
    EXPECT_EQ(matches("a*b", many), 0);
    EXPECT_EQ(matches(".*.*.*.*.*.*.*.*b", many), 0);
    EXPECT_EQ(matches("^.*$", many), 1);
    std::string stars;
    for (int i = 0; i < 3000; ++i) stars += "a*";
    EXPECT_EQ(matches(stars + "b", "aaaaab"), 1);
}

TEST(RegularExpression, RepeatsWholeCharacters) {
    // The sign repeats both bytes of the ü. The ä begins with the same byte, but must part the
    // subject into two matches.
    EXPECT_EQ(matches("ü+", "üüäü"), 2);
    EXPECT_EQ(matches("^€a$", "€a"), 1);
}

TEST(RegularExpression, MatchesWideText) {
    std::vector<uint16_t> program(40);
    ASSERT_EQ(shregExprCmplW(program.data(), u"[\u3042-\u3093]+\u0416?", program.size()), 0);
    // The first match is the two letters of the range with the optional one behind them; the "x"
    // parts it from the last letter, which matches without the optional one.
    EXPECT_EQ(shregExprMatchW(u"\u3042\u3044\u0416x\u3093", program.data()), 2);
    // The size counts 16-bit units, and 8 is exactly what this pattern needs. A change to the form
    // of programs would move this limit.
    EXPECT_EQ(shregExprCmplW(program.data(), u"abc", 7), regexpr_too_large);
    EXPECT_EQ(shregExprCmplW(program.data(), u"abc", 8), 0);
}
