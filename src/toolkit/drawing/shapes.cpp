// Lines and shapes: the selected pen draws their outline, the selected brush fills what it leaves.
//
// No pixel is drawn by both, nor twice by one shape, so that every mixing mode gives what it should.

#include <cmath>
#include <numbers>

#include "toolkit/drawing/bitmap.h"
#include "toolkit/drawing/fill.h"
#include "toolkit/drawing/target.h"
#include "toolkit/drawing/tools.h"
#include "toolkit/recordings/recording.h"

namespace platform::drawing {

namespace {

template <class Step>
int32_t draw(HDC handle, Step step) {
    return drawOn(handle, [&](Context& context) {
        // A context with neither a picture nor a target has nothing to draw on, and the step is
        // skipped.
        if (context.picture || context.target) step(context);
    });
}

// The target that takes whole shapes, if there is one.
Target* targetOf(const Context& context) {
    // Other mixing modes depend on the pixels already there, so for them this gives null and
    // callers go on to work with spans.
    return context.mixMode == R2_COPYPEN ? context.target.get() : nullptr;
}

// What can be seen, in pixels of the context.
RECT limitsOf(Context& context) {
    // The paintable area counts from the picture's corner, shapes from the context's origin. With
    // the origin at 100, 50 a visible box from 100, 50 to 300, 200 becomes 0, 0 to 200, 150.
    return context.paintable().box().movedBy(-context.origin.x, -context.origin.y);
}

// The selected pen, ready for drawing in pixels of the context. Without a pen, or with the null
// pen, the constructor leaves at once and the width stays 0, which the drawing code tests.
struct PenPaint {
    explicit PenPaint(const Context& context) {
        const auto* pen = static_cast<const Pen*>(findThing(context.pen));
        if (!pen || pen->values.style == PS_NULL) return;
        // A pen of width 0, or one that a mapping shrinks to nothing, still draws one pixel.
        width = std::clamp(context.widthInPixels(pen->values.width.x), 1, 4096);
        inside = pen->values.style == PS_INSIDEFRAME;
        if (width == 1) dashes = dashesOf(pen->values.style);   // wider lines have no gaps
        ink.color = pixelOf(context, pen->values.color);
        gap.color = pixelOf(context, context.backColor);
        fillsGaps = context.backMode == OPAQUE;
    }

    // The stroke carries a gap colour only for a dashed pen on an opaque background; otherwise the
    // ground shows through the gaps.
    Stroke stroke() const {
        return {width, ink.color, dashes, dashes && fillsGaps ? std::optional(gap.color) : std::nullopt};
    }

