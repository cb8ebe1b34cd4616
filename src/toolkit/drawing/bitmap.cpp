/*
 * Keeps bitmaps as full-colour pictures and turns their pixels into packed bytes, and back, only
 * where a program asks for bytes. CreateBitmap, CreateCompatibleBitmap and CopyImage each make a
 * picture and hand it to addBitmap, which wraps it in an object with a handle. GetBitmapBits and
 * SetBitmapBits go row by row through readRow or writeRow, with a PixelForm between the pixels and
 * the bytes of the bitmap's depth. Rows are counted in unscaled pixels, while the picture itself
 * may hold a square of real pixels for each.
 */
#include "toolkit/drawing/bitmap.h"

#include "platform/within_memory.h"
#include "toolkit/drawing/copy.h"
#include "toolkit/drawing/dib.h"
#include "toolkit/drawing/tools.h"
#include "toolkit/screen.h"

namespace platform::drawing {

// Rounds the bits of a row up to whole 16-bit words: 10 pixels of 1 bit take 2 bytes, 3 pixels of
// 24 bits take 10.
int32_t Bitmap::rowBytes() const {
    return (picture->width * bitsPerPixel + 15) / 16 * 2;
}

// Tells of one plane, whatever planes the program asked for, and leaves the address of the bits
// null, as the initializer doesn't name it.
int32_t Bitmap::describe(int32_t size, void* buffer) const {
    const BITMAP values{0, picture->width, picture->height, rowBytes(), 1, bitsPerPixel};
    return describeAs(&values, sizeof values, size, buffer);
}

HBITMAP addBitmap(std::shared_ptr<Picture> picture, uint32_t bitsPerPixel) {
    if (!picture) return static_cast<HBITMAP>(refuse(ERROR_NOT_ENOUGH_MEMORY));
    return withinMemory(0u, [&] { return add<Bitmap>(std::move(picture), static_cast<uint16_t>(bitsPerPixel)); });
}

void readRow(const Picture& picture, int32_t y, uint32_t* pixels) {
    // The first real pixel of each square is enough, as writeRow fills a square with one value.
    // The mask clears the top byte, which is no part of the colour.
    const uint32_t* row = picture.row(y * picture.scale);
    for (int32_t x = 0; x < picture.width; ++x) pixels[x] = row[x * picture.scale] & white;
}

void writeRow(const Picture& picture, int32_t y, const uint32_t* pixels) {
    const int32_t scale = picture.scale;
    // Only without scale and in full colours can a row be copied as it is. Otherwise each pixel
    // becomes a square of scale x scale, and in two colours it must first become black or white.
    if (scale == 1 && !picture.twoColors) {
        std::copy_n(pixels, picture.width, picture.row(y));
        return;
    }
    for (int32_t line = 0; line < scale; ++line) {
        uint32_t* row = picture.row(y * scale + line);
        for (int32_t x = 0; x < picture.width; ++x)
            std::fill_n(row + x * scale, scale, picture.twoColors ? blackOrWhite(pixels[x]) : pixels[x]);
    }
}

namespace {

// How a bitmap's own bytes tell its pixels: like those of a file without colours of its own.
PixelForm formOf(const Bitmap& bitmap) {
    return PixelForm(bitmap.bitsPerPixel, bitmap.bitsPerPixel <= 8 ? standardColors(size_t{1} << bitmap.bitsPerPixel)
                                                                   : std::vector<PALETTEENTRY>());
}

}   // namespace

}   // namespace platform::drawing

using namespace platform::drawing;

HBITMAP CreateBitmap(int32_t width, int32_t height, uint32_t planes, uint32_t bitsPerPixel, const void* bits) {
    // The limits come before the product, so it can't overflow. Planes and bits become one depth:
    // 4 planes of 1 bit are kept as 4 bits in a single plane.
    const uint32_t depth = planes > 32 || bitsPerPixel > 32 ? 0 : planes * bitsPerPixel;
    if (!isDepth(depth)) return static_cast<HBITMAP>(platform::refuse(ERROR_INVALID_PARAMETER));
    const HBITMAP bitmap = addBitmap(Picture::make(width, height, screenScale(), depth == 1), depth);
    // The program gives no length, so its buffer must hold all rows, each padded as rowBytes says.
    if (bitmap && bits) SetBitmapBits(bitmap, INT32_MAX, bits);
    return bitmap;
}

