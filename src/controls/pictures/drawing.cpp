// Drawing pictures at any size, with a transparent colour, on paper, and step by step.

#include <algorithm>
#include <vector>

#include "controls/pictures/picture.h"
#include "platform/within_memory.h"
#include "toolkit/contexts.h"

using platform::OnBitmap;

namespace {

BITMAP measuresOf(HBITMAP bitmap) {
    BITMAP measures{};
    GetObjectA(bitmap, sizeof measures, &measures);
    return measures;
}

class WithPalette {
public:
    WithPalette(HDC context, HPALETTE palette)
        : context_(context), before_(palette ? SelectPalette(context, palette, 1) : 0) {
        if (palette) RealizePalette(context);
    }
    ~WithPalette() {
        if (!before_) return;
        SelectPalette(context_, before_, 1);
        RealizePalette(context_);
    }
    WithPalette& operator=(WithPalette&&) = delete;

private:
    HDC context_;
    HPALETTE before_;
};

// Four across, three down.
SIZE sizeOfCheckBox(HBITMAP strip) {
    const BITMAP measures = measuresOf(strip);
    return {measures.width / 4, measures.height / 3};
}

int32_t drawMetafile(const OS_PICTURE& image, HDC context, int32_t x, int32_t y) {
    if (image.metafile) osMetafileDraw(image.metafile, context, x, y, image.width, image.height);
    return 0;
}

// The head and the colours of its rows, with white for the colour that is none.
std::vector<uint8_t> headOnWhite(const OS_PICTURE& image) {
    const BITMAPINFOHEADER& header = *image.header;
    const uint32_t most = 1u << header.bitCount, colors = header.colorsUsed ? std::min(header.colorsUsed, most) : most;
    const auto* begin = reinterpret_cast<const uint8_t*>(image.header);
    std::vector<uint8_t> head(begin, begin + header.size + colors * 4);
    for (size_t at = header.size; at < head.size(); at += 4)
        if (RGB(head[at + 2], head[at + 1], head[at]) == image.transparentColor) std::fill_n(&head[at], 3, 0xFF);
    return head;
}

}   // namespace

void osPictureDraw(HDC context, HBITMAP bitmap, int32_t x, int32_t y, int32_t width, int32_t height) {
    const BITMAP measures = measuresOf(bitmap);
    const OnBitmap source(context, bitmap);
    const int32_t mode = SetStretchBltMode(context, HALFTONE);
    StretchBlt(context, x, y, width, height, source, 0, 0, measures.width, measures.height, SRCCOPY);
    SetStretchBltMode(context, mode);
}

void osPicturePrint(HDC context, int32_t x, int32_t y, int32_t width, int32_t height, const void* bits,
                    const BITMAPINFOHEADER* header) {
    if (!bits || !header) return;
    SIZE size{header->width, std::abs(header->height)};
    if (header->size == sizeof(BITMAPCOREHEADER)) {
        const auto* older = reinterpret_cast<const BITMAPCOREHEADER*>(header);
        size = {older->width, older->height};
    }
    const int32_t mode = SetStretchBltMode(context, COLORONCOLOR);
    StretchDIBits(context, x, y, width, height, 0, 0, size.cx, size.cy, bits, header, DIB_RGB_COLORS, SRCCOPY);
    SetStretchBltMode(context, mode);
}

HBITMAP osPictureSize(HDC context, HBITMAP bitmap, int16_t width, int16_t height) {
    if (width <= 0 || height <= 0) return 0;
    const BITMAP measures = measuresOf(bitmap);
    const OnBitmap source(context, bitmap);
    const HBITMAP sized = CreateCompatibleBitmap(source, width, height);
    if (!sized) return 0;
    StretchBlt(OnBitmap(source, sized), 0, 0, width, height, source, 0, 0, measures.width, measures.height, SRCCOPY);
    return sized;
}

void osDrawTransparentBitmap(HDC context, HBITMAP bitmap, int32_t x, int32_t y, COLORREF transparent) {
    const auto [type, width, height, rowBytes, planes, bits] = measuresOf(bitmap);
    const HBITMAP mask = CreateBitmap(width, height, 1, 1, nullptr),
                  rest = osPictureSize(context, bitmap, static_cast<int16_t>(width), static_cast<int16_t>(height)),
                  result = CreateCompatibleBitmap(context, width, height);
    if (mask && rest && result) {
        constexpr uint32_t only_where_black = 0x00220326;   // the destination, where the source is black
        const OnBitmap open(context, mask), picture(context, rest), below(context, result);
        SetBkColor(picture, transparent);
        BitBlt(open, 0, 0, width, height, picture, 0, 0, SRCCOPY);   // white where it is transparent
        BitBlt(picture, 0, 0, width, height, open, 0, 0, only_where_black);
        BitBlt(below, 0, 0, width, height, context, x, y, SRCCOPY);
        BitBlt(below, 0, 0, width, height, open, 0, 0, SRCAND);
        BitBlt(below, 0, 0, width, height, picture, 0, 0, SRCPAINT);
        BitBlt(context, x, y, width, height, below, 0, 0, SRCCOPY);
    }
    for (const HBITMAP made : {mask, rest, result})
        if (made) DeleteObject(made);
}

HPALETTE osImagePalette(OS_PICTURE* image, HDC context, int32_t) {
    if (!image || !image->palette) return 0;
    const HPALETTE before = SelectPalette(context, image->palette, 1);
    RealizePalette(context);
    return before;
}

