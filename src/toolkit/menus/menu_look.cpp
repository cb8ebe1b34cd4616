/*
 * Measures the items of menu bars and pop-ups, and paints them. Laying out gives one box for each
 * item, in the same order; painting finds the box by the item's index, so items and layout have to
 * come from the same list. Boxes count from the menu's own corner, and only the painting of a bar
 * moves them to their place in the window. Both steps choose fonts through the same helper, so a
 * bold label is also measured in bold. Menus that run from right to left are laid out from the
 * left first and then mirrored as a whole.
 */
#include "toolkit/menus/menu_look.h"

#include <algorithm>

#include "toolkit/contexts.h"
#include "toolkit/controls/control.h"
#include "toolkit/drawing.h"
#include "toolkit/font.h"
#include "toolkit/look.h"
#include "toolkit/window.h"
#include "toolkit/windows/strokes.h"

namespace platform::menus {

namespace {

constexpr int32_t bar_padding = 8;                   // at both sides of an item's text
constexpr int32_t frame = 4;                         // around all items of a pop-up, its line included
// Both rooms are kept in a row without a check mark or arrow, too, so that the labels of a column
// begin at one line.
constexpr int32_t sign_room = 26, arrow_room = 22;   // before and after the text
constexpr int32_t key_gap = 24;                      // between the longest text and the keys
// `above_text` counts twice, above and below: a text 16 pixels high makes a row of 24.
constexpr int32_t above_text = 4, separator_height = 9;

// A context with the font of menus, and a bold one for the default item.
class Text {
public:
    explicit Text(HDC context) : context_(context), before_(SelectObject(context, messageFont())) {}
    ~Text() {
        // The former font goes back first, since a font mustn't be deleted while a context has it
        // selected.
        SelectObject(context_, before_);
        if (bold_) DeleteObject(bold_);
    }
    // Declaring this also rules out copies, and two of them would delete the same bold font.
    Text& operator=(Text&&) = delete;

