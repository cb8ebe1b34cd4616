// Drawing: contexts, pens, brushes, shapes, raster operations, bitmaps, regions, palettes, icons.
//
// A context draws on a window or on a bitmap with the objects that are selected into it. All coordinates pass its mapping:
// logical units to pixels. A shape is turned into level spans, and one function fills a span under the clip region by any
// raster operation; text comes from font.h. What a window shows and what a bitmap holds can always be read back.
//
// Whoever makes an object deletes it. One that is selected into a context, or belongs to the system (stock objects,
// `GetSysColorBrush`), stays when it is deleted. Functions return 0 for failure, and for handles of another kind.

#pragma once

#include "platform/types.h"
#include "toolkit/rectangle.h"

#pragma GCC visibility push(default)   // modules beside the library call these, too

constexpr COLORREF RGB(uint8_t red, uint8_t green, uint8_t blue) {
    return red | static_cast<uint32_t>(green) << 8 | static_cast<uint32_t>(blue) << 16;
}

// ---- contexts ------------------------------------------------------------------------------------------

HDC CreateCompatibleDC(HDC like);   // on a bitmap of one pixel of two colours, until one is selected
int32_t DeleteDC(HDC context);
int32_t SaveDC(HDC context);                         // the level, from 1
int32_t RestoreDC(HDC context, int32_t level);       // -1 is the last one
HGDIOBJ SelectObject(HDC context, HGDIOBJ object);   // the one before; for a region 1 to 3, see below
int32_t DeleteObject(HGDIOBJ object);
inline constexpr int32_t WHITE_BRUSH = 0, LTGRAY_BRUSH = 1, GRAY_BRUSH = 2, DKGRAY_BRUSH = 3, BLACK_BRUSH = 4,
                         NULL_BRUSH = 5, HOLLOW_BRUSH = 5, WHITE_PEN = 6, BLACK_PEN = 7, NULL_PEN = 8,
                         ANSI_FIXED_FONT = 11, ANSI_VAR_FONT = 12, SYSTEM_FONT = 13, DEVICE_DEFAULT_FONT = 14,
                         DEFAULT_PALETTE = 15, SYSTEM_FIXED_FONT = 16, DEFAULT_GUI_FONT = 17;
HGDIOBJ GetStockObject(int32_t index);
inline constexpr uint32_t OBJ_PEN = 1, OBJ_BRUSH = 2, OBJ_PAL = 5, OBJ_FONT = 6, OBJ_BITMAP = 7, OBJ_REGION = 8;
// LOGPEN, LOGBRUSH, LOGFONTA, BITMAP, or the number of a palette's entries as 16 bits. Returns the bytes written, and
// without a buffer those that are needed.
int32_t GetObjectA(HGDIOBJ object, int32_t size, void* buffer);

inline constexpr int32_t HORZSIZE = 4, VERTSIZE = 6, HORZRES = 8, VERTRES = 10, BITSPIXEL = 12, PLANES = 14,
                         NUMCOLORS = 24, TECHNOLOGY = 2, RASTERCAPS = 38, LOGPIXELSX = 88, LOGPIXELSY = 90,
                         SIZEPALETTE = 104, PHYSICALOFFSETX = 112,
                         PHYSICALOFFSETY = 113;                  // from the paper's edge to where a printer can draw
inline constexpr int32_t DT_RASDISPLAY = 1, DT_RASPRINTER = 2;   // technologies
int32_t GetDeviceCaps(HDC context, int32_t index);
namespace platform {

// How many real pixels lie along one of its own: 1, or more on a dense screen. 0 when it draws on no pixels, but on a page.
int32_t pixelScale(HDC context);

}   // namespace platform

// ---- units -----------------------------------------------------------------------------------------------

inline constexpr int32_t MM_TEXT = 1, MM_LOMETRIC = 2, MM_HIMETRIC = 3, MM_LOENGLISH = 4, MM_HIENGLISH = 5,
                         MM_TWIPS = 6, MM_ISOTROPIC = 7, MM_ANISOTROPIC = 8;
int32_t SetMapMode(HDC context, int32_t mode);                              // returns the old mode
int32_t SetWindowOrgEx(HDC context, int32_t x, int32_t y, POINT* before);   // `before` may be null
int32_t SetWindowExtEx(HDC context, int32_t x, int32_t y, SIZE* before);
int32_t SetViewportOrgEx(HDC context, int32_t x, int32_t y, POINT* before);
int32_t SetViewportExtEx(HDC context, int32_t x, int32_t y, SIZE* before);
int32_t GetViewportOrgEx(HDC context, POINT* origin);
int32_t LPtoDP(HDC context, POINT* points, int32_t count);
int32_t DPtoLP(HDC context, POINT* points, int32_t count);

