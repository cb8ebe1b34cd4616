// The record of a menu, and the table that holds all of them.
//
// Menus refer to the menus below them by number, so one that was destroyed on its own leaves an item that opens nothing.
// A menu never lies below itself. One lock guards the table; it is held for moments, and no other lock is taken meanwhile:
// code that measures, draws or sends messages works with a copy of the items.

#pragma once

#include <string>
#include <vector>

#include "toolkit/menu.h"

namespace platform::menus {

struct Item {
    uint32_t flags = 0;     // MF_, without those that only say how to find an item
    uint32_t command = 0;   // of one without a menu below
    HMENU below = 0;        // with MF_POPUP
    std::string text;
    HBITMAP picture = 0;   // with MF_BITMAP, in place of the text

    bool isSeparator() const { return flags & MF_SEPARATOR; }
    bool isEnabled() const { return !(flags & (MF_GRAYED | MF_DISABLED | MF_SEPARATOR)); }
    std::string_view label() const { return std::string_view(text).substr(0, text.find('\t')); }
    std::string_view key() const {   // the name of its key, after the tab
        const size_t tab = text.find('\t');
        return tab == std::string::npos ? std::string_view() : std::string_view(text).substr(tab + 1);
    }
};

std::vector<Item> itemsOf(HMENU menu);   // a copy; empty when there is no such menu
bool runsFromRight(HMENU menu);          // its first item says so (MFT_RIGHTORDER), or that of a menu above it
int32_t countOfMenus();

}   // namespace platform::menus
