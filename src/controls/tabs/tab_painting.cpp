// What the tab control looks like: the selected tab opens into the display area, the others are text.
//
// A program's own colours fill the tabs. Where the parent draws them, edges and the focus are still the control's.

#include "controls/fonts/fonts.h"
#include "controls/tabs/tab_window.h"
#include "toolkit/contexts.h"
#include "toolkit/controls/control.h"
#include "toolkit/look.h"

using namespace platform;

namespace tabs {

namespace {

constexpr int32_t selected_growth = 2;   // of the selected tab, on its three outer sides

int32_t turnOf(Reading reading) {   // in tenths of a degree
    return reading == Reading::across ? 0 : reading == Reading::up ? 900 : 2700;
}

// A tab's box that is larger: away from the display area, towards its neighbours, into the display area.
RECT grown(const RECT& box, Side side, int32_t outwards, int32_t beside, int32_t inwards) {
    // Negative amounts shrink the box. At the top, {10, 2, 60, 22} grown by 2, 2 and 1 becomes {8,
    // 0, 62, 23}.
    switch (side) {
    case Side::left: return {box.left - outwards, box.top - beside, box.right + inwards, box.bottom + beside};
    case Side::top: return {box.left - beside, box.top - outwards, box.right + beside, box.bottom + inwards};
    case Side::right: return {box.left - inwards, box.top - beside, box.right + outwards, box.bottom + beside};
    case Side::bottom: break;
    }
    return {box.left - beside, box.top - inwards, box.right + beside, box.bottom + outwards};
}

RECT edgeOf(RECT box, Side side, int32_t width) {
    switch (side) {
    case Side::left: box.right = box.left + width; break;
    case Side::top: box.bottom = box.top + width; break;
    case Side::right: box.left = box.right - width; break;
    case Side::bottom: box.top = box.bottom - width; break;
    }
    return box;
}

// Every second pixel becomes the ground.
void fade(HDC context, const RECT& place, COLORREF ground) {
    constexpr uint32_t pattern_and = 0x00A000C9, pattern_or = 0x00FA0089;
    constexpr uint16_t rows[8] = {0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55};
    const HBITMAP bitmap = CreateBitmap(8, 8, 1, 1, rows);
    const HBRUSH pattern = CreatePatternBrush(bitmap);
    const HGDIOBJ before = SelectObject(context, pattern);
    // A brush made from a one-colour bitmap takes its two colours from the context: text colour
    // for bits of 0, background colour for bits of 1. The first pass ANDs with black and white,
    // which blackens half the pixels and keeps the rest. The second ORs the ground into the black
    // ones and black, which changes nothing, into the others.
    const COLORREF text = SetTextColor(context, 0), back = SetBkColor(context, 0xFFFFFF);
    PatBlt(context, place.left, place.top, place.width(), place.height(), pattern_and);
    SetTextColor(context, ground);
    SetBkColor(context, 0);
    PatBlt(context, place.left, place.top, place.width(), place.height(), pattern_or);
    SetTextColor(context, text);
    SetBkColor(context, back);
    // The brush has to leave the context before it can be deleted.
    SelectObject(context, before);
    DeleteObject(pattern);
    DeleteObject(bitmap);
}

}   // namespace

WithFont::WithFont(HDC context, LOGFONTA font, int32_t turn) : context_(context) {
    // The font came by value, so the turn doesn't reach the control's own description of it.
    font.escapement = turn;
    font_ = shCreateFontIndirect(&font);
    before_ = SelectObject(context, font_);
}

WithFont::~WithFont() {
    // The former font goes back first, because a font that is still selected can't be deleted. The
    // context has to outlive this object.
    SelectObject(context_, before_);
    DeleteObject(font_);
}

void TabControl::paint(HDC context) const {
    RECT part;
    GetClipBox(context, &part);
    // Brings back the background mode and the text colours that the drawing below changes.
    const int32_t level = SaveDC(context);
    SetBkMode(context, TRANSPARENT);
    fill(context, part, backgroundColor_);
    drawFrame(context);
    for (const bool onSecondSide : {false, true}) {
        // Made when the first tab of this side needs painting, so a side with nothing in the
        // clipped part costs no font. It ends with the pass, which puts the former font back
        // before the other side selects its own.
        std::optional<WithFont> font;   // both sides may be read in different directions
        for (int32_t i = first_; i < count(); ++i) {
            if (i == selected_ || isOnSecondSide(i) != onSecondSide || !tab(i).isVisible ||
                tab(i).place.within(part).isEmpty())
                continue;
            if (!font) font.emplace(context, labelFont_, turnOf(readingOf(i)));
            drawTab(context, i);
        }
    }
    // After the others, because it overlaps its neighbours by 2 pixels. When the line has been
    // scrolled past it, its place is outdated and it isn't drawn.
    if (isTab(selected_) && selected_ >= first_ && tab(selected_).isVisible) {
        const WithFont font(context, selectedFont_, turnOf(readingOf(selected_)));
        drawSelected(context);
    }
    if (hasArrows_) drawArrows(context);
    RestoreDC(context, level);
}

void TabControl::drawFrame(HDC context) const {
    constexpr int32_t inside = 2;   // from this line to the display area
    // With a row of 20 at the top the margin is 24 and the line stands at 22, right below the
    // tabs, which end there. A side without tabs has its line at the window's edge.
    const auto edge = [](bool hasTabs, int32_t margin) { return hasTabs ? margin - inside : 0; };
    const bool isBeside = isUpright();
    const Side first = firstSide();
    const RECT frame{edge(first == Side::left, margins_.left), edge(first == Side::top, margins_.top),
                     client_.right - edge(first == Side::right || (hasTwoSides() && isBeside), margins_.right),
                     client_.bottom - edge(first == Side::bottom || (hasTwoSides() && !isBeside), margins_.bottom)};
    if (!frame.isEmpty()) FrameRect(context, &frame, GetSysColorBrush(COLOR_3DLIGHT));
}

bool TabControl::followsNeighbour(int32_t index) const {
    // Hidden tabs are skipped, and so are those scrolled away. The first tab of a row has no
    // neighbour, since the one before it stands in another row.
    int32_t before = index - 1;
    while (before >= first_ && !tab(before).isVisible) --before;
    return before >= first_ && tab(before).row == tab(index).row && sideOf(before) == sideOf(index);
}

void TabControl::drawTab(HDC context, int32_t index) const {
    const RECT place = tab(index).place;
    const Side side = sideOf(index);
    const bool isHot = index == hotTab_,
               hasUsualColor = tab(index).color.value_or(tabColor_) == GetSysColor(COLOR_BTNFACE);
    // A tab in a colour of the program's own keeps it under the mouse; the shade is for those in
    // the usual button colour.
    const COLORREF ground = isHot && hasUsualColor ? GetSysColor(over_shade) : tab(index).color.value_or(tabColor_);
    // One pixel at the outer edge stays in the background colour, which sets the rows apart.
    fill(context, grown(place, side, -1, 0, 0), ground);
    if (followsNeighbour(index))   // a line between two tabs
        fillInSystemColor(context, edgeOf(grown(place, side, -4, 0, -3), isUpright() ? Side::top : Side::left, 1),
                          COLOR_3DLIGHT);
    if (has(TCS_OWNERDRAWFIXED))
        letParentDraw(context, index, grown(place, side, -selected_growth, -selected_growth, 0));
    else
        drawContent(context, index, ground);
    const RECT focus = place.grownBy(-1, -1);
    // DrawFocusRect() inverts, so a second call on the same pixels would erase the frame. The
    // fresh ground above makes each painting start anew.
    if (index == focused_) DrawFocusRect(context, &focus);
}

void TabControl::drawSelected(HDC context) const {
    const int32_t index = selected_;
    const RECT place = tab(index).place;
    const Side side = sideOf(index);
    const COLORREF ground = tab(index).color.value_or(tabColor_);
    const RECT whole = grown(place, side, selected_growth, selected_growth, 1);   // over the line of the display area
    fill(context, whole, ground);
    for (const Side beside : {isUpright() ? Side::top : Side::left, isUpright() ? Side::bottom : Side::right})
        fillInSystemColor(context, edgeOf(whole, beside, 1), COLOR_3DLIGHT);
    // Drawn after the lines beside the tab, so that it covers their outer ends.
    fillInSystemColor(context, edgeOf(whole, side, 2), COLOR_HIGHLIGHT);
    if (has(TCS_OWNERDRAWFIXED))
        letParentDraw(context, index, grown(place, side, 0, 0, selected_growth));
    else
        drawContent(context, index, ground);
    const RECT focus = place.grownBy(-1, -1);
    if (index == focused_) DrawFocusRect(context, &focus);
}

void TabControl::letParentDraw(HDC context, int32_t index, const RECT& face) const {
    const Tab& drawn = tab(index);
    const uint32_t state = (index == selected_ ? ODS_SELECTED : 0) | (index == focused_ ? ODS_FOCUS : 0) |
                           (drawn.isDisabled ? ODS_DISABLED : 0);
    controls::drawByParent(window_, context, face, ODT_TAB, state, 0, index, static_cast<uintptr_t>(drawn.value));
}

void TabControl::drawContent(HDC context, int32_t index, COLORREF ground) const {
    const Tab& drawn = tab(index);
    POINT shift;
    // The tab has grown outwards by 2, while contentOf() works from its plain place; picture and
    // label move by the same 2.
    if (index == selected_) switch (position_) {
        case Position::top:
        case Position::top_and_bottom: shift.y = -2; break;
        case Position::right: shift.x = 2; break;
        case Position::bottom: shift.y = 2; break;
        case Position::left:
        case Position::left_and_right: shift.x = -2; break;
        }
    const Content content = contentOf(index);
    drawPicture(context, drawn, content.picture.movedBy(shift.x, shift.y), ground);
    SetTextColor(context, drawn.isDisabled ? GetSysColor(COLOR_GRAYTEXT) : drawn.textColor.value_or(textColor_));
    // A width of 0 also stands for a tab without a label. drawLabel() relies on this test, as it
    // uses the label without asking whether there is one.
    if (drawn.text.cx) drawLabel(context, index, content.label.movedBy(shift.x, shift.y));
}

void TabControl::drawPicture(HDC context, const Tab& tab, const RECT& place, COLORREF ground) const {
    // An empty box means that measure() found no picture, so the image list isn't touched.
    // Otherwise the tab's own bitmap wins over its image, as it does there. Pictures aren't turned
    // with the label: the box has their own width and height again.
    if (place.isEmpty()) return;
    if (tab.bitmap)
        BitBlt(context, place.left, place.top, place.width(), place.height(), OnBitmap(context, tab.bitmap), 0, 0,
               SRCCOPY);
    else
        KZImageList_Draw(images_, tab.image, context, place.left, place.top, ILD_TRANSPARENT);
    // Last, because it works on the pixels that the picture has just left.
    if (tab.isDisabled) fade(context, place, ground);
}

void TabControl::drawLabel(HDC context, int32_t index, const RECT& place) const {
    const Reading reading = readingOf(index);
    const int32_t height = metricsOf(context).height;
    int32_t top = 0;
    for (const std::string_view line : linesOf(*tab(index).label)) {
        const auto length = static_cast<int32_t>(line.size());
        const int32_t left = tab(index).text.cx - sizeOfLine(context, line).cx, start = has(TCS_FORCELABELLEFT) ? 0
                                                                                        : has(TCSX_ALIGNEND)    ? left
                                                                                                             : left / 2;
        // TextOutA() starts at the top left corner of the text, which turns with the font. Further
        // lines go to the right when reading up and to the left when reading down.
        switch (reading) {
        case Reading::across: TextOutA(context, place.left + start, place.top + top, line.data(), length); break;
        case Reading::up: TextOutA(context, place.left + top, place.bottom - start, line.data(), length); break;
        case Reading::down: TextOutA(context, place.right - top, place.top + start, line.data(), length); break;
        }
        top += height;
    }
}

// Tabs that reach below them end there.
void TabControl::drawArrows(HDC context) const {
    RECT ground = nextArrow_.with(previousArrow_);
    // The arrows may be lower than the tabs. With arrows of 17 and tabs of 20, the ground grows
    // inwards by 20 + 2 - 17 = 5 and reaches 22, where the tabs end, so nothing of a tab shows
    // below the arrows.
    ground =
        grown(ground, firstSide(), 0, 0, isUpright() ? height_ + 2 - ground.width() : height_ + 2 - ground.height());
    fill(context, ground, backgroundColor_);
    const auto draw = [&](const RECT& place, uint32_t arrow, uint32_t direction) {
        // Pressed wins over hot, but just while the pointer is on the arrow; once it slides off,
        // the arrow no longer looks pushed.
        const uint32_t state = arrow == pressed_ && isOverPressed_ ? DFCS_PUSHED : arrow == hotArrow_ ? DFCS_HOT : 0;
        DrawFrameControl(context, &place, DFC_SCROLL, direction | state);
    };
    draw(nextArrow_, TCHT_ONNEXTARROW, isUpright() ? DFCS_SCROLLDOWN : DFCS_SCROLLRIGHT);
    draw(previousArrow_, TCHT_ONPREVARROW, isUpright() ? DFCS_SCROLLUP : DFCS_SCROLLLEFT);
}

}   // namespace tabs
