// A line is laid out along its base line, which may lead in any direction. By quarters everything stays on whole pixels:
// the cell is a rectangle, and the shapes of the font are turned already. At odd angles each shape is made for its place.

#include "toolkit/fonts/writing.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <numeric>

#include "platform/within_memory.h"
#include "toolkit/drawing/fill.h"
#include "toolkit/drawing/target.h"
#include "toolkit/fonts/fill_shape.h"
#include "toolkit/recordings/recording.h"

namespace platform::drawing {

namespace {

// Fractions are kept, as at odd angles letters stand between pixels.
struct Place {
    double x, y;
};

// From places along a line and below it to those on the context.
class Direction {
public:
    Direction(POINT start, int32_t turn) : start_{double(start.x), double(start.y)}, isOdd(turn % 900 != 0) {
        const double angle = turn * std::numbers::pi / 1800;
        cosine_ = std::cos(angle);
        sine_ = std::sin(angle);
        // For quarters the computed sine and cosine can miss 0 or 1 by a trace; rounded, they keep
        // whole places whole.
        if (isOdd) return;
        cosine_ = std::round(cosine_);
        sine_ = std::round(sine_);
    }
    // The context's y leads downward. At 90 degrees the cosine is 0 and the sine 1, so 10 along
    // the line goes 10 up, and 5 below it goes 5 to the right.
    Place at(double along, double below) const {
        return {start_.x + along * cosine_ + below * sine_, start_.y - along * sine_ + below * cosine_};
    }
    POINT pixelAt(double along, double below) const {
        const Place place = at(along, below);
        return {static_cast<int32_t>(std::lround(place.x)), static_cast<int32_t>(std::lround(place.y))};
    }
    // The new start is reckoned from the present one along the turned axes, so a second call adds
    // to the first.
    void moveTo(double along, double below) { start_ = at(along, below); }

private:
    Place start_;
    double cosine_, sine_;

public:
    const bool isOdd;
};

struct Box {   // along the line and below it
    int32_t from, top, to, bottom;
};

// The corners go round the box in turn, so the polygon's sides don't cross.
std::array<POINT, 4> cornersOf(const Direction& direction, const Box& box) {
    return {direction.pixelAt(box.from, box.top), direction.pixelAt(box.to, box.top),
            direction.pixelAt(box.to, box.bottom), direction.pixelAt(box.from, box.bottom)};
}

RECT aroundOf(const Direction& direction, const Box& box) {
    const auto corners = cornersOf(direction, box);
    // Which corner is leftmost or topmost depends on the turn, so all four are compared.
    const auto [left, right] = std::ranges::minmax(corners, {}, &POINT::x);
    const auto [top, bottom] = std::ranges::minmax(corners, {}, &POINT::y);
    return {left.x, top.y, right.x, bottom.y};
}

void fillTurned(Context& context, const Direction& direction, const Box& box, const RECT& clip, const Paint& paint) {
    // By quarters the rectangle around the corners is the box itself, and no polygon is needed.
    if (!direction.isOdd) return fillBox(context, aroundOf(direction, box).within(clip), paint, just_paint);
    Spans spans;
    addPolygon(spans, cornersOf(direction, box).data(), 4, ALTERNATE, clip);
    for (Span& span : spans) {
        // Spans are cut to the clip: with 10 to 50, one from 5 to 30 becomes 10 to 30. In rows
        // outside, the right end is set to the clip's left, so that no pixel remains between the
        // ends.
        const bool inside = clip.top <= span.y && span.y < clip.bottom;
        span = {span.y, std::max(span.left, clip.left), inside ? std::min(span.right, clip.right) : clip.left};
    }
    fillSpans(context, spans, paint, just_paint);
}

// `along` is in pixels from the line's beginning. `typed` points into the writing's text, which
// must outlive the letter.
struct Letter {
    uint32_t code;
    int32_t along;
    std::string_view typed;
};

// Fills in where the letters stand; returns how far they reach.
int32_t layOut(const Context& context, const SizedFont& font, const Writing& writing, std::vector<Letter>& letters) {
    letters.clear();
    const int32_t* distances = writing.distances;
    int64_t reached = 0;   // in units, as far as the distances are given
    // The sum is converted, not each distance, so that rounding doesn't add up. If a unit were 0.4
    // pixels, five distances of 3 would reach 6 pixels; rounded one by one they would reach 5.
    const auto place = [&] { return context.widthInPixels(static_cast<int32_t>(reached)); };
    const int32_t width =
        Line(context, font)
            .walk(writing.text, LetterOrder::seen, [&](uint32_t code, std::string_view typed, int32_t left, int32_t) {
                letters.push_back({code, distances ? place() : left, typed});
                if (!distances) return;
                // Distances belong to bytes in the order of the text, whereas letters come in the
                // order in which they are seen. So the letter's own bytes tell where its distances
                // begin, and a character of two bytes takes the sum of both.
                const int32_t* const first = distances + (typed.data() - writing.text.data());
                reached = std::accumulate(first, first + typed.size(), reached);
            });
    // With distances given, the font's own width doesn't count.
    return distances ? place() : width;
}

// `around` is in the picture's coordinates, with the origin already added, while `direction` still
// gives places on the context.
void fillLetters(Context& context, const Direction& direction, const SizedFont& font,
                 const std::vector<Letter>& letters, const RECT& around, uint32_t pixel) {
    Picture& picture = *context.picture;
    const int32_t scale = picture.scale;
    for (const RECT& open : context.paintable().rectangles()) {
        // All letters are drawn anew for each open rectangle, cut to it, so nothing is written
        // outside what may be painted.
        const RECT part = open.within(around);
        if (part.isEmpty()) continue;
        // The picture holds `scale` real pixels for each of the context's: at 2, a part from 10 to
        // 20 covers 20 to 40.
        const RECT real{part.left * scale, part.top * scale, part.right * scale, part.bottom * scale};
        for (const Letter& letter : letters) {
            const Place place = direction.at(letter.along, 0);
            const double x = (place.x + context.origin.x) * scale, y = (place.y + context.origin.y) * scale;
            // `floor` keeps the rest between 0 and 1 for negative places, too: -0.25 gives -1 and
            // 0.75. A plain cast would give 0 and a negative rest.
            const auto wholeX = static_cast<int32_t>(std::floor(x)), wholeY = static_cast<int32_t>(std::floor(y));
            // Only odd angles leave a fraction, and the shape is made for it. By quarters one
            // shape serves wherever the letter stands.
            if (direction.isOdd)
                fillShape(picture, font.shapeBeside(letter.code, scale, picture.twoColors, x - wholeX, y - wholeY),
                          wholeX, wholeY, real, pixel);
            else
                fillShape(picture, font.shapeOf(letter.code, scale, picture.twoColors), wholeX, wholeY, real, pixel);
        }
        // Changes are reported in unscaled pixels, once all letters of this part are drawn.
        picture.changed(part);
    }
}

void handOver(Context& context, const Direction& direction, const SizedFont& font, const std::vector<Letter>& letters,
              const RECT* clip, uint32_t pixel) {
    std::vector<PlacedLetter> placed;
    placed.reserve(letters.size());
    for (const Letter& letter : letters) {
        // Places stay unrounded and without the context's origin, unlike in `fillLetters`.
        const Place place = direction.at(letter.along, 0);
        placed.push_back({letter.code, place.x, place.y, letter.typed});
    }
    context.target->write(context, font, placed, clip, pixel);
}

}   // namespace

int32_t writeLine(const Selected& selected, POINT place, const Writing& writing) {
    Context& context = *selected.context;
    const SizedFont& font = *selected.font;
    // Each thread has its own, so no lock is needed; `layOut` empties it first.
    thread_local std::vector<Letter> letters;   // keeps its room from text to text
    const int32_t width = layOut(context, font, writing, letters);
    // The recording gets the place as it was given, before alignment moves it. Nothing is drawn
    // then, but the width is still returned, as callers move on by it.
    if (context.recording) context.recording->addText(context, place, writing);
    if ((!context.picture && !context.target) || context.recording) return width;

    Direction direction(place, font.turn);
    // TA_CENTER contains the bit of TA_RIGHT, and TA_BASELINE that of TA_BOTTOM. So both bits are
    // taken out and compared as a whole.
    const uint32_t sideways = context.textAlign & TA_CENTER, upright = context.textAlign & TA_BASELINE;
    // From here on the direction starts at the line's left end on its base line. A centred text 21
    // wide begins 10 before the place; with TA_BOTTOM and a descent of 4 the base line lies 4
    // above it.
    direction.moveTo(sideways == TA_CENTER  ? -(width / 2)
                     : sideways == TA_RIGHT ? -width
                                            : 0,
                     upright == TA_BASELINE ? 0
                     : upright == TA_BOTTOM ? -font.descent
                                            : font.ascent);
    const Box cell{0, -font.ascent, width, font.descent};
    // Stands for no clip, and stays far enough from the limits of `int32_t` that sums with it
    // don't overflow.
    const RECT everywhere{-(1 << 26), -(1 << 26), 1 << 26, 1 << 26};
    const RECT clip = writing.clip ? *writing.clip : everywhere;
    // The background has to come before the letters, or it would cover them.
    if (context.backMode == OPAQUE) fillTurned(context, direction, cell, clip, paintOf(context, context.backColor));

    const Paint paint = paintOf(context, context.textColor);
    // Slanted letters and accents reach beyond their cells.
    const RECT around = aroundOf(direction, cell).grownBy(font.em, font.em).within(clip);
    // A target gets the caller's clip, null included; a picture gets the area already cut to it
    // and moved by the origin.
    if (context.target)
        handOver(context, direction, font, letters, writing.clip, paint.color);
    else
        fillLetters(context, direction, font, letters, around.movedBy(context.origin.x, context.origin.y), paint.color);
    // `underlineTop` counts upward and a box downward: a top of -2 with a height of 1 fills from 2
    // to 3 below the base line.
    if (selected.object->values.underline)
        fillTurned(context, direction, {0, -font.underlineTop, width, font.underlineHeight - font.underlineTop}, clip,
                   paint);
    if (selected.object->values.strikeOut)
        fillTurned(context, direction, {0, -font.strikeTop, width, font.strikeHeight - font.strikeTop}, clip, paint);
    return width;
}

}   // namespace platform::drawing

