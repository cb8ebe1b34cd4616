/*
 * Offers one way to draw a graph and several places for it to go. surfaceFor picks a Screen, which
 * collects shapes in a SmoothPicture, or a Paper, which draws them at once with the context. Both
 * keep texts back in the base class until finish calls writeTexts, so a Screen shows nothing at
 * all before finish. Callers measure in pixels at 96 dots per inch; scale_ turns these into the
 * context's units for texts and for Paper, while Screen enlarges its shapes by perPixel_. A Finder
 * gets the same calls, but tests them against its point and keeps the mark of the last hit.
 */
#include "graph/surface.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>

#include "graph/smooth_picture.h"
#include "toolkit/contexts.h"

namespace presentation::graphs {

// Always in the same direction: shapes that are filled together add up.
Outline outlineOf(const Box& box) {
    // A box given with its sides swapped still yields corners in the same order, clockwise as seen
    // with y downwards. Otherwise it would cancel out the others in SmoothPicture's signed sum.
    const auto [left, right] = std::minmax(box.left, box.right);
    const auto [top, bottom] = std::minmax(box.top, box.bottom);
    return {{left, top}, {right, top}, {right, bottom}, {left, bottom}};
}

Outline circle(Dot middle, double radius) {
    // A radius of 10 gives 40 corners; below 3 it stays at 12, and from 90 on at 360. With y
    // downwards the growing angle runs clockwise, just like outlineOf.
    const int32_t corners = std::clamp(static_cast<int32_t>(radius * 4), 12, 360);
    Outline outline;
    for (int32_t i = 0; i < corners; ++i) {
        const double angle = 2 * std::numbers::pi * i / corners;
        outline.push_back({middle.x + std::cos(angle) * radius, middle.y + std::sin(angle) * radius});
    }
    return outline;
}

double distance(Dot point, Dot from, Dot to) {
    const double x = to.x - from.x, y = to.y - from.y, length = x * x + y * y;
    // The nearest place on the line as a fraction of its way, kept between the ends; length is
    // squared here. From (0, 0) to (10, 0), the point (13, 4) gets 1 and so the distance 5. If
    // both ends are the same, the distance to that one counts.
    const double along =
        length > 0 ? std::clamp(((point.x - from.x) * x + (point.y - from.y) * y) / length, 0.0, 1.0) : 0;
    const double across = point.x - from.x - along * x, down = point.y - from.y - along * y;
    return std::sqrt(across * across + down * down);   // all are pixels, which need no care for their size
}

COLORREF mixed(COLORREF color, COLORREF other, double share) {
    COLORREF result = 0;
    for (uint32_t shift = 0; shift < 24; shift += 8) {
        // With a share from 0 to 1 each channel stays within its byte. Black with white at a share
        // of 0.25 gives 191.25, rounded to 191.
        const double part = (color >> shift & 0xFF) * share + (other >> shift & 0xFF) * (1 - share);
        result |= static_cast<uint32_t>(std::lround(part)) << shift;
    }
    return result;
}

// ---- texts -------------------------------------------------------------------------------------------------------------------

Surface::~Surface() {
    for (const MadeFont& each : fonts_) DeleteObject(each.font);
}

// Looks up the font after scaling its height, so the stored descriptions are in the context's
// units. The Surface owns the fonts until its end; callers only select them and must not delete
// them.
HFONT Surface::fontFor(LOGFONTA font) {
    font.height = static_cast<int32_t>(std::lround(font.height * scale_));
    for (const MadeFont& each : fonts_)
        if (std::memcmp(&each.description, &font, sizeof font) == 0) return each.font;
    fonts_.push_back({font, CreateFontIndirectA(&font)});
    return fonts_.back().font;
}

// Measures in the units in which writeTexts will draw, then turns the size back into pixels and
// rounds up, so that the room is not too small: 101 units at a scale of 2 become 51. The saved
// state brings back the map mode and the font.
SIZE Surface::measure(const std::string& text, const LOGFONTA& font) {
    LOGFONTA level = font;
    level.escapement = 0;
    const int32_t state = SaveDC(context_);
    SetMapMode(context_, MM_TEXT);
    SelectObject(context_, fontFor(level));
    const SIZE size = platform::sizeOfLine(context_, text);
    RestoreDC(context_, state);
    return {static_cast<int32_t>(std::ceil(size.cx / scale_)), static_cast<int32_t>(std::ceil(size.cy / scale_))};
}

void Surface::write(std::string text, Dot place, const Writing& writing) {
    if (!text.empty()) texts_.push_back({std::move(text), place, writing});
}

void Surface::writeTexts(POINT origin) {
    const int32_t state = SaveDC(context_);
    SetBkMode(context_, TRANSPARENT);
    SetTextAlign(context_, TA_LEFT | TA_TOP);
    for (const Written& each : texts_) {
        const LOGFONTA& font = each.writing.font;
        SelectObject(context_, fontFor(font));
        SetTextColor(context_, each.writing.color);
        LOGFONTA level = font;
        level.escapement = 0;
        // The size is taken with the level font, since the offsets below run along and across the
        // text itself. SelectObject hands back the turned font for the drawing.
        const HFONT turned = SelectObject(context_, fontFor(level));
        const SIZE size = platform::sizeOfLine(context_, each.text);
        SelectObject(context_, turned);
        // From the place back to the text's own left upper corner, along the turned line and across it.
        const double along = each.writing.across == Across::left
                                 ? 0
                                 : size.cx / (each.writing.across == Across::middle ? 2.0 : 1.0),
                     across =
                         each.writing.down == Down::top ? 0 : size.cy / (each.writing.down == Down::middle ? 2.0 : 1.0);
        // The escapement counts tenths of a degree against the clock. At 900 the text climbs: sine
        // 1 and cosine 0 put its start lower by along and further left by across, so a centred
        // text begins half its length below the place.
        const double angle = font.escapement * std::numbers::pi / 1800;
        const double x = each.place.x * scale_ - along * std::cos(angle) - across * std::sin(angle),
                     y = each.place.y * scale_ + along * std::sin(angle) - across * std::cos(angle);
        TextOutA(context_, origin.x + static_cast<int32_t>(std::lround(x)),
                 origin.y + static_cast<int32_t>(std::lround(y)), each.text.c_str(),
                 static_cast<int32_t>(each.text.size()));
    }
    // Also takes the last font out of the context, so that the destructor can delete it.
    RestoreDC(context_, state);
    texts_.clear();
}

namespace {

// ---- the screen --------------------------------------------------------------------------------------------------------------

// The lengths of dashes and gaps by turns, in widths of the line; none for a solid line.
std::span<const double> dashesOf(int32_t style) {
    // Each row starts with a dash and has an even number of items, so even places are still dashes
    // after wrapping around. The round ends of a stroke add half a width on both sides: at widths
    // of at least 1 a dot looks 2 widths long and its gap 1.5.
    static constexpr double dashes[] = {5, 3}, dots[] = {1, 2.5}, dash_dot[] = {5, 2.5, 1, 2.5},
                            dash_dot_dot[] = {5, 2.5, 1, 2.5, 1, 2.5};
    switch (style) {
    case 1: return dashes;
    case 2: return dots;
    case 3: return dash_dot;
    case 4: return dash_dot_dot;
    default: return {};
    }
}
constexpr int32_t invisible_line = 5;

class Screen final : public Surface {
public:
    Screen(HDC context, const RECT& box, int32_t scale)
        : Surface(context), box_(box), perPixel_(scale), picture_(box.width() * scale, box.height() * scale) {}

