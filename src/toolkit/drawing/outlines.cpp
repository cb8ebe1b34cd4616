#include "toolkit/drawing/outlines.h"

#include <algorithm>
#include <cmath>

namespace platform::drawing {

namespace {

int64_t divideUp(int64_t dividend, int64_t divisor) {   // the divisor is above 0
    return dividend / divisor + (dividend % divisor > 0);
}

// How many pixels of a row lie left of the ellipse that fills a box.
int32_t ellipseInset(int32_t width, int32_t height, int32_t row) {
    const double w = width, h = height, y = 2.0 * row + 1 - h;
    const double chord = w * std::sqrt(std::max(0.0, h * h - y * y)) / h;
    return std::clamp(static_cast<int32_t>(std::ceil((w - chord - 1) / 2)), 0, (width - 1) / 2);
}

void add(Spans& spans, int64_t y, int64_t left, int64_t right, const RECT& limits) {
    left = std::max<int64_t>(left, limits.left);
    right = std::min<int64_t>(right, limits.right);
    if (left < right && y >= limits.top && y < limits.bottom)
        spans.push_back({static_cast<int32_t>(y), static_cast<int32_t>(left), static_cast<int32_t>(right)});
}

}   // namespace

// Row by row: a flat line has several pixels in each, a steep one a single one.
void addLine(Spans& spans, POINT from, POINT to, const RECT& limits) {
    const int64_t width = std::abs(int64_t(to.x) - from.x), height = std::abs(int64_t(to.y) - from.y);
    const int32_t right = to.x < from.x ? -1 : 1, down = to.y < from.y ? -1 : 1;
    const auto addRun = [&](int64_t row, int64_t first,
                            int64_t last) {   // counted from the line's beginning, last included
        if (first > last) return;
        const int64_t a = from.x + right * first, b = from.x + right * last;
        add(spans, from.y + down * row, std::min(a, b), std::max(a, b) + 1, limits);
    };
    if (!height) return addRun(0, 0, width - 1);
    // The rows that the limits leave.
    const int64_t a = (int64_t(limits.top) - from.y) * down, b = (int64_t(limits.bottom) - 1 - from.y) * down;
    const int64_t end = width > height ? height : height - 1;
    for (int64_t row = std::max<int64_t>(0, std::min(a, b)); row <= std::min(end, std::max(a, b)); ++row) {
        if (width > height) {
            const int64_t first = divideUp((2 * row - 1) * width, 2 * height),
                          next = divideUp((2 * row + 1) * width, 2 * height);
            addRun(row, std::max<int64_t>(first, 0), std::min(next, width) - 1);
        } else {
            const int64_t column = (2 * row * width + height) / (2 * height);
            addRun(row, column, column);
        }
    }
}

// A thin line, at each pixel of which a disc is set down. Such a shape has no hollows, so a row is known by its ends.
void addWideLine(Spans& spans, POINT from, POINT to, int32_t width, const RECT& limits) {
    const RECT around = limits.grownBy(width, width);
    Spans thin;
    addLine(thin, from, to, around);
    add(thin, to.y, to.x, int64_t(to.x) + 1, around);
    if (thin.empty()) return;
    const auto [low, high] = std::minmax_element(thin.begin(), thin.end(), [](auto& a, auto& b) { return a.y < b.y; });
    const int32_t half = width / 2, top = low->y - half;
    std::vector<std::pair<int32_t, int32_t>> rows(static_cast<size_t>(high->y - low->y + width),
                                                  {INT32_MAX, INT32_MIN});
    for (int32_t disc = 0; disc < width; ++disc) {
        const int32_t inset = ellipseInset(width, width, disc);
        for (const Span& span : thin) {
            auto& row = rows[static_cast<size_t>(span.y - half + disc - top)];
            row.first = std::min(row.first, span.left - half + inset);
            row.second = std::max(row.second, span.right - 1 - half + width - inset);
        }
    }
    int32_t y = top;
    for (const auto& [left, right] : rows) add(spans, y++, left, right, limits);
}

const Dashes* dashesOf(uint32_t style) {
    static constexpr uint8_t dash[] = {18, 6}, dot[] = {3, 3}, dash_dot[] = {9, 6, 3, 6},
                             dash_dot_dot[] = {9, 3, 3, 3, 3, 3};
    static constexpr Dashes all[] = {{dash, 2, 24}, {dot, 2, 6}, {dash_dot, 4, 24}, {dash_dot_dot, 6, 24}};
    return style >= PS_DASH && style <= PS_DASHDOTDOT ? &all[style - PS_DASH] : nullptr;
}

void addDashedLine(Spans& ink, Spans& gaps, POINT from, POINT to, Dashes& dashes, const RECT& limits) {
    const int64_t dx = int64_t(to.x) - from.x, dy = int64_t(to.y) - from.y,
                  length = std::max(std::abs(dx), std::abs(dy));
    const bool flat = std::abs(dx) >= std::abs(dy);
    // The steps in which the line's longer direction is within the limits.
    const int64_t start = flat ? from.x : from.y, low = flat ? limits.left : limits.top,
                  high = flat ? limits.right : limits.bottom, forward = (flat ? dx : dy) < 0 ? -1 : 1;
    const int64_t a = (low - start) * forward, b = (high - 1 - start) * forward;
    const int64_t first = std::max<int64_t>(0, std::min(a, b)), last = std::min(length - 1, std::max(a, b));
    const auto rounded = [=](int64_t step, int64_t distance) {   // symmetrical around 0
        const int64_t moved = (2 * step * std::abs(distance) + length) / (2 * length);
        return distance < 0 ? -moved : moved;
    };
    for (int64_t step = first; step <= last; ++step) {
        int64_t place = (dashes.done + step) % dashes.total;
        int32_t part = 0;
        while (place >= dashes.lengths[part]) place -= dashes.lengths[part++];
        const int64_t x = from.x + rounded(step, dx), y = from.y + rounded(step, dy);
        add(part & 1 ? gaps : ink, y, x, x + 1, limits);
    }
    dashes.done = static_cast<int32_t>((dashes.done + length) % dashes.total);
}

// Pixels whose centre lies inside; a centre on an edge counts for the left and upper edges only, so that polygons side by
// side share no pixel.
void addPolygon(Spans& spans, const POINT* points, int32_t count, int32_t fillMode, const RECT& limits) {
    if (count < 3) return;
    const auto [highest, lowest] =
        std::minmax_element(points, points + count, [](const POINT& a, const POINT& b) { return a.y < b.y; });
    std::vector<std::pair<int64_t, int32_t>> crossings;   // where an edge begins to the right, and its direction
    for (int32_t y = std::max(highest->y, limits.top); y < std::min(lowest->y, limits.bottom); ++y) {
        crossings.clear();
        for (int32_t i = 0; i < count; ++i) {
            POINT a = points[i], b = points[i + 1 == count ? 0 : i + 1];
            const int32_t direction = a.y < b.y ? 1 : -1;
            if (direction < 0) std::swap(a, b);
            if (a.y <= y && y < b.y)
                crossings.emplace_back(a.x + divideUp((int64_t(y) - a.y) * (int64_t(b.x) - a.x), int64_t(b.y) - a.y),
                                       direction);
        }
        std::sort(crossings.begin(), crossings.end());
        int32_t winding = 0;
        for (size_t i = 0; i + 1 < crossings.size(); ++i) {
            winding += fillMode == WINDING ? crossings[i].second : 1;
            if (fillMode == WINDING ? winding != 0 : winding & 1)
                add(spans, y, crossings[i].first, crossings[i + 1].first, limits);
        }
    }
}

int32_t Rounded::inset(int32_t row) const {
    const int32_t height = box.height(), fromEnd = std::min(row, height - 1 - row);
    return cornerWidth > 1 && fromEnd < (cornerHeight + 1) / 2 ? ellipseInset(cornerWidth, cornerHeight, fromEnd) : 0;
}

Rounded Rounded::shrunkBy(int32_t pixels) const {
    return {box.grownBy(-pixels, -pixels), std::max(0, cornerWidth - 2 * pixels),
            std::max(0, cornerHeight - 2 * pixels)};
}

void addRounded(Spans& outline, Spans& inside, const Rounded& shape, int32_t width, const RECT& limits) {
    const RECT& box = shape.box;
    if (box.isEmpty()) return;
    const int32_t height = box.height();
    const Rounded hollow = shape.shrunkBy(width);
    for (int32_t y = std::max(box.top, limits.top); y < std::min(box.bottom, limits.bottom); ++y) {
        const int32_t row = y - box.top, outer = shape.inset(row);
        const int32_t left = box.left + outer, right = box.right - outer;
        if (!width) {
            add(inside, y, left, right, limits);
            continue;
        }
        int32_t inner = box.width();   // from the box's edge to where the inside begins
        if (width == 1) {
            // A thin outline reaches as far as the row nearer to the end begins, or it would have gaps.
            const int32_t near = row < height / 2 ? row - 1 : row + 1;
            if (near >= 0 && near < height) inner = std::max(outer + 1, shape.inset(near));
        } else if (y >= hollow.box.top && y < hollow.box.bottom) {
            inner = width + hollow.inset(y - hollow.box.top);
        }
        if (2 * int64_t(inner) >= box.width()) {
            add(outline, y, left, right, limits);
            continue;
        }
        add(outline, y, left, box.left + inner, limits);
        add(outline, y, box.right - inner, right, limits);
        add(inside, y, box.left + inner, box.right - inner, limits);
    }
}

Region regionOf(std::span<const Span> spans) {
    std::vector<RECT> boxes;
    boxes.reserve(spans.size());
    for (const Span& span : spans) {   // rows of the same place join into one rectangle
        if (!boxes.empty() && boxes.back().bottom == span.y && boxes.back().left == span.left &&
            boxes.back().right == span.right)
            ++boxes.back().bottom;
        else
            boxes.push_back({span.left, span.y, span.right, span.y + 1});
    }
    return Region(boxes);
}

}   // namespace platform::drawing