    void choose(const Item& item) {
        const bool isDefault = item.flags & MF_DEFAULT;
        // The bold font is made for the first default item and then kept. If it can't be made, the
        // item gets the usual font.
        if (isDefault && !bold_) {
            LOGFONTA font;
            GetObjectA(messageFont(), sizeof font, &font);
            font.weight = FW_BOLD;
            bold_ = CreateFontIndirectA(&font);
        }
        SelectObject(context_, isDefault && bold_ ? bold_ : messageFont());
    }
    // Measures in the font selected at the moment, so `choose` comes first for a label.
    // DT_CALCRECT draws nothing, and the mark before a letter takes no width.
    SIZE sizeOf(std::string_view text) const {
        RECT box;
        DrawTextA(context_, text.data(), static_cast<int32_t>(text.size()), &box, DT_CALCRECT | DT_SINGLELINE);
        return {box.width(), box.height()};
    }
    HDC context() const { return context_; }

private:
    HDC context_;
    HGDIOBJ before_;
    HFONT bold_ = 0;
};

SIZE sizeOf(HBITMAP picture) {
    // Zeroed, so that a handle which isn't a bitmap gives an empty size.
    BITMAP bitmap{};
    GetObjectA(picture, sizeof bitmap, &bitmap);
    return {bitmap.width, bitmap.height};
}

SIZE labelSize(Text& text, const Item& item) {
    if (item.picture) return sizeOf(item.picture);
    text.choose(item);
    return text.sizeOf(item.label());
}

// Needs the final width in `size`. At a width of 200 a box from 10 to 60 goes to 140 to 190.
// `keysAt` stays as it is, since it counts from the side where reading begins.
void mirror(Layout& layout) {
    layout.mirrored = true;
    for (RECT& box : layout.boxes) {
        const int32_t left = layout.size.cx - box.right;
        box.right = layout.size.cx - box.left;
        box.left = left;
    }
}

// Without the marks of letters, for a menu that is used with the mouse.
std::string withoutMarks(std::string_view label) {
    std::string plain;
    for (size_t index = 0; index < label.size(); ++index) {
        // A mark is skipped and the character after it taken as it is: "&File" becomes "File", and
        // "A&&B" becomes "A&B". A mark at the very end is dropped.
        if (label[index] == '&' && ++index == label.size()) break;
        plain += label[index];
    }
    return plain;
}

void drawPicture(HDC context, const RECT& box, HBITMAP picture) {   // in the middle of the box
    const SIZE size = sizeOf(picture);
    // The picture keeps its size, and SRCCOPY takes its ground along, so the colour of a selection
    // shows only around it.
    BitBlt(context, box.left + (box.width() - size.cx) / 2, box.top + (box.height() - size.cy) / 2, size.cx, size.cy,
           OnBitmap(picture), 0, 0, SRCCOPY);
}

void drawLabel(Text& text, const RECT& box, const Item& item, uint32_t format, bool letters) {
    if (item.picture) return drawPicture(text.context(), box, item.picture);
    text.choose(item);
    RECT place = box;
    // `withoutMarks` has already turned "&&" into "&". DT_NOPREFIX keeps `DrawTextA` from taking
    // that one for a mark again.
    const std::string label = letters ? std::string(item.label()) : withoutMarks(item.label());
    DrawTextA(text.context(), label.c_str(), -1, &place,
              format | DT_SINGLELINE | DT_VCENTER | (letters ? 0 : DT_NOPREFIX));
}

bool isBright(const Item& item, bool selected) {
    return selected && item.isEnabled();
}

// Sets the text colour for what is drawn next, so it goes before the label. Only a selected item
// gets a ground of its own; a disabled one gets the paler shade and keeps its grey text.
void prepare(HDC context, const Item& item, const RECT& box, bool selected) {
    if (selected) FillRect(context, &box, GetSysColorBrush(item.isEnabled() ? COLOR_HIGHLIGHT : over_shade));
    SetTextColor(context, GetSysColor(isBright(item, selected) ? COLOR_HIGHLIGHTTEXT
                                      : item.isEnabled()       ? COLOR_MENUTEXT
                                                               : COLOR_GRAYTEXT));
}

void drawSign(HDC context, const RECT& box, const Item& item, bool selected) {
    if (!(item.flags & MF_CHECKED)) return;
    DrawFrameControl(context, &box, DFC_MENU,
                     (item.flags & MFT_RADIOCHECK ? DFCS_MENUBULLET : DFCS_MENUCHECK) |
                         (item.isEnabled() ? 0 : DFCS_INACTIVE) | (isBright(item, selected) ? DFCS_HOT : 0));
}

void drawArrow(HDC context, const RECT& box, const Item& item, bool mirrored, bool selected) {
    // The two strokes meet at `tip`: at 1.5 the arrow points to the right, in a mirrored menu at
    // -1.5 to the left.
    const float back = mirrored ? 1.5f : -1.5f, tip = -back;
    const windows::Stroke arrow[] = {{back, -3.5f, tip, 0}, {tip, 0, back, 3.5f}};
    windows::drawStrokes(context, box, arrow, 1.5f,
                         GetSysColor(isBright(item, selected) ? COLOR_HIGHLIGHTTEXT : COLOR_WINDOWFRAME));
}

void drawPopupItem(Text& text, const Item& item, const RECT& box, int32_t keyAt, bool mirrored, Showing showing,
                   bool selected) {
    const HDC context = text.context();
    // A part of the item, from the side where reading begins.
    const auto part = [&](int32_t from, int32_t to) {
        // In a box from 0 to 200 the first 26 pixels are 0 to 26, or 174 to 200 when mirrored.
        return mirrored ? RECT{box.right - to, box.top, box.right - from, box.bottom}
                        : RECT{box.left + from, box.top, box.left + to, box.bottom};
    };
    if (item.isSeparator()) {
        RECT line = box.grownBy(-4, 0);
        // In a box from 0 to 9 the line fills 4 to 5. A separator returns before `prepare`, so it
        // never looks selected.
        line.top = (box.top + box.bottom) / 2;
        line.bottom = line.top + 1;
        FillRect(context, &line, GetSysColorBrush(COLOR_3DLIGHT));
        return;
    }
    prepare(context, item, box, selected);
    const uint32_t side = mirrored ? DT_RIGHT | DT_RTLREADING : DT_LEFT;
    drawSign(context, part(0, sign_room), item, selected);
    RECT label = part(sign_room, box.width() - arrow_room);
    // `drawPicture` centres in its box. One just as wide as the picture makes it begin where the
    // texts do.
    if (item.picture) label = part(sign_room, sign_room + sizeOf(item.picture).cx);
    drawLabel(text, label, item, side, showing.letters);
    if (!item.key().empty()) {
        RECT key = part(keyAt, box.width());
        // The label of a default item leaves the bold font selected.
        SelectObject(context, messageFont());
        if (!isBright(item, selected)) SetTextColor(context, GetSysColor(COLOR_GRAYTEXT));
        DrawTextA(context, item.key().data(), static_cast<int32_t>(item.key().size()), &key,
                  side | DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
    }
    if (item.below) drawArrow(context, part(box.width() - arrow_room, box.width()), item, mirrored, selected);
}

}   // namespace

// The point counts from the menu's corner, like the boxes. A separator is found as well; -1 means
// that the point is in no box.
int32_t Layout::itemAt(POINT point) const {
    const auto found = std::ranges::find_if(boxes, [&](const RECT& box) { return box.contains(point); });
    return found == boxes.end() ? -1 : static_cast<int32_t>(found - boxes.begin());
}

Layout layOutBar(const std::vector<Item>& items, int32_t width) {
    const WindowContext screen(0);
    Text text(screen);
    const int32_t height = GetSystemMetrics(SM_CYMENU);
    Layout layout;
    int32_t x = 0, y = 0;
    size_t firstAtRight = SIZE_MAX;   // from this one on they stand at the other end of the row
    const auto endRow = [&] {
        // Moves the items at the end of the row by the room that is left: with a width of 500 and
        // `x` at 300 by 200, so the last one ends at 500. A row wider than the bar stays in place.
        for (size_t each = firstAtRight; each < layout.boxes.size(); ++each)
            layout.boxes[each] = layout.boxes[each].movedBy(std::max(width - x, 0), 0);
        firstAtRight = SIZE_MAX;
    };
    for (const Item& item : items) {
        const int32_t wide = labelSize(text, item).cx + 2 * bar_padding;
        // `x > 0` lets an item that is wider than the whole bar stay first in its row, instead of
        // leaving an empty row above it.
        if (x > 0 && (x + wide > width || item.flags & (MF_MENUBREAK | MF_MENUBARBREAK))) {
            endRow();
            x = 0;
            y += height;
        }
        if (item.flags & MF_RIGHTJUSTIFY && firstAtRight == SIZE_MAX) firstAtRight = layout.boxes.size();
        layout.boxes.push_back({x, y, x + wide, y + height});
        x += wide;
    }
    endRow();
    // Even a menu without items gets the height of one row.
    layout.size = {width, y + height};
    if (!items.empty() && items.front().flags & MFT_RIGHTORDER) mirror(layout);
    return layout;
}

Layout layOutPopup(const std::vector<Item>& items, int32_t maximumHeight, bool mirrored) {
    const WindowContext screen(0);
    Text text(screen);
    Layout layout;
    const int32_t textHeight = text.sizeOf("X").cy;
    int32_t left = frame, y = frame, labels = 0, keys = 0, bottom = frame;
    const auto endColumn = [&] {
        // Counted from the side of the column. With labels up to 100 wide the keys begin at 26 +
        // 100 + 24 = 150; keys of 60 then make the column 150 + 60 + 22 = 232 wide, and without
        // keys it is 26 + 100 + 22 = 148.
        const int32_t keyAt = sign_room + labels + key_gap;
        const int32_t right = left + (keys ? keyAt + keys : sign_room + labels) + arrow_room;
        // `keysAt` has one entry for each box that is finished, so its size is the index of the
        // first box in this column.
        while (layout.keysAt.size() < layout.boxes.size()) {
            layout.boxes[layout.keysAt.size()].right = right;
            layout.keysAt.push_back(keyAt);
        }
        bottom = std::max(bottom, y);
        left = right;
        labels = keys = 0;
        y = frame;
    };
    for (const Item& item : items) {
        const SIZE size = item.isSeparator() ? SIZE{} : labelSize(text, item);
        const int32_t height = item.isSeparator() ? separator_height : std::max(size.cy, textHeight) + 2 * above_text;
        const bool isFull = y + height + frame > maximumHeight;
        // The first item of a column stays there even if it is too high by itself, else an empty
        // column would come before it.
        if (y > frame && (isFull || item.flags & (MF_MENUBREAK | MF_MENUBARBREAK))) endColumn();
        labels = std::max(labels, size.cx);
        if (!item.key().empty()) keys = std::max(keys, text.sizeOf(item.key()).cx);
        // The right side is set by `endColumn`, once the widest label and key of the column are
        // known.
        layout.boxes.push_back({left, y, left, y + height});
        y += height;
    }
    // Finishes the last column. For an empty list this leaves a pop-up of 56 by 8 pixels: both
    // rooms and the frame.
    endColumn();
    layout.size = {left + frame, bottom + frame};
    if (mirrored) mirror(layout);
    return layout;
}

void paintBar(HDC context, POINT origin, const std::vector<Item>& items, const Layout& layout, Showing showing) {
    const RECT all{origin.x, origin.y, origin.x + layout.size.cx, origin.y + layout.size.cy};
    FillRect(context, &all, GetSysColorBrush(COLOR_MENU));
    Text text(context);
    // Otherwise each text would paint its own ground over the colour of the selection.
    SetBkMode(context, TRANSPARENT);
    for (size_t index = 0; index < items.size() && index < layout.boxes.size(); ++index) {
        const RECT box = layout.boxes[index].movedBy(origin.x, origin.y);
        if (box.bottom > all.bottom) continue;   // the bar hasn't grown yet
        prepare(context, items[index], box, static_cast<int32_t>(index) == showing.selected);
        drawLabel(text, box, items[index], DT_CENTER, showing.letters);
    }
}

void paintPopup(HDC context, const std::vector<Item>& items, const Layout& layout, Showing showing) {
    const RECT all{0, 0, layout.size.cx, layout.size.cy};
    FillRect(context, &all, GetSysColorBrush(COLOR_MENU));
    // This line is one pixel wide and the boxes begin `frame` pixels from the edge, so a selected
    // item doesn't cover it.
    FrameRect(context, &all, GetSysColorBrush(COLOR_BTNSHADOW));
    Text text(context);
    SetBkMode(context, TRANSPARENT);
    for (size_t index = 0; index < items.size() && index < layout.boxes.size(); ++index)
        drawPopupItem(text, items[index], layout.boxes[index], layout.keysAt[index], layout.mirrored, showing,
                      static_cast<int32_t>(index) == showing.selected);
}

uint32_t letterOf(const Item& item) {
    return controls::letterOf(item.label());
}

}   // namespace platform::menus
