// Pictures as bytes, from and to bitmaps and contexts.

#include <algorithm>
#include <cstring>
#include <exception>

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
    for (size_t i = 0; i < count; ++i) {
        const auto place = std::lower_bound(found.begin(), found.end(), pixelOfEntry(table[i]));
        if (place != found.end() && *place == pixelOfEntry(table[i]))
            found.erase(place);
        else
            unused.push_back(i);
    }
    for (const uint32_t pixel : found) {
        table[unused.back()] = {static_cast<uint8_t>(pixel >> 16), static_cast<uint8_t>(pixel >> 8),
                                static_cast<uint8_t>(pixel), 0};
        unused.pop_back();
    }
    return table;
}

// What `CreateDIBSection` hands out: the program writes into these bytes, and drawing shows up in them. A copy of them tells
// which rows the program has changed since.
class SharedBits : public OutsideBits {
public:
    explicit SharedBits(const Dib& dib) : dib_(dib), bytes_(dib.bytes()), known_(dib.bytes()) {}

    void* bytes() { return bytes_.data(); }

    void fetch(Picture& picture) override try {
        std::vector<uint32_t> pixels(static_cast<size_t>(dib_.width));
        for (int32_t row = 0; row < dib_.height; ++row) {
            const size_t at = static_cast<size_t>(row) * dib_.rowBytes();
            if (!std::memcmp(&bytes_[at], &known_[at], dib_.rowBytes())) continue;
            std::copy_n(&bytes_[at], dib_.rowBytes(), &known_[at]);
            dib_.form.read(&bytes_[at], pixels);
            writeRow(picture, lineOf(row), pixels.data());
        }
    } catch (const std::exception&) {
    }

    void follow(const Picture& picture, const RECT& box) override try {
        std::vector<uint32_t> pixels(static_cast<size_t>(dib_.width));
        for (int32_t row = 0; row < dib_.height; ++row) {
            const int32_t y = lineOf(row);
            if (y < box.top || y >= box.bottom) continue;
            const size_t at = static_cast<size_t>(row) * dib_.rowBytes();
            readRow(picture, y, pixels.data());
            dib_.form.write(pixels, &bytes_[at]);
            std::copy_n(&bytes_[at], dib_.rowBytes(), &known_[at]);
        }
    } catch (const std::exception&) {
    }

private:
    int32_t lineOf(int32_t row) const { return dib_.fromTop ? row : dib_.height - 1 - row; }

    const Dib dib_;
    std::vector<uint8_t> bytes_, known_;
};

HBITMAP bitmapOf(const std::shared_ptr<Picture>& read) {
    if (!read) return 0;
    auto picture = Picture::make(read->width, read->height, screenScale());
    if (!picture) return 0;
    std::vector<uint32_t> pixels(static_cast<size_t>(read->width));
    for (int32_t y = 0; y < read->height; ++y) {
        readRow(*read, y, pixels.data());
        writeRow(*picture, y, pixels.data());
    }
    return addBitmap(std::move(picture), screen_color_bits);
}

// The header as `GetDIBits` fills it in, in its own form.
void writeHead(void* info, const Bitmap& bitmap, bool old, uint32_t bits, bool fromTop, size_t imageSize) {
    const Picture& picture = *bitmap.picture;
    if (old) {
        const BITMAPCOREHEADER header{sizeof header, static_cast<uint16_t>(picture.width),
                                      static_cast<uint16_t>(picture.height), 1, static_cast<uint16_t>(bits)};
        std::memcpy(info, &header, sizeof header);
        return;
    }
    BITMAPINFOHEADER header;
    std::memcpy(&header, info, sizeof header);
    header.width = picture.width;
    header.height = fromTop ? -picture.height : picture.height;
    header.planes = 1;
    header.bitCount = static_cast<uint16_t>(bits);
    header.compression = BI_RGB;
    header.imageSize = static_cast<uint32_t>(imageSize);
    header.colorsUsed = header.colorsImportant = 0;
    std::memcpy(info, &header, sizeof header);
}

