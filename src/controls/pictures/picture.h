// Pictures as controls, buttons and print jobs show them: loaded by name from a library or a file, or from memory.
//
// A record has the bitmap for drawing, and the rows as the file holds them, for paper. The name's extension only says which form is
// tried first. Further images of a GIF are frames, which a control steps through with a timer of its own:
//
//   draw, and when `osAnimatedPictureReset` says 1: wait as long as `osAnimatedPictureTimer` tells, `osAnimatedPictureNext`,
//   `osAnimatedPictureDraw`, and again.
//
// All pieces lie in the storage that the source names, so a record goes before that. A vector picture (.wmf) has a metafile in the
// place of the bitmap.

#pragma once

#include <vector>

#include "foundation/memory/storage.h"
#include "toolkit/drawing.h"
#include "toolkit/metafile.h"
#include "toolkit/window.h"

struct obThis;

struct OS_PICTURE_FRAME {
    int32_t delay;   // hundredths of a second
    int32_t left, top, width, height;
    void* bits;
    BITMAPINFOHEADER* header;
    HBITMAP bitmap;
    HBITMAP mask;   // 1 where what is below stays; 0 for none
    OS_PICTURE_FRAME* next;
};

struct OS_METAFILE {
    HMETAFILE metafile;
    RECT box;                // what is to be seen of it, in its own units
    int32_t width, height;   // in pixels of the context that it was loaded for
};

// Flags of a record and of its source.
inline constexpr uint32_t picture_has_transparent_color = 0x80000000, picture_in_its_size = 0x20000000,
                          picture_without_dib = 0x10000000, picture_animated = 0x04000000,
                          picture_from_metafile = 0x08000000,
                          picture_without_messages = 0x02000000;   // nobody is told of a damaged one

struct OS_PICTURE {
    STG_CONTEXT* context;
    STG_POOL* pool;   // may be null
    uint32_t flags;
    COLORREF transparentColor;
    int32_t width, height;   // as it is drawn
    int32_t naturalWidth, naturalHeight;
    void* bits;                 // rows as in a file, or null
    BITMAPINFOHEADER* header;   // with the colours behind it
    HBITMAP bitmap;
    HPALETTE palette;
    OS_METAFILE* metafile;   // null for all but vector pictures
    int32_t delay;           // of the first image
    int32_t loops;           // how often an animation runs; 0 for ever
    int32_t loopsDone;
    HBITMAP firstImage;                   // a copy, since frames are painted over it
    OS_PICTURE_FRAME *frames, *current;   // null for the first image
};

struct OS_PICTURE_RESOLVER {                                                // knows another path for a name
    virtual int32_t find(const char* name, char* path, int32_t size) = 0;   // negative when it doesn't

protected:
    ~OS_PICTURE_RESOLVER() = default;
};

struct OS_PICTURE_SOURCE {
    STG_CONTEXT* context;
    STG_POOL* pool;
    HDC reference;   // the bitmap will be like its own
    const char* name;
    const char* const* libraries;   // ended by null, or null
    uint32_t flags;
    COLORREF transparentColor;
    obThis* session;   // whose libraries are searched, or null
    int32_t width, height;
    OS_PICTURE_RESOLVER* resolver;   // or null
};

// ---- records; null when the picture can't be loaded

KZ_API OS_PICTURE* osImageCreate(const OS_PICTURE_SOURCE* source);
KZ_API OS_PICTURE* osImageCreateMemory(const OS_PICTURE_SOURCE* source, const void* data, uint32_t size);
KZ_API OS_PICTURE* osImageCreateWindow(const OS_PICTURE_SOURCE* source,
                                       HWND window);   // what it shows; 0 for the screen
KZ_API void osImageDestroy(OS_PICTURE* image);
KZ_API int32_t osImageDraw(OS_PICTURE* image, HDC context, int32_t x,
                           int32_t y);   // 1; 0 for a vector picture, and when there is none
KZ_API int32_t osImagePrint(OS_PICTURE* image, HDC context, int32_t x, int32_t y);   // the same; 0 without the rows
KZ_API HPALETTE osImagePalette(OS_PICTURE* image, HDC context, int32_t unused);      // the one before, or 0

