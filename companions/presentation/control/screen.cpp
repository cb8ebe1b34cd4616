// What lies where in the window, and scrolling it.

#include "control/screen.h"
#include "control/field.h"
#include "control/kept_places.h"

#include <algorithm>

#include "graph/graph.h"
#include "toolkit/input.h"
#include "toolkit/message.h"
#include "toolkit/typed_text.h"
#include "toolkit/window.h"
#include "view/layout.h"
#include "view/painting.h"

namespace presentation {

Screen screenOf(const Presentation& presentation) {
    Screen screen;
    GetClientRect(presentation.view.window, &screen.client);
    const Description& description = presentation.description;
    const int32_t header = heightOfBand(presentation, description.bandOf(BandKind::header)),
                  footer = heightOfBand(presentation, description.bandOf(BandKind::footer));
    screen.header = screen.rows = screen.footer = screen.client;
    screen.header.bottom = std::min(header, screen.client.bottom);
    screen.footer.top = std::max(screen.header.bottom, screen.client.bottom - footer);
    screen.rows.top = screen.header.bottom;
    screen.rows.bottom = screen.footer.top;
    return screen;
}

bool isMirrored(const Presentation& presentation) {
    constexpr uint32_t from_right = 0x800;   // a style of this class
    return presentation.view.style & from_right;
}

POINT mirrored(const Presentation& presentation, POINT point) {
    return isMirrored(presentation) ? POINT{screenOf(presentation).client.right - 1 - point.x, point.y} : point;
}

RECT mirrored(const Presentation& presentation, const RECT& place) {
    if (!isMirrored(presentation)) return place;
    const int32_t width = screenOf(presentation).client.right;
    return {width - place.right, place.top, width - place.left, place.bottom};
}

Hit hitAt(Presentation& presentation, POINT point) {
    point = mirrored(presentation, point);
    constexpr int32_t near_edge = 4;
    const Screen screen = screenOf(presentation);
    const Description& description = presentation.description;
    Hit hit;
    if (!screen.client.contains(point)) return hit;
    if (description.processing == Processing::graph) {   // it fills the window
        hit.part = findGraph(presentation, "");
        hit.band = description.bandOf(BandKind::detail);
        return hit;
    }
    POINT inBand{point.x + presentation.view.left, 0};
    if (screen.header.contains(point)) {
        hit.band = description.bandOf(BandKind::header);
        inBand.y = point.y - screen.header.top;
    } else if (screen.footer.contains(point)) {
        hit.band = description.bandOf(BandKind::footer);
        inBand.y = point.y - screen.footer.top;
    } else {
        const int32_t y = point.y - screen.rows.top + presentation.view.top;
        const uint32_t row = rowAt(presentation, y);
        if (!row) return hit;
        for (const BandAt& each : bandsOfRow(presentation, row)) {
            if (y < each.top || y >= each.top + each.height) continue;
            hit.band = each.band;
            hit.row = row;
            inBand.y = y - each.top;
            hit.isRowEdge = description.processing == Processing::grid && description.row_resize &&
                            description.bands[each.band].kind == BandKind::detail && each.height - inBand.y <= row_edge;
        }
    }
    if (hit.band == UINT32_MAX) return hit;
    hit.isHeading = hasHeadings(presentation) && description.bands[hit.band].kind == BandKind::header &&
                    inBand.y >= screen.header.height() - headingHeight(presentation);
    const uint32_t band = hit.isHeading ? description.bandOf(BandKind::detail) : hit.band;
    const Place row = presentation.rows->placeOf(hit.row);
    for (const Part& part : description.parts) {
        if (part.band != band || !part.visible) continue;
        const RECT place = placeOf(presentation, part, row);
        const bool isEdge =
            hit.isHeading && part.kind == PartKind::column && std::abs(inBand.x - place.right) <= near_edge;
        const bool isIn = !hit.isEdge && inBand.x >= place.left && inBand.x < place.right;
        hit.isEdge |= isEdge;
        if (isEdge || (isIn && (hit.isHeading || (inBand.y >= place.top && inBand.y < place.bottom)))) hit.part = &part;
    }
    return hit;
}

std::string nameOfBand(const Presentation& presentation, uint32_t band) {
    if (band >= presentation.description.bands.size()) return "";
    const Band& own = presentation.description.bands[band];
    switch (own.kind) {
    case BandKind::header: return "header";
    case BandKind::detail: return "detail";
    case BandKind::footer: return "footer";
    case BandKind::group_header:
    case BandKind::group_footer: break;
    }
    const std::string& group = presentation.description.groups[own.group - 1].name;
    return group + (own.kind == BandKind::group_header ? ".header" : ".footer");
}

Under underPointer(Presentation& presentation) {
    if (!presentation.window) return {};
    return partAt(presentation, platform::mapped(platform::pointerPlace(), 0, presentation.window));
}

Under partAt(Presentation& presentation, POINT point) {
    Under under;
    const Hit hit = hitAt(presentation, point);
    under.band = nameOfBand(presentation, hit.band);
    under.row = hit.row;
    if (hit.part) under.part = hit.part->name;
    return under;
}

RECT placeOfField(Presentation& presentation, uint32_t row, uint32_t column) {
    const Part& part = presentation.description.columnPart(column);
    const int32_t top = topOfBand(presentation, row, part.band) - presentation.view.top;
    return placeOf(presentation, part, presentation.rows->placeOf(row))
        .movedBy(-presentation.view.left, screenOf(presentation).rows.top + top);
}

RECT placeOfPart(Presentation& presentation, const Part& part, POINT point) {
    const Screen screen = screenOf(presentation);
    if (presentation.description.processing == Processing::graph) return screen.client;
    int32_t top = 0;
    switch (presentation.description.bands[part.band].kind) {
    case BandKind::header: top = screen.header.top; break;
    case BandKind::footer: top = screen.footer.top; break;
    default:
        const int32_t shift = screen.rows.top - presentation.view.top;
        if (const uint32_t row = rowAt(presentation, point.y - shift))
            top = topOfBand(presentation, row, part.band) + shift;
    }
    return mirrored(presentation, placeOf(presentation.description, part).movedBy(-presentation.view.left, top));
}

// ---- scrolling

namespace {

int32_t farthestTop(Presentation& presentation) {
    if (presentation.description.processing == Processing::graph) return 0;
    const int32_t all = topOfRow(presentation, presentation.rows->count() + 1);
    return std::max(0, all - screenOf(presentation).rows.height());
}
int32_t farthestLeft(const Presentation& presentation) {
    return std::max(0, widthOfRows(presentation) - screenOf(presentation).client.width());
}

// Whether nobody types further left in the row: what stands there tells whose row it is.
bool beginsRow(const Description& description, uint32_t column) {
    const int32_t left = placeOf(description, description.columnPart(column)).left;
    return std::ranges::none_of(description.parts, [&](const Part& part) {
        return isEditable(description, part) && placeOf(description, part).left < left;
    });
}

}   // namespace

void scrollTo(Presentation& presentation, int32_t left, int32_t top) {
    View& view = presentation.view;
    if (!view.window) return;
    left = std::clamp(left, 0, farthestLeft(presentation));
    top = std::clamp(top, 0, farthestTop(presentation));
    const bool isAcross = left != view.left, isDown = top != view.top;
    if (!isAcross && !isDown) return;
    if (isDown) keepAim(presentation);
    view.left = left;
    view.top = top;
    updateBars(presentation);
    InvalidateRect(view.window, nullptr, 0);
    const Held held = presentation.shared_from_this();
    fieldOf(presentation).follow();
    if (isAcross) notify(presentation, Event::scroll_horizontal, {left, 1});
    if (isDown) notify(presentation, Event::scroll_vertical, {top});
}

void ensureVisible(Presentation& presentation, uint32_t row, uint32_t column) {
    View& view = presentation.view;
    if (!view.window || row == 0 || row > presentation.rows->count()) return;
    bringSeen(presentation);
    const Screen screen = screenOf(presentation);
    const int32_t top = topOfRow(presentation, row), bottom = topOfRow(presentation, row + 1);
    int32_t wantedTop = view.top, wantedLeft = view.left;
    // All of the row; or where there is no room for it nothing but this row, and the field.
    const int32_t low = bottom - screen.rows.height();
    if (screen.rows.height() > 0) wantedTop = std::clamp(wantedTop, std::min(top, low), std::max(top, low));
    if (const Part* const part = presentation.description.column(column); part && part->visible) {
        const RECT field = placeOfField(presentation, row, column).movedBy(view.left, view.top - screen.rows.top);
        wantedLeft = std::min(std::max(wantedLeft, field.right - screen.client.width()), field.left);
        // By keys alone: a field that is pressed stays below the pointer, where the second press of a double click comes.
        const bool isBack =
            wantedLeft < view.left && GetKeyState(VK_LBUTTON) >= 0 && beginsRow(presentation.description, column);
        if ((field.left < 20 || isBack) && field.right <= screen.client.width()) wantedLeft = 0;
        if (screen.rows.height() > 0 && low > top)
            wantedTop = std::min(std::max(wantedTop, field.bottom - screen.rows.height()), field.top);
    }
    scrollTo(presentation, wantedLeft, wantedTop);
}

void updateBars(Presentation& presentation) {
    const View& view = presentation.view;
    const uint32_t style = view.style;
    const Processing processing = presentation.description.processing;
    if (processing == Processing::graph || processing == Processing::richtext) {   // seen whole; with bars of its own
        const SCROLLINFO none{SIF_RANGE | SIF_PAGE | SIF_POS, 0, 0, 0, 0, 0};
        for (const int32_t bar : {SB_HORZ, SB_VERT}) SetScrollInfo(view.window, bar, &none, 1);
        return;
    }
    // A bar that comes or goes changes the room for the other one.
    for (int32_t turn = 0; turn < 2; ++turn) {
        const Screen screen = screenOf(presentation);
        SCROLLINFO info{SIF_RANGE | SIF_PAGE | SIF_POS, 0, 0, 0, 0, 0};
        if (style & WS_HSCROLL) {
            info.maximum = std::max(0, widthOfRows(presentation) - 1);
            info.page = static_cast<uint32_t>(std::max(0, screen.client.width()));
            info.position = isMirrored(presentation) ? farthestLeft(presentation) - view.left : view.left;
            SetScrollInfo(view.window, SB_HORZ, &info, 1);
        }
        if (style & WS_VSCROLL) {
            if (processing == Processing::grid) info.mask |= SIF_DISABLENOSCROLL;
            info.maximum = std::max(0, topOfRow(presentation, presentation.rows->count() + 1) - 1);
            info.page = static_cast<uint32_t>(std::max(0, screen.rows.height()));
            info.position = view.top;
            SetScrollInfo(view.window, SB_VERT, &info, 1);
        }
    }
}

bool showsOneRecord(const Presentation& presentation) {
    const Description& description = presentation.description;
    return description.processing == Processing::form &&
           screenOf(presentation).rows.height() < 2 * heightOfBand(presentation, description.bandOf(BandKind::detail));
}

// In the middle of a text a finger on the wheel leads nobody to another one, and a turn that has scrolled the record ends there.
static void scrollToRecord(Presentation& presentation, int32_t position, int32_t line, bool mayLeave) {
    constexpr int32_t ground = 8;   // below the fields: nobody misses that
    const View& view = presentation.view;
    const int32_t page = screenOf(presentation).rows.height();
    const auto top = [&](uint32_t row) { return topOfRow(presentation, row); };
    const auto last = [&](uint32_t row) { return std::max(top(row), top(row + 1) - page); };   // with all of its end
    const uint32_t now = view.row();
    uint32_t row = rowAt(presentation, std::clamp(position, 0, farthestTop(presentation)) + line / 2);
    if (!mayLeave || (row == now + 1 && view.top + ground < last(now)) ||
        (row + 1 == now && view.top > top(now) + ground))
        row = now;   // first the rest of this one
    if (!row || (row != now && goToRow(presentation, row) < 0)) return;
    scrollTo(presentation, view.left, std::clamp(position, top(row), last(row)));
}

void followBar(Presentation& presentation, int32_t bar, uint16_t code, bool isByWheel) {
    const View& view = presentation.view;
    const Screen screen = screenOf(presentation);
    const bool isDown = bar == SB_VERT;
    const bool isFromRight = !isDown && isMirrored(presentation);
    int32_t position = isDown ? view.top : isFromRight ? farthestLeft(presentation) - view.left : view.left;
    const int32_t page = isDown ? screen.rows.height() : screen.client.width();
    const int32_t line =
        isDown
            ? std::max(1, std::min(page, heightOfBand(presentation, presentation.description.bandOf(BandKind::detail))))
            : 20;
    switch (code) {
    case SB_LINEUP: position -= line; break;
    case SB_LINEDOWN: position += line; break;
    case SB_PAGEUP: position -= std::max(line, page - page % line); break;
    case SB_PAGEDOWN: position += std::max(line, page - page % line); break;
    case SB_TOP: position = 0; break;
    case SB_BOTTOM: position = INT32_MAX; break;
    case SB_THUMBPOSITION:
    case SB_THUMBTRACK: {
        SCROLLINFO info{SIF_ALL, 0, 0, 0, 0, 0};
        GetScrollInfo(view.window, bar, &info);
        position = info.trackPosition;
        break;
    }
    default: return;
    }
    if (isFromRight) position = farthestLeft(presentation) - position;
    if (!isDown) return scrollTo(presentation, position, view.top);
    const auto isTypedIn = [](const Held& each) { return each->view.typed.has_value(); };
    if (!showsOneRecord(presentation)) return scrollTo(presentation, view.left, position);
    if (!isByWheel) return scrollToRecord(presentation, position, line, true);
    const auto time = static_cast<uint32_t>(GetMessageTime());
    const bool goesOn = view.scrolledAt && time - view.scrolledAt < platform::time_between_letters;
    const std::pair before(view.row(), view.top);
    scrollToRecord(presentation, position, line,
                   !goesOn && std::ranges::none_of(allWithRowsOf(presentation), isTypedIn));
    const bool isInRecord = view.row() == before.first && (goesOn || view.top != before.second);
    presentation.view.scrolledAt = isInRecord ? time : 0;
}

// By their places: headers and footers of groups take room between the rows, and nobody would see those for which there is none.
int32_t rowsToNextPage(Presentation& presentation, bool isUp) {
    constexpr int32_t without_window = 10;
    if (!presentation.view.window) return isUp ? -without_window : without_window;
    const uint32_t count = presentation.rows->count(), now = presentation.view.row();
    const int32_t height = screenOf(presentation).rows.height();
    const auto top = [&](uint32_t row) { return topOfRow(presentation, row); };
    int32_t rows = 1;
    if (isUp) {
        while (now > rows + 1u && top(now) - top(now - rows - 1) <= height) ++rows;
        return -rows;
    }
    while (now + rows < count && top(now + rows + 2) - top(now + 1) <= height) ++rows;
    return rows;
}

}   // namespace presentation