// ---- pens, brushes, colours ----------------------------------------------------------------------------------

inline constexpr uint32_t PS_SOLID = 0, PS_DASH = 1, PS_DOT = 2, PS_DASHDOT = 3, PS_DASHDOTDOT = 4, PS_NULL = 5,
                          PS_INSIDEFRAME = 6;
struct LOGPEN {
    uint32_t style;
    POINT width;   // only x counts; 0 is one pixel
    COLORREF color;
};
HPEN CreatePen(uint32_t style, int32_t width, COLORREF color);
HPEN CreatePenIndirect(const LOGPEN* pen);

inline constexpr uint32_t BS_SOLID = 0, BS_NULL = 1, BS_HOLLOW = 1, BS_HATCHED = 2, BS_PATTERN = 3;
inline constexpr uint32_t HS_HORIZONTAL = 0, HS_VERTICAL = 1, HS_FDIAGONAL = 2, HS_BDIAGONAL = 3, HS_CROSS = 4,
                          HS_DIAGCROSS = 5;
struct LOGBRUSH {
    uint32_t style;
    COLORREF color;
    uint32_t hatch;   // HS_, or the bitmap of a pattern
};
HBRUSH CreateSolidBrush(COLORREF color);
HBRUSH CreateHatchBrush(uint32_t hatch, COLORREF color);
HBRUSH CreatePatternBrush(HBITMAP pattern);   // copies its first 8 x 8 pixels; one of two colours takes the context's
HBRUSH CreateBrushIndirect(const LOGBRUSH* brush);
int32_t SetBrushOrgEx(HDC context, int32_t x, int32_t y, POINT* before);
int32_t UnrealizeObject(HGDIOBJ object);

COLORREF SetTextColor(HDC context, COLORREF color);   // 0 stands for a pixel of this colour when a picture of two
COLORREF SetBkColor(HDC context, COLORREF color);     // colours becomes one of many, and 1 for one of this
COLORREF GetTextColor(HDC context);
COLORREF GetBkColor(HDC context);
inline constexpr int32_t TRANSPARENT = 1, OPAQUE = 2;
int32_t SetBkMode(HDC context, int32_t mode);   // for text, hatches and the gaps of dotted lines
// How pens and brushes mix with what is there: the 16 operations from R2_BLACK to R2_WHITE.
inline constexpr int32_t R2_BLACK = 1, R2_NOTMERGEPEN = 2, R2_MASKNOTPEN = 3, R2_NOTCOPYPEN = 4, R2_MASKPENNOT = 5,
                         R2_NOT = 6, R2_XORPEN = 7, R2_NOTMASKPEN = 8, R2_MASKPEN = 9, R2_NOTXORPEN = 10, R2_NOP = 11,
                         R2_MERGENOTPEN = 12, R2_COPYPEN = 13, R2_MERGEPENNOT = 14, R2_MERGEPEN = 15, R2_WHITE = 16;
int32_t SetROP2(HDC context, int32_t mode);

// ---- shapes: the pen draws their outline, the brush fills them ---------------------------------------------------

int32_t MoveToEx(HDC context, int32_t x, int32_t y, POINT* before);
int32_t LineTo(HDC context, int32_t x, int32_t y);   // without its last pixel
int32_t Polyline(HDC context, const POINT* points, int32_t count);
inline constexpr int32_t ALTERNATE = 1, WINDING = 2;
int32_t SetPolyFillMode(HDC context, int32_t mode);
int32_t Polygon(HDC context, const POINT* points, int32_t count);
int32_t Rectangle(HDC context, int32_t left, int32_t top, int32_t right, int32_t bottom);
int32_t RoundRect(HDC context, int32_t left, int32_t top, int32_t right, int32_t bottom, int32_t width, int32_t height);
int32_t Ellipse(HDC context, int32_t left, int32_t top, int32_t right, int32_t bottom);
int32_t Arc(HDC context, int32_t left, int32_t top, int32_t right, int32_t bottom, int32_t startX, int32_t startY,
            int32_t endX, int32_t endY);   // arcs, pies and chords run counter-clockwise
