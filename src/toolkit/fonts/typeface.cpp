/*
 * Opens scalable fonts with FreeType, keeps their measures and turns their glyphs into pictures of
 * coverage. One table for the process holds a `Typeface`, or null after a failure, for each pair
 * of file and index that was tried. Its lock is also held while a glyph is loaded and read,
 * because a face has a single glyph slot that the next load overwrites. A shape is loaded as an
 * outline, changed, rendered and copied out of that slot; quarter turns are then made on the
 * copied pixels, odd angles on the outline before.
 */
#include "toolkit/fonts/typeface.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H
#include FT_TRUETYPE_TABLES_H

#include <cmath>
#include <map>
#include <memory>
#include <numbers>

#include "platform/lasting.h"
#include "platform/lock.h"

namespace platform::drawing {

namespace {

struct Files {
    CRITICAL_SECTION lock;   // also guards all use of the library
    FT_Library library = nullptr;
    std::map<std::pair<std::string, int32_t>, std::unique_ptr<const Typeface>> open;
};

Files& files() {
    return lasting<Files>();
}

// A row of pixels as the library makes it: a byte, or for two colours a bit, for each.
void copyRow(const FT_Bitmap& from, uint32_t y, uint8_t* to) {
    // The pitch can be negative when rows are stored from the bottom, so the product has to be
    // signed.
    const uint8_t* row = from.buffer + static_cast<ptrdiff_t>(y) * from.pitch;
    // The leftmost pixel is the highest bit: for x = 10 it is byte 1, shifted by 5.
    for (uint32_t x = 0; x < from.width; ++x)
        to[x] = from.pixel_mode == FT_PIXEL_MODE_MONO ? (row[x / 8] >> (7 - x % 8) & 1 ? 255 : 0) : row[x];
}

Shape emptyShape(int32_t left, int32_t top, int32_t width, int32_t height) {
    Shape shape{left, top, width, height, {}};
    // New elements are 0, which also clears the bytes that fill up a row: a width of 5 takes rows
    // of 8.
    shape.coverage.resize(static_cast<size_t>(shape.rowBytes()) * static_cast<size_t>(height));
    return shape;
}

// Turns a shape by quarters, counter-clockwise. A pixel right of and below the pen's place goes above it and to its right.
Shape turned(Shape shape, int32_t quarters) {
    for (; quarters > 0; --quarters) {
        // Width and height change places. A single pixel at left 2, top 3 comes to left 3, top -3.
        // The last column becomes the first row.
        Shape next = emptyShape(shape.top, -(shape.left + shape.width), shape.height, shape.width);
        for (int32_t y = 0; y < shape.height; ++y)
            for (int32_t x = 0; x < shape.width; ++x)
                next.coverage[static_cast<size_t>((shape.width - 1 - x) * next.rowBytes() + y)] =
                    shape.coverage[static_cast<size_t>(y * shape.rowBytes() + x)];
        shape = std::move(next);
    }
    return shape;
}

}   // namespace

const Typeface* Typeface::open(const std::string& file, int32_t index) {
    Files& all = files();
    Locked locked(all.lock);
    // Entries are never removed, so the pointers handed out stay valid. A file that failed is
    // found here as null and isn't tried again.
    const auto known = all.open.find({file, index});
    if (known != all.open.end()) return known->second.get();
    // A failure of the library itself is not entered in the table, so a later call tries once
    // more.
    if (!all.library && FT_Init_FreeType(&all.library)) return nullptr;
    std::unique_ptr<const Typeface> opened;
    FT_Face face;
    if (!FT_New_Face(all.library, file.c_str(), index, &face)) {
        // `shapeOf` needs outlines, and sizes are reckoned by the units of the em square, which
        // must not be 0. A face that is accepted belongs to the `Typeface`; another is closed at
        // once.
        if (FT_IS_SCALABLE(face) && face->units_per_EM)
            opened.reset(new Typeface(face, file, index));
        else
            FT_Done_Face(face);
    }
    return all.open.emplace(std::pair(file, index), std::move(opened)).first->second.get();
}

// FreeType counts the descender upward, so it is negative below the base line and changes its sign
// here. With height 1200, ascender 900 and descender -200 the gap is 100. The underline's position
// is its middle, hence half its thickness is added for the top.
Typeface::Typeface(FT_Face face, const std::string& file, int32_t index)
    : unitsPerEm(face->units_per_EM),
      ascent(face->ascender),
      descent(-face->descender),
      lineGap(face->height - face->ascender + face->descender),
      averageWidth(face->max_advance_width / 2),
      largestWidth(face->max_advance_width),
      underlineTop(face->underline_position + face->underline_thickness / 2),
      underlineHeight(face->underline_thickness),
      strikeTop(ascent / 3),
      strikeHeight(face->underline_thickness),
      fixedPitch(FT_IS_FIXED_WIDTH(face)),
      face_(face),
      file_(file),
      index_(index) {
    if (const auto* table = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2))) {
        // This must come before ascent and descent are replaced, since it needs their old sum. 900
        // + 200 + 100 with new values of 950 and 220 leaves a gap of 30; larger ones leave 0.
        lineGap = std::max(0, lineGap + ascent + descent - table->usWinAscent - table->usWinDescent);
        ascent = table->usWinAscent;
        descent = table->usWinDescent;
        averageWidth = table->xAvgCharWidth;
        strikeTop = table->yStrikeoutPosition;
        strikeHeight = table->yStrikeoutSize;
    }
}