    void fill(std::span<const Outline> outlines, const Ink& ink) override { picture_.fill(outlines, ink, perPixel_); }

    // SmoothPicture::stroke expects real pixels, unlike its fill, so places and width are enlarged
    // here. Dashes are cut out one by one and each is painted as a line of its own.
    void stroke(std::span<const Dot> line, const LineInk& ink) override {
        if (ink.style == invisible_line || line.empty()) return;
        const double width = ink.width * perPixel_;
        Outline piece;
        const auto dashes = dashesOf(ink.style);
        if (dashes.empty()) {
            for (const Dot& dot : line) piece.push_back({dot.x * perPixel_, dot.y * perPixel_});
            return picture_.stroke(piece, width, ink.color);
        }
        size_t dash = 0;
        // What is left of the current dash or gap. It carries over from one piece of the line to
        // the next, so the rhythm doesn't start again at corners. With width 2 and style 1, a line
        // of 30 is painted from 0 to 10 and from 16 to 26.
        double rest = dashes[0] * width;
        piece.push_back({line[0].x * perPixel_, line[0].y * perPixel_});
        for (size_t i = 1; i < line.size(); ++i) {
            Dot from{line[i - 1].x * perPixel_, line[i - 1].y * perPixel_};
            const Dot to{line[i].x * perPixel_, line[i].y * perPixel_};
            double length = std::hypot(to.x - from.x, to.y - from.y);
            while (length > rest) {
                // Needs the length that remains from the old place, so it comes before the
                // subtraction.
                from = {from.x + (to.x - from.x) * rest / length, from.y + (to.y - from.y) * rest / length};
                length -= rest;
                if (dash % 2 == 0) {
                    piece.push_back(from);
                    picture_.stroke(piece, width, ink.color);
                }
                piece.assign(1, from);
                dash = (dash + 1) % dashes.size();
                rest = dashes[dash] * width;
            }
            rest -= length;
            // Keeps the corner, so a dash can bend around it. Points gathered during a gap are
            // dropped by the next assign.
            piece.push_back(to);
        }
        if (dash % 2 == 0) picture_.stroke(piece, width, ink.color);
    }

