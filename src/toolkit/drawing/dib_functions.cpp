// Pictures as bytes, from and to bitmaps and contexts.

#include <algorithm>
#include <cstring>

#include "platform/within_memory.h"
#include "toolkit/drawing/bitmap.h"
#include "toolkit/drawing/copy.h"
#include "toolkit/drawing/dib.h"
#include "toolkit/drawing/tools.h"
#include "toolkit/screen.h"

namespace platform::drawing {

namespace {

// The colours for a picture that is written with a table: the standard ones, so that callers find each at its place. Other
// colours of the picture take the places of those that it doesn't have, from the end, as long as all fit.
std::vector<PALETTEENTRY> colorsFor(const Picture& picture, size_t count) {
    std::vector<PALETTEENTRY> table = standardColors(count);
    std::vector<uint32_t> row(static_cast<size_t>(picture.width)), found;
    // found is kept sorted and without duplicates. The scan gives up as soon as it holds more than
    // count colours: then the standard table stands, and PixelForm::write takes the nearest
    // entries.
    for (int32_t y = 0; y < picture.height && found.size() <= count; ++y) {
        readRow(picture, y, row.data());
        uint32_t last = ~0u;
        for (const uint32_t pixel : row) {
            if (pixel == last) continue;
            last = pixel;
            const auto place = std::lower_bound(found.begin(), found.end(), pixel);
            if (place == found.end() || *place != pixel) found.insert(place, pixel);
            if (found.size() > count) return table;
        }
    }
    const auto pixelOfEntry = [](const PALETTEENTRY& color) {
        return static_cast<uint32_t>(color.red << 16 | color.green << 8 | color.blue);
    };
    std::vector<size_t> unused;
    // Strikes from found what the table has already. Where the table holds a colour twice, the
    // second entry finds it struck, so its place counts as unused.
    for (size_t i = 0; i < count; ++i) {
        const auto place = std::lower_bound(found.begin(), found.end(), pixelOfEntry(table[i]));
        if (place != found.end() && *place == pixelOfEntry(table[i]))
            found.erase(place);
        else
            unused.push_back(i);
    }
    for (const uint32_t pixel : found) {
        // unused can't run out: each place in use struck one colour from at most count, so at
        // least as many places are left as colours. With 16 places and 10 colours, 4 of them
        // standard, the other 6 take the last 6 of 12 unused places.
        table[unused.back()] = {static_cast<uint8_t>(pixel >> 16), static_cast<uint8_t>(pixel >> 8),
                                static_cast<uint8_t>(pixel), 0};
        unused.pop_back();
    }
    return table;
}

HBITMAP bitmapOf(const std::shared_ptr<Picture>& read) {
    if (!read) return 0;
    // The decoded picture was made with a scale of 1, a bitmap's with the screen's; so the pixels
    // are copied into a second picture of the same size.
    auto picture = Picture::make(read->width, read->height, screenScale());
    if (!picture) return 0;
    std::vector<uint32_t> pixels(static_cast<size_t>(read->width));
    for (int32_t y = 0; y < read->height; ++y) {
        readRow(*read, y, pixels.data());
        writeRow(*picture, y, pixels.data());
    }
    return addBitmap(std::move(picture), screen_color_bits);
}

// The rows of a picture, and how many bytes there are for them.
std::pair<const void*, size_t> rowsOf(const Dib& dib, const DibBytes& bytes) {
    // Null bits with an uncounted info stay null, and readDibRows refuses them. Otherwise the rows
    // follow the colours; readDibHead has checked that headSize is within infoSize, so the
    // difference can't wrap.
    if (bytes.bits || bytes.infoSize == unknown_size) return {bytes.bits, bytes.bitsSize};
    return {static_cast<const uint8_t*>(bytes.info) + dib.headSize, bytes.infoSize - dib.headSize};
}

}   // namespace

int32_t setDibToDevice(Context& context, const RECT& to, POINT from, uint32_t firstRow, uint32_t rows,
                       const DibBytes& bytes, uint32_t colors) {
    const auto dib = readDibHead(bytes.info, bytes.infoSize, colors, &context);
    if (!dib || firstRow >= static_cast<uint32_t>(dib->height)) return refuse(ERROR_INVALID_PARAMETER);
    const auto first = static_cast<int32_t>(firstRow);
    const auto count = static_cast<int32_t>(std::min<uint32_t>(rows, static_cast<uint32_t>(dib->height - first)));
    const auto [bits, size] = rowsOf(*dib, bytes);
    const auto band = readDibRows(*dib, bits, size, first, count);
    if (!band) return 0;
    // `from` counts from where the rows begin; the band of rows covers a part of that rectangle.
    const int32_t width = to.width(), height = to.height();
    // Both are counted from the picture's top. Stored from the bottom, with 100 rows, from.y 10
    // and a height of 30, the rectangle begins at 60; a band of 30 rows from row 20 on begins at
    // 50. The offset is 10, so the rectangle's last 10 rows have no source and the context keeps
    // its pixels there.
    const int64_t top = dib->fromTop ? from.y : int64_t(dib->height) - from.y - height,
                  bandTop = dib->fromTop ? first : dib->height - first - count;
    // The limit keeps offset + height within 32 bits. It changes no result for heights up to
    // 32,767: that far away the rectangle misses the band anyway.
    const auto offset = static_cast<int32_t>(std::clamp<int64_t>(top - bandTop, -65536, 65536));
    const POINT at = context.toPixels(POINT{to.left, to.top});
    copyPixels(context, {at.x, at.y, at.x + width, at.y + height},
               {band, {from.x, offset, endOf(from.x, width), offset + height}}, {});
    return count;
}

int32_t stretchDib(Context& context, const RECT& to, const RECT& from, const DibBytes& bytes, uint32_t colors,
                   uint32_t operation, bool countsFromTop) {
    const auto dib = readDibHead(bytes.info, bytes.infoSize, colors, &context);
    if (!dib) return 0;
    const auto [bits, size] = rowsOf(*dib, bytes);
    const auto picture = readDib(*dib, bits, size);
    if (!picture) return 0;
    const POINT start = context.toPixels(POINT{to.left, to.top}), end = context.toPixels(POINT{to.right, to.bottom});
    // INT32_MIN has no positive counterpart, hence the std::max. The height keeps its sign, so
    // exchanged edges stay exchanged: from 40 to 10 in a picture of 100 rows stored from the
    // bottom gives -30, a top of 90 and a box from 90 to 60.
    const int32_t height = endOf(from.bottom, -std::max(-INT32_MAX, from.top)),
                  top =
                      dib->fromTop || countsFromTop ? from.top : endOf(dib->height, -std::max(-INT32_MAX, from.bottom));
    Copying copying;
    copying.code = static_cast<uint8_t>(operation >> 16);
    copyPixels(context, {start.x, start.y, end.x, end.y}, {picture, {from.left, top, from.right, endOf(top, height)}},
               copying);
    // The rows of the whole picture, whatever part of them was copied.
    return dib->height;
}

}   // namespace platform::drawing

