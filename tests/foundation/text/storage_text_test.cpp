// Texts in storage contexts, and numbers read from text.

#include "foundation/text/storage_text.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <string>

#include "platform/memory.h"
#include "platform/testing.h"
#include "velmorandine/automation.h"

using namespace platform;

namespace {

// Exercises texts that are built, edited and converted, plain copies of bytes, memory shared by
// handle, and the reading of numbers. The fixture begins a storage context for each test and ends
// it afterwards, and the texts made in that context are not freed one by one. What is made without
// a context, such as the BSTR and the shared block, is freed by the test itself.
class StorageText : public testing::Test {
protected:
    ~StorageText() override { kzstg_end(context); }
    STG_CONTEXT* context = kzstg_begin(0);
};

}   // namespace

TEST_F(StorageText, BuildsTextInAGrowingBuffer) {
    char* text = nullptr;
    uint32_t capacity = 0, position = 0;
    EXPECT_EQ(kzstg_str_build(context, nullptr, &text, &capacity, &position, "abc"), 1);
    EXPECT_EQ(capacity, 515u);
    EXPECT_EQ(position, 3u);
    std::string expected = "abc";
    for (int i = 0; i < 5000; ++i) {
        kzstg_str_build_char(context, nullptr, &text, &capacity, &position, static_cast<char>('a' + i % 26));
        expected += static_cast<char>('a' + i % 26);
        // Every hundredth round goes on and appends the whole text to itself, from the separate
        // copy in expected, since text may move as it grows. With single characters in between,
        // the length passes 100,000 at i = 900, where it is 106,296.
        if (i % 100) continue;
        kzstg_str_build_huge(context, nullptr, &text, &capacity, &position, expected.c_str());
        expected += expected;
        if (expected.size() > 100000) break;
    }
    EXPECT_EQ(text, expected);
    EXPECT_EQ(position, expected.size());
    EXPECT_EQ(kzstg_fast_strlen(text), expected.size());

    // Nine characters and their zero fill ten bytes, so one more must make the buffer grow first.
    // The block is really cut down to ten bytes, so that a write without growing would leave it.
    capacity = 10, position = 9;
    text = static_cast<char*>(kzstg_realc(context, text, 10, nullptr));
    kzstg_str_build_char(context, nullptr, &text, &capacity, &position, 'x');
    EXPECT_EQ(capacity, 511u);
}

TEST_F(StorageText, EditsInPlace) {
    // Trimming takes characters from the end alone, so the blank in front of "x" stays. For
    // capitals, "-" and "_" become blanks and the other letters are made small; ä and Ä both have
    // two bytes, so the change fits in place.
    struct {
        const char* what;
        char* (*edit)(char*);
        const char *before, *after;
    } cases[] = {
        {"remove", [](char* text) { return kzstg_str_remove_char(text, ','); }, "a,b,,c,", "abc"},
        {"trim", [](char* text) { return kzstg_str_trim_char(text, ' '); }, " x  ", " x"},
        {"trim all", [](char* text) { return kzstg_str_trim_char(text, ' '); }, "  ", ""},
        {"capitals", kzstg_str_wordcap, "hello-big_WORLD\näpfel", "Hello Big World\nÄpfel"},
    };
    for (auto& row : cases) {
        std::string text = row.before;
        EXPECT_STREQ(row.edit(text.data()), row.after) << row.what;
    }
    // Literals stay untouched when nothing changes.
    kzstg_str_remove_char(const_cast<char*>("abc"), ',');
    // Literals may lie in memory that cannot be written, so even storing the same character again
    // could end the program.
    kzstg_str_trim_char(const_cast<char*>("abc"), ' ');
    kzstg_str_wordcap(const_cast<char*>("Abc Def"));
}

TEST_F(StorageText, TurnsSingleLetters) {
    EXPECT_EQ(kzstg_ansitoupper('j'), 'J');
    EXPECT_EQ(kzstg_ansitolower('J'), 'j');
    EXPECT_EQ(kzstg_ansitoupper(0xC3), 0xC3) << "the beginning of a longer one";
}

TEST_F(StorageText, ConvertsToWideTextAndBack) {
    char16_t* wide = kzstg_strtounicodedup(context, "Grüße €😀", nullptr);
    // The last character takes two 16-bit units and four bytes, so the way there and back has to
    // keep the pair together.
    EXPECT_EQ(std::u16string(wide), u"Grüße €😀");
    EXPECT_STREQ(kzstg_unicodetostrdup(context, wide, nullptr), "Grüße €😀");
    BSTR string = kzstg_ansitobstr("€");
    EXPECT_EQ(SysStringLen(string), 1u);
    EXPECT_EQ(string[0], u'\u20AC');
    SysFreeString(string);
    EXPECT_EQ(kzstg_strdup(context, nullptr, nullptr), nullptr);
}

