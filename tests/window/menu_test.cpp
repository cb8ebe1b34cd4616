// Menus: their items, what windows are told while a person chooses, and keys that stand for commands.

#include <gtest/gtest.h>

#include "platform/menu.h"

namespace {

std::string textOf(HMENU menu, uint32_t position, uint32_t flags = MF_BYPOSITION) {
    char text[64] = "none";
    GetMenuStringA(menu, position, text, sizeof text, flags);
    return text;
}

class Menus : public testing::Test {
protected:
    void SetUp() override {
        AppendMenuA(file_, 0, 101, "&Open\tCtrl+O");
        AppendMenuA(file_, MF_SEPARATOR, 0, nullptr);
        AppendMenuA(file_, MF_GRAYED, 102, "&Save");
        AppendMenuA(bar_, MF_POPUP, file_, "&File");
        AppendMenuA(bar_, 0, 103, "&Help");
    }
    void TearDown() override { DestroyMenu(bar_); }

    const HMENU bar_ = CreateMenu(), file_ = CreatePopupMenu();
};

TEST_F(Menus, FindItemsByCommandAlsoBelowAndByPosition) {
    EXPECT_EQ(textOf(bar_, 102, MF_BYCOMMAND), "&Save");
    EXPECT_EQ(textOf(bar_, 1), "&Help");
    EXPECT_EQ(EnableMenuItem(bar_, 102, MF_ENABLED), static_cast<int32_t>(MF_GRAYED));
    EXPECT_EQ(CheckMenuItem(bar_, 101, MF_CHECKED), 0);
    EXPECT_EQ(GetMenuState(file_, 0, MF_BYPOSITION), MF_CHECKED);
    EXPECT_EQ(GetMenuState(file_, 2, MF_BYPOSITION), 0u);
    EXPECT_EQ(GetMenuState(bar_, 0, MF_BYPOSITION), 3u << 8 | MF_POPUP);
    EXPECT_EQ(GetMenuItemID(bar_, 0), 0xFFFFFFFF);
    EXPECT_EQ(GetMenuItemID(bar_, 1), 103u);
    EXPECT_EQ(CheckMenuItem(bar_, 999, MF_CHECKED), -1);
    EXPECT_EQ(GetMenuState(bar_, 7, MF_BYPOSITION), 0xFFFFFFFF);
}

TEST_F(Menus, InsertBesideTheItemThatIsNamed) {
    EXPECT_TRUE(InsertMenuA(bar_, 102, MF_BYCOMMAND, 104, "Close"));
    EXPECT_EQ(textOf(file_, 2), "Close");
    const MENUITEMINFOA info{.mask = MIIM_TYPE | MIIM_STATE | MIIM_ID,
                             .type = MFT_RIGHTORDER,
                             .state = MF_DEFAULT,
                             .id = 105,
                             .subMenu = 0,
                             .checked = 0,
                             .unchecked = 0,
                             .data = 0,
                             .text = "First"};
    EXPECT_TRUE(InsertMenuItemA(bar_, 0, 1, &info));
    EXPECT_EQ(GetMenuState(bar_, 105, MF_BYCOMMAND), MFT_RIGHTORDER | MF_DEFAULT);
    EXPECT_EQ(textOf(bar_, 0), "First");
    EXPECT_FALSE(AppendMenuA(file_, MF_POPUP, bar_, "itself"));   // would never end
}

TEST_F(Menus, EndWithTheMenuAboveUnlessRemovedFromIt) {
    const HMENU edit = CreatePopupMenu();
    AppendMenuA(bar_, MF_POPUP, edit, "&Edit");
    EXPECT_TRUE(RemoveMenu(bar_, 2, MF_BYPOSITION));
    EXPECT_TRUE(IsMenu(edit));
    AppendMenuA(bar_, MF_POPUP, edit, "&Edit");
    EXPECT_TRUE(DeleteMenu(bar_, 2, MF_BYPOSITION));
    EXPECT_FALSE(IsMenu(edit));
    EXPECT_TRUE(DestroyMenu(bar_));
    EXPECT_FALSE(IsMenu(file_));
    EXPECT_EQ(GetMenuItemCount(bar_), -1);
}

}   // namespace