void writeColors(uint8_t* to, const std::vector<PALETTEENTRY>& table, bool old, uint32_t colors) {
    for (size_t i = 0; i < table.size(); ++i) {
        if (colors == DIB_PAL_COLORS) {
            const auto index = static_cast<uint16_t>(i);
            std::memcpy(to + 2 * i, &index, 2);
            continue;
        }
        uint8_t* entry = to + i * (old ? 3 : 4);
        entry[0] = table[i].blue;
        entry[1] = table[i].green;
        entry[2] = table[i].red;
        if (!old) entry[3] = 0;
    }
}

// The rows of a picture, and how many bytes there are for them.
std::pair<const void*, size_t> rowsOf(const Dib& dib, const DibBytes& bytes) {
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
    const int64_t top = dib->fromTop ? from.y : int64_t(dib->height) - from.y - height,
                  bandTop = dib->fromTop ? first : dib->height - first - count;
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
    const int32_t height = endOf(from.bottom, -std::max(-INT32_MAX, from.top)),
                  top =
                      dib->fromTop || countsFromTop ? from.top : endOf(dib->height, -std::max(-INT32_MAX, from.bottom));
    Copying copying;
    copying.code = static_cast<uint8_t>(operation >> 16);
    copyPixels(context, {start.x, start.y, end.x, end.y}, {picture, {from.left, top, from.right, endOf(top, height)}},
               copying);
    return dib->height;
}

}   // namespace platform::drawing

using namespace platform::drawing;

HBITMAP CreateDIBitmap(HDC handle, const BITMAPINFOHEADER* header, uint32_t flags, const void* bits, const void* info,
                       uint32_t colors) {
    const Context* context = contextOf(handle);
    if (!context || !header) return 0;
    return withinMemory(0u, [&] {
        if (flags & CBM_INIT) {
            const auto dib = readDibHead(info, unknown_size, colors, context);
            return dib ? bitmapOf(readDib(*dib, bits, unknown_size))
                       : static_cast<HBITMAP>(platform::refuse(ERROR_INVALID_PARAMETER));
        }
        int64_t width = header->width, height = header->height;
        if (header->size == sizeof(BITMAPCOREHEADER)) {
            BITMAPCOREHEADER core;
            std::memcpy(&core, header, sizeof core);
            width = core.width;
            height = core.height;
        }
        if (height == INT32_MIN) return 0u;
        return addBitmap(
            Picture::make(static_cast<int32_t>(width), static_cast<int32_t>(std::abs(height)), screenScale()),
            platform::screen_color_bits);
    });
}

HBITMAP CreateDIBSection(HDC handle, const void* info, uint32_t colors, void** bits) {
    if (bits) *bits = nullptr;
    return withinMemory(0u, [&] {
        const auto dib = readDibHead(info, unknown_size, colors, handle ? contextOf(handle) : nullptr);
        if (!dib || dib->isPacked()) return static_cast<HBITMAP>(platform::refuse(ERROR_INVALID_PARAMETER));
        auto picture = Picture::make(dib->width, dib->height, screenScale());
        if (!picture) return static_cast<HBITMAP>(platform::refuse(ERROR_NOT_ENOUGH_MEMORY));
        auto shared = std::make_unique<SharedBits>(*dib);
        void* bytes = shared->bytes();
        std::vector<uint32_t> pixels(static_cast<size_t>(dib->width),
                                     dib->bitsPerPixel <= 8 ? dib->form.colorAt(0) : 0);
        for (int32_t y = 0; y < dib->height; ++y) writeRow(*picture, y, pixels.data());   // as bytes of zeros say
        picture->outside = std::move(shared);
        const HBITMAP bitmap = addBitmap(std::move(picture), dib->bitsPerPixel);
        if (auto* made = findAs<Bitmap>(bitmap)) {
            made->programBits = bytes;
            if (bits) *bits = bytes;
        }
        return bitmap;
    });
}