using namespace platform::drawing;

int32_t ExtTextOutA(HDC handle, int32_t x, int32_t y, uint32_t options, const RECT* rectangle, const char* text,
                    uint32_t length, const int32_t* distances) {
    Context* context = contextOf(handle);
    if (!context || (length && !text)) return 0;
    return withinMemory(0, [&] {
        const RECT box = rectangle ? context->toPixels(*rectangle) : RECT{};
        // The rectangle is filled even without text or a usable font, so this comes before both
        // tests.
        if (rectangle && options & ETO_OPAQUE)
            fillBox(*context, box, paintOf(*context, context->backColor), just_paint);
        if (!length) return 1;
        const Selected selected(handle);
        if (!selected) return 0;
        const bool moves = context->textAlign & TA_UPDATECP;
        // With TA_UPDATECP the context's own position counts, and `x` and `y` are ignored.
        const POINT start = moves ? context->position : POINT{x, y};
        const int32_t width =
            writeLine(selected, context->toPixels(start),
                      {{text, length}, distances, rectangle && options & ETO_CLIPPED ? &box : nullptr});
        if (moves) {
            const uint32_t sideways = context->textAlign & TA_CENTER;
            // The position is kept in units, but the width came in pixels. Text aligned to the
            // right moves the position back by its width, and centred text leaves it.
            const int32_t moved = widthInUnits(*context, width);
            if (sideways != TA_CENTER) context->position.x += sideways == TA_RIGHT ? -moved : moved;
        }
        return 1;
    });
}

int32_t TextOutA(HDC context, int32_t x, int32_t y, const char* text, int32_t length) {
    // A negative length counts as 0: nothing is written, but the call succeeds if there is a
    // context.
    return ExtTextOutA(context, x, y, 0, nullptr, text, length > 0 ? static_cast<uint32_t>(length) : 0, nullptr);
}
