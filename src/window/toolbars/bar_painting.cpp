// Bars and their items on the screen.
//
// Toolbars have no box of their own: dots at their beginning show where they can be taken, and a soft line divides the bar from the
// sheets. A button shows its edge only under the pointer, pressed or switched on.

#include <algorithm>

#include "controls/pictures/picture.h"
#include "objmgr/instances/instance_fields.h"
#include "platform/within_memory.h"
#include "toolkit/contexts.h"
#include "toolkit/font.h"
#include "toolkit/look.h"
#include "toolkit/window.h"
#include "window/toolbars/tool_set.h"

using namespace toolbars;
using namespace system_classes;

namespace {

// `tool_arrow_pressed` isn't among them: while the arrow is pressed, the main part of the button
// doesn't look pressed.
constexpr uint16_t switched_on = tool_pressed | tool_checked | tool_indeterminate;

void line(HDC context, const RECT& box) {
    FillRect(context, &box, GetSysColorBrush(COLOR_3DLIGHT));
}

void paintGrip(HDC context, const RECT& place, int32_t border, bool upright) {
    constexpr int32_t dot = 2, step = 4, margin = 6;
    const int32_t across = (upright ? place.top : place.left) + border + 4;
    const int32_t begin = (upright ? place.left : place.top) + margin,
                  end = (upright ? place.right : place.bottom) - margin;
    // A dot must fit in whole. For a place from 0 to 26 the room is 6 to 20, so dots begin at 6,
    // 10, 14 and 18.
    for (int32_t along = begin; along + dot <= end; along += step) {
        const RECT box =
            upright ? RECT{along, across, along + dot, across + dot} : RECT{across, along, across + dot, along + dot};
        FillRect(context, &box, GetSysColorBrush(COLOR_BTNSHADOW));
    }
}

// A line in the middle of the room that separators make, which follow each other.
void paintSeparator(HDC context, const RECT& room, bool upright) {
    constexpr int32_t margin = 3;
    if (upright) {
        const int32_t middle = (room.top + room.bottom) / 2 - 1;
        line(context, {room.left + margin, middle, room.right - margin, middle + 1});
    } else {
        const int32_t middle = (room.left + room.right) / 2 - 1;
        line(context, {middle, room.top + margin, middle + 1, room.bottom - margin});
    }
}

// Separators are gathered until the next button and then drawn as one line. Those before the first
// button or after the last leave no line, because it takes a button on both sides.
void paintGroup(const FN_TOOLSET& set, const FN_TOOLGROUP& group, HDC context, int32_t barWidth) {
    const FN_TOOLSLOT& slot = *group.slot;
    const bool upright = isUpright(slot.alignment), isFloating = slot.alignment == floating;
    if (!isFloating) paintGrip(context, slot.place, set.measures.border, upright);
    RECT separators;
    int32_t rowTop = -1;
    bool followsButton = false;
    for (const auto& item : group.items) {
        if (!item->isInBar()) continue;
        // A new row shows by its different top. At the first item `rowTop` is still -1, so no line
        // is drawn above it.
        const bool beginsRow = isFloating && item->place.top != rowTop;
        if (beginsRow && rowTop >= 0) {
            // For a row at 30 the line takes pixel row 26, across the whole bar. It divides the
            // rows already, so separators left from the row before are dropped.
            line(context, {0, item->place.top - 4, barWidth, item->place.top - 3});
            separators = {};
        }
        rowTop = item->place.top;
        if (item->isSeparator()) {
            separators = separators.with(item->place);
            continue;
        }
        if (!separators.isEmpty() && followsButton && !(set.flags & set_texts))
            paintSeparator(context, separators, upright);
        separators = {};
        followsButton = true;
        paintItem(set, *item, context);
    }
}

// The soft line beside the sheets.
void paintEdge(HDC context, const RECT& client, uint16_t alignment) {
    // The line lies opposite the docked side: a bar at the left, 40 wide, has it at x = 39.
    // Floating bars get none.
    switch (alignment) {
    case at_left: return line(context, {client.right - 1, 0, client.right, client.bottom});
    case at_top: return line(context, {0, client.bottom - 1, client.right, client.bottom});
    case at_right: return line(context, {0, 0, 1, client.bottom});
    case at_bottom: return line(context, {0, 0, client.right, 1});
    default: return;
    }
}

// ---- items -----------------------------------------------------------------------------------------------------------

bool isDisabled(const FN_TOOLITEM& item) {
    constexpr uint16_t off = tool_disabled | tool_unavailable;
    return item.state & off || item.look().state & off;
}

void paintPicture(const ToolMeasures& measures, HDC context, POINT at, HBITMAP picture, uint32_t transparency,
                  bool disabled) {
    if (!picture) return;
    // 0 means that no color was given, and the button's face is taken. The mask leaves the three
    // color bytes, so a value with a higher bit set can name black, which 0 can't.
    const COLORREF ground = transparency ? transparency & 0xFFFFFF : GetSysColor(COLOR_BTNFACE);
    // A new bitmap, deleted below. If there is none, the picture is drawn as it is.
    const HBITMAP faded = disabled ? platform::fadedPicture(picture, ground) : 0;
    const int32_t level = SaveDC(context);
    // A picture larger than its room is cut off. Restoring the context brings back the old
    // clipping for what is painted next.
    IntersectClipRect(context, at.x, at.y, at.x + measures.pictureWidth, at.y + measures.pictureHeight);
    osDrawTransparentBitmap(context, faded ? faded : picture, at.x, at.y, ground);
    RestoreDC(context, level);
    if (faded) DeleteObject(faded);
}

void paintText(const FN_TOOLSET& set, const FN_TOOLITEM& item, HDC context, bool disabled) {
    const ToolMeasures& m = set.measures;
    const std::string_view text = item.look().buttonText();
    // The room comes from the item, the text from its look, which may be another item. With left
    // 100 and width 60 the text gets 101 to 158.
    RECT place{item.place.left + 1, item.place.top, item.place.left + m.buttonWidth - 2,
               item.place.top + m.buttonHeight - 4};
    const platform::WithObject font(context, set.textFont);
    const int32_t mode = SetBkMode(context, TRANSPARENT);
    const COLORREF color = SetTextColor(context, GetSysColor(disabled ? COLOR_GRAYTEXT : COLOR_BTNTEXT));
    DrawTextA(context, text.data(), static_cast<int32_t>(text.size()), &place, DT_SINGLELINE | DT_CENTER | DT_BOTTOM);
    SetTextColor(context, color);
    SetBkMode(context, mode);
}

uint32_t buttonLook(bool isOn, bool isHot, bool disabled) {
    return DFCS_BUTTONPUSH | DFCS_FLAT | (isOn ? DFCS_PUSHED : 0) | (isHot && !disabled ? DFCS_HOT : 0);
}

}   // namespace

