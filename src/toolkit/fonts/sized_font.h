// A font in one size, ready for measuring and drawing.
//
// A character's width is that of the font's own table, scaled and rounded to whole pixels at 96 dots per inch; nothing of
// the machine enters. The heights above and below the base line are each rounded up, so that nothing is cut off.
//
// Characters are given by their numbers in Unicode. Those of Chinese, Japanese and Korean are as wide as the font is high;
// what the font lacks comes from another one of the machine. Programs make and delete the same few fonts all the time, so
// sizes are shared and kept.

#pragma once

#include <atomic>
#include <compare>
#include <memory>
#include <unordered_map>

#include "platform/lock.h"
#include "toolkit/fonts/faces.h"

namespace platform::drawing {

struct FontWish {
    std::string face;
    int32_t height = 0, width = 0;   // as in LOGFONTA, but in pixels
    int32_t turn = 0;                // tenths of a degree counter-clockwise
    bool bold = false, italic = false;
    uint8_t pitchAndFamily = 0;
    bool onPaper = false;   // whose pixels are small, so that there are larger sizes; it has no shapes
    auto operator<=>(const FontWish&) const = default;
};

class SizedFont {
public:
    static std::shared_ptr<const SizedFont> get(const FontWish& wish);   // null when the machine has no font

    int32_t em, emWidth;   // of the characters' square, in pixels
    int32_t ascent, descent, externalLeading, averageWidth, largestWidth;
    int32_t underlineTop, underlineHeight, strikeTop, strikeHeight;   // the tops above the base line
    int32_t turn;
    bool fixedPitch;
    int32_t widths[256];   // of the first characters

    int32_t height() const { return ascent + descent; }
    int32_t widthOf(uint32_t code) const { return code < 256 ? widths[code] : widthOfOther(code); }

    // What the character covers of a picture with that scale. Kept with the font.
    const Shape& shapeOf(uint32_t code, int32_t scale, bool twoColors) const;
    // The same beside whole pixels, for text that is turned by an odd angle. Made each time.
    Shape shapeBeside(uint32_t code, int32_t scale, bool twoColors, double shiftX, double shiftY) const;

    struct Glyph {
        Face face;
        uint32_t number;
    };
    Glyph glyphOf(uint32_t code) const;   // from another font when this one lacks the character

private:
    SizedFont(const FontWish& wish, const Face& face);

    int32_t measuredWidthOf(uint32_t code) const;
    int32_t widthOfOther(uint32_t code) const;
    Shape makeShape(uint32_t code, int32_t scale, bool twoColors, double shiftX, double shiftY) const;

    const Face face_;
    const bool bold_, italic_;

    mutable std::atomic<uint64_t> otherWidths_[256]{};   // the newest ones: a code and its width

    // Most characters are found without a lock, by scale and then by code.
    struct Shapes {
        std::atomic<const Shape*> first[256]{};
        std::unordered_map<uint32_t, std::unique_ptr<const Shape>> all;
    };
    static constexpr int32_t most_scales = 4;
    mutable std::atomic<Shapes*> shapes_[most_scales][2]{};
    mutable std::unique_ptr<Shapes> owned_[most_scales][2];
    mutable CRITICAL_SECTION lock_;
};

}   // namespace platform::drawing
