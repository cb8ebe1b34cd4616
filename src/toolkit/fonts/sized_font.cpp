/*
 * Makes fonts of one size and tells their widths and shapes. `get` shares one object among equal
 * wishes; its constructor settles the heights and the widths of the first 256 codes, which don't
 * change afterwards. Other widths and all shapes are made when first needed and kept in the
 * object, behind atomics or its lock, so threads can share it although it is const.
 */
#include "toolkit/fonts/sized_font.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "platform/lasting.h"
#include "platform/text.h"
#include "platform/within_memory.h"

namespace platform::drawing {

namespace {

constexpr int32_t largest_on_screen = 1024, largest_on_paper = 32767;
constexpr int32_t usual_height = 16;
constexpr size_t most_kept = 200;   // sizes that no font uses are forgotten when there are more

// The font named "System" is never smaller than its usual size, in which it is 16 high and 7 wide, as dialogs rely on.
constexpr char system_face[] = "System";
constexpr int32_t system_em = 12, system_ascent = 13, system_descent = 3;

struct Kept {
    CRITICAL_SECTION lock;
    std::map<FontWish, std::shared_ptr<const SizedFont>> sizes;
};

int32_t scaled(int32_t units, int32_t em, int32_t unitsPerEm) {   // to the nearest
    return static_cast<int32_t>(std::lround(double(units) * em / unitsPerEm));
}

// Adding one less than the divisor rounds up: the system font's ascent at an em of 13 is (13 * 13
// + 11) / 12 = 15, where the exact value is just over 14.
int32_t scaledUp(int32_t units, int32_t em, int32_t unitsPerEm) {
    return static_cast<int32_t>((int64_t{units} * em + unitsPerEm - 1) / unitsPerEm);
}

constexpr uint32_t first_narrow_kana = 0xFF61, last_narrow_kana = 0xFF9F;

}   // namespace

std::shared_ptr<const SizedFont> SizedFont::get(const FontWish& wish) {
    Kept& kept = lasting<Kept>();
    // Held while a font is made, too, so that two threads with the same wish don't make it twice.
    Locked locked(kept.lock);
    const auto known = kept.sizes.find(wish);
    if (known != kept.sizes.end()) return known->second;
    const Face face = findFace(wish.face, wish.bold, wish.italic, wish.pitchAndFamily);
    if (!face.typeface) return nullptr;
    // A count of 1 means that the map alone holds the font, and nobody can take another from the
    // map under this lock. When all are in use, the map grows beyond the limit.
    if (kept.sizes.size() >= most_kept)
        std::erase_if(kept.sizes, [](auto& entry) { return entry.second.use_count() == 1; });
    // The right side is evaluated first, so if making the font fails, no empty entry is left
    // behind for this wish.
    return kept.sizes[wish] = std::shared_ptr<const SizedFont>(new SizedFont(wish, face));
}

SizedFont::SizedFont(const FontWish& wish, const Face& face)
    : turn(wish.turn), fixedPitch(face.typeface->fixedPitch), face_(face), bold_(wish.bold), italic_(wish.italic) {
    const Typeface& font = *face.typeface;
    const int32_t largest_em = wish.onPaper ? largest_on_paper : largest_on_screen;
    const int32_t units = font.unitsPerEm, wanted = std::clamp(wish.height, -largest_em, largest_em);
    const bool isSystem = !_stricmp(wish.face.c_str(), system_face);
    const auto measure = [&](int32_t size) {
        em = std::max(size, 1);
        ascent = isSystem ? scaledUp(system_ascent, em, system_em) : scaledUp(font.ascent, em, units);
        descent = isSystem ? scaledUp(system_descent, em, system_em) : scaledUp(font.descent, em, units);
    };
    // A negative height is the em itself; a positive one is the height of the whole line; 0 stands
    // for the usual line height.
    if (wanted < 0) {
        measure(-wanted);
    } else {   // the largest one whose lines are not higher
        const int32_t lines = wanted ? wanted : usual_height;
        // Tried downwards from the line height. With an ascent of 900 and a descent of 200 in 1000
        // units, 16 lines give 15 + 4 at em 16, 14 + 3 at 15, and 13 + 3 at 14, which fits.
        measure(lines);
        while (em > 1 && height() > lines) measure(em - 1);
    }
    if (isSystem && em < system_em) measure(system_em);
    emWidth = em;
    // The wished width is that of an average character, so it is turned back into an em: 8 pixels
    // with an average of 500 in 1000 units make 16. Heights keep their own em.
    if (wish.width && font.averageWidth)
        emWidth = std::clamp(scaled(std::abs(wish.width), units, font.averageWidth), 1, largest_em);
    externalLeading = scaled(font.lineGap, em, units);
    averageWidth = std::max(1, scaled(font.averageWidth, emWidth, units));
    largestWidth = std::max(emWidth, scaled(font.largestWidth, emWidth, units));
    underlineHeight = std::max(1, scaled(font.underlineHeight, em, units));
    // Counted upwards from the base line, so -1 keeps the underline at least one pixel below it.
    underlineTop = std::min(-1, scaled(font.underlineTop, em, units));
    strikeHeight = std::max(1, scaled(font.strikeHeight, em, units));
    strikeTop = scaled(font.strikeTop, em, units);
    // Has to come last, as the widths are scaled by `emWidth`.
    for (uint32_t code = 0; code < 256; ++code) widths[code] = measuredWidthOf(code);
}

int32_t SizedFont::measuredWidthOf(uint32_t code) const {
    if (isSquare(code)) return emWidth;
    // Half a square, rounded up: 7 for an em of 13.
    if (code >= first_narrow_kana && code <= last_narrow_kana) return (emWidth + 1) / 2;
    const Glyph glyph = glyphOf(code);
    // The glyph may come from another typeface, so its width is divided by that one's units, not
    // by this font's.
    return scaled(glyph.face.typeface->widthOf(glyph.number), emWidth, glyph.face.typeface->unitsPerEm);
}

int32_t SizedFont::widthOfOther(uint32_t code) const {
    // Codes that are equal modulo 256 share a place, and the newer one pushes out the older: 0x141
    // and 0x241 both use 0x41.
    std::atomic<uint64_t>& place = otherWidths_[code % std::size(otherWidths_)];
    const uint64_t known = place.load(std::memory_order_relaxed);
    // Code and width lie in one 64-bit word, so a reader never sees the code of one character with
    // the width of another. An unused place holds code 0, which never gets here, as codes below
    // 256 have their own table.
    if (known >> 32 == code) return static_cast<int32_t>(known);
    const int32_t width = measuredWidthOf(code);
    place.store(uint64_t{code} << 32 | static_cast<uint32_t>(width), std::memory_order_relaxed);
    return width;
}

SizedFont::Glyph SizedFont::glyphOf(uint32_t code) const {
    const bool isControl = code < ' ' || (code >= 0x7F && code < 0xA0);
    // Control characters are measured and drawn as a space.
    if (isControl) return {face_, face_.typeface->glyphOf(' ')};
    const uint32_t own = face_.typeface->glyphOf(code);
    if (own) return {face_, own};
    // When memory runs out, this face has no typeface, and the character is treated as missing.
    const Face other = withinMemory(Face(), [&] { return faceWith(code, bold_, italic_); });
    const uint32_t glyph = other.typeface ? other.typeface->glyphOf(code) : 0;
    return glyph ? Glyph{other, glyph} : Glyph{face_, 0};   // the sign for a missing character
}

const Shape& SizedFont::shapeOf(uint32_t code, int32_t scale, bool twoColors) const {
    const int32_t set = std::clamp(scale, 1, most_scales) - 1;
    std::atomic<Shapes*>& place = shapes_[set][twoColors];
    Shapes* shapes = place.load(std::memory_order_acquire);
    // The quick way for the first 256 codes: a shape that is found here was complete before its
    // pointer was stored. Other codes take the lock each time.
    if (shapes && code < 256)
        if (const Shape* shape = shapes->first[code].load(std::memory_order_acquire)) return *shape;
    Locked locked(lock_);
    // Looked at again under the lock, since another thread may have made the set in the meantime.
    if (!owned_[set][twoColors]) {
        owned_[set][twoColors] = std::make_unique<Shapes>();
        place.store(owned_[set][twoColors].get(), std::memory_order_release);
    }
    shapes = owned_[set][twoColors].get();
    // The map owns each shape through a pointer, so the returned reference stays valid when the
    // map grows. If making a shape fails, the empty entry is tried again at the next call.
    std::unique_ptr<const Shape>& shape = shapes->all[code];
    if (!shape) shape = std::make_unique<const Shape>(makeShape(code, scale, twoColors, 0, 0));
    if (code < 256) shapes->first[code].store(shape.get(), std::memory_order_release);
    return *shape;
}

Shape SizedFont::shapeBeside(uint32_t code, int32_t scale, bool twoColors, double shiftX, double shiftY) const {
    return makeShape(code, scale, twoColors, shiftX, shiftY);
}

Shape SizedFont::makeShape(uint32_t code, int32_t scale, bool twoColors, double shiftX, double shiftY) const {
    const Glyph glyph = glyphOf(code);
    if (!glyph.face.typeface) return {};
    // Whether bold and italic have to be imitated is asked of the face that gave the glyph, which
    // may differ from the font's own.
    return glyph.face.typeface->shapeOf(glyph.number, {em * scale, emWidth * scale, turn, glyph.face.makeBold,
                                                       glyph.face.makeItalic, twoColors, shiftX, shiftY});
}

}   // namespace platform::drawing