void toolbars::paintItem(const FN_TOOLSET& set, const FN_TOOLITEM& item, HDC context) {
    // A control with an arrow is left to its own window, which `repaintItem` enables or disables.
    if (!item.isVisible || item.isSeparator() || (item.kind == ToolKind::control && item.hasArrow)) return;
    const ToolMeasures& m = set.measures;
    const FN_TOOLITEM& look = item.look();
    const bool disabled = isDisabled(item), isHot = item.state & tool_hot;
    const bool isOn = item.state & switched_on || look.state & (tool_checked | tool_indeterminate);
    const POINT corner{item.place.left, item.place.top};
    const bool hasTexts = set.flags & set_texts;
    const int32_t bottom = corner.y + m.buttonHeight - (hasTexts ? 1 : 0);   // for the line below the bar
    const RECT button{corner.x, corner.y, corner.x + m.buttonWidth, bottom};
    // The lines of both parts are the same where they meet.
    const RECT arrow{corner.x + m.arrow - 1, corner.y, corner.x + m.arrow + m.arrowWidth, bottom};
    const RECT ground = item.hasArrow ? button.with(arrow) : button;
    // Wipes the former edge, picture and text, since an item is also painted alone, without the
    // ground of the bar.
    FillRect(context, &ground, GetSysColorBrush(COLOR_BTNFACE));

    if (item.hasArrow) {
        const bool isPressed = item.state & tool_arrow_pressed;
        DrawFrameControl(context, &arrow, DFC_BUTTON, buttonLook(isPressed, isHot, disabled));
        DrawFrameControl(context, &arrow, DFC_SCROLL, DFCS_SCROLLDOWN | DFCS_FLAT | (disabled ? DFCS_INACTIVE : 0));
    }
    // Drawn after the arrow, so the button's edge wins in the column that both share.
    DrawFrameControl(context, &button, DFC_BUTTON, buttonLook(isOn, isHot, disabled));

    // With texts the down picture isn't used. It brings its own transparent color, which may
    // differ from that of the normal one.
    const bool isDown = isOn && look.downPicture && !hasTexts;
    paintPicture(m, context, {corner.x + m.picture.x, corner.y + m.picture.y}, isDown ? look.downPicture : look.picture,
                 isDown ? look.downTransparency : look.transparency, disabled);
    if (hasTexts && !look.text.empty()) paintText(set, item, context, disabled);
    if (item.hasMore() && !item.hasArrow) {
        // A small sign over the lower right corner of the picture: with the picture 4 from the
        // left and 16 wide, it goes from 17 to 24.
        const int32_t x = corner.x + m.picture.x + m.pictureWidth - 3, y = corner.y + m.picture.y + m.pictureHeight - 5;
        const RECT small{x, y, x + 7, y + 7};
        DrawFrameControl(context, &small, DFC_SCROLL, DFCS_SCROLLDOWN | DFCS_FLAT | (disabled ? DFCS_INACTIVE : 0));
    }
}