// ---- loading into a record that is all zeros; 1 or 0

KZ_API int32_t osLoadPicture(STG_CONTEXT* context, STG_POOL* pool, HDC reference, const char* name, OS_PICTURE* image,
                             const char* const* libraries, obThis* session);
KZ_API int32_t osLoadPictureMemory(STG_CONTEXT* context, STG_POOL* pool, HDC reference, const void* data,
                                   OS_PICTURE* image, uint32_t size);
KZ_API int32_t osLoadGifMemory(STG_CONTEXT* context, STG_POOL* pool, HDC reference, const void* data, uint32_t size,
                               OS_PICTURE* image);
KZ_API int32_t osLoadJpegMemory(STG_CONTEXT* context, STG_POOL* pool, HDC reference, const void* data, uint32_t size,
                                OS_PICTURE* image);
KZ_API HPALETTE osCreateDIBPalette(STG_CONTEXT* context, STG_POOL* pool, const BITMAPINFOHEADER* header);

// The file must have the picture in exactly that size; a pointer in the system's. 0 otherwise, and on request a message.
KZ_API HCURSOR osLoadCursor(STG_CONTEXT* context, STG_POOL* pool, HWND window, const char* name, int32_t showErrors,
                            const char* const* libraries);
KZ_API HICON osLoadIconEx(STG_CONTEXT* context, STG_POOL* pool, HWND window, const char* name, int32_t showErrors,
                          const char* const* libraries, int32_t width, int32_t height);
KZ_API HICON osLoadIcon(STG_CONTEXT* context, STG_POOL* pool, HWND window, const char* name, int32_t showErrors,
                        const char* const* libraries);

// ---- drawing

KZ_API void osPictureDraw(HDC context, HBITMAP bitmap, int32_t x, int32_t y, int32_t width, int32_t height);
KZ_API void osPicturePrint(HDC context, int32_t x, int32_t y, int32_t width, int32_t height, const void* bits,
                           const BITMAPINFOHEADER* header);
KZ_API HBITMAP osPictureSize(HDC context, HBITMAP bitmap, int16_t width, int16_t height);   // a copy in that size
KZ_API void osDrawTransparentBitmap(HDC context, HBITMAP bitmap, int32_t x, int32_t y, COLORREF transparent);
// A check box on that colour: its row in the low half of `cell`, its column in the high one.
KZ_API HBITMAP osLoadCheckBoxBitmap(uint32_t cell, COLORREF color, int32_t own);
KZ_API void osLoadCheckBoxBitmapSize(int32_t* height, int32_t* width);

KZ_API void osMetafileDraw(const OS_METAFILE* metafile, HDC context, int32_t x, int32_t y, int32_t width,
                           int32_t height);
KZ_API int32_t osImageMetaEnumProc(HDC context, HANDLETABLE* table, const METARECORD* record, int32_t objects,
                                   intptr_t value);   // plays the record

// ---- animation

KZ_API void osAnimatedPictureNext(OS_PICTURE* image);
KZ_API int32_t osAnimatedPictureTimer(const OS_PICTURE* image, int32_t* delay);   // milliseconds; 0 when it is over
KZ_API int32_t osAnimatedPictureReset(const OS_PICTURE* image);                   // whether it runs; changes nothing
KZ_API int32_t osAnimatedPictureDraw(OS_PICTURE* image, HWND window, int32_t x, int32_t y);

namespace pictures {

// The whole content of a library's entry or, where no library has it, of a file. Empty when there is none.
std::vector<uint8_t> contentOf(STG_CONTEXT* context, const char* name, const char* const* libraries, obThis* session);
std::vector<uint8_t> entryOf(STG_CONTEXT* context, const char* name, const char* const* libraries, obThis* session);
std::vector<uint8_t> fileOf(const char* name);
const char* extensionOf(const char* name);   // behind the last point, or ""

// A vector picture with the header that tells its size. A file may end early: then the rest is missing.
bool takeMetafile(OS_PICTURE& image, HDC reference, const void* data, size_t size, bool mayEndEarly);

}   // namespace pictures