    int32_t width = 0;   // 0: it draws nothing
    bool inside = false, fillsGaps = false;
    const Dashes* dashes = nullptr;
    Paint ink, gap;
};

// Lines from point to point, each but for the last pixel, which the next one has.
void drawLines(Context& context, const PenPaint& pen, const POINT* points, size_t count) {
    // Also covers the null pen, so callers need not ask before they draw.
    if (!pen.width || count < 2) return;
    if (Target* target = targetOf(context)) return target->drawLines(context, {points, count}, pen.stroke());
    const RECT limits = limitsOf(context);
    const int32_t operation = context.mixMode - 1;
    Spans ink, gaps;
    if (pen.width > 1) {
        // Wide lines overlap where they meet. They are gathered in a region and filled once, since
        // a mixing mode such as exclusive or would undo itself at the joints.
        Region region;
        for (size_t i = 1; i < count; ++i) {
            ink.clear();
            addWideLine(ink, points[i - 1], points[i], pen.width, limits);
            // A single line cannot overlap another, so it needs no region.
            if (count == 2) return fillSpans(context, ink, pen.ink, operation);
            region.add(regionOf(ink));
        }
        return fillRegion(context, region, pen.ink, operation);
    }
    // One copy serves the whole way from the first point to the last, and the pen's shared pattern
    // is left alone.
    Dashes dashes = pen.dashes ? *pen.dashes : Dashes{};
    for (size_t i = 1; i < count; ++i) {
        if (pen.dashes)
            addDashedLine(ink, gaps, points[i - 1], points[i], dashes, limits);
        else
            addLine(ink, points[i - 1], points[i], limits);
    }
    // In copy mode a pixel painted twice looks the same as one painted once, so the detour over a
    // region is saved there, and also for a single line.
    if (count > 2 && context.mixMode != R2_COPYPEN)   // where lines cross is mixed once
        fillRegion(context, regionOf(ink), pen.ink, operation);
    else
        fillSpans(context, ink, pen.ink, operation);
    // For a solid pen the list of gaps is empty, so this draws nothing.
    if (pen.fillsGaps) fillSpans(context, gaps, pen.gap, operation);
}

void fillWithBrush(Context& context, const Spans& spans) {
    Prepared brush;
    prepareBrush(context, context.brush, brush);
    if (brush.draws) fillSpans(context, spans, brush.paint, context.mixMode - 1);
}

// The result points into the brush that the caller passes, which must therefore outlive the use of
// the paint.
const Paint* paintInside(Context& context, Prepared& brush) {   // null when the brush draws nothing
    prepareBrush(context, context.brush, brush);
    return brush.draws ? &brush.paint : nullptr;
}

// The way along the edge of a rounded shape, for dotted pens.
std::vector<POINT> edgeOf(const Rounded& shape) {
    // The box ends one past its last pixel, while the points of the way must lie on pixels.
    const RECT last{shape.box.left, shape.box.top, shape.box.right - 1, shape.box.bottom - 1};
    const double across = std::max(0, shape.cornerWidth - 1) / 2.0, down = std::max(0, shape.cornerHeight - 1) / 2.0;
    std::vector<POINT> points;
    // Square corners need one point each. Round ones get more with their size, up to 256 steps: a
    // corner of 31 by 31 has radii of 15, which gives 2 + 30 / 3 = 12 steps.
    const int32_t steps = across < 1 || down < 1 ? 0 : std::min(256, 2 + static_cast<int32_t>(across + down) / 3);
    for (int32_t corner = 0; corner < 4; ++corner)   // from the upper left one, clockwise
        for (int32_t step = 0; step <= steps; ++step) {
            // The angle starts at the left end of the upper left curve and gains a quarter turn
            // per corner. The straight sides need no points of their own: they arise between the
            // last point of one corner and the first of the next.
            const double angle = (corner + (steps ? double(step) / steps : 0)) * std::numbers::pi / 2;
            const bool right = corner == 1 || corner == 2, low = corner >= 2;
            const double x = (right ? last.right - across : last.left + across) - across * std::cos(angle),
                         y = (low ? last.bottom - down : last.top + down) - down * std::sin(angle);
            points.push_back({static_cast<int32_t>(std::lround(x)), static_cast<int32_t>(std::lround(y))});
        }
    // Back to the start, or the last side would be missing. Lines leave out their last pixel, so
    // the first point is still drawn once.
    points.push_back(points.front());
    return points;
}

// A wide pen lies half outside the box, except for one that stays inside the frame.
Rounded placed(const Rounded& shape, const PenPaint& pen) {
    // A pen of width 5 grows the box by 2 on each side; one of width 1 lies on the box's own edge
    // pixels.
    return pen.width > 1 && !pen.inside ? shape.shrunkBy(-(pen.width / 2)) : shape;
}

void drawRounded(Context& context, const Rounded& shape) {
    if (shape.box.isEmpty()) return;
    const PenPaint pen(context);
    // A target gets the shape whole, with outline and filling in one call. Otherwise it is taken
    // apart into spans below.
    if (Target* target = targetOf(context)) {
        Prepared brush;
        return target->drawRounded(context, placed(shape, pen), pen.stroke(), paintInside(context, brush));
    }
    Spans outline, inside;
    // Splits the shape by the pen's width into outline and inside, so that the brush keeps off the
    // outline.
    addRounded(outline, inside, placed(shape, pen), pen.width, limitsOf(context));
    fillWithBrush(context, inside);
    // The outline's spans know nothing of dashes, so a dotted pen follows the edge point by point
    // instead. It is one pixel wide, so the shape needs no enlarging here.
    if (pen.dashes) {
        const std::vector<POINT> edge = edgeOf(shape);
        drawLines(context, pen, edge.data(), edge.size());
    } else {
        fillSpans(context, outline, pen.ink, context.mixMode - 1);
    }
}

Rounded ellipseIn(const RECT& box) {
    // Corners as large as the box make the rounded rectangle an ellipse.
    return {box, box.width(), box.height()};
}

// ---- arcs --------------------------------------------------------------------------------------------------

enum class Closed { no, through_center, straight };

// The part of an ellipse from one ray out of its centre to another, counter-clockwise.
class Sector {
public:
    // The centre and radii are measured between the middles of the outer pixels: a box from 0 to
    // 10 has centre 4.5 and radius 4.5, so the edge runs through pixels 0 and 9.
    Sector(const RECT& box, POINT start, POINT end)
        : x_((box.left + box.right - 1) / 2.0),
          y_((box.top + box.bottom - 1) / 2.0),
          across_((box.width() - 1) / 2.0),
          down_((box.height() - 1) / 2.0),
          from_(angleOf(start.x, start.y)),
          sweep_(turn(angleOf(end.x, end.y) - from_)) {
        // Start and end on the same ray mean the whole ellipse and not an empty part.
        if (sweep_ == 0) sweep_ = 2 * std::numbers::pi;
    }