HBITMAP CreateCompatibleBitmap(HDC handle, int32_t width, int32_t height) {
    const Context* context = contextOf(handle);
    if (!context) return 0;
    // A context without a picture counts as one in full colours.
    const bool twoColors = context->picture && context->picture->twoColors;
    return addBitmap(Picture::make(width, height, screenScale(), twoColors),
                     twoColors ? 1 : platform::screen_color_bits);
}

HBITMAP CopyImage(HBITMAP source, int32_t width, int32_t height) {
    const auto* bitmap = findAs<Bitmap>(source);
    if (!bitmap) return 0;
    return withinMemory(0u, [&] {
        const std::shared_ptr<Picture>& from = bitmap->picture;
        // A width or height of 0 keeps that of the source.
        const RECT whole{0, 0, from->width, from->height},
            box{0, 0, width ? width : from->width, height ? height : from->height};
        auto to = Picture::make(box.right, box.bottom, screenScale(), from->twoColors);
        if (!to) return static_cast<HBITMAP>(platform::refuse(ERROR_NOT_ENOUGH_MEMORY));
        // This context has no handle and serves this one copy. COLORONCOLOR makes the copier pick
        // pixels when it shrinks, where the default mode would merge those of a two-coloured
        // source.
        Context context;
        context.stretchMode = COLORONCOLOR;
        context.picture = to;
        context.visible = Region(box);
        copyPixels(context, box, {from, whole}, {});
        return addBitmap(std::move(to), bitmap->bitsPerPixel);
    });
}

int32_t GetBitmapBits(HBITMAP handle, int32_t size, void* bits) {
    const auto* bitmap = findAs<Bitmap>(handle);
    if (!bitmap) return 0;
    const int64_t rowBytes = bitmap->rowBytes(), all = rowBytes * bitmap->picture->height;
    // Without a buffer the answer is the size that all rows need.
    if (!bits) return static_cast<int32_t>(std::min<int64_t>(all, INT32_MAX));
    return withinMemory(0, [&] {
        const PixelForm form = formOf(*bitmap);
        std::vector<uint32_t> pixels(static_cast<size_t>(bitmap->picture->width));
        std::vector<uint8_t> row(static_cast<size_t>(rowBytes));
        int64_t done = 0;
        for (int32_t y = 0; y < bitmap->picture->height && done < size; ++y) {
            readRow(*bitmap->picture, y, pixels.data());
            form.write(pixels, row.data());
            // The last row may be handed out in part: with rows of 2 bytes and a size of 5, the
            // parts are 2, 2 and 1. The form writes whole rows, hence the row aside.
            const int64_t part = std::min(rowBytes, size - done);
            std::copy_n(row.data(), part, static_cast<uint8_t*>(bits) + done);
            done += part;
        }
        return static_cast<int32_t>(done);
    });
}

int32_t SetBitmapBits(HBITMAP handle, int32_t size, const void* bits) {
    const auto* bitmap = findAs<Bitmap>(handle);
    if (!bitmap || !bits || bitmap->system) return 0;
    return withinMemory(0, [&] {
        const PixelForm form = formOf(*bitmap);
        const int32_t rowBytes = bitmap->rowBytes();
        // Unlike GetBitmapBits, this leaves out a row that is there only in part: 5 bytes for rows
        // of 2 set two rows, and the result is 4.
        const int32_t rows = std::min(bitmap->picture->height, size / rowBytes);   // whole ones
        std::vector<uint32_t> pixels(static_cast<size_t>(bitmap->picture->width));
        for (int32_t y = 0; y < rows; ++y) {
            form.read(static_cast<const uint8_t*>(bits) + int64_t(y) * rowBytes, pixels);
            writeRow(*bitmap->picture, y, pixels.data());
        }
        // writeRow doesn't report what it changed, so it is told here once for all rows.
        bitmap->picture->changed({0, 0, bitmap->picture->width, rows});
        return rows * rowBytes;
    });
}
