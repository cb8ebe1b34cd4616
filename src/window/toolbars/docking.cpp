// Moving a toolbar with the mouse: an outline follows the pointer, and shows by its shape what becomes of the toolbar when the
// button is released. At an edge of the frame it is docked there, in a row with others or between them; elsewhere it floats.
//
// The outline is drawn by inverting pixels: drawn twice it is gone.

#include <algorithm>

#include "toolkit/drawing.h"
#include "toolkit/user.h"
#include "toolkit/window.h"
#include "window/toolbars/tool_set.h"

using namespace toolbars;
using platform::mapped;

namespace {

using Zone = ToolDrag::Zone;

// Indexed by `Zone` in `endDrag` and searched by `zoneOf`, so its order has to stay that of the
// enumeration.
constexpr uint16_t alignment_of_zone[] = {at_top, at_bottom, at_left, at_right, floating};

Zone zoneOf(uint16_t alignment) {
    return static_cast<Zone>(std::ranges::find(alignment_of_zone, alignment) - alignment_of_zone);
}

// Where the point lies, on the screen; `zone_count` outside.
Zone zoneAt(const ToolDrag& drag, POINT point) {
    // The first zone that contains the point wins. The top zone reaches one row below `work.top`,
    // where the left and right zones begin, so in that corner the top one is taken.
    int32_t zone = 0;
    while (zone < ToolDrag::zone_count && !drag.zones[zone].contains(point)) ++zone;
    return static_cast<Zone>(zone);
}

// The reference points into `drag`. `zone_count` would fall through to the upright shape, so
// callers rule it out first.
const RECT& shapeIn(const ToolDrag& drag, Zone zone) {
    return zone == ToolDrag::middle ? drag.free : zone <= ToolDrag::bottom ? drag.flat : drag.upright;
}

RECT clientOnScreen(HWND window) {
    return mapped(platform::clientArea(window), window, 0);
}

// Fills `drag.zones` in screen coordinates. Each edge's zone is the bar that is there, if one is,
// plus one row or column inwards, so a toolbar can also be dropped at an edge that has none yet.
// With a frame 800 by 600, `set.bottom` 20, a top bar 30 high and rows of 28, the top zone is 0 to
// 58 and the bottom one 552 to 600. The middle is what these leave.
void findZones(const FN_TOOLSET& set, ToolDrag& drag) {
    const RECT frame = clientOnScreen(set.frame);
    RECT work = frame;
    work.bottom -= set.bottom;
    for (const uint16_t edge : {at_left, at_top, at_right, at_bottom}) {
        const HWND bar = barAt(set, edge);
        // Without a bar this side of `work` stays at the frame's edge, or above the strip of
        // `set.bottom`.
        if (!bar) continue;
        const RECT box = clientOnScreen(bar);
        if (edge == at_left) work.left = box.right;
        if (edge == at_top) work.top = box.bottom;
        if (edge == at_right) work.right = box.left;
        if (edge == at_bottom) work.bottom = box.top;
    }
    const auto [columnWidth, rowHeight] = std::pair(set.measures.columnWidth, set.measures.rowHeight);
    RECT* const zones = drag.zones;
    zones[ToolDrag::top] = {frame.left, frame.top, frame.right, work.top + rowHeight};
    zones[ToolDrag::bottom] = {frame.left, work.bottom - rowHeight, frame.right, frame.bottom};
    zones[ToolDrag::left] = {frame.left, work.top, work.left + columnWidth, work.bottom};
    zones[ToolDrag::right] = {work.right - columnWidth, work.top, frame.right, work.bottom};
    zones[ToolDrag::middle] = {zones[ToolDrag::left].right, zones[ToolDrag::top].bottom, zones[ToolDrag::right].left,
                               zones[ToolDrag::bottom].top};
}

// Works out the three outlines the toolbar can take, in the frame's client coordinates. Their
// common corner hardly matters: `moveDrag` centres a shape on the pointer when it changes to it.
void findShapes(const FN_TOOLSET& set, const FN_TOOLGROUP& group, ToolDrag& drag) {
    const ToolMeasures& m = set.measures;
    const POINT corner = mapped(POINT{}, group.window, set.frame);
    const auto shape = [&](int32_t width, int32_t height) {
        return RECT{corner.x, corner.y, corner.x + width, corner.y + height};
    };
    // Both start from the two ends. With a separator of 6 and a border of 2 that is 16, and three
    // items 23 wide make a flat toolbar of 85.
    int32_t width = 2 * (m.separator + m.border), height = 2 * (m.border + m.separator);
    for (const auto& item : group.items) {
        if (!item->isInBar()) continue;
        width += m.widthOf(*item);
        height += item->isSeparator() ? m.separator : m.buttonHeight;
    }
    drag.flat = shape(width, m.rowHeight);
    drag.upright = shape(m.columnWidth, height);
    // The size it last floated with, if both numbers are known; else `floatingSize` works out the
    // usual one.
    const FloatingPlace& place = group.slot->floatingPlace;
    const SIZE size = place.width && place.height ? SIZE{place.width, place.height} : floatingSize(set, group, 0);
    drag.free = shape(size.cx, size.cy);
}

// Inverts the outline that `drag.zone` and `drag.outline` describe. Erasing works only while both
// are as they were when it was drawn, so they may change only between an erasing call and the next
// drawing one.
void drawOutline(const FN_TOOLSET& set) {
    const ToolDrag& drag = set.drag;
    const int32_t thickness =
        drag.zone == ToolDrag::middle ? GetSystemMetrics(SM_CXFRAME) - GetSystemMetrics(SM_CXBORDER) : 1;
    const RECT box = drag.zone == ToolDrag::middle ? drag.outline : drag.outline.grownBy(1, 1);
    // The frame is locked during a drag, and DCX_LOCKWINDOWUPDATE is what lets this context draw
    // there all the same.
    const HDC context = GetDCEx(set.frame, DCX_CACHE | DCX_LOCKWINDOWUPDATE);
    const auto invert = [&](int32_t left, int32_t top, int32_t right, int32_t bottom) {
        if (left < right && top < bottom) PatBlt(context, left, top, right - left, bottom - top, DSTINVERT);
    };
    invert(box.left, box.top, box.right, box.top + thickness);
    invert(box.left, box.bottom - thickness, box.right, box.bottom);
    // The sides leave out the top and bottom strips. A corner inverted by two strips would look
    // untouched.
    invert(box.left, box.top + thickness, box.left + thickness, box.bottom - thickness);
    invert(box.right - thickness, box.top + thickness, box.right, box.bottom - thickness);
    ReleaseDC(set.frame, context);
}

// ---- dropping ---------------------------------------------------------------------------------------------------------------

struct Drop {
    int32_t row, offset;
    bool pushesOthers;   // those behind it move one row outwards
};

// Which row the outline's middle hits. In the outer quarters of a row the toolbar goes between two rows.
Drop findDrop(const FN_TOOLSET& set, const FN_TOOLGROUP& dragged, uint16_t alignment) {
    const ToolDrag& drag = set.drag;
    const bool upright = isUpright(alignment);
    const RECT& outline = drag.outline;
    // To the screen, because the zones are kept in screen coordinates.
    const POINT corner = mapped(POINT{outline.left, outline.top}, set.frame, 0);
    const RECT& zone = drag.zones[zoneOf(alignment)];
    // How far along the edge the toolbar should begin; left of or above the zone counts as 0.
    const int32_t wanted = std::max(upright ? corner.y - zone.top : corner.x - zone.left, 0);
    const HWND bar = barAt(set, alignment);
    // The first toolbar at this edge: there are no rows to compare with.
    if (!bar) return {0, wanted, false};
    const POINT middle =
        mapped(POINT{(outline.left + outline.right) / 2, (outline.top + outline.bottom) / 2}, set.frame, bar);
    const RECT client = platform::clientArea(bar);
    const int32_t across = upright ? middle.x : middle.y, length = upright ? client.bottom : client.right;

    // `before` is the last row the point has passed, `behind` the nearest one still ahead of it.
    // 1000 stands for no row ahead and has to stay above any real row number.
    constexpr int32_t none_behind = 1000;
    int32_t before = -1, behind = none_behind, offset = wanted;
    for (const ToolGroup& group : groupsIn(set, bar)) {
        const FN_TOOLSLOT& slot = *group->slot;
        const int32_t first = upright ? slot.place.left : slot.place.top,
                      last = upright ? slot.place.right : slot.place.bottom;
        const int32_t begin = upright ? slot.place.top : slot.place.left,
                      end = upright ? slot.place.bottom : slot.place.right;
        // For a row from 0 to 28 the limits are 7 and 21: at 5 the toolbar goes in front of the
        // row, at 10 into it, and at 25 behind it.
        if (across < (3 * first + last) / 4) {
            behind = std::min(behind, slot.row);
        } else if (across < (first + 3 * last) / 4) {
            before = behind = slot.row;
            // The beginning lies on another toolbar, so it moves to that one's end. The dragged
            // toolbar's own old place doesn't count.
            if (group.get() != &dragged && begin <= offset && offset < end) offset = end;
            if (offset >= length) offset = wanted, behind = none_behind;   // no room: into the next row
            break;
        } else {
            before = std::max(before, slot.row);
        }
    }
    // Equal numbers mean that a row was hit, and the toolbar joins it.
    if (behind == before) return {before, offset, false};
    // Between rows 0 and 1 the result is row 1, and the rows from 1 on make way. Behind the last
    // row, say 2, it is row 3 and nothing moves. If row 1 is empty between 0 and 2, it is simply
    // used.
    return {before + 1, offset, behind - before == 1 || behind == 0};
}

// Makes room first, then docks. All rows are shifted before anyone is told, so nobody sees half of
// them moved.
void dropAt(const ToolSet& set, const ToolGroup& group, uint16_t alignment) {
    const Drop drop = findDrop(*set, *group, alignment);
    if (drop.pushesOthers) {
        std::vector<FN_TOOLSLOT*> moved;
        for (const ToolGroup& each : std::vector(set->groups)) {
            FN_TOOLSLOT& slot = *each->slot;
            if (slot.alignment != alignment || slot.row < drop.row) continue;
            // Several groups can share one slot; `moved` sees to it that its row goes up by one
            // only once.
            if (std::ranges::find(moved, &slot) == moved.end()) moved.push_back(&slot), ++slot.row;
        }
        // Runs over a copy, which stays valid if the set's list changes during the telling.
        for (const ToolGroup& each : std::vector(set->groups))
            if (each->isAlive && each->window && std::ranges::find(moved, each->slot) != moved.end())
                tellMoved(*set, *each);
    }
    // Whoever was told may have ended the group or the whole set.
    if (group->isAlive && !set->hasEnded) dock(set, group, alignment, drop.row, drop.offset);
}

void dropFree(const ToolSet& set, const ToolGroup& group) {
    const RECT outline = set->drag.outline;
    // Already floating: only the window moves, and its WM_WINDOWPOSCHANGED stores the new place.
    // The outline is in the frame's client coordinates, as a child window needs.
    if (group->slot->alignment == floating) {
        MoveWindow(group->window, outline.left, outline.top, outline.width(), outline.height(), 1);
        return;
    }
    // Stored before `floatGroup`, whose call of `placeFloating` reads it.
    group->slot->floatingPlace = {outline.left, outline.top, outline.width(), outline.height()};
    floatGroup(set, group, makeFloatingWindow(*set, *group));
}

}   // namespace

