// What tools use beside connections.

#include "database/tool_services.h"

#include <gtest/gtest.h>

#include "toolkit/list_controls.h"
#include "toolkit/window.h"

namespace {

TEST(Tools, ListsAreFilledAndRead) {
    char* text = nullptr;
    DBI_DataTypeListString(6902, &text);
    EXPECT_STREQ(text, "Count=5\tItems=string|number|date|time|datetime");
    KzHeap_free(text);
    const HWND dialog = CreateWindowExA(0, "static", "", WS_POPUP, 0, 0, 200, 200, 0, 0, nullptr, nullptr);
    CreateWindowExA(0, "combobox", "", WS_CHILD | CBS_DROPDOWNLIST, 0, 0, 100, 100, dialog, 6113, nullptr, nullptr);
    DBI_ComboList(6113, dialog);
    uint32_t number = 7;
    DBI_MatchCombo(6113, dialog, &number);
    EXPECT_EQ(number, 0u);
    DBI_FindComboString(6113, 27, dialog);
    DBI_MatchCombo(6113, dialog, &number);
    EXPECT_EQ(number, 27u);
    DestroyWindow(dialog);
}

TEST(Tools, OnlyWhatBeginsLikeTheSearchIsSteppedOver) {
    DBI_TRANS_BLOCK block = {};
    block.storage = kzstg_begin(0);
    const struct {
        const char *text, *search, *skip, *expected;
    } cases[] = {{"a~r~~r", "~r", "~~", "a.~~r"}, {"a~r~~r", "~r", "a~", "a.~."}, {"abab", "ab", nullptr, ".."}};
    for (const auto& [text, search, skip, expected] : cases) {
        char* out = nullptr;
        DBI_SearchReplace(&block, text, search, ".", skip, &out);
        EXPECT_STREQ(out, expected) << text << skip;
    }
    kzstg_end(block.storage);
}

TEST(Tools, LineEndsSurviveAsText) {
    DBI_TRANS_BLOCK block = {};
    block.storage = kzstg_begin(0);
    for (const char* text : {"a\r\nb", "~", "~~r\r~n\n", "", "x~"}) {
        char *escaped = nullptr, *back = nullptr;
        DBI_CtrlChars2Text(&block, text, &escaped);
        EXPECT_EQ(std::string(escaped).find_first_of("\r\n"), std::string::npos);
        DBI_Text2CtrlChars(&block, escaped, &back);
        EXPECT_STREQ(back, text);
    }
    kzstg_end(block.storage);
}

}   // namespace