FT_Face Typeface::openAgain() const {
    // The library is there already, because a `Typeface` is made only by `open`. The new face is
    // not kept here: closing it is up to the caller.
    Files& all = files();
    Locked locked(all.lock);
    FT_Face face = nullptr;
    return FT_New_Face(all.library, file_.c_str(), index_, &face) ? nullptr : face;
}

uint32_t Typeface::glyphOf(uint32_t character) const {
    Locked locked(files().lock);
    return FT_Get_Char_Index(face_, character);
}

int32_t Typeface::widthOf(uint32_t glyph) const {
    Locked locked(files().lock);
    return FT_Load_Glyph(face_, glyph, FT_LOAD_NO_SCALE) ? 0 : static_cast<int32_t>(face_->glyph->metrics.horiAdvance);
}

Shape Typeface::shapeOf(uint32_t glyph, const ShapeForm& form) const {
    const bool odd = form.turn % 900 != 0;
    Locked locked(files().lock);
    FT_Set_Pixel_Sizes(face_, static_cast<FT_UInt>(form.width), static_cast<FT_UInt>(form.height));
    // Stems fitted to the pixel grid would lose their fit once the outline is turned by an odd
    // angle.
    const FT_Int32 hinting = odd              ? FT_LOAD_NO_HINTING
                             : form.twoColors ? FT_LOAD_FORCE_AUTOHINT | FT_LOAD_TARGET_MONO
                                              : FT_LOAD_FORCE_AUTOHINT | FT_LOAD_TARGET_NORMAL;
    if (FT_Load_Glyph(face_, glyph, FT_LOAD_NO_BITMAP | hinting)) return {};
    FT_GlyphSlot slot = face_->glyph;
    if (slot->format != FT_GLYPH_FORMAT_OUTLINE) return {};
    // The outline is in 64ths of a pixel. The strength is a 24th of the height, but at least one
    // pixel: 128 for a height of 48, 64 for 12.
    if (form.bold) FT_Outline_Embolden(&slot->outline, std::max(64, form.height * 64 / 24));
    // Leaning comes before turning, so that letters lean along their own line.
    if (form.italic) {
        const FT_Matrix lean{0x10000, 0x3700, 0, 0x10000};   // 12 degrees
        FT_Outline_Transform(&slot->outline, &lean);
    }
    if (odd) {
        const double angle = form.turn * std::numbers::pi / 1800;
        const auto sine = std::lround(std::sin(angle) * 0x10000), cosine = std::lround(std::cos(angle) * 0x10000);
        const FT_Matrix turn{cosine, -sine, sine, cosine};
        FT_Outline_Transform(&slot->outline, &turn);
        // The outline's y leads upward and that of `shiftY` downward, hence the minus.
        FT_Outline_Translate(&slot->outline, std::lround(form.shiftX * 64), -std::lround(form.shiftY * 64));
    }
    if (FT_Render_Glyph(slot, form.twoColors ? FT_RENDER_MODE_MONO : FT_RENDER_MODE_NORMAL)) return {};
    const FT_Bitmap& bitmap = slot->bitmap;
    // `bitmap_top` counts upward from the base line to the first row, `top` downward.
    Shape shape = emptyShape(slot->bitmap_left, -slot->bitmap_top, static_cast<int32_t>(bitmap.width),
                             static_cast<int32_t>(bitmap.rows));
    for (uint32_t y = 0; y < bitmap.rows; ++y)
        copyRow(bitmap, y, shape.coverage.data() + size_t{y} * static_cast<size_t>(shape.rowBytes()));
    // The remainder is made positive first: a turn of -900 becomes 2700, or three quarters.
    return odd ? shape : turned(std::move(shape), (form.turn % 3600 + 3600) % 3600 / 900);
}

}   // namespace platform::drawing
