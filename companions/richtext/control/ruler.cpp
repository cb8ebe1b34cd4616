/*
 * Draws the ruler with its indent marks and the strip of tab stops, and lets the mouse change
 * both. A press picks a mark or tab, drag moves its picture alone, and release writes the result
 * into the paragraph format, while cancel drops it. All of them convert between twips and pixels
 * with the text edge from place and the scrolling from the last paint, so both must come before a
 * press.
 */
#include "control/ruler.h"

#include <algorithm>
#include <utility>

#include "platform/profile.h"
#include "toolkit/font.h"
#include "toolkit/input.h"
#include "toolkit/look.h"
#include "toolkit/screen.h"
#include "toolkit/window.h"

namespace richtext {

namespace {

constexpr int32_t ruler_height = 22, strip_height = 14, mark_size = 5;
constexpr int32_t per_inch = platform::screen_pixels_per_inch;

}   // namespace

// The heights add up because paint puts the strip below the ruler. With both switched off the
// height is 0.
int32_t Ruler::height() const {
    return (editor_.settings.hasRuler ? ruler_height : 0) + (editor_.settings.hasTabBar ? strip_height : 0);
}

void Ruler::place(const RECT& place, int32_t textLeft, int32_t textRight) {
    textRight_ = textRight;
    place_ = place;
    textLeft_ = textLeft;
}

// At 96 pixels to the inch, 720 twips are 48 pixels to the right of the text edge, less what is
// scrolled away.
int32_t Ruler::xOf(int32_t twips) const {
    return textLeft_ - scrolled_ + twips * per_inch / twips_per_inch;
}
// Rounds to the nearest step of 90 twips: 130 becomes 90, and 140 becomes 180. Places left of the
// text edge become 0.
int32_t Ruler::twipsAt(int32_t x) const {   // in steps of a sixteenth of an inch
    constexpr int32_t step = twips_per_inch / 16;
    const int32_t twips = (x - textLeft_ + scrolled_) * twips_per_inch / per_inch;
    return (std::max(twips, 0) + step / 2) / step * step;
}

// If words wrap, the width is that of the text area on the screen; otherwise it is the page
// without its margins.
int32_t Ruler::textWidth() const {
    if (editor_.settings.wrapsWords) return (textRight_ - textLeft_) * twips_per_inch / per_inch;
    const Page page = editor_.page();
    return page.width - page.left - page.right;
}

// The dragged mark follows the mouse, as the format stays unchanged until release. The first line
// is kept relative to the left indent, and the right indent is measured inwards from the right
// edge.
int32_t Ruler::xOf(Mark mark) const {
    if (mark == dragged_) return draggedX_;
    const ParagraphFormat& own = editor_.paragraphFormat();
    return xOf(mark == first_line ? own.left + own.first : mark == left ? own.left : textWidth() - own.right);
}

void Ruler::paint(HDC context, int32_t scrolled) {
    if (place_.isEmpty()) return;
    // Kept for the mouse, which has to find the marks where they were last drawn.
    scrolled_ = scrolled;
    const int32_t level = SaveDC(context);
    IntersectClipRect(context, place_.left, place_.top, place_.right, place_.bottom);
    platform::fillInSystemColor(context, place_, COLOR_BTNFACE);
    SetBkMode(context, TRANSPARENT);
    SetTextColor(context, GetSysColor(COLOR_GRAYTEXT));
    int32_t top = place_.top;
    if (editor_.settings.hasRuler) {
        const RECT scale{place_.left, top + 4, place_.right, top + ruler_height - 5};
        platform::fillInSystemColor(context, scale, COLOR_WINDOW);
        // Inches in eighths, or centimetres in halves, as the country measures.
        char measure[4] = "";
        GetProfileStringA("intl", "iMeasure", "0", measure, sizeof measure);
        const bool isInches = *measure == '1';
        const int32_t parts = isInches ? 8 : 2;
        const HGDIOBJ before = SelectObject(context, platform::messageFont());
        for (int32_t i = 1;; ++i) {
            // Half a centimetre is 1440 * 50 / 254, so the first part is at 283 twips and the
            // second, a whole centimetre, at 566. Multiplying by i before dividing keeps the
            // rounding from adding up along the ruler.
            const int32_t twips = isInches ? i * twips_per_inch / parts : i * twips_per_inch * 50 / 254;
            const int32_t x = xOf(twips);
            // The one way out of the loop: x grows with i until it passes the right edge.
            if (x >= place_.right) break;
            const int32_t middle = (scale.top + scale.bottom) / 2;
            // Parts between whole units get a short line, whole units their number.
            if (i % parts) {
                platform::fillInSystemColor(context, {x, middle - 2, x + 1, middle + 2}, COLOR_BTNSHADOW);
                continue;
            }
            const std::string number = std::to_string(i / parts);
            RECT box{x - 12, scale.top, x + 12, scale.bottom};
            DrawTextA(context, number.c_str(), -1, &box, DT_CENTER | DT_VCENTER | DT_SINGLELINE);
        }
        SelectObject(context, before);
        const HGDIOBJ brush = SelectObject(context, GetSysColorBrush(COLOR_WINDOWFRAME)),
                      pen = SelectObject(context, GetStockObject(NULL_PEN));
        for (const Mark mark : {first_line, left, right}) {
            // The first line's mark hangs from the top and points down; the other two stand at the
            // bottom and point up. They can share an x and still be told apart.
            const int32_t x = xOf(mark), y = mark == first_line ? top + 2 : top + ruler_height - 2,
                          way = mark == first_line ? 1 : -1;
            const POINT corners[] = {{x - mark_size, y}, {x + mark_size, y}, {x, y + way * (mark_size + 2)}};
            Polygon(context, corners, 3);
        }
        SelectObject(context, brush);
        SelectObject(context, pen);
        top += ruler_height;
    }
    if (editor_.settings.hasTabBar) {
        const auto draw = [&](int32_t x) {
            platform::fillInSystemColor(context, {x, top + 2, x + 2, top + 9}, COLOR_WINDOWFRAME);
            platform::fillInSystemColor(context, {x, top + 7, x + 7, top + 9}, COLOR_WINDOWFRAME);
        };
        // A tab that is being moved is drawn at the mouse and left out at its old place. Until it
        // has moved far enough, it stays where it was.
        const bool isDragged = dragged_ == tab && isMoved_;
        if (isDragged) draw(draggedX_);
        for (const int32_t each : editor_.paragraphFormat().tabs)
            if (!isDragged || each != tab_) draw(xOf(each));
        // Those that are there by themselves.
        for (int32_t usual = 0; usual < textWidth(); usual += twips_per_inch / 2)
            if (editor_.paragraphFormat().tabs.empty() || usual > editor_.paragraphFormat().tabs.back())
                platform::fillInSystemColor(context, {xOf(usual), top + 8, xOf(usual) + 1, top + 10}, COLOR_BTNSHADOW);
    }
    platform::fillInSystemColor(context, {place_.left, place_.bottom - 1, place_.right, place_.bottom}, COLOR_3DLIGHT);
    RestoreDC(context, level);
}

bool Ruler::press(POINT point) {
    if (!place_.contains(point)) return false;
    // The click is used up without effect, so it isn't taken for one in the text.
    if (editor_.settings.isDisplayOnly) return true;
    // Keeps where the mouse went down apart from where the mark is drawn: the first decides
    // whether it has moved, the second where it will end. The capture brings in moves outside the
    // window too.
    const auto take = [&](Mark mark, int32_t x, bool isMoved) {
        dragged_ = mark;
        pressedX_ = point.x;
        draggedX_ = x;
        isMoved_ = isMoved;
        SetCapture(editor_.window);
        InvalidateRect(editor_.window, &place_, 0);
        return true;
    };
    const bool isInStrip = editor_.settings.hasTabBar && point.y >= place_.bottom - strip_height;
    if (isInStrip) {
        const auto& tabs = editor_.paragraphFormat().tabs;
        const auto near =
            std::ranges::find_if(tabs, [&](int32_t each) { return std::abs(xOf(each) - point.x) <= mark_size; });
        tab_ = near == tabs.end() ? 0 : *near;
        // A tab_ of 0 means a new tab, which counts as moved from the start, so that a mere click
        // sets it. An existing one doesn't, and release removes it if it is clicked without being
        // dragged.
        return take(tab, point.x, !tab_);
    }
    const bool isAbove = point.y < place_.top + ruler_height / 2;
    const auto isNear = [&](Mark mark) { return std::abs(xOf(mark) - point.x) <= mark_size + 1; };
    // The first line and the left indent often share an x, so the upper half prefers the first
    // line and the lower half the left indent. The last test still finds the first line from below
    // when nothing else is near.
    const Mark mark = isAbove && isNear(first_line) ? first_line
                      : isNear(left)                ? left
                      : isNear(right)               ? right
                      : isNear(first_line)          ? first_line
                                                    : none;
    return mark == none || take(mark, xOf(mark), false);
}

bool Ruler::drag(POINT point) {
    if (dragged_ == none) return false;
    // Small tremors of the hand don't count as a drag. Once the distance is reached the flag stays
    // set, even if the mouse returns to where it began.
    isMoved_ |= std::abs(point.x - pressedX_) >= GetSystemMetrics(SM_CXDRAG);
    if (!isMoved_) return true;
    draggedX_ = std::clamp(point.x, xOf(0), place_.right);
    InvalidateRect(editor_.window, &place_, 0);
    return true;
}

void Ruler::cancel() {
    if (std::exchange(dragged_, none) != none) InvalidateRect(editor_.window, &place_, 0);
}

bool Ruler::release() {
    // Cleared before the format changes, so that later painting takes the mark's place from the
    // format again.
    const Mark mark = std::exchange(dragged_, none);
    if (mark == none) return false;
    // A click on an indent mark changes nothing, but one on a tab must go on, since that is how it
    // is removed.
    if (mark != tab && !isMoved_) return true;
    const int32_t place = twipsAt(draggedX_);
    editor_.formatParagraphs([&](ParagraphFormat& changed) {
        // With a left indent of 720, dropping the mark at 360 gives -360, a hanging indent. Moving
        // the left mark keeps this difference, so the first line moves along.
        if (mark == first_line) changed.first = place - changed.left;
        if (mark == left) changed.left = place;
        if (mark == right) changed.right = std::max(textWidth() - place, 0);
        if (mark != tab) return;
        auto& tabs = changed.tabs;
        // Removes the tab from its old place and also one that already stands at the new place, so
        // none is there twice.
        std::erase_if(tabs, [&](int32_t each) { return each == tab_ || (isMoved_ && each == place); });
        // Inserted in ascending order, on which paint relies when it takes the last tab as the
        // furthest. A tab dropped at 0 isn't put back, which deletes it.
        if (isMoved_ && place > 0) tabs.insert(std::ranges::upper_bound(tabs, place), place);
    });
    return true;
}

}   // namespace richtext