    void finish() override {
        const int32_t width = box_.width() * perPixel_, height = box_.height() * perPixel_;
        // The negative height says that rows run from the top, as in pixels(). With 32 bits each,
        // rows need no filling up.
        const BITMAPINFOHEADER header{sizeof header, width, -height, 1, 32, BI_RGB, 0, 0, 0, 0, 0};
        StretchDIBits(context_, box_.left, box_.top, box_.width(), box_.height(), 0, 0, width, height,
                      picture_.pixels().data(), &header, DIB_RGB_COLORS, SRCCOPY);
        // Must follow the picture, which overwrites the whole box.
        writeTexts({box_.left, box_.top});
    }

private:
    const RECT box_;
    const int32_t perPixel_;
    SmoothPicture picture_;
};

// ---- paper -------------------------------------------------------------------------------------------------------------------

class Paper final : public Surface {
public:
    Paper(HDC context, const RECT& box) : Surface(context) {
        POINT corners[] = {{box.left, box.top}, {box.right, box.bottom}};
        // Must come before the map mode and the origins change, as it needs the caller's units. A
        // box 400 wide that covers 2400 device units gives a scale of 6; from here on all drawing
        // is in device units.
        LPtoDP(context, corners, 2);
        origin_ = corners[0];
        scale_ = box.width() > 0 ? double(corners[1].x - corners[0].x) / box.width() : 1;
        state_ = SaveDC(context);
        SetMapMode(context, MM_TEXT);
        SetWindowOrgEx(context, 0, 0, nullptr);
        SetViewportOrgEx(context, 0, 0, nullptr);
        SetPolyFillMode(context, WINDING);
    }
    ~Paper() override { RestoreDC(context_, state_); }