    // Measures from the start, so that a part across angle zero works too. From 350 to 10 degrees
    // the sweep is 20: a pixel at 0 degrees is 10 past the start and held, one at 20 is 30 past it
    // and not.
    bool holds(int32_t x, int32_t y) const { return turn(angleOf(x, y) - from_) <= sweep_; }
    POINT first() const { return at(from_); }
    POINT last() const { return at(from_ + sweep_); }
    POINT middle() const { return at(from_ + sweep_ / 2); }
    std::vector<POINT> edge() const {
        // Roughly one point for every 16 pixels of way, but at least 8 steps: radii of 50 and a
        // full turn give 39.
        const int32_t steps = std::clamp(static_cast<int32_t>((across_ + down_) * sweep_ / 16), 8, 1024);
        std::vector<POINT> points;
        for (int32_t i = 0; i <= steps; ++i) points.push_back(at(from_ + sweep_ * i / steps));
        return points;
    }
    POINT center() const { return {static_cast<int32_t>(std::lround(x_)), static_cast<int32_t>(std::lround(y_))}; }

private:
    // Brings an angle into the range from 0 up to a full turn. The remainder keeps the sign of the
    // angle, so a negative one gets a full turn added.
    static double turn(double angle) {
        const double whole = 2 * std::numbers::pi, rest = std::fmod(angle, whole);
        return rest < 0 ? rest + whole : rest;
    }
    // Rows grow downwards, so y is taken the other way round; this makes growing angles run
    // counter-clockwise on the screen.
    double angleOf(double x, double y) const { return std::atan2(y_ - y, x - x_); }
    POINT at(double angle) const {
        const double dx = std::cos(angle), dy = std::sin(angle);
        // The distance from the centre to the edge along this ray. With radii 40 and 20 it is 800
        // / 20 = 40 to the right and 800 / 40 = 20 upwards. When both radii are 0 the length is 0
        // too, and the point stays in the centre instead of dividing by zero.
        const double length = std::hypot(dx * down_, dy * across_), far = length > 0 ? across_ * down_ / length : 0;
        return {static_cast<int32_t>(std::lround(x_ + far * dx)), static_cast<int32_t>(std::lround(y_ - far * dy))};
    }