void FN_ToolBarPaintItem(FN_TOOLSET* set, FN_TOOLITEM* item, HDC context, HDC, HDC) {
    withSet(set, [&](const ToolSet&) {
        if (item) paintItem(*set, *item, context);
    });
}

void toolbars::repaintItem(FN_TOOLSET& set, FN_TOOLITEM& item, uint32_t state, HWND bar) {
    // Stored before the tests below, so a call with window 0 or for an item outside the bar still
    // takes effect, just without painting.
    item.state = static_cast<uint16_t>(state);
    if (set.session && item.menuItem)
        ob_set_int_field(set.session, item.menuItem, Menu::ToolbarPressed, (state & tool_pressed) != 0);
    if (item.control && item.hasArrow) EnableWindow(item.control, !(state & tool_disabled));
    if (!bar || !item.isInBar() || !IsWindow(bar)) return;
    paintItem(set, item, platform::WindowContext(bar));
}

void FN_ToolBarPaint(HWND bar, HDC context, int32_t shift) {
    withinMemory(0, [&] {
        const ToolSet set = setOf(bar);
        if (!set) return 0;
        if (hotBar() == bar) forgetHotItem(nullptr);   // what is painted anew isn't hot any more
        std::vector<ToolGroup> groups = groupsIn(*set, bar);
        if (std::ranges::any_of(groups, [](const ToolGroup& group) {
                return group->flags & group_layout_waits && group->slot->alignment != floating;
            })) {
            // Waiting groups that float don't start a layout here. It may change which groups are
            // in the bar, so they are read again afterwards.
            layOut(set, bar, shift);
            groups = groupsIn(*set, bar);
        }
        RECT client = platform::clientArea(bar);
        // With a shift, the ground and the edge are left out, and just the groups are painted.
        if (!shift) FillRect(context, &client, GetSysColorBrush(COLOR_BTNFACE));
        for (const ToolGroup& group : groups) paintGroup(*set, *group, context, client.right);
        if (!shift && !groups.empty()) paintEdge(context, client, groups.front()->slot->alignment);
        return 0;
    });
}