// `point` is in the client coordinates of the group's window. `start` stays in them for the click
// test in `endDrag`, while `anchor` and `outline` are in those of the frame.
void toolbars::beginDrag(FN_TOOLSET& set, FN_TOOLGROUP& group, POINT point) {
    ToolDrag& drag = set.drag;
    findZones(set, drag);
    findShapes(set, group, drag);
    drag.start = point;
    drag.anchor = mapped(point, group.window, set.frame);
    drag.zone = zoneOf(group.slot->alignment);
    drag.outline = drag.zone == ToolDrag::middle ? mapped(platform::windowPlace(group.window), 0, set.frame)
                                                 : mapped(group.slot->place, group.window, set.frame);
    // Nothing else may paint over the outline: what was inverted would stay.
    FN_ToolBarSize(&set, size_if_waiting);
    // Whatever still waits to be painted has to be painted now, since the lock holds it back.
    RedrawWindow(set.frame, nullptr, 0, RDW_UPDATENOW | RDW_ALLCHILDREN);
    LockWindowUpdate(set.frame);
    drawOutline(set);
}

void toolbars::moveDrag(FN_TOOLSET& set, HWND bar, POINT point) {
    // Erases the old outline, so it has to come before any change to the zone or the outline.
    drawOutline(set);
    ToolDrag& drag = set.drag;
    const Zone zone = zoneAt(drag, mapped(point, bar, 0));
    // Outside all zones the last shape is kept and goes on following the pointer.
    if (zone != ToolDrag::zone_count && zone != drag.zone) {
        drag.zone = zone;
        drag.outline = shapeIn(drag, zone);
        // With the middle as anchor, the move below centres the new shape on the pointer: a shape
        // from 0 to 100 with the pointer at 300 moves by 250, to 250 to 350.
        drag.anchor = {(drag.outline.left + drag.outline.right) / 2, (drag.outline.top + drag.outline.bottom) / 2};
    }
    const POINT now = mapped(point, bar, set.frame);
    drag.outline = drag.outline.movedBy(now.x - drag.anchor.x, now.y - drag.anchor.y);
    drag.anchor = now;
    drawOutline(set);
}