    // Keep this order: members are initialized as they stand here, the start angle needs the
    // centre, and the sweep needs the start angle.
    double x_, y_, across_, down_, from_, sweep_;
};

// Cuts each span into the runs of pixels for which the test holds. The loop steps over the pixel
// that failed: a span from 0 to 10 that fails only at 4 becomes 0 to 4 and 5 to 10.
template <class Holds>
Spans onlyWhere(const Spans& spans, Holds holds) {
    Spans kept;
    for (const Span& span : spans)
        for (int32_t x = span.left, from = x; x < span.right; from = ++x) {
            while (x < span.right && holds(x, span.y)) ++x;
            if (x > from) kept.push_back({span.y, from, x});
        }
    return kept;
}

int32_t drawArc(HDC handle, const RECT& rectangle, POINT start, POINT end, Closed closed) {
    return draw(handle, [&](Context& context) {
        const Call call = closed == Closed::no ? Call::arc : closed == Closed::straight ? Call::chord : Call::pie;
        // The values go in reverse order of the parameters, as in the other recorded calls here.
        // They are the logical units as given, and once recorded nothing is drawn.
        if (context.records(call, {end.y, end.x, start.y, start.x, rectangle.bottom, rectangle.right, rectangle.top,
                                   rectangle.left}))
            return;
        const RECT box = context.toPixels(rectangle), limits = limitsOf(context);
        if (box.isEmpty()) return;
        const Sector sector(box, context.toPixels(start), context.toPixels(end));
        const PenPaint pen(context);
        if (Target* target = targetOf(context)) {
            // A target has no call for arcs here, so it gets the curve as short straight lines. An
            // open arc takes no brush. The pie adds the centre as a last point, while for a chord
            // the polygon's closing side is the straight edge.
            std::vector<POINT> edge = sector.edge();
            if (closed == Closed::no) return drawLines(context, pen, edge.data(), edge.size());
            if (closed == Closed::through_center) edge.push_back(sector.center());
            Prepared brush;
            return target->drawPolygon(context, edge, pen.stroke(), paintInside(context, brush));
        }
        Spans outline, inside;
        addRounded(outline, inside, placed(ellipseIn(box), pen), pen.width, limits);
        const auto holds = [&](int32_t x, int32_t y) { return sector.holds(x, y); };
        // The outline of the whole ellipse is made first and then cut to the pixels between the
        // two rays.
        Region edge = regionOf(onlyWhere(outline, holds));
        const POINT first = sector.first(), last = sector.last(), center = sector.center();
        // Straight sides join the curve in one region, so pixels shared at the corners are mixed
        // only once.
        const auto addEdge = [&](POINT from, POINT to) {
            Spans line;
            addWideLine(line, from, to, std::max(1, pen.width), limits);
            edge.add(regionOf(line));
        };
        if (closed != Closed::no) {
            Region filled;
            if (closed == Closed::through_center) {
                filled = regionOf(onlyWhere(inside, holds));
                if (pen.width) {
                    addEdge(center, first);
                    addEdge(center, last);
                }
            } else {
                // Its sign tells on which side of the straight edge a pixel lies. The products are
                // made in 64 bits because they may outgrow 32.
                const auto side = [&](int32_t x, int32_t y) {
                    return int64_t(last.x - first.x) * (y - first.y) - int64_t(last.y - first.y) * (x - first.x);
                };
                // The middle of the arc shows which side is wanted. With first at 10, 5, last at
                // 0, 5 and middle at 5, 0 the value is -10 * -5 = 50, so the rows above 5 are
                // filled. For a whole ellipse first and last coincide, every value is 0, and all
                // of the inside passes.
                const bool positive = side(sector.middle().x, sector.middle().y) > 0;
                filled =
                    regionOf(onlyWhere(inside, [&](int32_t x, int32_t y) { return (side(x, y) > 0) == positive; }));
                if (pen.width) addEdge(first, last);
            }
            // The pen's pixels are taken out before the brush draws, so in a mixing mode the two
            // do not meet.
            filled.remove(edge);
            Prepared brush;
            prepareBrush(context, context.brush, brush);
            if (brush.draws) fillRegion(context, filled, brush.paint, context.mixMode - 1);
        }
        if (pen.width) fillRegion(context, edge, pen.ink, context.mixMode - 1);
    });
}

std::vector<POINT> pixelsOf(const Context& context, const POINT* points, int32_t count) {
    // The count must not be negative; the callers have refused anything below 2.
    std::vector<POINT> pixels(points, points + count);
    for (POINT& point : pixels) point = context.toPixels(point);
    return pixels;
}

}   // namespace

}   // namespace platform::drawing