    void fill(std::span<const Outline> outlines, const Ink& ink) override {
        const COLORREF color = mixed(ink.color, 0xFFFFFF, ink.share);
        // Patterns 1 to 6 are in the same order as the system's hatches, which count from 0:
        // level, upright, falling, rising and the two crosses.
        const HBRUSH brush =
            ink.pattern ? CreateHatchBrush(static_cast<uint32_t>(ink.pattern) - 1, color) : CreateSolidBrush(color);
        const HGDIOBJ brushBefore = SelectObject(context_, brush),
                      penBefore = SelectObject(context_, GetStockObject(NULL_PEN));
        // Fills the gaps of a hatch with the ground.
        SetBkMode(context_, OPAQUE);
        SetBkColor(context_, ink.ground);
        for (const Outline& outline : outlines) {
            const std::vector<POINT> points = pointsOf(outline);
            Polygon(context_, points.data(), static_cast<int32_t>(points.size()));
        }
        // A brush can't be deleted while the context still uses it.
        SelectObject(context_, penBefore);
        SelectObject(context_, brushBefore);
        DeleteObject(brush);
    }
    void stroke(std::span<const Dot> line, const LineInk& ink) override {
        if (ink.style == invisible_line || line.empty()) return;
        const int32_t width = std::max(static_cast<int32_t>(std::lround(ink.width * scale_)), 1);
        const HPEN pen = CreatePen(static_cast<uint32_t>(ink.style), width, ink.color);
        const HGDIOBJ before = SelectObject(context_, pen);
        // A fill before this may have left the mode opaque, and then the gaps of a dashed pen
        // would be painted too.
        SetBkMode(context_, TRANSPARENT);
        const std::vector<POINT> points = pointsOf(line);
        Polyline(context_, points.data(), static_cast<int32_t>(points.size()));
        SelectObject(context_, before);
        DeleteObject(pen);
    }
    void finish() override { writeTexts(origin_); }

private:
    std::vector<POINT> pointsOf(std::span<const Dot> dots) const {
        std::vector<POINT> points;
        for (const Dot& dot : dots)
            points.push_back({origin_.x + static_cast<int32_t>(std::lround(dot.x * scale_)),
                              origin_.y + static_cast<int32_t>(std::lround(dot.y * scale_))});
        return points;
    }

    POINT origin_;
    int32_t state_ = 0;
};

}   // namespace

std::unique_ptr<Surface> surfaceFor(HDC context, const RECT& box, bool isPrinted) {
    constexpr int64_t most_pixels = 1 << 25;
    const int32_t scale = isPrinted ? 0 : platform::pixelScale(context);
    // Multiplied in 64 bits, so a huge box can't overflow. The limit is 33,554,432 real pixels,
    // which at 4 bytes each take 128 MB, and the coverage about as much again. A larger box, or a
    // scale of 0, goes to Paper.
    if (scale && int64_t{box.width()} * box.height() * scale * scale <= most_pixels)
        return std::make_unique<Screen>(context, box, scale);
    return std::make_unique<Paper>(context, box);
}

// ---- looking for what is at a point ------------------------------------------------------------------------------------------

void Finder::fill(std::span<const Outline> outlines, const Ink&) {
    for (const Outline& outline : outlines) {
        bool isInside = false;
        for (size_t i = 0; i < outline.size(); ++i) {
            const Dot &a = outline[i], &b = outline[i + 1 < outline.size() ? i + 1 : 0];
            // Counts the edges to the right of the point; an odd number means inside. Comparing
            // with > at both ends counts a corner at the point's height once, and skips level
            // edges, which would divide by zero.
            if ((a.y > point_.y) != (b.y > point_.y) && point_.x < a.x + (b.x - a.x) * (point_.y - a.y) / (b.y - a.y))
                isInside = !isInside;
        }
        if (isInside) return take();
    }
}

void Finder::stroke(std::span<const Dot> line, const LineInk& ink) {
    // Added to half the width: a line of width 1 is met up to 3.5 pixels away.
    constexpr double near = 3;   // a thin line is hard to meet
    for (size_t i = 0; i + 1 < line.size(); ++i)
        if (distance(point_, line[i], line[i + 1]) <= ink.width / 2 + near) return take();
}

void Finder::write(std::string text, Dot place, const Writing& writing) {
    // Turned texts can't be hit, as the test below knows only an upright rectangle.
    if (text.empty() || writing.font.escapement) return;
    const SIZE size = measure(text, writing.font);
    const double left = place.x - (writing.across == Across::left     ? 0
                                   : writing.across == Across::middle ? size.cx / 2.0
                                                                      : size.cx),
                 top = place.y - (writing.down == Down::top      ? 0
                                  : writing.down == Down::middle ? size.cy / 2.0
                                                                 : size.cy);
    if (point_.x >= left && point_.x < left + size.cx && point_.y >= top && point_.y < top + size.cy) take();
}

}   // namespace presentation::graphs
