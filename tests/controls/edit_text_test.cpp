// The lines of an edit control's text.

#include "toolkit/controls/edit_text.h"

#include <gtest/gtest.h>

#include <random>

namespace {

using platform::controls::EditRules;
using platform::controls::EditText;

// Every character is 10 wide, but "W" and those after U+00FF 20, and tab stops lie 40 apart.
EditRules rules(int32_t wrapAt) {
    // A wrapAt of 0 turns wrapping off. Any other value used here is the widest a line may be, in
    // the same units as the widths.
    EditRules rules;
    for (int32_t& width : rules.widths) width = 10;
    rules.widths['W'] = 20;
    rules.widthOfOther = [](uint32_t) { return 20; };
    rules.tabWidth = 40;
    rules.wrapAt = wrapAt;
    return rules;
}

std::string linesOf(const EditText& text) {   // with "|" between them and "/" where one is wrapped
    std::string lines;
    for (size_t i = 0; i < text.lineCount(); ++i) {
        // Asked of line i - 1, as it is the end of a line that is either wrapped or a line end in
        // the text.
        if (i) lines += text.isWrapped(i - 1) ? '/' : '|';
        lines += text.text().substr(text.lineStart(i), text.lineEnd(i) - text.lineStart(i));
    }
    return lines;
}

TEST(EditText, IsWrappedBetweenWords) {
    // At 70 "one two" just fits, as 7 * 10; at 69 "two" has to go down. A word wider than the line
    // is cut: at 35 three letters fit, a fourth would reach 40. With tabs at 80, "b" starts at 40
    // and the second tab ends at 80, so "c" would reach 90. The Arabic line is 60 + 10 + 60 = 130,
    // but would be 170 if its words counted four letters.
    struct {
        const char *text, *lines;
        int32_t wrapAt;
    } cases[] = {
        {"", "", 0},
        {"one\r\ntwo\n\r\n", "one|two||", 0},
        {"one two three", "one two three", 0},
        {"one two three", "one two /three", 70},
        {"one two three", "one /two /three", 69},
        {"one     two", "one     /two", 40},   // blanks hang over the edge
        {"abcdefgh ij", "abc/def/gh /ij", 35},
        {"a\tb\tc", "a\tb\t/c", 80},
        {"سلام سلام", "سلام سلام", 130},   // lam and alef are one letter
    };
    for (const auto& expected : cases) {
        EditText text;
        text.setRules(rules(expected.wrapAt));
        text.replace(0, 0, expected.text);
        EXPECT_EQ(linesOf(text), expected.lines) << expected.text << " at " << expected.wrapAt;
    }
}

// Hebrew letters are 20 wide, others 10.
TEST(EditText, PlacesFollowTheOrderSeen) {
    EditText text;
    text.setRules(rules(0));
    // Positions count bytes of UTF-8, two for a Hebrew letter: the blank is at 4, "12" at 5 and 6,
    // and the second line begins at 9, behind "\r\n".
    text.replace(0, 0, "אב 12\r\nab אב");   // seen as "12 בא" and "ab בא"
    EXPECT_EQ(text.width(0), 70);
    EXPECT_EQ(text.width(1), 70);
    struct {
        size_t line, position;
        int32_t x;
    } places[] = {{0, 0, 70}, {0, 2, 50}, {0, 4, 30}, {0, 6, 10}, {1, 9, 0}, {1, 11, 20}, {1, 14, 50}};
    for (const auto& place : places) {
        EXPECT_EQ(text.xOf(place.line, place.position), place.x) << place.position;
        // A letter read from the right begins at its right edge, and x itself already belongs to
        // its neighbour. One less hits the letter: 69 lies in the first one, which covers 50 to
        // 70.
        EXPECT_EQ(text.positionAt(place.line, place.x - (place.line == 0 && place.position < 5)), place.position);
    }
    EXPECT_EQ(text.xOf(1, 16), 30);   // where the next letter will stand
    EXPECT_TRUE(text.isReadFromRight(0));
    EXPECT_FALSE(text.isReadFromRight(9));
}

// A change lays out only some lines; the result must be that of laying out all.
TEST(EditText, HasTheSameLinesHoweverItWasChanged) {
    {
        // The fixed seed gives the same steps in each run, so a failure can be repeated by its
        // step number.
        std::mt19937 random(7);
        const auto below = [&](size_t limit) { return random() % limit; };
        const std::string pieces[] = {
            "a",  "word", " ", "  ", "\r\n", "\n", "\t", "averylongwordthatneverfits", "亜", "two words\r\nand more",
            "Wł", ""};
        for (int32_t wrapAt : {0, 60, 100, 200}) {
            EditText text;
            text.setRules(rules(wrapAt));
            for (int32_t step = 0; step < 5000; ++step) {
                size_t from = text.within(below(text.size() + 1)), to = text.within(below(text.size() + 1));
                if (from > to) std::swap(from, to);
                // Three steps in four replace at most one character, as typing does; the others
                // may take out a range of any length.
                if (below(4)) to = std::min(to, text.next(from));
                const auto changed = text.replace(from, to, pieces[below(std::size(pieces))]);
                EditText fresh;
                fresh.setRules(rules(wrapAt));
                // Laid out in one go from nothing, this is the measure for the text that has been
                // changed bit by bit.
                fresh.replace(0, 0, text.text());
                ASSERT_EQ(linesOf(text), linesOf(fresh)) << "after step " << step << " at " << wrapAt;
                ASSERT_LE(changed.firstLine + changed.lines, text.lineCount());
                for (size_t line = 0; line < text.lineCount(); ++line) ASSERT_EQ(text.width(line), fresh.width(line));
                ASSERT_EQ(text.widest(), fresh.widest());
                if (text.size() > 400) text.replace(0, text.size(), "");
            }
        }
    }
}

TEST(EditText, FindsPlacesAndWords) {
    EditText text;
    text.setRules(rules(0));
    text.replace(0, 0, "one, two\r\n\tthree");
    EXPECT_EQ(text.lineOf(8), 0u);
    EXPECT_EQ(text.lineOf(10), 1u);
    EXPECT_EQ(text.xOf(1, 11), 40);
    EXPECT_EQ(text.positionAt(1, 46), 12u);   // nearer to the end of the "t"
    EXPECT_EQ(text.positionAt(0, 1000), 8u);
    EXPECT_EQ(text.next(8), 10u);   // a line end is one character
    EXPECT_EQ(text.previous(10), 8u);
    std::vector<size_t> stops;
    // The loop ends because nextWord moves on; the stops are the comma, "two", "three" and the
    // end, with blanks and line ends passed over.
    for (size_t i = 0; i < text.size();) stops.push_back(i = text.nextWord(i));
    EXPECT_EQ(stops, (std::vector<size_t>{3, 5, 11, 16}));
    stops.clear();
    for (size_t i = text.size(); i;) stops.push_back(i = text.previousWord(i));
    EXPECT_EQ(stops, (std::vector<size_t>{11, 5, 3, 0}));
    size_t from, to;
    text.wordAround(6, from, to);
    EXPECT_EQ(from, 5u);
    EXPECT_EQ(to, 8u);
    // Marks between digits belong to the number, as in "1.030,72" and "9:30", but the comma and
    // the full stop behind a number stand alone. The curved apostrophe stays inside its word,
    // while the straight quotes are pieces of their own.
    text.replace(0, text.size(), "he said 'I don’t know' – 1.030,72 €, 9:30, 5.");
    std::string words;
    for (size_t i = 0; i < text.size(); i = text.nextWord(i)) {
        text.wordAround(i, from, to);
        words += text.text().substr(from, to - from) + "|";
    }
    EXPECT_EQ(words, "he|said|'|I|don’t|know|'|–|1.030,72|€,|9:30|,|5|.|");
}

}   // namespace