using namespace platform::drawing;

int32_t MoveToEx(HDC handle, int32_t x, int32_t y, POINT* before) {
    Context* context = contextOf(handle);
    if (!context) return 0;
    // The result is not looked at: a recording context must keep its position too, since LineTo
    // starts from it.
    context->records(Call::move_to, {y, x});
    const POINT old = std::exchange(context->position, {x, y});
    if (before) *before = old;
    return 1;
}

int32_t LineTo(HDC handle, int32_t x, int32_t y) {
    Context* context = contextOf(handle);
    if (!context) return 0;
    // The position is in logical units and moves on even if nothing can be drawn, as when the
    // context has no picture.
    const POINT from = std::exchange(context->position, {x, y});
    return draw(handle, [&](Context& context) {
        if (context.records(Call::line_to, {y, x})) return;
        const POINT ends[] = {context.toPixels(from), context.toPixels(POINT{x, y})};
        drawLines(context, PenPaint(context), ends, 2);
    });
}

int32_t Polyline(HDC handle, const POINT* points, int32_t count) {
    if (!points || count < 2) return platform::refuse(ERROR_INVALID_PARAMETER);
    return draw(handle, [&](Context& context) {
        // Recorded before the conversion, so the recording holds the points in logical units.
        if (context.recording) return context.recording->addPoints(Call::polyline, {points, size_t(count)});
        const std::vector<POINT> pixels = pixelsOf(context, points, count);
        drawLines(context, PenPaint(context), pixels.data(), pixels.size());
    });
}

int32_t Polygon(HDC handle, const POINT* points, int32_t count) {
    if (!points || count < 2) return platform::refuse(ERROR_INVALID_PARAMETER);
    return draw(handle, [&](Context& context) {
        if (context.recording) return context.recording->addPoints(Call::polygon, {points, size_t(count)});
        std::vector<POINT> pixels = pixelsOf(context, points, count);
        const RECT limits = limitsOf(context);
        if (Target* target = targetOf(context)) {
            Prepared brush;
            return target->drawPolygon(context, pixels, PenPaint(context).stroke(), paintInside(context, brush));
        }
        Spans inside;
        addPolygon(inside, pixels.data(), count, context.fillMode, limits);
        // Closes the way for the pen only; the target and addPolygon above have had the points
        // without the repeated one.
        pixels.push_back(pixels.front());
        const PenPaint pen(context);
        // In copy mode the pen simply covers what the brush drew, so the costly separation is
        // needed only for the other modes.
        if (pen.width && context.mixMode != R2_COPYPEN) {   // the brush must not draw where the pen will
            Region filled = regionOf(inside), edge;
            for (size_t i = 1; i < pixels.size(); ++i) {
                Spans line;
                addWideLine(line, pixels[i - 1], pixels[i], pen.width, limits);
                edge.add(regionOf(line));
            }
            filled.remove(edge);
            inside.clear();
            // Back from boxes to spans, one for each row: a box from 2, 0 to 6, 3 gives three
            // spans from 2 to 6. The boxes do not overlap, so no pixel comes twice.
            for (const RECT& box : filled.rectangles())
                for (int32_t y = box.top; y < box.bottom; ++y) inside.push_back({y, box.left, box.right});
        }
        // The brush must come before the pen, because in copy mode its spans may reach under the
        // outline.
        fillWithBrush(context, inside);
        drawLines(context, pen, pixels.data(), pixels.size());
    });
}