int32_t GetDIBits(HDC handle, HBITMAP source, uint32_t firstRow, uint32_t rows, void* bits, void* info,
                  uint32_t colors) {
    const auto* bitmap = findAs<Bitmap>(source);
    if (!contextOf(handle) || !bitmap || !info) return 0;
    return withinMemory(0, [&]() -> int32_t {
        const Picture& picture = *bitmap->picture;
        if (picture.outside) picture.outside->fetch(*bitmap->picture);
        BITMAPINFOHEADER header{};
        std::memcpy(&header.size, info, sizeof header.size);
        const bool old = header.size == sizeof(BITMAPCOREHEADER);
        if (!old && header.size < sizeof header) return platform::refuse(ERROR_INVALID_PARAMETER);
        if (old) {
            BITMAPCOREHEADER core;
            std::memcpy(&core, info, sizeof core);
            header.bitCount = core.bitCount;
        } else {
            std::memcpy(&header, info, sizeof header);
        }
        // Without a depth only the measures are asked for.
        const bool onlyMeasures = header.bitCount == 0;
        const uint32_t depth = onlyMeasures ? bitmap->bitsPerPixel : header.bitCount;
        if (!isDepth(depth) || (bits && onlyMeasures)) return platform::refuse(ERROR_INVALID_PARAMETER);
        const size_t rowBytes = (static_cast<size_t>(picture.width) * depth + 31) / 32 * 4;
        const bool fromTop = header.height < 0;
        writeHead(info, *bitmap, old, depth, fromTop, rowBytes * static_cast<size_t>(picture.height));
        if (onlyMeasures) return picture.height;

        std::vector<PALETTEENTRY> table;
        if (depth <= 8) table = colorsFor(picture, size_t{1} << depth);
        writeColors(static_cast<uint8_t*>(info) + header.size, table, old, colors);
        if (!bits) return picture.height;
        if (firstRow >= static_cast<uint32_t>(picture.height)) return 0;
        rows = std::min(rows, static_cast<uint32_t>(picture.height) - firstRow);
        const PixelForm form(depth, table);
        std::vector<uint32_t> pixels(static_cast<size_t>(picture.width));
        for (uint32_t i = 0; i < rows; ++i) {
            const auto row = static_cast<int32_t>(firstRow + i);
            auto* to = static_cast<uint8_t*>(bits) + i * rowBytes;
            std::memset(to + rowBytes - 4, 0, 4);
            readRow(picture, fromTop ? row : picture.height - 1 - row, pixels.data());
            form.write(pixels, to);
        }
        return static_cast<int32_t>(rows);
    });
}

int32_t SetDIBits(HDC handle, HBITMAP target, uint32_t firstRow, uint32_t rows, const void* bits, const void* info,
                  uint32_t colors) {
    const auto* bitmap = findAs<Bitmap>(target);
    if (!bitmap || bitmap->system) return 0;
    return withinMemory(0, [&] {
        Picture& picture = *bitmap->picture;
        const auto dib = readDibHead(info, unknown_size, colors, handle ? contextOf(handle) : nullptr);
        if (!dib || firstRow >= static_cast<uint32_t>(picture.height)) return platform::refuse(ERROR_INVALID_PARAMETER);
        const auto first = static_cast<int32_t>(firstRow), limit = picture.height - first;
        const auto count = static_cast<int32_t>(std::min(rows, static_cast<uint32_t>(limit)));
        const auto read = readDibRows(*dib, bits, unknown_size, 0, count);
        if (!read) return 0;
        const int32_t top = dib->fromTop ? first : picture.height - first - read->height;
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
    if (!needsSource(operation)) return PatBlt(handle, x, y, width, height, operation);
    return withinMemory(0, [&] {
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
        return bitmapOf(readDib(file->dib, static_cast<const uint8_t*>(bytes) + file->bits, size - file->bits));
    });
}
