// Fonts and text.
//
// A text is as wide on every machine: widths come from the font's own table, scaled and rounded to whole pixels, without
// kerning. Names that applications use lead to the fonts that the system brings (Liberation); other names to the person's
// fonts, when there is one of exactly that name.
//
// A height above 0 is that of a line, one below 0 that of the characters; -16 is 12 points.

#pragma once

#include "platform/types.h"
#include "toolkit/rectangle.h"

#pragma GCC visibility push(default)   // modules beside the library call these, too

inline constexpr int32_t FW_NORMAL = 400, FW_BOLD = 700;
inline constexpr uint8_t ANSI_CHARSET = 0, DEFAULT_CHARSET = 1, SYMBOL_CHARSET = 2, SHIFTJIS_CHARSET = 128,
                         OEM_CHARSET = 255;
inline constexpr uint8_t DEFAULT_PITCH = 0, FIXED_PITCH = 1, VARIABLE_PITCH = 2, FF_DONTCARE = 0, FF_ROMAN = 0x10,
                         FF_SWISS = 0x20, FF_MODERN = 0x30, FF_SCRIPT = 0x40, FF_DECORATIVE = 0x50;
inline constexpr int32_t face_size = 32;   // with its NUL
struct LOGFONTA {
    int32_t height = 0;       // 0 is the usual one
    int32_t width = 0;        // of the average character; 0 suits the height
    int32_t escapement = 0;   // direction of the line in tenths of a degree, counter-clockwise
    int32_t orientation = 0;
    int32_t weight = 0;
    uint8_t italic = 0, underline = 0, strikeOut = 0, charSet = 0;
    uint8_t outPrecision = 0, clipPrecision = 0, quality = 0, pitchAndFamily = 0;
    char face[face_size] = "";
};
static_assert(sizeof(LOGFONTA) == 60);
HFONT CreateFontIndirectA(const LOGFONTA* font);   // deleted by `DeleteObject`
HFONT CreateFontA(int32_t height, int32_t width, int32_t escapement, int32_t orientation, int32_t weight,
                  uint32_t italic, uint32_t underline, uint32_t strikeOut, uint32_t charSet, uint32_t outPrecision,
                  uint32_t clipPrecision, uint32_t quality, uint32_t pitchAndFamily, const char* face);
inline constexpr uint32_t RASTER_FONTTYPE = 1, DEVICE_FONTTYPE = 2, TRUETYPE_FONTTYPE = 4;

struct TEXTMETRICA {
    int32_t height, ascent, descent, internalLeading, externalLeading, averageWidth, maximumWidth, weight, overhang,
        aspectX, aspectY;
    uint8_t firstChar, lastChar, defaultChar, breakChar, italic, underlined, struckOut;
    uint8_t pitchAndFamily;   // bit 0 is set for a font whose characters differ in width
    uint8_t charSet;
};
int32_t GetTextMetricsA(HDC context, TEXTMETRICA* metrics);
int32_t GetTextFaceA(HDC context, int32_t size, char* face);
// Without a face one font of each, with one every size and form of it. 0 ends it.
using FONTENUMPROCA = int32_t (*)(const LOGFONTA* font, const TEXTMETRICA* metrics, uint32_t type, intptr_t value);
int32_t EnumFontsA(HDC context, const char* face, FONTENUMPROCA procedure, intptr_t value);

// ---- measuring -------------------------------------------------------------------------------------------------------

int32_t GetTextExtentPoint32A(HDC context, const char* text, int32_t length, SIZE* size);
int32_t GetTextExtentPointA(HDC context, const char* text, int32_t length, SIZE* size);   // an older name
// How many characters fit into `maximum`, and where each of them ends. Each of the last three may be null.
int32_t GetTextExtentExPointA(HDC context, const char* text, int32_t length, int32_t maximum, int32_t* fitting,
                              int32_t* ends, SIZE* size);
int32_t GetCharWidthA(HDC context, uint32_t first, uint32_t last, int32_t* widths);
uint32_t GetTabbedTextExtentA(HDC context, const char* text, int32_t length, int32_t stops, const int32_t* positions);

// ---- drawing -----------------------------------------------------------------------------------------------------------

inline constexpr uint32_t TA_LEFT = 0, TA_UPDATECP = 1, TA_RIGHT = 2, TA_CENTER = 6, TA_TOP = 0, TA_BOTTOM = 8,
                          TA_BASELINE = 24, TA_RTLREADING = 256;
uint32_t SetTextAlign(HDC context, uint32_t alignment);   // the old one
int32_t SetTextJustification(HDC context, int32_t extra,
                             int32_t breaks);   // extra pixels, spread over this many spaces
int32_t SetTextCharacterExtra(HDC context, int32_t extra);
int32_t TextOutA(HDC context, int32_t x, int32_t y, const char* text, int32_t length);
inline constexpr uint32_t ETO_OPAQUE = 2, ETO_CLIPPED = 4, ETO_RTLREADING = 128;
int32_t ExtTextOutA(HDC context, int32_t x, int32_t y, uint32_t options, const RECT* rectangle, const char* text,
                    uint32_t length, const int32_t* distances);
uint32_t TabbedTextOutA(HDC context, int32_t x, int32_t y, const char* text, int32_t length, int32_t stops,
                        const int32_t* positions, int32_t origin);   // returns the size, in two halves

inline constexpr uint32_t DT_TOP = 0, DT_LEFT = 0, DT_CENTER = 0x1, DT_RIGHT = 0x2, DT_VCENTER = 0x4, DT_BOTTOM = 0x8,
                          DT_WORDBREAK = 0x10, DT_SINGLELINE = 0x20, DT_EXPANDTABS = 0x40, DT_TABSTOP = 0x80,
                          DT_NOCLIP = 0x100, DT_EXTERNALLEADING = 0x200, DT_CALCRECT = 0x400, DT_NOPREFIX = 0x800,
                          DT_INTERNAL = 0x1000, DT_EDITCONTROL = 0x2000, DT_PATH_ELLIPSIS = 0x4000,
                          DT_END_ELLIPSIS = 0x8000, DT_RTLREADING = 0x20000, DT_WORD_ELLIPSIS = 0x40000;
// Returns the text's height. With DT_CALCRECT it draws nothing and fits the rectangle to the text. "&" underlines the next
// character, "&&" is one "&". `length` -1: to the NUL.
int32_t DrawTextA(HDC context, const char* text, int32_t length, RECT* rectangle, uint32_t format);

namespace platform {

HFONT messageFont();   // what the system's own boxes and menus are written in; belongs to the system

}   // namespace platform

#pragma GCC visibility pop