int32_t Rectangle(HDC handle, int32_t left, int32_t top, int32_t right, int32_t bottom) {
    // Corners of size 0 are square, so a recording also holds a rectangle as a rounded one.
    return RoundRect(handle, left, top, right, bottom, 0, 0);
}

int32_t RoundRect(HDC handle, int32_t left, int32_t top, int32_t right, int32_t bottom, int32_t width, int32_t height) {
    return draw(handle, [&](Context& context) {
        if (context.records(Call::round_rectangle, {height, width, bottom, right, top, left})) return;
        const RECT box = context.toPixels(RECT{left, top, right, bottom});
        // Corners larger than the box are cut to it; at the full size the shape is an ellipse.
        drawRounded(context, {box, std::min(box.width(), context.widthInPixels(width)),
                              std::min(box.height(), context.heightInPixels(height))});
    });
}

int32_t Ellipse(HDC handle, int32_t left, int32_t top, int32_t right, int32_t bottom) {
    return draw(handle, [&](Context& context) {
        if (context.records(Call::ellipse, {bottom, right, top, left})) return;
        drawRounded(context, ellipseIn(context.toPixels(RECT{left, top, right, bottom})));
    });
}

int32_t Arc(HDC context, int32_t left, int32_t top, int32_t right, int32_t bottom, int32_t startX, int32_t startY,
            int32_t endX, int32_t endY) {
    return drawArc(context, {left, top, right, bottom}, {startX, startY}, {endX, endY}, Closed::no);
}

int32_t Pie(HDC context, int32_t left, int32_t top, int32_t right, int32_t bottom, int32_t startX, int32_t startY,
            int32_t endX, int32_t endY) {
    return drawArc(context, {left, top, right, bottom}, {startX, startY}, {endX, endY}, Closed::through_center);
}

int32_t Chord(HDC context, int32_t left, int32_t top, int32_t right, int32_t bottom, int32_t startX, int32_t startY,
              int32_t endX, int32_t endY) {
    return drawArc(context, {left, top, right, bottom}, {startX, startY}, {endX, endY}, Closed::straight);
}

COLORREF SetPixel(HDC handle, int32_t x, int32_t y, COLORREF color) {
    // Stays the result when the handle gives no context to draw on or the pixel cannot be painted.
    COLORREF drawn = 0xFFFFFFFF;
    draw(handle, [&](Context& context) {
        if (context.records(Call::set_pixel, {lowWord(color), highWord(color), y, x})) {
            drawn = color;
            return;
        }
        const POINT at = context.toPixels(POINT{x, y});
        // The paintable area counts from the picture's corner, so the origin is added for this
        // question only; fillBox takes the context's own pixels.
        if (!context.paintable().contains({at.x + context.origin.x, at.y + context.origin.y})) return;
        Paint paint;
        paint.color = pixelOf(context, color);
        fillBox(context, {at.x, at.y, at.x + 1, at.y + 1}, paint, just_paint);
        // Converted back from the pixel value, so the caller learns what was drawn, which may
        // differ from the colour asked for.
        drawn = colorOf(paint.color);
    });
    return drawn;
}

COLORREF GetPixel(HDC handle, int32_t x, int32_t y) {
    COLORREF color = 0xFFFFFFFF;
    draw(handle, [&](Context& context) {
        POINT at = context.toPixels(POINT{x, y});
        at = {at.x + context.origin.x, at.y + context.origin.y};
        // Pixels can be read only from a picture; a context with just a target gives 0xFFFFFFFF,
        // as does a place outside the paintable area.
        if (context.picture && context.paintable().contains(at)) color = colorOf(pixelAt(*context.picture, at.x, at.y));
    });
    return color;
}