TEST(StorageBytes, CopiesAndCompares) {
    char out[8] = "1234567";
    // With a longer source, 3 characters are copied and a zero is put behind them, so 4 bytes
    // change and "567" stays.
    kzstg_huge_strncpy(out, "abcdef", 3);
    EXPECT_EQ(std::memcmp(out,
                          "abc\0"
                          "567",
                          8),
              0);
    // A shorter source is filled up with zeros to the count of 5, and here nothing is written
    // behind it: the "6" remains.
    kzstg_huge_strncpy(out, "xy", 5);
    EXPECT_EQ(std::memcmp(out,
                          "xy\0\0\0"
                          "67",
                          8),
              0);
    EXPECT_LT(kzstg_huge_memcmp("ab", "ac", 2), 0);
    // Bytes compare as unsigned; as a signed char, \xFF would be less than "a".
    EXPECT_GT(kzstg_huge_memcmp("\xFF", "a", 1), 0);
    EXPECT_EQ(kzstg_huge_memcmp("ab", "ac", 1), 0);
    // Unlike strchr, this does not find the final zero.
    EXPECT_EQ(kzstg_huge_strchr("abc", 0), nullptr);

    // A text may lose its beginning this way.
    std::string text, letters = "abcdefghijklmnopqrstuvwxyz";
    for (int i = 0; i < 20; ++i) text += letters;
    std::string rest = text.substr(3);
    // Source and target overlap, so copying has to go from front to back. The first copy drops 1
    // of the 520 characters and the second 2 more, which leaves the 517 of rest.
    kzstg_huge_strcpy(text.data(), text.data() + 1);
    EXPECT_EQ(kzstg_huge_strncpy(text.data(), text.data() + 2, text.size() - 2), rest);
}

TEST(StorageBytes, SharesMemoryByHandle) {
    char* block = static_cast<char*>(kzstg_dde_alloc(65535));
    ASSERT_NE(block, nullptr);
    std::memset(block, 'x', 65535);
    // The handle is fetched while the block still exists, so that locking it after the block is
    // freed can be seen to give null.
    HGLOBAL handle = kzstg_dde_get_handle(block);
    EXPECT_EQ(kzstg_dde_lock(handle), block);
    kzstg_dde_unlock(handle);
    kzstg_dde_free(block);
    EXPECT_EQ(kzstg_dde_lock(handle), nullptr);
    EXPECT_EQ(kzstg_dde_alloc(65536), nullptr) << "never a block smaller than what was asked for";
}

TEST(NumberText, ReadsDecimalNumbersOnly) {
    // The length counts what was read, leading blanks included: " -12.5e1" has 8 characters. An
    // exponent without digits is left out, so "1e" ends after 1. Without any number the end is the
    // very beginning, before the blank of " -". Numbers too large become infinite and those too
    // small 0, but are still read to their end.
    struct {
        const char* text;
        double value;
        uint32_t length;
    } cases[] = {
        {" -12.5e1x", -125, 8},
        {"+.5", .5, 3},
        {"7.", 7, 2},
        {"1e", 1, 1},
        {"0x1F", 0, 1},
        {"info", 0, 0},
        {"nan", 0, 0},
        {" -", 0, 0},
        {".", 0, 0},
        {"1e400", HUGE_VAL, 5},
        {"-0.1e400", -HUGE_VAL, 8},
        {"123e-400", 0, 8},
    };
    for (auto& [text, value, length] : cases) {
        char* end = nullptr;
        EXPECT_EQ(kzstg_strtod_imp(text, &end), value) << text;
        EXPECT_EQ(end, text + length) << text;
    }
    EXPECT_EQ(kzstg_atou_imp("  42x"), 42u);
    EXPECT_EQ(kzstg_atou_imp("-5"), 0u);
    // The number is 2 to the power of 32, plus 1, and wraps around to 1.
    EXPECT_EQ(kzstg_atou_imp("4294967297"), 1u);
}

// Else reading one number after the other takes a time that grows with the square of the text.
TEST(NumberText, LooksNoFurtherThanTheNumber) {
    uint32_t page = systemPageSize();
    auto* pages = static_cast<char*>(VirtualAlloc(nullptr, 2 * page, MEM_RESERVE | MEM_COMMIT));
    // The second page is given back, so that reading a single byte past the first one faults.
    ASSERT_TRUE(VirtualFree(pages + page, page, MEM_RELEASE));
    // The comma is the last byte that can be read and no zero follows, so looking for the text's
    // end before reading the number would fail here.
    char* text = static_cast<char*>(std::memcpy(pages + page - 4, "2.5,", 4));
    EXPECT_EQ(kzstg_strtod_imp(text, nullptr), 2.5);
    VirtualFree(pages, page, MEM_RELEASE);
}
