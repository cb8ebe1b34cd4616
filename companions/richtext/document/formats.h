// How characters and paragraphs look. Measures are twips, of which 1,440 make an inch and 20 a point; sizes are half points.

#pragma once

#include <string>
#include <vector>

#include "toolkit/drawing.h"

namespace richtext {

inline constexpr int32_t twips_per_inch = 1440, twips_per_point = 20;

inline constexpr COLORREF automatic = 0xFFFFFFFF;   // the text's usual colour; behind it, none

enum Style : uint16_t { bold = 1, italic = 2, underlined = 4, struck_out = 8, subscript = 16, superscript = 32 };

struct CharFormat {
    uint16_t face = 0;   // its number, see below
    uint16_t halfPoints = 20;
    uint16_t styles = 0;
    COLORREF color = automatic, back = automatic;

    bool is(Style style) const { return styles & style; }
    void set(Style style, bool on) { styles = static_cast<uint16_t>(on ? styles | style : styles & ~style); }
    bool operator==(const CharFormat&) const = default;
};

// Names of fonts by number, the same in all documents, so that formats are small and can be copied anywhere. Number 0 is "Arial", and
// also stands for what comes after the first 4,096.
uint16_t faceNumber(std::string_view name);
std::string faceName(uint16_t number);

enum class Aligned : uint8_t { left, center, right, justified };
inline constexpr int32_t single_spacing = 240;   // of a line that is as high as its characters

struct ParagraphFormat {
    Aligned aligned = Aligned::left;
    bool beginsPage = false;
    bool isExact = false;   // the spacing is the line's height in twips: at least, or exactly that when it is below 0
    int32_t spacing = single_spacing;
    int32_t left = 0, right = 0, first = 0;   // indents; that of the first line counts from `left`
    int32_t before = 0, after = 0;
    std::vector<int32_t> tabs;   // in order; behind the last one every half inch

    bool operator==(const ParagraphFormat&) const = default;
};

}   // namespace richtext