using namespace platform::drawing;

HBITMAP CreateDIBitmap(const void* bits, const void* info) {
    return withinMemory(0u, [&] {
        const auto dib = readDibHead(info, unknown_size, DIB_RGB_COLORS, nullptr);
        return dib ? bitmapOf(readDib(*dib, bits, unknown_size))
                   : static_cast<HBITMAP>(platform::refuse(ERROR_INVALID_PARAMETER));
    });
}

int32_t GetDIBits(HBITMAP source, void* bits, BITMAPINFOHEADER* info) {
    const auto* bitmap = findAs<Bitmap>(source);
    if (!bitmap || !isDepth(info->bitCount)) return 0;
    return withinMemory(0, [&] {
        const Picture& picture = *bitmap->picture;
        // The caller's height matters for its sign alone, which has to be read before the height
        // is overwritten below.
        const bool fromTop = info->height < 0;
        const size_t rowBytes = (static_cast<size_t>(picture.width) * info->bitCount + 31) / 32 * 4;
        info->width = picture.width;
        info->height = fromTop ? -picture.height : picture.height;
        info->planes = 1;
        info->compression = BI_RGB;
        info->imageSize = static_cast<uint32_t>(rowBytes * static_cast<size_t>(picture.height));
        info->colorsUsed = info->colorsImportant = 0;
        std::vector<PALETTEENTRY> table;
        if (info->bitCount <= 8) table = colorsFor(picture, size_t{1} << info->bitCount);
        // The colours go right behind the header, four bytes each, in the order in which
        // readDibHead takes them; the caller needs room there for 2, 16 or 256.
        auto* entry = reinterpret_cast<uint8_t*>(info + 1);
        for (const PALETTEENTRY& color : table)
            for (const uint8_t part : {color.blue, color.green, color.red, uint8_t{0}}) *entry++ = part;
        const PixelForm form(info->bitCount, table);
        std::vector<uint32_t> pixels(static_cast<size_t>(picture.width));
        auto* to = static_cast<uint8_t*>(bits);
        for (int32_t row = 0; row < picture.height; ++row, to += rowBytes) {
            // Padding is shorter than 4 bytes, so it lies in the row's last word. That is cleared
            // before write(), which fills whole pixels only; afterwards it would wipe out the last
            // pixels.
            std::memset(to + rowBytes - 4, 0, 4);
            readRow(picture, fromTop ? row : picture.height - 1 - row, pixels.data());
            form.write(pixels, to);
        }
        return picture.height;
    });
}

