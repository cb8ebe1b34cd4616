/*
 * Turns shapes into pixels with soft edges, each in two steps: covered_ first collects how much of
 * each pixel the shape covers, then a sweep over the rectangle in reached_ blends the colour into
 * pixels_ and sets covered_ back to zero. For a filled shape, edge and cover leave signed
 * differences there, which fill sums from the left; stroke leaves finished shares. Both start by
 * emptying reached_, and rely on the shape before having left only zeros, or its remains would
 * show up in the next one.
 */
#include "graph/smooth_picture.h"

#include <algorithm>
#include <cmath>

namespace presentation::graphs {

namespace {

// Swaps red and blue: 0x00112233 becomes 0x00332211.
uint32_t pixelOf(COLORREF color) {   // from 0x00BBGGRR
    return (color & 0xFF) << 16 | (color & 0xFF00) | (color >> 16 & 0xFF);
}

// Whether a pattern has a line there. Its lines are 2 pixels wide at 96 dots per inch, 6 apart.
bool isLine(int32_t pattern, int32_t x, int32_t y) {
    constexpr int32_t apart = 6, thick = 2;
    // Multiplying y by 5 has the same remainder by 6 as subtracting y, but never goes below zero:
    // at (1, 1) it gives 6 % 6 = 0, so the falling line runs through all places with x = y.
    const bool across = y % apart < thick, down = x % apart < thick, falling = (x + y * (apart - 1)) % apart < thick,
               rising = (x + y) % apart < thick;
    switch (pattern) {
    case 1: return across;
    case 2: return down;
    case 3: return falling;
    case 4: return rising;
    case 5: return across || down;
    case 6: return falling || rising;
    default: return true;
    }
}

}   // namespace

// The two spare columns take what cover writes for an edge at or beyond the right border: there
// place is width_, and place + 1 is still inside the row.
SmoothPicture::SmoothPicture(int32_t width, int32_t height)
    : width_(width),
      height_(height),
      pixels_(static_cast<size_t>(width) * static_cast<size_t>(height), 0xFFFFFF),
      covered_((static_cast<size_t>(width) + 2) * static_cast<size_t>(height)) {}

void SmoothPicture::paint(size_t place, float share, uint32_t pixel) {
    const auto part = static_cast<uint32_t>(share * 256 + 0.5f);
    if (part == 0) return;
    if (part == 256) {
        pixels_[place] = pixel;
        return;
    }
    const uint32_t before = pixels_[place];
    // Red and blue go through one multiplication, as the 8 free bits between them hold the
    // fraction and the weights add up to 256. Half of black over white: 0xFF * 128 >> 8 = 0x7F in
    // each channel.
    const uint32_t outer = ((before & 0xFF00FF) * (256 - part) + (pixel & 0xFF00FF) * part) >> 8 & 0xFF00FF;
    const uint32_t green = ((before & 0xFF00) * (256 - part) + (pixel & 0xFF00) * part) >> 8 & 0xFF00;
    pixels_[place] = outer | green;
}

// An edge adds, from its place to the right, the height that it passes in a row: to the pixel that it cuts only the part which lies to
// the right. So the sum from the left is the share of each pixel that lies inside. Here the edge goes from one x to another within a row.
void SmoothPicture::cover(double from, double to, double height, float* row) const {
    // An edge beyond a border is moved onto it instead of dropped: one at x = -5 still adds its
    // height to column 0, so the shape's visible part counts as inside.
    double left = std::clamp(std::min(from, to), 0.0, double(width_)),
           right = std::clamp(std::max(from, to), 0.0, double(width_));
    auto place = static_cast<size_t>(left);
    if (right <= double(place) + 1) {
        // The mean x within the pixel tells how the height is shared out. An upright edge at 2.25
        // with height 1 adds 0.75 to column 2 and 0.25 to column 3, so the sums are 0.75 and then
        // 1.
        const double rest = (left + right) / 2 - double(place);
        row[place] += static_cast<float>(height * (1 - rest));
        row[place + 1] += static_cast<float>(height * rest);
        return;
    }
    const double each = height / (right - left);   // for a whole pixel
    for (; left < right; ++place) {
        const double end = std::min(right, double(place) + 1), part = each * (end - left),
                     rest = (left + end) / 2 - double(place);
        row[place] += static_cast<float>(part * (1 - rest));
        row[place + 1] += static_cast<float>(part * rest);
        left = end;
    }
}

void SmoothPicture::edge(Dot from, Dot to) {
    // A level edge passes no height, and the slope would divide by zero.
    if (from.y == to.y) return;
    // Edges that go down add and those that go up subtract, so the sum returns to zero behind the
    // far side of a shape.
    const double direction = from.y < to.y ? 1 : -1;
    if (direction < 0) std::swap(from, to);
    const double slope = (to.x - from.x) / (to.y - from.y);
    const double first = std::max(from.y, 0.0), last = std::min(to.y, double(height_));
    if (first >= last) return;
    const auto column = [&](double x) { return static_cast<int32_t>(std::clamp(x, 0.0, double(width_))); };
    // The right end is exclusive and 2 further, because cover also writes to the column after the
    // one it cuts. It can lie beyond width_, which fill has to limit.
    reached_ = {std::min(reached_.left, column(std::min(from.x, to.x))),
                std::min(reached_.top, static_cast<int32_t>(first)),
                std::max(reached_.right, column(std::max(from.x, to.x)) + 2),
                std::max(reached_.bottom, static_cast<int32_t>(std::ceil(last)))};
    double x = from.x + (first - from.y) * slope;
    for (auto row = static_cast<int32_t>(first); row < last; ++row) {
        const double part = std::min(last, row + 1.0) - std::max(first, double(row)), next = x + slope * part;
        cover(x, next, part * direction, rowOf(row));
        x = next;
    }
}

void SmoothPicture::fill(std::span<const Outline> outlines, const Ink& ink, double scale) {
    // An empty rectangle, inside out: if all edges miss the picture, the sweep has no rows.
    reached_ = {width_, height_, 0, 0};
    for (const Outline& outline : outlines)
        for (size_t i = 0; i < outline.size(); ++i) {
            const Dot &from = outline[i], &to = outline[i + 1 < outline.size() ? i + 1 : 0];
            edge({from.x * scale, from.y * scale}, {to.x * scale, to.y * scale});
        }
    const uint32_t color = pixelOf(ink.color), ground = pixelOf(ink.ground);
    for (int32_t y = reached_.top; y < reached_.bottom; ++y) {
        float* const row = rowOf(y);
        float sum = 0;
        for (int32_t x = reached_.left; x < std::min(reached_.right, width_); ++x) {
            sum += row[x];
            row[x] = 0;
            // Either direction of an outline gives a share, and outlines that overlap in the same
            // direction stop at 1.
            const float share = std::min(std::abs(sum), 1.0f);
            // Rounding of floats can leave a tiny rest where the sum should be zero again.
            if (share < 0.002f) continue;
            const bool isDrawn = ink.pattern == 0 ||
                                 isLine(ink.pattern, static_cast<int32_t>(x / scale), static_cast<int32_t>(y / scale));
            paint(static_cast<size_t>(y) * static_cast<size_t>(width_) + static_cast<size_t>(x),
                  share * static_cast<float>(ink.share), isDrawn ? color : ground);
        }
        row[width_] = row[width_ + 1] = 0;
    }
}

// A pixel is covered by how near it is to the line. The nearest piece counts, so corners are round and nothing is painted twice.
void SmoothPicture::stroke(std::span<const Dot> line, double width, COLORREF color) {
    // A line thinner than a pixel is drawn one pixel wide but fainter: width 0.5 gives half = 0.5
    // and strength 0.5.
    const double half = std::max(width, 1.0) / 2, reach = half + 1;
    const auto strength = static_cast<float>(std::min(width, 1.0));
    reached_ = {width_, height_, 0, 0};
    for (size_t i = 0; i + 1 < line.size(); ++i) {
        Dot from = line[i], to = line[i + 1];
        if (from.y > to.y) std::swap(from, to);
        const auto first = static_cast<int32_t>(std::clamp(from.y - reach, 0.0, double(height_))),
                   last = static_cast<int32_t>(std::clamp(to.y + reach + 1, 0.0, double(height_)));
        // Stays 0 for upright and nearly level pieces, whose rows then use the whole range of x.
        const double slope = to.y - from.y > 0.01 ? (to.x - from.x) / (to.y - from.y) : 0;
        for (int32_t y = first; y < last; ++y) {
            double begin = std::min(from.x, to.x), end = std::max(from.x, to.x);
            if (slope != 0) {   // only where the line passes near this row
                const double a = from.x + (y - reach - from.y) * slope, b = from.x + (y + 1 + reach - from.y) * slope;
                begin = std::max(begin, std::min(a, b));
                end = std::min(end, std::max(a, b));
            }
            const auto left = static_cast<int32_t>(std::clamp(begin - reach, 0.0, double(width_))),
                       right = static_cast<int32_t>(std::clamp(end + reach + 1, 0.0, double(width_)));
            float* const row = rowOf(y);
            for (int32_t x = left; x < right; ++x) {
                // Falls from 1 to 0 across one pixel around the border of the line: a pixel whose
                // middle is exactly half away gets 0.5.
                const double share = half + 0.5 - distance({x + 0.5, y + 0.5}, from, to);
                if (share > 0) row[x] = std::max(row[x], static_cast<float>(std::min(share, 1.0)));
            }
            reached_.left = std::min(reached_.left, left);
            reached_.right = std::max(reached_.right, right);
        }
        reached_.top = std::min(reached_.top, first);
        reached_.bottom = std::max(reached_.bottom, last);
    }
    const uint32_t pixel = pixelOf(color);
    for (int32_t y = reached_.top; y < reached_.bottom; ++y) {
        float* const row = rowOf(y);
        for (int32_t x = reached_.left; x < reached_.right; ++x) {
            if (row[x] > 0)
                paint(static_cast<size_t>(y) * static_cast<size_t>(width_) + static_cast<size_t>(x), row[x] * strength,
                      pixel);
            row[x] = 0;
        }
    }
}

}   // namespace presentation::graphs
