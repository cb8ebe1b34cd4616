/*
 * Finds the sized font behind a context's handle and measures lines with it. `Selected` goes from
 * the handle to the context, to its `Font` and on to `sizedFor`, which turns the wished size into
 * pixels and keeps each size it has got. `Line` takes the context's spacing in pixels, and
 * `widthInUnits` and `heightInUnits` lead back to units.
 */
#include "toolkit/fonts/selected_font.h"

#include <cstring>

#include "platform/within_memory.h"
#include "toolkit/screen.h"

namespace platform::drawing {

namespace {

// Rounds to the nearest, halves away from zero: at one unit for two pixels, 3 becomes 2 and -3
// becomes -2. The signs of the extents are dropped, so a flipped axis doesn't turn lengths
// negative. The product needs 64 bits.
int32_t inUnits(int32_t pixels, int32_t units, int32_t extent) {
    if (units == extent) return pixels;
    units = std::abs(units);
    extent = std::max(1, std::abs(extent));
    return static_cast<int32_t>((int64_t{pixels} * units + (pixels < 0 ? -extent : extent) / 2) / extent);
}

// Gives a converted length the sign that it had before.
int32_t inPixels(int32_t length, int32_t absolute) {
    return length < 0 ? -absolute : absolute;
}

}   // namespace

int32_t widthInUnits(const Context& context, int32_t pixels) {
    return context.recording ? pixels : inUnits(pixels, context.windowExtent.cx, context.viewportExtent.cx);
}

int32_t heightInUnits(const Context& context, int32_t pixels) {
    return context.recording ? pixels : inUnits(pixels, context.windowExtent.cy, context.viewportExtent.cy);
}

Paint paintOf(const Context& context, COLORREF color) {
    Paint paint;
    paint.color = pixelOf(context, color);
    return paint;
}

const SizedFont* Font::sizedFor(const Context& context) {
    const bool onPaper = context.target != nullptr, isPlain = context.mapMode == MM_TEXT && !onPaper;
    // The usual case needs no lock: the pointer is stored once the font is complete, and `sizes_`
    // keeps the font alive.
    if (const SizedFont* font = isPlain ? plain_.load(std::memory_order_acquire) : nullptr) return font;
    int32_t height = inPixels(values.height, context.heightInPixels(values.height));
    // A tiny height may round to 0, which `SizedFont` would take as a wish for its usual height.
    if (!height && values.height) height = values.height < 0 ? -1 : 1;
    // The system's own fonts are as large on paper as on the screen, whatever the units.
    if (onPaper && system) height = MulDiv(values.height, context.pixelsPerInch(), screen_pixels_per_inch);
    const int32_t width = context.widthInPixels(values.width);
    return withinMemory(static_cast<const SizedFont*>(nullptr), [&]() -> const SizedFont* {
        Locked locked(lock_);
        // The pointer stays valid when `sizes_` grows, since only the shared pointers move and not
        // the fonts. A null is kept as well, so a failed search isn't repeated.
        for (const Size& size : sizes_)
            if (size.height == height && size.width == width && size.onPaper == onPaper) return size.font.get();
        FontWish wish;
        wish.face.assign(values.face, strnlen(values.face, face_size));
        wish.height = height;
        wish.width = width;
        wish.turn = values.escapement % 3600;
        // The limit is 550: a weight of 600 is bold, 500 is not.
        wish.bold = values.weight > (FW_NORMAL + FW_BOLD) / 2;
        wish.italic = values.italic != 0;
        wish.pitchAndFamily = values.pitchAndFamily;
        wish.onPaper = onPaper;
        sizes_.push_back({height, width, onPaper, SizedFont::get(wish)});
        const SizedFont* font = sizes_.back().font.get();
        if (isPlain) plain_.store(font, std::memory_order_release);
        return font;
    });
}

Selected::Selected(HDC handle) : context(contextOf(handle)) {
    auto* selected = context ? findAs<Font>(context->font) : nullptr;
    object = selected;
    if (selected) font = selected->sizedFor(*context);
}

Line::Line(const Context& context, const SizedFont& font)
    : font_(font), reading_(context.textAlign & TA_RTLREADING ? Reading::from_right : Reading::by_first_letter) {
    if (context.characterExtra) each_ = inPixels(context.characterExtra, context.widthInPixels(context.characterExtra));
    // `breaks_` stays 0 unless there is something to spread, and `walk` divides by it only when it
    // is above 0.
    if (context.extraPixels && context.extraBreaks > 0) {
        extra_ = inPixels(context.extraPixels, context.widthInPixels(context.extraPixels));
        breaks_ = context.extraBreaks;
    }
}

int32_t Line::width(std::string_view text) const {
    // Spacing depends on the single characters, so the quick sum below won't do.
    if (each_ || breaks_) return walk(text, LetterOrder::typed, [](uint32_t, std::string_view, int32_t, int32_t) {});
    int64_t width = 0;
    uint8_t bits = 0;
    for (const char byte : text) {   // most texts have letters of one byte alone
        width += font_.widths[static_cast<uint8_t>(byte)];
        bits |= static_cast<uint8_t>(byte);
    }
    // A byte from 0x80 on is part of a longer character. The sum is then worthless and the text is
    // walked properly.
    if (bits & 0x80) return walk(text, LetterOrder::typed, [](uint32_t, std::string_view, int32_t, int32_t) {});
    return static_cast<int32_t>(std::min(width, farthest));
}

}   // namespace platform::drawing