int32_t SetDIBits(HBITMAP target, const void* bits, const void* info) {
    const auto* bitmap = findAs<Bitmap>(target);
    if (!bitmap || bitmap->system) return 0;
    return withinMemory(0, [&] {
        Picture& picture = *bitmap->picture;
        const auto dib = readDibHead(info, unknown_size, DIB_RGB_COLORS, nullptr);
        if (!dib) return platform::refuse(ERROR_INVALID_PARAMETER);
        const auto read = readDibRows(*dib, bits, unknown_size, 0, std::min(dib->height, picture.height));
        if (!read) return 0;
        // The rows line up with the edge from which they are stored: 40 rows from the bottom go to
        // rows 60 to 99 of a bitmap with 100.
        const int32_t top = dib->fromTop ? 0 : picture.height - read->height;
        // Wide enough for both pictures, as each row of the bitmap is read into it first and the
        // source then covers its front. In the other order the bitmap's old pixels would replace
        // the new ones.
        std::vector<uint32_t> pixels(static_cast<size_t>(std::max(read->width, picture.width)));
        for (int32_t y = 0; y < read->height; ++y) {
            readRow(picture, top + y, pixels.data());   // a narrower picture leaves the rest
            readRow(*read, y, pixels.data());
            writeRow(picture, top + y, pixels.data());
        }
        picture.changed({0, top, picture.width, top + read->height});
        return read->height;
    });
}

int32_t SetDIBitsToDevice(HDC handle, int32_t x, int32_t y, uint32_t width, uint32_t height, int32_t sourceX,
                          int32_t sourceY, uint32_t firstRow, uint32_t rows, const void* bits, const void* info,
                          uint32_t colors) {
    Context* context = contextOf(handle);
    if (!context) return 0;
    // A negative size from the caller arrives as a huge unsigned number and ends here, before the
    // casts.
    if (width > INT16_MAX || height > INT16_MAX) return platform::refuse(ERROR_INVALID_PARAMETER);
    const RECT to{x, y, endOf(x, static_cast<int32_t>(width)), endOf(y, static_cast<int32_t>(height))};
    return withinMemory(0, [&] {
        return setDibToDevice(*context, to, {sourceX, sourceY}, firstRow, rows,
                              {info, unknown_size, bits, unknown_size}, colors);
    });
}

int32_t StretchDIBits(HDC handle, int32_t x, int32_t y, int32_t width, int32_t height, int32_t sourceX, int32_t sourceY,
                      int32_t sourceWidth, int32_t sourceHeight, const void* bits, const void* info, uint32_t colors,
                      uint32_t operation) {
    Context* context = contextOf(handle);
    if (!context) return 0;
    // Without a source neither bits nor info is read, so both may be null. PATCOPY is such an
    // operation: its code 0xF0 gives (0x3C ^ 0xF0) & 0x33 = 0.
    if (!needsSource(operation)) return PatBlt(handle, x, y, width, height, operation);
    return withinMemory(0, [&] {
        // A negative width or height puts the end before the start, and these exchanged edges turn
        // the picture over.
        return stretchDib(*context, {x, y, endOf(x, width), endOf(y, height)},
                          {sourceX, sourceY, endOf(sourceX, sourceWidth), endOf(sourceY, sourceHeight)},
                          {info, unknown_size, bits, unknown_size}, colors, operation);
    });
}

HBITMAP platform::readBitmap(const void* bytes, size_t size) {
    if (!bytes) return 0;
    return withinMemory(0u, [&] {
        const std::optional<DibFile> file = readDibFile(bytes, size);
        if (!file) return static_cast<HBITMAP>(platform::refuse(ERROR_INVALID_PARAMETER));
        // readDibFile has made sure that file->bits isn't beyond size, so the difference can't
        // wrap. Rows that are cut short give a null picture, and bitmapOf makes 0 of it.
        return bitmapOf(readDib(file->dib, static_cast<const uint8_t*>(bytes) + file->bits, size - file->bits));
    });
}
