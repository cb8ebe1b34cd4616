// A font file: which characters it has, how wide they are, and their shapes.
//
// Measures are in the font's own units, `unitsPerEm` of which are the height of the characters that a caller asks for. A
// shape says how much of each pixel a character covers. Its stems are moved to whole pixels, which keeps small text sharp;
// only text that is turned by an odd angle is drawn as it falls.
//
// The library that reads the files is used under one lock. Files stay open until the process ends.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct FT_FaceRec_;

namespace platform::drawing {

struct Shape {
    int32_t left = 0, top = 0;   // of the picture, in pixels right of and below the pen's place on the base line
    int32_t width = 0, height = 0;
    std::vector<uint8_t> coverage;   // 0 to 255 for each pixel, rows from the top

    int32_t rowBytes() const { return (width + 3) & ~3; }   // whole groups of four; after the last pixel they are 0
};

struct ShapeForm {
    int32_t height = 0, width = 0;       // of the em square in pixels; they differ for narrowed or widened text
    int32_t turn = 0;                    // tenths of a degree counter-clockwise
    bool bold = false, italic = false;   // made from the plain shape
    bool twoColors = false;              // all or nothing of a pixel
    double shiftX = 0, shiftY = 0;       // parts of a pixel, for odd angles
};

class Typeface {
public:
    // Null when the file is missing or damaged. `index` counts the fonts of a file that has several.
    static const Typeface* open(const std::string& file, int32_t index = 0);

    int32_t unitsPerEm, ascent, descent, lineGap, averageWidth, largestWidth;
    int32_t underlineTop, underlineHeight, strikeTop, strikeHeight;   // above the base line
    bool fixedPitch;

    uint32_t glyphOf(uint32_t character) const;   // 0 when the font does not have it
    int32_t widthOf(uint32_t glyph) const;
    Shape shapeOf(uint32_t glyph, const ShapeForm& form) const;

    // The same file opened once more, for those who use it outside that lock; null when that fails.
    FT_FaceRec_* openAgain() const;

private:
    Typeface(FT_FaceRec_* face, const std::string& file, int32_t index);
    FT_FaceRec_* const face_;
    const std::string file_;
    const int32_t index_;
};

}   // namespace platform::drawing