void toolbars::endDrag(const ToolSet& set, HWND bar, POINT point) {
    // Takes away only the outline and the lock; zones, outline and start stay in `drag` and are
    // used below.
    cancelDrag(*set);
    const ToolDrag& drag = set->drag;
    if (std::abs(point.x - drag.start.x) < GetSystemMetrics(SM_CXDRAG) &&
        std::abs(point.y - drag.start.y) < GetSystemMetrics(SM_CYDRAG))
        return;   // it was a click
    const Zone zone = zoneAt(drag, mapped(point, bar, 0));
    // Looked up again by its number, as the group may have gone or changed windows during the
    // drag. Then nothing is dropped.
    const ToolGroup group = findGroup(*set, static_cast<uint32_t>(set->capturedGroup));
    if (zone == ToolDrag::zone_count)
        MessageBeep(MB_OK);
    else if (group && group->window == bar)
        zone == ToolDrag::middle ? dropFree(set, group) : dropAt(set, group, alignment_of_zone[zone]);
}

// Needs an outline on the screen, so it is called once for each `beginDrag`; a second call would
// draw the outline again. It is erased before the lock ends, while nothing can have painted over
// it.
void toolbars::cancelDrag(FN_TOOLSET& set) {
    drawOutline(set);
    LockWindowUpdate(0);
}
