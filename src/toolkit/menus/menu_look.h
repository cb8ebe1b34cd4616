// How menus look: where their items are, and drawing them.
//
// A bar has its items side by side, in rows when they don't fit. A pop-up has them below each other, in columns when they
// are more than the screen is high: room for a check mark, the text, the name of its key, an arrow for a menu below. In a
// menu that runs from right to left all of it is mirrored.

#pragma once

#include <vector>

#include "toolkit/menus/menu_record.h"
#include "toolkit/rectangle.h"

namespace platform::menus {

struct Layout {
    SIZE size;
    std::vector<RECT> boxes;       // one for each item
    std::vector<int32_t> keysAt;   // where the names of keys begin, from the left edge of each item's box
    bool mirrored = false;

    int32_t itemAt(POINT point) const;   // -1 for none
};

Layout layOutBar(const std::vector<Item>& items, int32_t width);
Layout layOutPopup(const std::vector<Item>& items, int32_t maximumHeight, bool mirrored);

struct Showing {
    int32_t selected = -1;
    bool letters = false;   // underline the letters that choose items
};
void paintBar(HDC context, POINT origin, const std::vector<Item>& items, const Layout& layout, Showing showing);
void paintPopup(HDC context, const std::vector<Item>& items, const Layout& layout, Showing showing);

uint32_t letterOf(const Item& item);   // the one after "&", as a capital; 0 for none

}   // namespace platform::menus