int32_t osImageDraw(OS_PICTURE* image, HDC context, int32_t x, int32_t y) {
    if (!image) return 0;
    if (!image->bitmap) return drawMetafile(*image, context, x, y);
    const WithPalette palette(context, image->palette);
    const HBITMAP sized = image->flags & picture_has_transparent_color
                              ? osPictureSize(context, image->bitmap, static_cast<int16_t>(image->width),
                                              static_cast<int16_t>(image->height))
                              : 0;
    if (image->flags & picture_has_transparent_color)
        osDrawTransparentBitmap(context, sized ? sized : image->bitmap, x, y, image->transparentColor);
    else
        osPictureDraw(context, image->bitmap, x, y, image->width, image->height);
    if (sized) DeleteObject(sized);
    return 1;
}

int32_t osImagePrint(OS_PICTURE* image, HDC context, int32_t x, int32_t y) {
    if (!image) return 0;
    if (!image->bitmap || !image->bits || !image->header) return drawMetafile(*image, context, x, y);
    return withinMemory(0, [&] {
        const WithPalette palette(context, image->palette);
        const bool hasOpenPlaces = image->flags & picture_has_transparent_color && image->header->bitCount <= 8;
        const std::vector<uint8_t> head = hasOpenPlaces ? headOnWhite(*image) : std::vector<uint8_t>();
        osPicturePrint(context, x, y, image->width, image->height, image->bits,
                       hasOpenPlaces ? reinterpret_cast<const BITMAPINFOHEADER*>(head.data()) : image->header);
        return 1;
    });
}

HBITMAP osLoadCheckBoxBitmap(uint32_t cell, COLORREF color, int32_t) {
    const HBITMAP strip = platform::systemBitmap(OBM_CHECKBOXES);
    if (!strip) return 0;
    const SIZE size = sizeOfCheckBox(strip);
    const platform::WindowContext screen;
    const HBITMAP made = CreateCompatibleBitmap(screen, size.cx, size.cy);
    if (made) {
        const OnBitmap to(screen, made), from(screen, strip);
        const HBRUSH brush = CreateSolidBrush(color);
        const HGDIOBJ before = SelectObject(to, brush);
        PatBlt(to, 0, 0, size.cx, size.cy, PATCOPY);
        SelectObject(to, before);
        DeleteObject(brush);
        const auto row = static_cast<int32_t>(cell & 0xFFFF), column = static_cast<int32_t>(cell >> 16);
        BitBlt(to, 0, 0, size.cx, size.cy, from, column * size.cx, row * size.cy, SRCCOPY);
    }
    DeleteObject(strip);
    return made;
}

void osLoadCheckBoxBitmapSize(int32_t* height, int32_t* width) {
    static const SIZE size = [] {
        const HBITMAP strip = platform::systemBitmap(OBM_CHECKBOXES);
        const SIZE found = sizeOfCheckBox(strip);
        DeleteObject(strip);
        return found;
    }();
    if (height) *height = size.cy;
    if (width) *width = size.cx;
}

// ---- animation: frames are painted over each other on the picture's own bitmap

void osAnimatedPictureNext(OS_PICTURE* image) {
    if (!image || !image->frames) return;
    if (image->loops > 0 && image->current && !image->current->next && ++image->loopsDone >= image->loops) {
        image->loopsDone = image->loops;
        return;   // it ends on the last frame
    }
    image->current = image->current ? image->current->next : image->frames;
}

int32_t osAnimatedPictureReset(const OS_PICTURE* image) {
    return image && image->frames && (!image->loops || image->loopsDone < image->loops);
}

int32_t osAnimatedPictureTimer(const OS_PICTURE* image, int32_t* delay) {
    if (!osAnimatedPictureReset(image)) return 0;
    *delay = 10 * (image->current ? image->current->delay : image->delay);
    return 1;
}

int32_t osAnimatedPictureDraw(OS_PICTURE* image, HWND window, int32_t x, int32_t y) {
    if (!image || !image->frames) return 0;
    const HDC context = GetDC(window);
    {
        const WithPalette palette(context, image->palette);
        const OnBitmap canvas(context, image->bitmap);
        if (!image->firstImage) {
            image->firstImage = CreateCompatibleBitmap(context, image->naturalWidth, image->naturalHeight);
            BitBlt(OnBitmap(context, image->firstImage), 0, 0, image->naturalWidth, image->naturalHeight, canvas, 0, 0,
                   SRCCOPY);
        }
        RECT box{0, 0, image->naturalWidth, image->naturalHeight};
        if (const OS_PICTURE_FRAME* frame = image->current) {
            box = {frame->left, frame->top, frame->left + frame->width, frame->top + frame->height};
            const auto put = [&](HBITMAP bitmap, uint32_t operation) {
                BitBlt(canvas, frame->left, frame->top, frame->width, frame->height, OnBitmap(context, bitmap), 0, 0,
                       operation);
            };
            if (frame->mask) put(frame->mask, SRCAND);
            put(frame->bitmap, frame->mask ? SRCPAINT : SRCCOPY);
        } else {
            BitBlt(canvas, 0, 0, box.right, box.bottom, OnBitmap(context, image->firstImage), 0, 0, SRCCOPY);
        }
        const auto across = [&](int32_t value) {
            return image->width == image->naturalWidth ? value : value * image->width / image->naturalWidth;
        };
        const auto down = [&](int32_t value) {
            return image->height == image->naturalHeight ? value : value * image->height / image->naturalHeight;
        };
        const int32_t mode = SetStretchBltMode(context, HALFTONE);
        StretchBlt(context, x + across(box.left), y + down(box.top), across(box.width()), down(box.height()), canvas,
                   box.left, box.top, box.width(), box.height(), SRCCOPY);
        SetStretchBltMode(context, mode);
    }
    ReleaseDC(window, context);
    return 1;
}