int32_t Pie(HDC context, int32_t left, int32_t top, int32_t right, int32_t bottom, int32_t startX, int32_t startY,
            int32_t endX, int32_t endY);
int32_t Chord(HDC context, int32_t left, int32_t top, int32_t right, int32_t bottom, int32_t startX, int32_t startY,
              int32_t endX, int32_t endY);
COLORREF SetPixel(HDC context, int32_t x, int32_t y, COLORREF color);
COLORREF GetPixel(HDC context, int32_t x, int32_t y);   // 0xFFFFFFFF outside

int32_t FillRect(HDC context, const RECT* rectangle, HBRUSH brush);   // these leave the mixing mode alone
int32_t FrameRect(HDC context, const RECT* rectangle, HBRUSH brush);
int32_t InvertRect(HDC context, const RECT* rectangle);
int32_t DrawFocusRect(HDC context, const RECT* rectangle);   // a solid line; drawn twice it is gone

inline constexpr uint32_t BDR_RAISEDOUTER = 1, BDR_SUNKENOUTER = 2, BDR_RAISEDINNER = 4, BDR_SUNKENINNER = 8,
                          EDGE_RAISED = 5, EDGE_SUNKEN = 10, EDGE_ETCHED = 6, EDGE_BUMP = 9;
inline constexpr uint32_t BF_LEFT = 1, BF_TOP = 2, BF_RIGHT = 4, BF_BOTTOM = 8, BF_RECT = 15, BF_MIDDLE = 0x0800,
                          BF_SOFT = 0x1000, BF_ADJUST = 0x2000, BF_FLAT = 0x4000, BF_MONO = 0x8000;
int32_t DrawEdge(HDC context, RECT* rectangle, uint32_t edge, uint32_t flags);   // BF_ADJUST: leaves the inside there
inline constexpr uint32_t DFC_CAPTION = 1, DFC_MENU = 2, DFC_SCROLL = 3, DFC_BUTTON = 4;
inline constexpr uint32_t DFCS_CAPTIONCLOSE = 0, DFCS_CAPTIONMIN = 1, DFCS_CAPTIONMAX = 2, DFCS_CAPTIONRESTORE = 3,
                          DFCS_MENUARROW = 0, DFCS_MENUCHECK = 1, DFCS_MENUBULLET = 2, DFCS_SCROLLUP = 0,
                          DFCS_SCROLLDOWN = 1, DFCS_SCROLLLEFT = 2, DFCS_SCROLLRIGHT = 3, DFCS_SCROLLCOMBOBOX = 5,
                          DFCS_SCROLLSIZEGRIP = 8, DFCS_BUTTONCHECK = 0, DFCS_BUTTONRADIO = 4, DFCS_BUTTON3STATE = 8,
                          DFCS_BUTTONPUSH = 16, DFCS_INACTIVE = 0x100, DFCS_PUSHED = 0x200, DFCS_CHECKED = 0x400,
                          DFCS_HOT = 0x1000, DFCS_FLAT = 0x4000;
// DFCS_HOT: the pointer is over it; of a menu's signs, that the item is selected. DFCS_FLAT: an arrow has no ground of its
// own, and is the small one of spin buttons, headings and toolbars, but for DFCS_SCROLLCOMBOBOX; a push button is one of a
// toolbar; a caption's sign stands on an active one.
int32_t DrawFrameControl(HDC context, const RECT* rectangle, uint32_t kind, uint32_t state);

// ---- raster operations ---------------------------------------------------------------------------------------------

// The third byte of a code says for each of the eight cases of pattern, source and destination what comes out.
inline constexpr uint32_t SRCCOPY = 0x00CC0020, SRCPAINT = 0x00EE0086, SRCAND = 0x008800C6, SRCINVERT = 0x00660046,
                          SRCERASE = 0x00440328, NOTSRCCOPY = 0x00330008, NOTSRCERASE = 0x001100A6,
                          MERGECOPY = 0x00C000CA, MERGEPAINT = 0x00BB0226, PATCOPY = 0x00F00021, PATPAINT = 0x00FB0A09,
                          PATINVERT = 0x005A0049, DSTINVERT = 0x00550009, BLACKNESS = 0x00000042,
                          WHITENESS = 0x00FF0062;
int32_t PatBlt(HDC context, int32_t x, int32_t y, int32_t width, int32_t height, uint32_t operation);
int32_t BitBlt(HDC context, int32_t x, int32_t y, int32_t width, int32_t height, HDC source, int32_t sourceX,
               int32_t sourceY, uint32_t operation);
