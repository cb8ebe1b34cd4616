// Fonts for everything that the library shows or prints, and the lists from which people choose one.
//
// A face that the machine doesn't have may have a substitute, in the section "FontSubstitutes" of kzfnt80.ini beside the library:
//
//     MS Sans Serif=Arial

#pragma once

#include "foundation/memory/storage.h"
#include "toolkit/controls.h"
#include "toolkit/font.h"
#include "toolkit/list_controls.h"
#include "toolkit/window.h"

KZ_API HFONT shCreateFont(int32_t height, int32_t width, int32_t escapement, int32_t orientation, int32_t weight,
                          uint32_t italic, uint32_t underline, uint32_t strikeOut, uint32_t charSet,
                          uint32_t outPrecision, uint32_t clipPrecision, uint32_t quality, uint32_t pitchAndFamily,
                          const char* face);
KZ_API HFONT shCreateFontIndirect(const LOGFONTA* font);
KZ_API int32_t System_EnumFonts(const LOGFONTA* font, const TEXTMETRICA* metrics, uint32_t type,
                                intptr_t value);                          // enters a face that the machine has
KZ_API void shFreeFontSubstituteList();                                   // from now on nothing is substituted
KZ_API int32_t shFontLogfontToPoint(HDC context, const LOGFONTA* font);   // without a context as on the screen

// ---- lists

inline constexpr char face_true_type = 't', face_of_printer = 'p', face_of_lines = 'g';
struct SH_FONTFACE {
    SH_FONTFACE* next;
    char kind;   // one of the above; 0 for pixels
    uint8_t charSet, pitchAndFamily;
    char name[face_size];
    int32_t isScalable;
};

inline constexpr uint16_t fonts_of_screen = 1, fonts_of_printer = 2;
struct SH_FONTLIST {
    STG_CONTEXT* context;
    STG_POOL* pool;
    SH_FONTFACE *first, *last, *current;
    int32_t count;
    uint16_t flags;
    int32_t averageWidth, itemHeight;   // of a list that shows it
};

KZ_API SH_FONTLIST* shFontNew(STG_CONTEXT* context, STG_POOL* pool, int32_t averageWidth, int32_t itemHeight,
                              uint16_t flags);   // null without memory
KZ_API SH_FONTFACE* shFontRefresh(SH_FONTLIST* list);
KZ_API void shFontDelete(SH_FONTLIST* list);
KZ_API SH_FONTFACE* shFontSetCurrent(SH_FONTLIST* list, const char* face);
// Into a list box or a combo box.
KZ_API void shFontLoadFaces(SH_FONTLIST* list, HWND control);
KZ_API void shFontLoadPoints(SH_FONTLIST* list, const char* face, HWND control);
KZ_API void shFontSetCombo(HWND combo, const char* text);
// For a dialog that draws the items itself. The second answers the item's place when it is less than 0.
KZ_API void shFontMeasureItem(MEASUREITEMSTRUCT* item, int32_t averageWidth, int32_t height);
KZ_API int32_t shFontDrawItem(SH_FONTLIST* list, const DRAWITEMSTRUCT* item);

KZ_API HDC shGetPrinterDC(char* device);   // of the current printer; 0 without one
KZ_API int32_t shGetFontInfoByFaceName(const char* face, uint32_t flags, SH_FONTFACE* out);
