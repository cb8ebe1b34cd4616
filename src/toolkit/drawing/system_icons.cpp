// The system's icons and pointers, painted from simple shapes with smooth edges.
//
// A painting is a function that tells the colour at a point of a square of 32 x 32, with 0 for nothing. Each pixel is the
// mean of 16 points in it.

#include <cmath>

#include "toolkit/drawing/icon.h"
#include "toolkit/input.h"

namespace platform::drawing {

namespace {

// Turns the number of an icon or pointer into a new Icon by asking a function for the colour at
// many points. paintSystemIcon chooses a painting that has colours of its own, while
// paintSystemCursor searches a table whose shapes only say whether a point is inside; edged gives
// those their black and white. Both end in paint, which makes the pixels and their alpha.
// Coordinates are in pixels with y downward, and a number that isn't known gives null.
constexpr int32_t side = 32;
constexpr uint32_t nothing = 0, white = 0xFFFFFFFF, black = 0xFF000000, dark = 0xFF303030;

using Painting = uint32_t (*)(double x, double y);

std::unique_ptr<Icon> paint(Painting painting) {
    constexpr int32_t points = 4;
    auto icon = std::make_unique<Icon>(side, side);
    icon->hasShares = true;
    for (int32_t i = 0; i < side * side; ++i) {
        uint32_t covered = 0, sums[3] = {};
        for (int32_t point = 0; point < points * points; ++point) {
            // The points are the middles of a 4 x 4 grid in the pixel: pixel 33 is at column 1,
            // row 1, and its x values are 1.125, 1.375, 1.625 and 1.875.
            const uint32_t color =
                painting(i % side + (point % points + 0.5) / points, i / side + (point / points + 0.5) / points);
            // Only the value 0 is empty, so black must carry its alpha byte to count as painted.
            if (!color) continue;
            ++covered;
            for (int32_t part = 0; part < 3; ++part) sums[part] += color >> 8 * part & 0xFF;
        }
        // Without this the means below would divide by zero.
        if (!covered) continue;
        // The alpha is the share of covered points, but the colour is the mean of the covered ones
        // alone, so edges don't turn darker. Eight white points of 16 give an alpha of 8 * 255 /
        // 16 = 127 and the pixel 0x7FFFFFFF.
        icon->pixels[static_cast<size_t>(i)] = (covered * 255 / (points * points)) << 24 | sums[2] / covered << 16 |
                                               sums[1] / covered << 8 | sums[0] / covered;
    }
    return icon;
}

bool inCircle(double x, double y, double centerX, double centerY, double radius) {
    return std::hypot(x - centerX, y - centerY) <= radius;
}

bool inBox(double x, double y, double left, double top, double right, double bottom) {
    return x >= left && x < right && y >= top && y < bottom;
}

bool onLine(double x, double y, double fromX, double fromY, double toX, double toY, double width) {
    const double dx = toX - fromX, dy = toY - fromY;
    // The nearest place on the line, from 0 at its start to 1 at its end. The limits give the line
    // round ends: from (0, 0) to (10, 0), the point (13, 4) gets 1 instead of 1.3 and is 5 away.
    // The two ends must differ, since the squared length is the divisor.
    const double along = std::fmin(1, std::fmax(0, ((x - fromX) * dx + (y - fromY) * dy) / (dx * dx + dy * dy)));
    return std::hypot(x - fromX - along * dx, y - fromY - along * dy) <= width / 2;
}

uint32_t error(double x, double y) {
    // The mark is tested before the disc, which covers the same points and would hide it.
    if (onLine(x, y, 11, 11, 21, 21, 3.4) || onLine(x, y, 21, 11, 11, 21, 3.4)) return white;
    return inCircle(x, y, 16, 16, 14) ? 0xFFCF3030 : nothing;
}

uint32_t question(double x, double y) {
    const double far = std::hypot(x - 16, y - 12.5);
    // The ring loses its lower left quarter, which leaves the hook of the question mark; the short
    // line is the stem below it.
    if ((far <= 5.7 && far >= 2.7 && (y < 12.5 || x > 16)) || onLine(x, y, 16, 16.8, 16, 18.5, 3)) return white;
    if (inCircle(x, y, 16, 23.2, 1.9)) return white;
    return inCircle(x, y, 16, 16, 14) ? 0xFF2F6FBF : nothing;
}

uint32_t information(double x, double y) {
    if (inCircle(x, y, 16, 9.5, 2.1) || onLine(x, y, 16, 15, 16, 22.5, 3.6)) return white;
    return inCircle(x, y, 16, 16, 14) ? 0xFF2F6FBF : nothing;
}

uint32_t warning(double x, double y) {
    if (inCircle(x, y, 16, 24.2, 1.8) || onLine(x, y, 16, 12, 16, 19.5, 3.2)) return dark;
    // Half the width grows by 0.54 for each pixel down from the tip at y = 4: at y = 27 it is
    // 12.42, which meets the corners of the lines at 3.6 and 28.4. Those lines, 3 wide, round the
    // corners off.
    const bool inside = y <= 27 && std::abs(x - 16) <= (y - 4) * 0.54;
    return inside || onLine(x, y, 16, 4, 28.4, 27, 3) || onLine(x, y, 16, 4, 3.6, 27, 3) ||
                   onLine(x, y, 3.6, 27, 28.4, 27, 3)
               ? 0xFFF2B92C
               : nothing;
}

uint32_t application(double x, double y) {
    if (!inBox(x, y, 3, 5, 29, 27)) return nothing;
    if (!inBox(x, y, 4, 6, 28, 26)) return 0xFF4A5A6A;
    if (y < 11) return 0xFF2F6FBF;
    return white;
}

// ---- pointers -------------------------------------------------------------------------------------------------

// Black shapes with a white edge, so that they are seen on every ground.
template <bool shape(double x, double y)>
uint32_t edged(double x, double y) {
    if (shape(x, y)) return black;
    // Looks one pixel away in eight directions, 0.7854 being an eighth of a turn in radians. A
    // point outside the shape that reaches it this way belongs to the white edge, which is
    // therefore about one pixel wide.
    for (int32_t direction = 0; direction < 8; ++direction)
        if (shape(x + std::cos(direction * 0.7854), y + std::sin(direction * 0.7854))) return white;
    return nothing;
}

bool arrow(double x, double y) {
    // The sum x + y cuts the lower side only from y = 13 on. Above that its limit is 28.5, which x
    // <= 12 can't reach.
    const bool head = x >= 1 && y >= x && y <= 17 && x + y <= 18.5 + (y < 13 ? 10 : 0) && x <= 12;
    return head || onLine(x, y, 6, 13, 9, 19, 2.4);
}

bool beam(double x, double y) {
    return inBox(x, y, 16, 8, 17, 24) || inBox(x, y, 13, 7, 20, 8) || inBox(x, y, 13, 24, 20, 25);
}

bool cross(double x, double y) {
    return inBox(x, y, 16, 6, 17, 27) || inBox(x, y, 6, 16, 27, 17);
}

// An arrow with two heads along the x axis around (0, 0).
bool twoHeads(double x, double y) {
    // Folding x over lets one test serve both halves. The head is 4.5 high to each side at x = 5
    // and ends in a point at 9.5.
    x = std::abs(x);
    return (x <= 7 && std::abs(y) <= 0.8) || (x >= 5 && x <= 9.5 && std::abs(y) <= 9.5 - x);
}

bool level(double x, double y) {
    return twoHeads(x - 16, y - 16);
}

bool upright(double x, double y) {
    return twoHeads(y - 16, x - 16);
}

bool falling(double x, double y) {
    // A turn by 45 degrees around (16, 16); the factor 0.7071 keeps lengths as they are. The point
    // (20, 20) becomes about (5.66, 0), on the shaft.
    return twoHeads((x + y - 32) * 0.7071, (y - x) * 0.7071);
}

bool rising(double x, double y) {
    return twoHeads((x - y) * 0.7071, (x + y - 32) * 0.7071);
}

bool allWays(double x, double y) {
    return level(x, y) || upright(x, y);
}

bool upward(double x, double y) {
    return inBox(x, y, 15, 10, 17, 26) || (y >= 6 && y <= 12 && std::abs(x - 16) <= (y - 6) * 0.8);
}

bool hourglass(double x, double y) {
    // The two bars, then the glass, whose half width goes from 5.95 at the top to 1 at the neck.
    // Its wall is the outer 1.5 pixels; the sand fills the inside between y = 11 and 16 and below
    // 21.
    return inBox(x, y, 9, 5, 23, 7) || inBox(x, y, 9, 25, 23, 27) ||
           (y >= 7 && y <= 25 && std::abs(x - 16) <= 1 + std::abs(y - 16) * 0.55 &&
            (std::abs(x - 16) >= std::abs(y - 16) * 0.55 - 0.5 || y > 21 || (y > 11 && y < 16)));
}

bool forbidden(double x, double y) {
    const double far = std::hypot(x - 16, y - 16);
    return (far <= 9 && far >= 6.8) || (far <= 8 && onLine(x, y, 10.5, 10.5, 21.5, 21.5, 2.2));
}

bool hand(double x, double y) {
    return onLine(x, y, 13, 6, 13, 18, 3) || onLine(x, y, 16.2, 13, 16.2, 19, 3) ||
           onLine(x, y, 19.4, 14, 19.4, 20, 3) || onLine(x, y, 22, 15.5, 22, 20, 2.6) ||
           inBox(x, y, 11.5, 17, 23.3, 25) || onLine(x, y, 8.5, 16, 12, 21, 2.8);
}

bool busyArrow(double x, double y) {
    // Stretching the coordinates by 1.6 shrinks the hourglass by as much: its upper bar, from x =
    // 9 to 23, appears from 16.5 to 25.25, to the right of the arrow.
    return arrow(x, y) || hourglass(5 + (x - 14) * 1.6, 3 + (y - 4) * 1.6);
}

bool arrowWithMark(double x, double y) {
    const double far = std::hypot(x - 21, y - 8);
    return arrow(x, y) || (far <= 4.4 && far >= 2.6 && (y < 8 || x > 21)) || inBox(x, y, 20, 11.5, 22, 15) ||
           inBox(x, y, 20, 16.5, 22, 18.5);
}

struct Pointer {
    uint32_t number;
    Painting painting;
    // In the same coordinates as the shape, so a change of the shape may need a change here: (1,
    // 1) is the tip of the arrow.
    uint32_t hotX, hotY;
};
constexpr Pointer pointers[] = {
    {IDC_ARROW, edged<arrow>, 1, 1},           {IDC_IBEAM, edged<beam>, 16, 16},
    {IDC_WAIT, edged<hourglass>, 16, 16},      {IDC_CROSS, edged<cross>, 16, 16},
    {IDC_UPARROW, edged<upward>, 16, 6},       {IDC_SIZENWSE, edged<falling>, 16, 16},
    {IDC_SIZENESW, edged<rising>, 16, 16},     {IDC_SIZEWE, edged<level>, 16, 16},
    {IDC_SIZENS, edged<upright>, 16, 16},      {IDC_SIZEALL, edged<allWays>, 16, 16},
    {IDC_NO, edged<forbidden>, 16, 16},        {IDC_HAND, edged<hand>, 13, 5},
    {IDC_APPSTARTING, edged<busyArrow>, 1, 1}, {IDC_HELP, edged<arrowWithMark>, 1, 1},
};

}   // namespace

std::unique_ptr<Icon> paintSystemIcon(uint32_t number) {
    switch (number) {
    case IDI_APPLICATION:
    case IDI_WINLOGO: return paint(application);
    case IDI_HAND: return paint(error);
    case IDI_QUESTION: return paint(question);
    case IDI_EXCLAMATION: return paint(warning);
    case IDI_ASTERISK: return paint(information);
    default: return nullptr;
    }
}

std::unique_ptr<Icon> paintSystemCursor(uint32_t number) {
    for (const Pointer& pointer : pointers) {
        if (pointer.number != number) continue;
        auto cursor = paint(pointer.painting);
        cursor->isCursor = true;
        cursor->hotX = pointer.hotX;
        cursor->hotY = pointer.hotY;
        return cursor;
    }
    return nullptr;
}

}   // namespace platform::drawing