int32_t StretchBlt(HDC context, int32_t x, int32_t y, int32_t width, int32_t height, HDC source, int32_t sourceX,
                   int32_t sourceY, int32_t sourceWidth, int32_t sourceHeight, uint32_t operation);
inline constexpr int32_t BLACKONWHITE = 1, WHITEONBLACK = 2, COLORONCOLOR = 3, HALFTONE = 4;
int32_t SetStretchBltMode(HDC context, int32_t mode);

// ---- bitmaps ---------------------------------------------------------------------------------------------------------

struct BITMAP {
    int32_t type, width, height, rowBytes;
    uint16_t planes, bitsPerPixel;
};
HBITMAP CreateBitmap(int32_t width, int32_t height, uint32_t planes, uint32_t bitsPerPixel, const void* bits);
HBITMAP CreateCompatibleBitmap(HDC context, int32_t width, int32_t height);   // like the one selected there
inline constexpr uint32_t IMAGE_BITMAP = 0, IMAGE_ICON = 1, IMAGE_CURSOR = 2;
// A copy in another size; a width or height of 0 is the picture's own.
HBITMAP CopyImage(HBITMAP bitmap, int32_t width = 0, int32_t height = 0);
int32_t GetBitmapBits(HBITMAP bitmap, int32_t size, void* bits);   // rows from the top, each of an even number of bytes
int32_t SetBitmapBits(HBITMAP bitmap, int32_t size, const void* bits);

// Pictures as files hold them: a header, colours, then rows from the bottom (from the top with a negative height), each of
// whole words of 4 bytes. All sizes in them are checked against `size` where there is one.
struct __attribute__((packed)) BITMAPINFOHEADER {
    uint32_t size;
    int32_t width, height;
    uint16_t planes, bitCount;
    uint32_t compression, imageSize;
    int32_t xPelsPerMeter, yPelsPerMeter;
    uint32_t colorsUsed, colorsImportant;
};
static_assert(sizeof(BITMAPINFOHEADER) == 40);
struct __attribute__((packed)) BITMAPCOREHEADER {   // the older form, whose colours have 3 bytes
    uint32_t size;
    uint16_t width, height, planes, bitCount;
};
static_assert(sizeof(BITMAPCOREHEADER) == 12);
struct __attribute__((packed)) BITMAPFILEHEADER {
    uint16_t type;   // "BM"
    uint32_t size;
    uint16_t reserved[2];
    uint32_t bitsOffset;
};
static_assert(sizeof(BITMAPFILEHEADER) == 14);
inline constexpr uint32_t BI_RGB = 0, BI_RLE8 = 1, BI_RLE4 = 2, BI_BITFIELDS = 3;
inline constexpr uint32_t DIB_RGB_COLORS = 0, DIB_PAL_COLORS = 1;   // the second: 16-bit indexes into the palette
// `info` is a header of either form, followed by its colours.
HBITMAP CreateDIBitmap(const void* bits, const void* info);
int32_t GetDIBits(HBITMAP bitmap, void* bits, BITMAPINFOHEADER* info);   // in the depth that `info` has; fills it in
int32_t SetDIBits(HBITMAP bitmap, const void* bits, const void* info);
int32_t SetDIBitsToDevice(HDC context, int32_t x, int32_t y, uint32_t width, uint32_t height, int32_t sourceX,
                          int32_t sourceY, uint32_t firstRow, uint32_t rows, const void* bits, const void* info,
                          uint32_t colors);
int32_t StretchDIBits(HDC context, int32_t x, int32_t y, int32_t width, int32_t height, int32_t sourceX,
                      int32_t sourceY, int32_t sourceWidth, int32_t sourceHeight, const void* bits, const void* info,
                      uint32_t colors, uint32_t operation);
// The system's own pictures; the caller deletes them. Check boxes stand in a strip of 4 x 3: plain, checked, pressed, both;
// in rows of check boxes, radio buttons, and boxes with a third state.
// Arrows stand on their ground, pressed ones end in D; that of a drop-down is a small one in black on white.
inline constexpr uint32_t OBM_COMBO = 32738, OBM_LFARROWD = 32740, OBM_RGARROWD = 32741, OBM_DNARROWD = 32742,
                          OBM_UPARROWD = 32743, OBM_LFARROW = 32750, OBM_RGARROW = 32751, OBM_DNARROW = 32752,
                          OBM_UPARROW = 32753, OBM_CHECKBOXES = 32759,
                          OBM_SIZE = 32761;   // OBM_SIZE: a corner for sizing
namespace platform {

// From the bytes of a .bmp file, or of one without its file header. 0 when they are damaged.
HBITMAP readBitmap(const void* bytes, size_t size);

HBITMAP systemBitmap(uint32_t number);   // 0 for an unknown one

}   // namespace platform

// ---- regions ------------------------------------------------------------------------------------------------------------

inline constexpr int32_t ERROR_REGION = 0, NULLREGION = 1, SIMPLEREGION = 2, COMPLEXREGION = 3;   // what many return
inline constexpr int32_t RGN_AND = 1, RGN_OR = 2, RGN_XOR = 3, RGN_DIFF = 4, RGN_COPY = 5;
HRGN CreateRectRgn(int32_t left, int32_t top, int32_t right, int32_t bottom);
HRGN CreateRectRgnIndirect(const RECT* rectangle);
HRGN CreateEllipticRgn(int32_t left, int32_t top, int32_t right, int32_t bottom);
int32_t CombineRgn(HRGN result, HRGN first, HRGN second, int32_t mode);
int32_t OffsetRgn(HRGN region, int32_t x, int32_t y);
int32_t EqualRgn(HRGN first, HRGN second);
int32_t GetRgnBox(HRGN region, RECT* box);
int32_t PtInRegion(HRGN region, int32_t x, int32_t y);
int32_t FillRgn(HDC context, HRGN region, HBRUSH brush);
int32_t FrameRgn(HDC context, HRGN region, HBRUSH brush, int32_t width, int32_t height);
int32_t InvertRgn(HDC context, HRGN region);

// A context's clip region is in pixels and copied from the region; 0 clips nothing.
int32_t SelectClipRgn(HDC context, HRGN region);
int32_t GetClipBox(HDC context, RECT* box);   // in logical units, together with what is visible
int32_t IntersectClipRect(HDC context, int32_t left, int32_t top, int32_t right, int32_t bottom);
int32_t ExcludeClipRect(HDC context, int32_t left, int32_t top, int32_t right, int32_t bottom);
int32_t OffsetClipRgn(HDC context, int32_t x, int32_t y);

// ---- palettes: all colours are there, so a palette only names some -------------------------------------------------------

struct PALETTEENTRY {
    uint8_t red, green, blue, flags;
};
HPALETTE CreatePalette(const PALETTEENTRY* entries, uint32_t count);
HPALETTE SelectPalette(HDC context, HPALETTE palette, int32_t background);
uint32_t RealizePalette(HDC context);
constexpr COLORREF PALETTEINDEX(uint16_t index) {   // a colour that the context's palette tells
    return 0x01000000 | index;
}

// ---- icons and cursors -----------------------------------------------------------------------------------------------------

struct ICONINFO {
    int32_t isIcon;   // 0: a cursor, with a hot spot
    uint32_t hotX, hotY;
    HBITMAP
    mask;   // 1 where what lies below stays; of a picture in two colours it has both halves, one above the other
    HBITMAP color;   // 0 for one in two colours
};
HICON CreateIconIndirect(const ICONINFO* icon);    // copies the bitmaps
int32_t GetIconInfo(HICON icon, ICONINFO* info);   // the caller deletes the bitmaps
HICON CopyIcon(HICON icon);
int32_t DestroyIcon(HICON icon);
int32_t DestroyCursor(HCURSOR cursor);
// A width or height of 0 is the icon's own.
int32_t DrawIcon(HDC context, int32_t x, int32_t y, HICON icon, int32_t width = 0, int32_t height = 0);
inline constexpr uint32_t IDI_APPLICATION = 32512, IDI_HAND = 32513, IDI_QUESTION = 32514, IDI_EXCLAMATION = 32515,
                          IDI_ASTERISK = 32516, IDI_WINLOGO = 32517;
namespace platform {

HICON systemIcon(uint32_t number);       // IDI_; belongs to the system
HCURSOR systemCursor(uint32_t number);   // IDC_ of input.h; belongs to the system
// The picture of a .ico or .cur file, or the first one of a moving pointer (.ani), that suits the size best. 0 when the
// bytes are damaged.
HICON readIcon(const void* bytes, size_t size, int32_t width = 32, int32_t height = 32);

}   // namespace platform

#pragma GCC visibility pop
